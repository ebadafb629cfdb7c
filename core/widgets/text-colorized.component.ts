import { Component, ElementRef, inject, Input, OnChanges } from '@angular/core';
import type { ColorMatchOptions } from '@core/util/highlight';
import { highlightedNodes } from './highlighted-nodes';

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
    this.element.replaceChildren(...highlightedNodes(text, this.match, this.options));
  }
}
