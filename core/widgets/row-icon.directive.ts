import { Directive, Input } from '@angular/core';
import { iconFile } from '@core/util/icon-file';

/** An icon for lists of thousands: one element in the colour of its text, `<i rowIcon="people-outline"></i>`. */
@Directive({
  selector: 'i[rowIcon]',
  host: { class: 'row-icon', 'aria-hidden': 'true', '[style.--icon]': 'file' },
})
export class RowIcon {
  /** A name, or the path of a picture. */
  @Input({ required: true }) set rowIcon(name: string) {
    this.file = `url("${iconFile(name)}")`;
  }
  protected file = '';
}
