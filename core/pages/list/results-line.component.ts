/*
 * Puts the state of a list into a line of text inside a button: how many rows, of what, for which
 * search, and on which page. Everything is read from the list at each rendering, so nothing here
 * needs to be kept in step. The button works only while `isSearch` holds, and then toggles the
 * current search.
 */
import { Component, Input } from '@angular/core';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import type { AbstractListComponent } from './abstract-list.component';

/** What the list shows, in one sentence: "Filtrados 5 de 57 usuarios con ana". A tap leaves the search in force. */
@Component({
  selector: 'results-line',
  imports: [RowIcon, TranslatePipe],
  styles: `
    :host {
      min-width: 0;
    }
    button {
      display: flex;
      align-items: center;
      gap: 6px;
      padding: 4px 0;
      background: none;
      color: inherit;
      font: inherit;
      line-height: 20px;
      text-align: start;
    }
    button:enabled {
      cursor: pointer;
    }
    i {
      color: var(--green);
      font-size: 18px;
    }
    .complete {
      color: var(--accent);
    }
  `,
  template: `
    <button type="button" [disabled]="!isSearch" (click)="list.search.toggleCurrentSearch()">
      <i [rowIcon]="icon" [class.complete]="list.query?.completed"></i>
      <span aria-live="polite">
        @if (list.loading) {
          {{ 'common.buscando' | translate }}
        } @else {
          @if (list.isLocalFiltered) {
            {{ filtered | translate }} <b>{{ list.shown.count }}</b> {{ 'common.de' | translate }}
            <b>{{ list.preFilteredLength() }}</b>
          } @else {
            <b>{{ list.shown.count }}</b>
          }
        }
        {{ ' ' }}<span>{{ (counted | translate).toLowerCase() }}</span>
        @if (list.searchInfo) {
          &ngsp;<b>{{ list.searchInfo | translate }}</b>
        }
        @if (list.search.match || list.search.matchSearch) {
          &ngsp;<span>{{ 'common.con' | translate }}</span
          >&ngsp;<span [innerHTML]="list.searchWords()"></span>
        }
        @if (pages; as page) {
          <span>, </span><b>{{ 'common.pag' | translate }} {{ page }}</b>
        }
      </span>
    </button>
  `,
})
export class ResultsLine {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- it serves lists of any row
  @Input({ required: true }) list!: AbstractListComponent<any>;
  /** Translation key of what is counted. */
  @Input({ required: true }) noun!: string;
  /** The same for a single one. */
  @Input() one?: string;
  @Input() filtered = 'common.filtrados';

  protected get counted(): string {
    const { loading, isLocalFiltered, shown } = this.list;
    // Under a local filter the noun goes with the total, the number next to it: "5 de 57 usuarios"
    // counts 57. The singular needs a count of exactly 1, a finished load and a given `one`;
    // otherwise `noun` stands.
    const count = isLocalFiltered ? this.list.preFilteredLength() : shown.count;
    return (!loading && count === 1 && this.one) || this.noun;
  }
  get isSearch(): boolean {
    // In the `cache` mode there is a search to leave only if `matchSearch` is set; in any other
    // mode there always is.
    return this.list.preferences.searchMode !== 'cache' || !!this.list.search.matchSearch;
  }
  get icon(): string {
    // Loading goes before the rest, and a search before completeness, so the check marks appear
    // only outside a search.
    if (this.list.loading) return 'search-outline';
    if (this.isSearch) return 'arrow-undo-circle';
    return this.list.query?.completed ? 'checkmark-done' : 'checkmark';
  }
  /** The page that shows or is on its way; nothing while all there is fits on the first. */
  get pages(): number | undefined {
    const { query, loading, list } = this.list;
    if (!query?.page || !list.paginate || (query.page === 1 && query.completed)) return undefined;
    // While loading, the number is already that of the page being fetched: with page 2 read, it
    // says 3. Page 1 is named only if more rows remain.
    return query.page + (loading ? 1 : 0);
  }
}
