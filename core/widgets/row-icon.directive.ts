import { Directive, ElementRef, inject, Input } from '@angular/core';
import { iconFile } from '@core/util/icon-file';
import { TranslateService } from '@ngx-translate/core';

/** Without a picture a mask would show all of the element. */
const NOTHING = 'linear-gradient(#0000, #0000)';

/**
 * An icon for lists of thousands: one element in the colour of its text. Takes what other icons take: a name of
 * the screen kit, or the path of a picture.
 *
 *     <i rowIcon="people-outline"></i>
 *     <i rowIcon="assets/icon/abonado.svg" label="tarifas.abonado"></i>
 */
@Directive({ selector: 'i[rowIcon]', host: { class: 'row-icon', 'aria-hidden': 'true' } })
export class RowIcon {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly translate = inject(TranslateService);

  @Input({ required: true }) set rowIcon(name: string | null | undefined) {
    this.element.style.setProperty('--picture', name ? `url("${iconFile(name)}")` : NOTHING);
  }

  /** What the icon says where nothing beside it does: a text or its translation key. It is the tooltip too. */
  @Input() set label(key: string | null | undefined) {
    const text = key ? (this.translate.instant(key) as string) : null;
    this.set('role', text && 'img');
    this.set('aria-hidden', text ? null : 'true');
    this.set('aria-label', text);
    this.set('title', text);
  }

  private set(name: string, value: string | null) {
    if (value === null) this.element.removeAttribute(name);
    else this.element.setAttribute(name, value);
  }
}
