/*
 * Exercises `RowViews` on a detached host component that lends its three templates, and judges it
 * by the elements it leaves in a plain `div`. The tests hand in a whole list through `show` or
 * `showGroups`, then read the document, or ask for a row, title or line that may still have to be
 * drawn. What `show` draws itself is there at once, while the rest comes in idle time, so tests of
 * that part have to wait.
 */
import { Component, type TemplateRef, ViewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { EntityRow } from '@core/entity/entity-schema';
import { pause } from '@core/util/pause';
import { type Item, RowViews } from './row-views';

interface Row extends EntityRow {
  text: string;
}

/**
 * `RowViews` takes the first root node of each view as its element, so each template has to begin
 * with its one element.
 */
@Component({
  template: `<ng-template #row let-row
      ><p tabindex="-1">{{ draw(row) }}</p></ng-template
    ><ng-template #title let-group="group"
      ><h2 tabindex="-1">{{ group.key }}</h2></ng-template
    ><ng-template #between><hr /></ng-template>`,
})
class Host {
  /**
   * Static queries are filled when the component is created; no change detection ever runs on this
   * host.
   */
  @ViewChild('row', { static: true }) row!: TemplateRef<Item>;
  @ViewChild('title', { static: true }) title!: TemplateRef<Item>;
  @ViewChild('between', { static: true }) between!: TemplateRef<Item>;
  drawn: unknown[] = [];
  draw({ idreg, text }: Row): string {
    this.drawn.push(idreg);
    return text;
  }
}

/** Without a layout, as here, only the first rows count as near. */
describe('the elements of a long list', () => {
  let host: Host;
  let place: HTMLElement;
  let views: RowViews;
  // Makes new objects with each call, so an element can only be kept by the row's key, not by its
  // identity.
  const rows = (...ids: number[]): Row[] => ids.map((idreg) => ({ idreg, text: `row ${idreg}` }));
  const range = (count: number) => rows(...Array.from({ length: count }, (_, i) => i + 1));
  const texts = () => [...place.querySelectorAll('p')].map((element) => element.textContent);
  // A group with an empty key gets no title, which is how `show` makes a plain list. Without
  // `marked` no row matches, and no line is drawn.
  const showGroups = (groups: Record<string, Row[]>, marked?: number) => {
    host.drawn = [];
    const sections = Object.entries(groups).map(([key, list]) => ({
      group: { key, rows: list, sum: {} },
      isTitled: !!key,
      isFolded: false,
    }));
    views.show(sections, host, ({ idreg }) => idreg === marked);
  };
  const show = (list: Row[], marked?: number) => showGroups({ '': list }, marked);

  beforeEach(() => {
    host = TestBed.createComponent(Host).componentInstance;
    place = document.body.appendChild(document.createElement('div'));
    // Work put off still waits for the idle callback; only then does this run it directly.
    views = new RowViews(place, (work) => work());
  });
  afterEach(() => {
    views.clear();
    place.remove();
  });

  it('keeps each element with its row, in whatever order and group they come', () => {
    show(rows(1, 2, 3, 4));
    const [one, , three] = place.querySelectorAll('p');
    for (const order of [[3, 1, 5], [5, 4, 3, 2, 1], [1], [2, 1, 3]]) {
      show(rows(...order));
      expect(texts()).toEqual(order.map((id) => `row ${id}`));
    }
    // The untitled section is gone, so its rows go to rest and the new groups take the same
    // elements from there.
    showGroups({ a: rows(3), b: rows(2, 1) });
    expect([place.querySelectorAll('p')[0], place.querySelectorAll('p')[2]]).toEqual([three, one]);
  });

  it('touches no other row for the one that comes, goes or changes', () => {
    const list = range(64);
    show(list);
    const watcher = new MutationObserver(() => undefined);
    watcher.observe(place, { subtree: true, childList: true, characterData: true });
    const touched = () => {
      // `takeRecords` empties the queue, so each call tells only what the last `show` did. A
      // changed text has no added or removed nodes, and its target stands for it.
      const nodes = watcher.takeRecords().flatMap(({ addedNodes, removedNodes, target }) => {
        const moved = [...addedNodes, ...removedNodes];
        return moved.length ? moved : [target];
      });
      return [...new Set(nodes.map(({ textContent }) => textContent))];
    };
    const [added] = rows(99);
    show([added, ...list]);
    expect(touched()).toEqual(['row 99']);
    show([added, ...list.slice(0, 30), ...list.slice(31)]);
    expect(touched()).toEqual(['row 31']);
    const changed = [...list];
    changed[40] = { ...changed[40], text: 'new' };
    show([added, ...changed.slice(0, 30), ...changed.slice(31)]);
    expect(touched()).toEqual(['new']);
  });

  it('draws a list of ordinary length as a whole, and of a longer one what is asked for', async () => {
    show(range(300));
    await vi.waitFor(() => expect(texts()).toHaveLength(300));

    const long = range(5000);
    show(long);
    // The 300 rows drawn before keep their blocks, and the 4700 new ones wait in a single block.
    expect(texts().length).toBeLessThan(350);
    expect(views.reach(long[4000])?.textContent).toBe('row 4001');
    expect(views.reach({ idreg: 9999 })).toBeUndefined();

    const last = views.neighbour(undefined, -1)!;
    expect(last.textContent).toBe('row 5000');
    const before = Array.from({ length: 40 }).reduce<HTMLElement>((from) => views.neighbour(from, -1)!, last);
    expect(before.textContent).toBe('row 4960');
  });

  it('has few elements for all that waits, and every row in its place, whatever was reached and searched', async () => {
    const long = range(3000);
    // Each id reached has to pass its own filter, or `reach` finds nothing: 2501 % 3 is 2, and
    // 1400 is 7 * 200.
    const steps: [filter: (id: number) => boolean, reached: number][] = [
      [() => true, 1400],
      [(id) => id % 3 > 0, 2501],
      [(id) => id % 7 === 0, 1400],
      [(id) => id % 7 === 0 || id < 40, 21],
      [(id) => id > 1300, 1401],
      [() => true, 3000],
    ];
    for (const [filter, reached] of steps) {
      const list = long.filter(({ idreg }) => filter(Number(idreg)));
      show(list);
      expect(views.reach(long[reached - 1])?.textContent).toBe(`row ${reached}`);
      const drawn = new Set(texts());
      expect(texts()).toEqual(list.map(({ text }) => text).filter((text) => drawn.has(text)));
      await vi.waitFor(() => {
        const blocks = [...place.querySelectorAll<HTMLElement>('.list-block')];
        expect(blocks.length).toBeLessThan(15);
        // A drawn block has one child for each row, an empty one a height such as `calc(1344 *
        // var(--row))`, whose first number is its row count. In the first step that makes 48 +
        // 1344 + 12 + 1596 = 3000.
        const rowsOf = ({ childElementCount, style }: HTMLElement) =>
          childElementCount || Number(/\d+/.exec(style.height));
        expect(blocks.map(rowsOf).reduce((sum, rows) => sum + rows)).toBe(list.length);
      });
    }
  });

  it('draws no more with each live change than somebody has reached', async () => {
    const long = range(3000);
    show(long);
    views.reach(long[1400]);
    const drawn = texts();
    views.isLive = true;
    for (let change = 0; change < 3; change++) {
      // Only row 1 is a new object, so its block alone is outdated. The pause gives idle work time
      // to run, which must leave the waiting rows alone in a list of more than 600.
      show(long.map((row) => (row.idreg === 1 ? { ...row } : row)));
      await pause(60);
    }
    expect(texts()).toEqual(drawn);
  });

  it('draws the titles of a thousand groups where somebody looks', () => {
    const titles = () => [...place.querySelectorAll('h2')].map((element) => element.textContent);
    const groups = Object.fromEntries(range(1000).map((row) => [`g${row.idreg}`, [row]]));
    showGroups(groups);
    expect(titles()).toEqual(['g1', 'g2', 'g3', 'g4']);
    // Asking for a title draws it without its rows, whereas reaching a row draws its title too.
    expect(views.titleOf('g700')?.nextElementSibling?.className).toBe('list-block');
    views.reach(groups['g900'][0]);
    expect(titles().slice(4)).toEqual(['g700', 'g900']);
  });

  it('goes over titles, and begins with a row', () => {
    showGroups({ a: rows(1), b: rows(2) });
    const way = [views.neighbour(undefined, 1)!];
    for (let i = 0; i < 3; i++) way.push(views.neighbour(way[i], 1)!);
    // The places are a, row 1, b, row 2: the start skips the first title, and a step past the end
    // stays on the last row.
    expect(way.map(({ textContent }) => textContent)).toEqual(['row 1', 'b', 'row 2', 'row 2']);
  });

  it('draws a line between two rows, wherever it goes', () => {
    const before = () => place.querySelector('hr')?.nextElementSibling?.textContent;
    show(range(40), 3);
    expect(before()).toBe('row 3');
    show(range(40), 30);
    // One view serves as the line for the whole list, so marking another row moves it.
    expect([before(), place.querySelectorAll('hr').length]).toEqual(['row 30', 1]);
    show(range(40));
    expect(before()).toBeUndefined();
    show(range(2000), 1500);
    views.reachBetween();
    expect(before()).toBe('row 1500');
  });
});
