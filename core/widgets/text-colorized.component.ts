import { Component, ElementRef, inject, Input, OnChanges } from '@angular/core';
import { ColorMatchOptions, highlightPieces } from '@core/util/highlight';

/**
 * A value with the words of a search highlighted. Lists show thousands of these, so it writes its text and
 * spans by itself and has nothing for a check to look at.
 */
@Component({ selector: 'text-colorized', template: '' })
export class TextColorizedComponent implements OnChanges {
  @Input() value: unknown;
  @Input() match?: string | null;
  @Input() options?: ColorMatchOptions;
  /** A colour name of the theme. */
  @Input() color?: string;
  /** Shows the plain text. */
  @Input() disabled?: boolean = false;

  private readonly element: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnChanges(): void {
    this.element.style.color = this.color ? `var(--ion-color-${this.color})` : '';
    const text = String(this.value ?? '');
    if (this.disabled || !this.match || !text) {
      this.element.textContent = text;
      return;
    }
    this.element.replaceChildren(
      ...highlightPieces(text, this.match, this.options).map((piece) => {
        if (!piece.filtered) return piece.text;
        const span = document.createElement('span');
        span.className = piece.css;
        span.textContent = piece.text;
        return span;
      }),
    );
  }
}
