/*
 * Shows the sounds as a list in a modal window, plays the one that is clicked and answers with a
 * file name when it closes. A click changes the selection at once, while the value from the
 * opening is kept aside. Accepting answers the present selection, closing by the cross the kept
 * one. Both ways stop the sound first, and destroying the component stops it again.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { NativeAudioPlugin } from '@core/plugins/native-audio.plugin';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonButton, IonContent, IonFooter, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { AudioOption } from '../device.model';

/** All sounds to choose from: a click plays one. */
@Component({
  selector: 'app-audio-selector-list',
  imports: [IonButton, IonContent, IonFooter, IonToolbar, PageHeader, RowIcon, TranslatePipe],
  styles: `
    .sound[aria-pressed='true'] {
      background: var(--selected);
    }
    .sound span {
      flex: 1;
    }
    p {
      padding: var(--space-4);
    }
  `,
  template: `
    <page-header [page]="this" [title]="title | translate" />
    <ion-content>
      @for (audio of audios; track audio.value) {
        <button
          type="button"
          class="plain-row sound"
          [attr.aria-pressed]="audio.value === selected"
          (click)="selectAudio(audio)"
        >
          <i [rowIcon]="icon"></i>
          <span>{{ audio.display | translate }}</span>
          @if (audio.value === selected) {
            <i rowIcon="checkmark"></i>
          }
        </button>
      } @empty {
        <p>{{ 'audioSelectorList.noHayAudios' | translate }}</p>
      }
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <ion-button color="primary" expand="block" (click)="AcceptModal()">{{
          'buttons.accept' | translate
        }}</ion-button>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class AudioSelectorListComponent extends AbstractComponent implements OnInit {
  private readonly audio = inject(NativeAudioPlugin);
  title = '';
  icon = '';
  /**
   * Holds the value of an AudioOption, not its display key; the template compares it with each
   * value to set the check mark.
   */
  selected?: string;
  audios: readonly AudioOption[] = [];
  private oldSelected?: string;

  override ngOnInit(): void {
    super.ngOnInit();
    // Taken here and not in the field's initializer, because what the opener passes in is set
    // after construction.
    this.oldSelected = this.selected;
  }

  /** However the window closes, it falls silent. */
  override ngOnDestroy(): void {
    void this.audio.stop();
    super.ngOnDestroy();
  }

  /**
   * The selection changes before the first wait, so the check mark doesn't depend on the player
   * and an early Accept answers the new sound.
   */
  async selectAudio({ value }: AudioOption): Promise<void> {
    this.selected = value;
    // Stops the sound of the click before, so that the new one doesn't start on top of it.
    if ((await this.audio.isPlaying()) === true) await this.audio.stop();
    // What can't be played can still be chosen.
    await this.audio.play({ src: `audio/${value}` }).catch((error: unknown) => console.warn(value, error));
  }

  /** The cross answers what was chosen before. */
  override close(): Promise<void> {
    // Closing without Accept thus counts as cancelling.
    return this.CancelModal();
  }
  async CancelModal(): Promise<void> {
    await this.audio.stop();
    // Has to call the inherited close: this.close would come straight back to CancelModal without
    // end.
    await super.close(this.oldSelected);
  }
  async AcceptModal(): Promise<void> {
    await this.audio.stop();
    // The inherited close again, since the overridden one would answer the former sound.
    await super.close(this.selected);
  }
}
