/*
 * Shows the name of the chosen sound and opens the list of sounds on a click. The parent owns the
 * selection: a new choice is only emitted, and the row changes once the parent passes it back as
 * selected.
 */
import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { showOverlay } from '@core/base/show-overlay';
import { AbstractComponent } from '@core/base/abstract-component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import type { AudioOption } from '../device.model';
import { DevicesService } from '../devices.service';

/** The sound that is chosen; a click leads to all of them. */
@Component({
  selector: 'sound-choice',
  imports: [RowIcon, TranslatePipe],
  template: `
    <button type="button" class="linked-row" [disabled]="disabled" (click)="selectAudio()">
      <i [rowIcon]="icon"></i>
      <span>{{ display | translate }}</span>
      <i class="chevron chevron-forward" aria-hidden="true"></i>
    </button>
  `,
})
export class SoundChoice extends AbstractComponent {
  private readonly devices = inject(DevicesService);

  @Input({ required: true }) title!: string;
  @Input({ required: true }) icon!: string;
  @Input() selected?: string | null;
  @Input() audios?: readonly AudioOption[];
  @Input() disabled = false;
  /**
   * Named after selected, so that a parent can bind both at once with [(selected)].
   */
  @Output() readonly selectedChange = new EventEmitter<string>();

  protected get display(): string {
    if (!this.selected) return 'generic.selectAudio';
    // The prompt is for no choice alone; a chosen value that audios doesn't contain, or not yet,
    // shows as a blank.
    return this.audios?.find(({ value }) => value === this.selected)?.display ?? ' ';
  }

  async selectAudio(): Promise<void> {
    const { title, icon, selected, audios } = this;
    const chosen = await showOverlay<string>(this.devices, 'sounds', async () => {
      // Imported on the click, so the list isn't loaded along with this row.
      const { AudioSelectorListComponent } = await import('./audio-selector-list.component');
      return this.modalCtrl.create({
        component: AudioSelectorListComponent,
        componentProps: { title, icon, selected, audios },
      });
    });
    // Closing the list or picking the same sound again emits nothing.
    if (chosen && chosen !== selected) this.selectedChange.emit(chosen);
  }
}
