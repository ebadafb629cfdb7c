/*
 * Brings spoken commands from the microphone to a navigation. Activation checks that recognition
 * is available and permitted, then opens the listening dialog and waits for its result. A command
 * leads to its page, a dictated phrase is handed back as text, and an empty result stops the
 * plugin with a cancel sound. The dialog uses this service in turn for the settings, the
 * permissions and the sounds.
 */
import { inject, Injectable } from '@angular/core';
import { showOverlay } from '@core/base/show-overlay';
import { AppEntityService } from '@core/entity/app-entity.service';
import { NativeAudioPlugin } from '@core/plugins/native-audio.plugin';
import { SpeechRecognitionPlugin } from '@core/plugins/speech-recognition.plugin';
import { goOnWith } from '@core/util/told';
import type {
  ListeningOptions,
  SpeechRecognitionCommand,
  SpeechRecognitionSettings,
} from './speech-recognition.model';

/** Commands that are spoken into a phone. Elsewhere nobody listens. */
@Injectable({ providedIn: 'root' })
export class SpeechRecognitionService extends AppEntityService {
  /**
   * Undefined until the settings have been told; readers treat that as no commands.
   */
  speechRecognitionSettings?: SpeechRecognitionSettings;
  private readonly speech = inject(SpeechRecognitionPlugin);
  private readonly audio = inject(NativeAudioPlugin);

  constructor() {
    super();
    void this.blob.follow<SpeechRecognitionSettings>(
      'speechRecognitionSettings',
      (settings) => (this.speechRecognitionSettings = settings),
    );
  }

  /** What the user may say. */
  get speechRecognitions(): SpeechRecognitionCommand[] {
    const { recognitions = [] } = this.speechRecognitionSettings ?? {};
    return recognitions.filter((command) => this.isAllowed(command));
  }
  isAllowed({ permission }: SpeechRecognitionCommand): boolean {
    // A command without a permission is open to everybody.
    return !permission || this.user.hasPermission(permission);
  }

  async activateVoice(): Promise<void> {
    const answer = await this.speech.available();
    if (!answer || !answer.available) return;
    // The answer to the request itself is not used. The permission is read again afterwards, and a
    // refusal ends quietly.
    if (!(await this.hasPermission())) {
      await this.speech.requestPermissions();
      if (!(await this.hasPermission())) return;
    }
    await this.start();
  }

  /** Listens, and does what was said; in dictation it answers the phrase. */
  async start(options: ListeningOptions & { matchVoiceCommand: false }): Promise<string | undefined>;
  /**
   * Must stay below the narrower signature: overloads are tried in order, and dictation would
   * otherwise lose its plain string result.
   */
  async start(options?: ListeningOptions): Promise<SpeechRecognitionCommand | string | undefined>;
  async start({
    matchVoiceCommand = true,
    textInformation = 'recognition.dimeQueQuieres',
  }: ListeningOptions = {}): Promise<SpeechRecognitionCommand | string | undefined> {
    const heard = await showOverlay<SpeechRecognitionCommand | string>(this, 'listening', async () => {
      // Imported only when needed. The dialog imports this service, so a static import here would
      // make a circle.
      const { SpeechRecognitionDialogComponent } = await import('./speech-recognition-dialog.component');
      return this.popoverCtrl.create({
        component: SpeechRecognitionDialogComponent,
        componentProps: { matchVoiceCommand, textInformation: this.translate.instant(textInformation) },
      });
    });
    // The overlay may also end without the dialog's own closing step, so the microphone is stopped
    // here as well.
    if (!heard) {
      await this.speech.stop();
      await this.signal('cancel');
    }
    // An object is a command and is carried out. A string is the dictated phrase as it was heard.
    return typeof heard === 'object' ? this.resolveAction(heard) : heard;
  }

  /** iPhones don't say by themselves that they listen. */
  async signal(name: 'activate' | 'ok' | 'cancel'): Promise<boolean> {
    // The answer tells callers whether to wait for a sound. It is true on iOS even if playing
    // failed, and false elsewhere without trying.
    if (!(await this.user.device.isIos)) return false;
    await this.audio.play({ src: `audio/${name}-speech.m4a` }).catch(goOnWith());
    return true;
  }

  async resolveAction(command?: SpeechRecognitionCommand): Promise<SpeechRecognitionCommand | undefined> {
    if (!command) return undefined;
    const { action } = command;
    // A plain string is a path. The other form may hold a path or a list of segments, which flat()
    // brings to one list, and may add extras.
    if (typeof action === 'string') await this.navigate([action]);
    else await this.navigate([action.navigate].flat(), action.extras);
    return command;
  }

  private async hasPermission(): Promise<boolean> {
    const answer = await this.speech.hasPermission();
    return !!answer && answer.permission;
  }
}
