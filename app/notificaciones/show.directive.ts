import { type AfterViewChecked, booleanAttribute, Directive, ElementRef, inject, Input } from '@angular/core';

/** Hides the element while the value is false: `<p [show]="!row.attended">`. */
@Directive({ selector: '[show]' })
export class ShowDirective implements AfterViewChecked {
  @Input({ required: true, transform: booleanAttribute }) show = true;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** Set again after every check, since others may write the element's classes. */
  ngAfterViewChecked(): void {
    this.element.classList.toggle('hidden', !this.show);
  }
}
