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
    if (!this.source && element.childElementCount) return;
    const text = (this.source ?? element).textContent ?? '';
    if (text === this.drawn && colorized === this.drawnFor) return;
    const nodes = highlightedNodes(text.trim(), colorized.match, colorized.options);
    // Most texts hold none of the words: they stay as they are.
    if (nodes.every((node) => typeof node === 'string')) this.restore();
    else {
      if (!this.source) {
        this.source = document.createDocumentFragment();
        this.source.append(...element.childNodes);
      }
      element.replaceChildren(...nodes);
    }
    this.drawn = text;
    this.drawnFor = colorized;
  }

  private restore() {
    this.drawnFor = undefined;
    if (!this.source) return;
    this.element.replaceChildren(this.source);
    this.source = undefined;
  }
}
