import { Component, Input } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';

/** What the row shows of its control. */
export interface RowOwner {
  icon?: string;
  color?: string;
  itemColor?: string;
  detail: boolean;
  disabled: boolean;
  mode?: 'ios' | 'md';
  lines: 'full' | 'inset' | 'none';
  rowCss: CssClasses | null;
  resolveIcon(name?: string): string | undefined;
}

/** The row that every control stands in: error mark, start icon, then what the control puts into it. */
@Component({
  selector: 'control-row',
  imports: [IonIcon, IonItem],
  template: `
    <ion-item
      [button]="false"
      [class]="of.rowCss"
      [color]="of.itemColor"
      [detail]="of.detail"
      [disabled]="disabled ?? of.disabled"
      [lines]="of.lines"
      [mode]="of.mode"
    >
      <ng-content select="[img-icon]" />
      @if (of.icon) {
        <ion-icon slot="start" [color]="of.color" [icon]="of.resolveIcon(of.icon)" aria-hidden="true" />
      }
      <ng-content />
    </ion-item>
  `,
})
export class ControlRowComponent {
  @Input({ required: true }) of!: RowOwner;
  /** For a control that is closed to the user for more reasons than its own input. */
  @Input() disabled?: boolean;
}
