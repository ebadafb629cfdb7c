import { Directive, ElementRef, EventEmitter, HostListener, inject, Input, Output } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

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
  private readonly translate = inject(TranslateService);
  private known?: string;

  @Input() set text(text: string | null | undefined) {
    const wanted = text ?? '';
    if (wanted === this.known) return;
    this.known = wanted;
    this.field.value = wanted;
  }

  /** Whoever doesn't see the field hears the same words, not the kit's English ones. */
  @Input() set placeholder(words: string) {
    void this.field.getInputElement?.().then((input) => {
      input.setAttribute('aria-label', words.replace(/\.+$/, ''));
      const clears = this.field.querySelector('.searchbar-clear-button');
      clears?.setAttribute('aria-label', this.translate.instant('buttons.clear') as string);
    });
  }

  /** Pages take it from the field with these keys, without waiting for the pause. */
  @HostListener('keydown.enter')
  @HostListener('keydown.arrowDown')
  take(): void {
    this.known = this.field.value ?? '';
  }

  @HostListener('ionInput', ['$event.detail.value'])
  hear(text?: string | null): void {
    // Another one has taken its place while the typing paused.
    if ((text ?? '') !== (this.field.value ?? '')) return;
    this.known = text ?? '';
    this.textChange.emit(this.known);
  }
}
