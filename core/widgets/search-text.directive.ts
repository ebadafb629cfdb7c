import { Directive, ElementRef, EventEmitter, HostListener, inject, Input, Output } from '@angular/core';

/**
 * The text of a search field, told when the typing pauses. What was heard from the field isn't written back: somebody
 * may have typed on by the time the page is checked.
 *
 *     <ion-searchbar [(text)]="match" />
 */
@Directive({ selector: 'ion-searchbar[text]' })
export class SearchText {
  @Output() readonly textChange = new EventEmitter<string>();

  private readonly field = inject<ElementRef<HTMLIonSearchbarElement>>(ElementRef).nativeElement;
  private known?: string;

  @Input() set text(text: string | null | undefined) {
    const wanted = text ?? '';
    if (wanted === this.known) return;
    this.known = wanted;
    this.field.value = wanted;
  }

  @HostListener('ionInput', ['$event.detail.value'])
  hear(text?: string | null): void {
    this.known = text ?? '';
    this.textChange.emit(this.known);
  }
}
