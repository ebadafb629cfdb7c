import { Component, Input } from '@angular/core';
import type { CssClasses } from '@core/base/form-fields';
import { TranslatePipe } from '@ngx-translate/core';
import { ControlRowComponent, type RowOwner } from './control-row.component';

/** A text among the fields of a form, which nobody types: what stands inside. `slot-end` marks its buttons. */
@Component({
  selector: 'text-row',
  imports: [ControlRowComponent, TranslatePipe],
  template: `
    <control-row [of]="this">
      @if (label) {
        <span class="control-label">{{ label | translate }}</span>
      }
      <span class="control-value control-text"><ng-content /></span>
      <div slot="end" class="control-end"><ng-content select="[slot-end]" /></div>
    </control-row>
  `,
})
export class TextRowComponent implements RowOwner {
  /** Translation key. */
  @Input() label?: string;
  @Input() icon?: string;
  readonly detail = false;
  readonly lines = 'none';
  readonly isLocked = false;
  readonly rowCss: CssClasses | null = null;
  resolveIcon = (name?: string): string | undefined => name;
}
