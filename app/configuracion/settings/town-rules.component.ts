/*
 * Shows a searchable list inside a record frame and reports clicks to the page that owns the list.
 * It changes no entry itself: a click on a row emits remove with that entry, the button emits add,
 * and the page answers with a new array in entries. What an entry is stays open; names() turns it
 * into the strings that are searched, sorted and joined for display.
 */
import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { type FramedRecord } from '@core/pages/detail/record-frame.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { Colorized } from '@core/pages/list/colorized.directive';
import { fold, matchWords } from '@core/util/text';
import { IonButton, IonIcon, IonSearchbar } from '@ionic/angular';
import { SearchText } from '@core/widgets/search-text.directive';
import { TranslatePipe } from '@ngx-translate/core';

const HIGHLIGHT = { ignoreCase: true, ignoreAccents: true, splitWords: true };

/** A record that is one list of towns, or of pairs of them: searched, added to, and removed from by a click. */
@Component({
  selector: 'town-rules',
  imports: [...RecordParts, Colorized, IonButton, IonIcon, IonSearchbar, SearchText, TranslatePipe],
  host: { '[attr.title]': 'null', style: 'display: contents' },
  template: `
    <record-frame [record]="record" [title]="title | translate" [showDelete]="false">
      <record-section title="common.poblacionesList">
        <p class="hint">{{ text | translate }}</p>
        <ion-searchbar
          [debounce]="500"
          [placeholder]="('buttons.search' | translate) + '...'"
          [(text)]="match"
        />
        @for (entry of shown; track entry) {
          <button type="button" class="linked-row" (click)="remove.emit(entry)">
            <ion-icon name="location-outline" aria-hidden="true" />
            <span [colorized]="{ match, options: highlight }">{{ names(entry).join(' ↔ ') }}</span>
            <ion-icon name="trash-outline" [attr.aria-label]="'buttons.delete' | translate" />
          </button>
        }
      </record-section>
      <ion-button recordButtons fill="outline" (click)="add.emit()">
        <ion-icon slot="start" name="add" aria-hidden="true" />
        {{ 'common.add' | translate }}
      </ion-button>
    </record-frame>
  `,
})
export class TownRules<Entry> {
  @Input({ required: true }) record!: FramedRecord;
  /** Translation keys. */
  @Input({ required: true }) title!: string;
  @Input({ required: true }) text!: string;
  @Input({ required: true }) entries!: readonly Entry[];
  @Input({ required: true }) names!: (entry: Entry) => string[];
  /** As the list has them, not by name. */
  @Input({ transform: booleanAttribute }) inOrder = false;
  @Output() readonly add = new EventEmitter<void>();
  /**
   * Emits the same object that entries holds, which lets the page filter it out by identity.
   */
  @Output() readonly remove = new EventEmitter<Entry>();

  /**
   * Bound both ways to the search bar, which waits 500 ms after typing; it drives the filter and
   * the highlighting.
   */
  match = '';
  readonly highlight = HIGHLIGHT;

  get shown(): Entry[] {
    // Search words and names go through the same fold, so that they are compared alike.
    const words = matchWords(this.match).map(fold);
    const found = this.entries.filter((entry) => {
      const text = fold(this.names(entry).join(' '));
      // Words may match in any order and in any of the names: with the text 'getafe toledo', 'tol'
      // and 'get' find the pair, 'tol' and 'mad' don't. Without words every entry passes.
      return words.every((word) => text.includes(word));
    });
    // sort() works in place, but on the array that filter() has just made, so the page's own order
    // is kept. It reads the first name, so names() must return at least one.
    return this.inOrder
      ? found
      : found.sort((a, b) => this.names(a)[0].localeCompare(this.names(b)[0], 'es'));
  }
}
