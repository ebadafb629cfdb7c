import { Directive, ElementRef, HostAttributeToken, inject } from '@angular/core';

/** Puts an element of a row into the track of this name, which the frame's `tracks` or `columns` declare. */
@Directive({ selector: '[track]' })
export class Track {
  constructor() {
    const { style } = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    style.gridArea = inject(new HostAttributeToken('track'));
  }
}
