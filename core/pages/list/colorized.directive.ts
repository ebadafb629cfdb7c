import { type AfterContentChecked, Directive, ElementRef, inject, Input } from '@angular/core';
import { highlightedNodes } from '@core/widgets/highlighted-nodes';
import type { Highlight } from './list-view';

/**
 * Marks the searched words in the element's own text: `<h3 [colorized]="filter">{{ area.nombre }}</h3>`. For
 * text alone: an element that holds others stays as it is.
 */
@Directive({ selector: '[colorized]' })
export class Colorized implements AfterContentChecked {
  @Input({ required: true }) colorized?: Highlight | null;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** Where the bound text lives while its marked copy shows. */
  private source?: DocumentFragment;
  private drawn?: string;
  private drawnFor?: Highlight;

  ngAfterContentChecked(): void {
    const { element, colorized } = this;
    if (!colorized?.match) return this.restore();
    if (!this.source) {
      if (element.childElementCount) return;
      this.source = document.createDocumentFragment();
      this.source.append(...element.childNodes);
    }
    const text = this.source.textContent ?? '';
    if (text === this.drawn && colorized === this.drawnFor) return;
    this.drawn = text;
    this.drawnFor = colorized;
    element.replaceChildren(...highlightedNodes(text.trim(), colorized.match, colorized.options));
  }

  private restore() {
    if (!this.source) return;
    this.element.replaceChildren(this.source);
    this.source = undefined;
    this.drawn = undefined;
  }
}
