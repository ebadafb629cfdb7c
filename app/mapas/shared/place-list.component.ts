import { Component, ElementRef, EventEmitter, inject, Input, Output } from '@angular/core';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TextColorizedComponent } from '@core/widgets/text-colorized.component';

export interface PlaceGroup<Place> {
  /** Already translated. */
  title?: string;
  places: readonly Place[];
}

/** What is typed goes on after the text of the field. */
export function continueIn(field: HTMLInputElement): void {
  field.focus();
  field.setSelectionRange(field.value.length, field.value.length);
}

/**
 * Places to choose from, under the field that they were searched with. The arrows go through them, Enter takes one, and
 * nothing that is typed does.
 */
@Component({
  selector: 'place-list',
  imports: [RowIcon, TextColorizedComponent],
  styleUrl: './place-list.component.css',
  template: `
    @for (group of groups; track $index) {
      @if (group.title) {
        <h2>{{ group.title }}</h2>
      }
      @for (place of group.places; track $index) {
        <button type="button" (click)="chosen.emit(place)" (keydown)="move($event)">
          <i [rowIcon]="icon"></i>
          <text-colorized [value]="text(place)" [match]="match" [options]="{ distinguishWords: false }" />
        </button>
      }
    }
  `,
})
export class PlaceListComponent<Place> {
  @Input({ required: true }) groups: readonly PlaceGroup<Place>[] = [];
  @Input({ required: true }) text!: (place: Place) => string | null | undefined;
  /** What a place is chosen for. */
  @Input() icon = 'location';
  /** Its words are marked in the places. */
  @Input() match?: string;
  @Output() readonly chosen = new EventEmitter<Place>();
  /** The way up leads back to the field. */
  @Output() readonly left = new EventEmitter<void>();
  /** Somebody writes: the key falls into the field that has the focus by then. */
  @Output() readonly written = new EventEmitter<void>();

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  private get buttons(): HTMLElement[] {
    return [...this.host.querySelectorAll('button')];
  }

  focusAt(index: number): void {
    this.buttons[index]?.focus();
  }

  move(event: KeyboardEvent): void {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (key.length === 1 && !ctrlKey && !altKey && !metaKey) {
      this.written.emit();
      if (key === ' ' && document.activeElement === event.currentTarget) event.preventDefault();
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (!step) return;
    event.preventDefault();
    const { buttons } = this;
    const next = buttons.indexOf(event.currentTarget as HTMLElement) + step;
    if (next < 0) this.left.emit();
    else buttons[next]?.focus();
  }
}
