/*
 * Checks which elements `KeyedViews` keeps, moves and redraws as its rows change. The template of
 * a small host component calls `draw` whenever a view is checked, so `drawn` logs the redrawn ids.
 * Each test goes through `show`, which empties that log, hands over the rows and then checks the
 * views; the texts are read back from the document.
 */
import { Component, type TemplateRef, ViewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { KeyedViews } from './keyed-views';

interface Row {
  id: number;
  text: string;
}
interface Context {
  $implicit: Row;
}

@Component({
  template: `<ng-template #row let-row
    ><p>{{ draw(row) }}</p></ng-template
  >`,
})
class Host {
  @ViewChild('row', { static: true }) template!: TemplateRef<Context>;
  drawn: number[] = [];
  draw({ id, text }: Row): string {
    this.drawn.push(id);
    return text;
  }
}

describe('the elements of a long list', () => {
  let host: Host;
  let place: HTMLElement;
  let views: KeyedViews<Context>;
  const rows = (...ids: number[]): Row[] => ids.map((id) => ({ id, text: `row ${id}` }));
  const range = (count: number) => rows(...Array.from({ length: count }, (_, i) => i));
  const texts = () => [...place.querySelectorAll('p')].map((element) => element.textContent);
  // `loaded` names the rows that may come back: a hidden row outside it has its view destroyed,
  // and would return as a new element.
  const show = (list: Row[], loaded = list) => {
    host.drawn = [];
    const items = list.map((row) => ({ key: row.id, template: host.template, context: { $implicit: row } }));
    views.show([{ items }], (key) => loaded.some(({ id }) => id === key));
    views.check();
  };

  beforeEach(() => {
    host = TestBed.createComponent(Host).componentInstance;
    // It has to be in the document, or nothing in it could take the focus.
    place = document.body.appendChild(document.createElement('div'));
    views = new KeyedViews(place);
  });
  afterEach(() => {
    views.clear();
    place.remove();
  });

  it('keeps each element with its row, in whatever order they come', () => {
    const list = rows(1, 2, 3, 4);
    show(list);
    const [one, , three] = place.querySelectorAll('p');
    // With all five loaded, rows 1 and 3 rest while hidden; the last order, 2, 1, 3, puts them at
    // positions 1 and 2, where their first elements must stand again.
    for (const order of [[3, 1, 5], [5, 4, 3, 2, 1], [1], [2, 1, 3]]) {
      show(rows(...order), rows(1, 2, 3, 4, 5));
      expect(texts()).toEqual(order.map((id) => `row ${id}`));
    }
    expect([place.querySelectorAll('p')[1], place.querySelectorAll('p')[2]]).toEqual([one, three]);
  });

  it('draws what is near the screen, and elsewhere only the row that changed', async () => {
    const list = range(200);
    show(list);
    await vi.waitFor(() => expect(texts()[199]).toBe('row 199'));
    const blocks = [...place.children];
    // New rows start in blocks that are awake, so the test itself reports all but the first as
    // skipped.
    for (const far of blocks.slice(1)) views.rendered(far, true);
    host.drawn = [];
    views.check();
    expect(host.drawn).toHaveLength(blocks[0].children.length);

    const changed = list.map((row) => (row.id === 150 ? { ...row, text: 'new' } : row));
    // Row 60 stays the same object, so `show` sees no change in it; its block, rows 48 to 95,
    // draws it once reported as rendered. Row 150 is a new object and is drawn at once.
    list[60].text = 'changed in place';
    show(changed);
    expect(host.drawn.filter((id) => id >= blocks[0].children.length)).toEqual([150]);
    expect(texts()[150]).toBe('new');
    views.rendered(blocks[1], false);
    expect(texts()[60]).toBe('changed in place');
  });

  it('draws the far end of a list no second time when a search brings it back', async () => {
    const list = range(400);
    show(list);
    await vi.waitFor(() => expect(texts()[399]).toBe('row 399'));
    show(list.slice(0, 10), list);
    show(list);
    // Blocks hold 48 rows and the first two are made awake, so ids up to 95 are drawn; later
    // blocks start asleep because their rows come back unchanged.
    expect(Math.max(...host.drawn)).toBeLessThan(100);
  });

  it('leaves the focus where it was', () => {
    show(rows(1, 2, 3));
    const focused = place.querySelectorAll('p')[2];
    focused.tabIndex = 0;
    focused.focus();
    // Row 3 moves to the front, and moving an element in the document takes its focus away until
    // `show` gives it back.
    show(rows(3, 2, 1));
    expect(document.activeElement).toBe(focused);
  });
});
