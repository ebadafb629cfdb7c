/*
 * Runs the spoken dialogue inside a popover: it gives a signal, listens, and compares what was
 * heard with the commands. A match closes it with the command, and in dictation the first phrase
 * closes it. Phrases that match nothing start another round, while silence or a failure ends the
 * dialogue at once. The steps are linked by timers, so the dialog may be gone before the next one
 * runs.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { SpeechRecognitionPlugin } from '@core/plugins/speech-recognition.plugin';
import { capitalize } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import { TranslatePipe } from '@ngx-translate/core';
import { commandOf, type SpeechRecognitionCommand } from './speech-recognition.model';
import { SpeechRecognitionService } from './speech-recognition.service';

/**
 * Counted from 1: after the fifth round without a match tryAgain() closes instead of listening
 * again.
 */
const ATTEMPTS = 5;
/**
 * Several results are asked for because any of them may be the wording of a command.
 */
const LISTENING = { language: 'es-ES', maxResults: 5, prompt: '', partialResults: true };

/** Listens until it has understood, at most five times. A tap on the picture ends it. */
@Component({
  selector: 'app-speech-recognition-dialog',
  imports: [TranslatePipe],
  styles: `
    :host {
      display: grid;
      gap: var(--space-3);
      justify-items: center;
      padding: var(--space-4);
      text-align: center;
    }
    h2,
    p {
      margin: 0;
    }
    button {
      background: none;
    }
    img {
      border-radius: 50%;
      width: 150px;
    }
  `,
  template: `
    <h2>{{ 'menu.speechRecognition' | translate }}</h2>
    <p role="status">{{ textInformation }}</p>
    <b>{{ textVoiceCommand }}</b>
    @if (active) {
      <button type="button" [attr.aria-label]="'buttons.close' | translate" (click)="closePopover()">
        <img alt="" src="assets/image/voice/91.gif" />
      </button>
    }
  `,
})
export class SpeechRecognitionDialogComponent extends AbstractComponent implements OnInit {
  private readonly service = inject(SpeechRecognitionService);
  private readonly speech = inject(SpeechRecognitionPlugin);
  /**
   * This and textInformation are set from outside through the componentProps of the popover.
   */
  matchVoiceCommand = true;
  textInformation = '';
  textVoiceCommand = '';
  active = false;
  iterations = 1;

  override ngOnInit(): void {
    super.ngOnInit();
    void this.start();
  }

  async start(): Promise<void> {
    // signal() answers true where a sound was played. Listening then waits a second, so that the
    // microphone does not pick up the sound; elsewhere it starts at once.
    if (await this.service.signal('activate')) this.later(1000, () => void this.doSpeech());
    else await this.doSpeech();
  }

  async doSpeech(): Promise<void> {
    // The user may have closed the dialog during the pause.
    if (this.destroyed) return;
    this.active = true;
    const answer = await this.speech.start(LISTENING).catch(goOnWith());
    // Checked again, since listening takes time and the dialog can be closed meanwhile.
    if (this.destroyed) return;
    // A copy, as the list may be reversed below. No answer, another status and no matches all
    // count as nothing heard.
    const heard = answer?.status === 'success' ? [...(answer.matches ?? [])] : [];
    if (!heard.length) return this.closePopover();
    // On iOS the last alternative is taken first. This decides what is shown and what dictation
    // answers; for commands the order makes no difference.
    if (await this.service.user.device.isIos) heard.reverse();
    this.textInformation = '';
    this.textVoiceCommand = capitalize(heard[0].toLowerCase());
    if (this.matchVoiceCommand) await this.matchRecognition(heard);
    else await this.closePopover(heard[0]);
  }

  async matchRecognition(heard: readonly string[]): Promise<void> {
    const { service } = this;
    const command = commandOf(service.speechRecognitionSettings?.recognitions, heard);
    // A command that the user may not use is treated like one that was not understood.
    if (command && service.isAllowed(command)) {
      await service.signal('ok');
      this.later(1000, () => void this.closePopover(command));
    } else if (await service.signal('cancel')) {
      // Takes the picture away during the pause, when nobody listens. doSpeech() brings it back.
      this.active = false;
      this.later(1000, () => void this.tryAgain());
    } else this.later(100, () => void this.tryAgain());
  }

  async tryAgain(): Promise<void> {
    this.textInformation = this.translate.instant('recognition.notFound');
    if (this.iterations >= ATTEMPTS) return this.closePopover();
    this.iterations++;
    await this.start();
  }

  async closePopover(value?: SpeechRecognitionCommand | string): Promise<void> {
    // Stops the microphone before closing, so that it does not outlive the dialog. Without a value
    // the caller takes it as cancelled.
    await this.speech.stop();
    await this.close(value);
  }
}
