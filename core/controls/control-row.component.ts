import { Component, Input } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** What the row shows of its control. */
export interface RowOwner {
  icon?: string;
  color?: string;
  itemColor?: string;
  detail: boolean;
  lines: 'full' | 'inset' | 'none';
  isRequired?: boolean;
  /** Nobody may write here. */
  isLocked: boolean;
  /** There is something in the field, and it may go. */
  canClear?: boolean;
  clear?(): void;
  rowCss: CssClasses | null;
  resolveIcon(name?: string): string | undefined;
}

/** The row that every control stands in: icon, field, what `slot="end"` marks, and a padlock where it is locked. */
@Component({
  selector: 'control-row',
  imports: [IonIcon, TranslatePipe],
  template: `
    <div
      class="control"
      [class]="of.rowCss"
      [class.control-detail]="of.detail"
      [class.control-locked]="of.isLocked"
      [class.control-required]="of.isRequired"
    >
      <ng-content select="[img-icon]" />
      @if (of.icon) {
        <ion-icon
          class="control-icon"
          [color]="of.color"
          [icon]="of.resolveIcon(of.icon)"
          aria-hidden="true"
        />
      }
      <ng-content />
      @if (of.canClear) {
        <button
          type="button"
          class="control-clear"
          tabindex="-1"
          [attr.aria-label]="'buttons.clear' | translate"
          [title]="'buttons.clear' | translate"
          (click)="of.clear?.()"
        ></button>
      }
      <ng-content select="[slot=end]" />
      @if (of.isLocked) {
        <i class="control-lock"></i>
      }
    </div>
  `,
  host: {
    '[class]': "of.itemColor ? 'ion-color ion-color-' + of.itemColor : ''",
    '[attr.lines]': 'of.lines',
  },
})
export class ControlRowComponent {
  @Input({ required: true }) of!: RowOwner;
}
