import { booleanAttribute, Component, Input } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { ControlRowComponent, type RowOwner } from './control-row.component';

/** A text among the fields of a form, which nobody types: what stands inside. `slot-end` marks its buttons. */
@Component({
  selector: 'text-row',
  imports: [ControlRowComponent, IonLabel, TranslatePipe],
  template: `
    <control-row [of]="this">
      <ion-label>
        <div class="row-words">
          @if (label) {
            <span class="row-label">{{ label | translate }}</span>
          }
          <span class="row-text"><ng-content /></span>
        </div>
      </ion-label>
      <div slot="end" class="row-end"><ng-content select="[slot-end]" /></div>
    </control-row>
  `,
})
export class TextRowComponent implements RowOwner {
  /** Translation key. */
  @Input() label?: string;
  @Input() icon?: string;
  @Input({ transform: booleanAttribute }) disabled = false;
  readonly detail = false;
  readonly lines = 'none';
  readonly rowCss: CssClasses | null = null;
  resolveIcon = (name?: string): string | undefined => name;
}
