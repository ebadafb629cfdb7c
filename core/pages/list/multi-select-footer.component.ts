/*
 * Shows the count and sum of the checked rows of the list it is given, below that list, with
 * buttons to leave the selection. It keeps no state of its own: the count comes from
 * `list.checks`, and both buttons end in a method of the list. The accept button exists only where
 * rows are being picked for someone else, and hands over the checked ones.
 */
import { Component, Input } from '@angular/core';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { AbstractListComponent } from './abstract-list.component';

/** How many rows are checked, and the way out: with them, or without. */
@Component({
  selector: 'multi-select-footer',
  imports: [IonButton, LocalizePipe, TranslatePipe],
  styles: `
    span {
      flex: 1;
    }
    b {
      font-variant-numeric: tabular-nums;
      margin-inline-start: var(--space-3);
    }
  `,
  host: { class: 'dialog-foot' },
  template: `
    <span aria-live="polite">
      @if (list.checks.checkedCountChanged.value; as count) {
        {{ count }} {{ counted(count) }}
        @if (sum) {
          <b>{{ sum | localize: 'currency' }}</b>
        }
      }
    </span>
    <ion-button
      id="dismissMultiSelect"
      class="dialog-button"
      fill="outline"
      [disabled]="list.loading"
      (click)="cancel()"
    >
      {{ 'buttons.cancel' | translate }}
    </ion-button>
    @if (list.isPickMultiSelect) {
      <ion-button
        id="acceptMultiSelect"
        class="dialog-button"
        color="primary"
        [disabled]="list.loading || !list.checks.checkedCountChanged.value"
        (click)="list.dismissMultiSelect(list.checks.checkedRows)"
      >
        {{ 'buttons.accept' | translate }}
      </ion-button>
    }
  `,
})
export class MultiSelectFooter {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- it serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;

  /** What the checked rows come to. */
  @Input() sum?: number | null;

  cancel(): void {
    // A pick is answered even when cancelled, with no rows. The accept button is disabled at a
    // count of zero, so from here an empty answer comes only from cancelling.
    if (this.list.isPickMultiSelect) void this.list.dismissMultiSelect([]);
    else this.list.closeMultiSelectMode();
  }

  /** "flota seleccionada", "flotas seleccionadas": in the entity's own words where it has them. */
  counted(count: number): string {
    const { translate, entity } = this.list;
    // The order is the preference: the entity's own feminine form, its masculine one, then the
    // common word.
    const keys =
      count === 1
        ? [`${entity.singular}.seleccionada`, `${entity.singular}.seleccionado`, 'common.seleccionado']
        : [`${entity.plural}.seleccionadas`, `${entity.plural}.seleccionados`, 'common.seleccionados'];
    // `instant` gives back the key itself where there is no translation, so a text equal to its
    // key counts as missing.
    const texts = keys.map((key) => translate.instant(key) as string);
    return texts.find((text, i) => text !== keys[i]) ?? '';
  }
}
