import { Component, type DoCheck, ElementRef, EventEmitter, Input, Output, ViewChild } from '@angular/core';
import { hasMouse } from '@core/util/breakpoint';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';

/**
 * Where an operator writes. At a desk Enter at the end of the text sends it and Ctrl+Enter begins a new line; on a
 * telephone Enter is a new line.
 */
@Component({
  selector: 'chat-composer',
  imports: [RowIcon, TranslatePipe],
  styleUrl: './chat-composer.component.css',
  host: { '(mousedown)': 'keepFocus($event)' },
  template: `
    @if (!isOpen && hasInputText) {
      <p role="status">{{ hint | translate }}</p>
    }
    <button
      type="button"
      id="addContentButton"
      [disabled]="!isOpen"
      [attr.aria-label]="'interactionMessages.add' | translate"
      [title]="'interactionMessages.add' | translate"
      (click)="box.focus()"
    >
      <i rowIcon="add"></i>
    </button>
    <textarea
      #box
      rows="1"
      [disabled]="!isOpen && !hasInputText && !hasFocus"
      [placeholder]="hint | translate"
      [attr.aria-label]="'interactionMessages.write' | translate"
      (focus)="hasFocus = true"
      (blur)="hasFocus = false"
      (keydown)="keydown($event)"
      (keyup)="keyup($event)"
      (input)="onInput($event)"
    ></textarea>
    <button
      type="button"
      id="sendTextButton"
      class="send"
      [disabled]="!canSend || !hasInputText"
      [tabIndex]="isDesk ? -1 : 0"
      [attr.aria-busy]="sendingText"
      [attr.aria-label]="'interactionMessages.send' | translate"
      [title]="'interactionMessages.send' | translate"
      (click)="onSendTextClick()"
    >
      <i rowIcon="send"></i>
    </button>
  `,
})
export class ChatComposer implements DoCheck {
  /** One can write. What was begun before stays open to whoever writes it. */
  @Input() isOpen = false;
  @Input() canSend = false;
  @Input() sendingText = false;
  /** Translation key: what to write, or why one can't. */
  @Input() hint = 'interactionMessages.write';
  @Output() readonly sent = new EventEmitter<string>();
  @Output() readonly textChange = new EventEmitter<string>();

  @ViewChild('box', { static: true }) box!: ElementRef<HTMLTextAreaElement>;
  hasInputText = false;
  hasFocus = false;
  controlPressed = false;
  enterPressed = false;
  /** Enter sends. The way on from the text is the same whether any stands there. */
  protected readonly isDesk = hasMouse();

  @Input() text = '';

  /** Asked each time: a text that comes back may be the very one that stood here last. */
  ngDoCheck(): void {
    this.show(this.text);
  }

  private get typed(): string {
    return this.box.nativeElement.value;
  }

  private show(text: string) {
    if (this.typed !== text) this.box.nativeElement.value = text;
    this.hasInputText = !!text;
  }

  private write(text: string) {
    this.show(text);
    this.textChange.emit(text);
  }

  /** Pressed twice, the button already waits: the next letter still belongs to the text. */
  keepFocus(event: MouseEvent): void {
    if (event.target !== this.box.nativeElement) event.preventDefault();
  }

  onSendTextClick(): void {
    this.send();
    this.box.nativeElement.focus();
  }

  /** The very next letter belongs to the next text. */
  private send(): void {
    const text = this.typed;
    if (!text.trim() || !this.canSend) return;
    this.write('');
    this.sent.emit(text);
  }

  keydown({ key, isComposing }: KeyboardEvent): void {
    if (!this.isDesk || isComposing) return;
    if (key === 'Control') this.controlPressed = true;
    if (key === 'Enter') this.enterPressed = true;
  }

  onInput(_event: Event): void {
    const { typed: text, box } = this;
    const isAtEnd = box.nativeElement.selectionStart === text.length;
    const isDone = this.enterPressed && isAtEnd && text.endsWith('\n');
    const said = text.slice(0, -1);
    // What can't go out yet stays apart from what is typed next.
    this.write(isDone && (this.canSend || !said.trim()) ? said : text);
    if (isDone) this.send();
  }

  keyup({ key }: KeyboardEvent): void {
    if (!this.isDesk) return;
    if (key === 'Enter' && !this.controlPressed) this.enterPressed = false;
    if (key !== 'Control') return;
    this.controlPressed = false;
    if (this.enterPressed) this.write(`${this.typed}\n`);
    this.enterPressed = false;
  }
}
