/*
 * Drives the bench pages from inside the browser and times what they do. Pages hand themselves
 * over through opened when they initialise, and the latest one with a selectRow is the list that
 * the other methods work on. Rows are put straight into that list's query and drawn by a
 * synchronous tick of the application, so a timing starts with data that is already there.
 * Painting is timed until after the next frame, typing and idle checks only for the tick itself. A
 * list has to be open before anything is loaded, timed or changed.
 */
import type { ApplicationRef } from '@angular/core';
import type { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { iconFile } from '@core/util/icon-file';
import { NavController } from '@ionic/angular';
import { people, type Person } from './people';
import { type Trip, trips } from './trips';

/** Taken inside the page, where the clock of the driver doesn't count. All times are milliseconds. */
export class Figures {
  /**
   * Weak, because a strong reference would itself keep the list in memory and spoil the count of
   * pagesAlive.
   */
  private list?: WeakRef<AbstractListComponent<Person>>;
  /**
   * Grows by one entry for each opened page and is never pruned; entries whose page has been
   * collected simply answer undefined.
   */
  private readonly pages: WeakRef<object>[] = [];

  constructor(private readonly app: ApplicationRef) {}

  /**
   * The pages call this from their ngOnInit.
   */
  opened(page: object): void {
    this.pages.push(new WeakRef(page));
    // A page without selectRow, such as a record, is only counted, so the list opened before it
    // stays the one that is driven.
    if ('selectRow' in page) this.list = new WeakRef(page as AbstractListComponent<Person>);
  }

  /**
   * Picks both the sample data and the hand-made drawing, so it has to agree with the plural name
   * in the schema of the trips.
   */
  private get isTrips(): boolean {
    return this.page.entity.plural === 'viajes';
  }
  private sample(count: number): Person[] {
    return this.isTrips ? (trips(count) as never) : people(count);
  }

  /**
   * Throws while no list has been opened. Once the list has been collected it answers undefined in
   * spite of its type, hence the optional chaining in visit.
   */
  private get page(): AbstractListComponent<Person> {
    return this.list!.deref()!;
  }

  /** Until the rows are on the screen. */
  async paint(count: number): Promise<number> {
    // Starting from an empty list makes the rows new ones, and waiting for it keeps the clearing
    // out of the time.
    await this.load(0);
    const rows = this.sample(count);
    return this.untilPainted(() => this.show(rows));
  }

  /** The same elements, made by hand. */
  async paintPlain(count: number): Promise<number> {
    await this.load(0);
    const rows = this.sample(count);
    // Class and inline style are copied to the box, so that the hand-made rows get the layout
    // which these give to the real ones.
    const place = document.querySelector('.list-rows')!;
    const box = document.createElement('div');
    box.className = place.className;
    box.style.cssText = place.getAttribute('style') ?? '';
    const draw = this.isTrips ? plainTrip : plainPerson;
    const time = await this.untilPainted(() => {
      // The lines gather in a box outside the document, which is attached once at the end, so the
      // browser lays them out in one go.
      for (const row of rows) {
        const line = element('div', '');
        line.className = 'list-row';
        line.append(...draw(row as never));
        box.append(line);
      }
      place.parentElement!.append(box);
    });
    // Taken away after the clock has stopped; left in place, its rows would also match the
    // selectors that liveChange and rush use.
    box.remove();
    return time;
  }

  async load(count: number): Promise<void> {
    this.show(this.sample(count));
    await nextFrame();
    await nextFrame();
  }

  /** Filtering, ordering, grouping and drawing for one more letter. */
  type(text: string): number {
    // Assigned before the clock starts, so only the work that happens within the tick is counted.
    this.page.search.match = text;
    return timeOf(() => this.app.tick());
  }

  /** What every event costs while nothing has changed. */
  check(): number {
    return (
      timeOf(() => {
        // One idle tick can be too short for the browser's clock, so 300 are averaged: 60 ms in
        // all means 0.2 ms each.
        for (let i = 0; i < 300; i++) this.app.tick();
      }) / 300
    );
  }

  /** A turn of the wheel after the other, as fast as the browser draws. */
  async scroll(turns: number): Promise<void> {
    const area = await this.page.content!.getScrollElement();
    // Turn 13 stands at 3900 and turn 14 at 4200 % 4200 = 0, so a long run jumps back to the top
    // instead of stopping at an end.
    for (let i = 1; i <= turns; i++) {
      // As far as a hundred rows reach.
      area.scrollTop = (i * 300) % 4200;
      // Without a frame in between, the browser would merge the positions and draw only the last.
      await nextFrame();
    }
    area.scrollTop = 0;
    await nextFrame();
  }

  /** How many rows the page touches when another console changes one of them. */
  async liveChange(): Promise<number> {
    // Rows that are still being drawn would otherwise count as touched.
    await atRest();
    const touched = new Set<Element>();
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes) {
        // A text node has no closest, so the search starts at its parent. Changes outside a row,
        // such as adding one to the container, find no row and don't count.
        const row = (target instanceof Element ? target : target.parentElement)?.closest('.list-row');
        if (row) touched.add(row);
      }
    });
    observer.observe(document.querySelector('.list-rows')!, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
    });
    const { page } = this;
    // The number after the underscore is the idreg: an id ending in _17 gives 17.
    const id = Number(document.querySelectorAll('.list-row')[5].id.split('_')[1]);
    // A copy, so the list's own row stays as it was. One field belongs to people and the other to
    // trips, which gives either list something to change.
    const changed = {
      ...page.rows.find(({ idreg }) => idreg === id)!,
      email: 'nuevo@quendra.test',
      conductor: 'Nadie',
    };
    page.onWsRowAction({ action: 'update', entity: page.entity.plural, data: changed });
    // Changes that reach the page later than a second after the message are not counted.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    observer.disconnect();
    return touched.size;
  }

  /**
   * What other consoles do on a busy night, for some seconds: trips change, come and go while somebody points at a
   * row. Answers how far it has moved.
   */
  async rush(seconds: number, perSecond: number): Promise<number> {
    const { page } = this;
    const area = await page.content!.getScrollElement();
    // Leaves rows above the view, whose coming and going could push the aimed one.
    area.scrollTop = 3000;
    await atRest();
    const aimed = [...document.querySelectorAll('.list-row')].find(
      (row) => row.getBoundingClientRect().top > 400,
    )!;
    const { x, y } = aimed.getBoundingClientRect();
    const pointer = { bubbles: true, pointerType: 'mouse', clientX: x + 5, clientY: y + 5 };
    aimed.dispatchEvent(new PointerEvent('pointermove', pointer));
    // The aimed row gets no change of its own, so any movement comes from its neighbours.
    const kept = Number(aimed.id.split('_')[1]);
    const tell = (data: object) => page.onWsRowAction({ action: 'update', entity: 'viajes', data } as never);
    const start = performance.now();
    let moved = 0;
    for (let change = 1; change < seconds * perSecond;) {
      // Follows the clock, not the frames: at 20 a second, ten changes are due after half a
      // second, and a slow frame is made up for in the next turn.
      const due = ((performance.now() - start) / 1000) * perSecond;
      for (; change <= due; change++) {
        // The large step scatters the changes in the same way in every run: with 1000 rows, the
        // first three fall on 919, 838 and 757.
        const row = page.rows[(change * 7919) % page.rows.length] as unknown as Trip;
        if (row.idreg === kept) continue;
        // Of ten changes, one brings a trip under a new number, one sends a negated number for a
        // trip that goes, and the others set a state from 0 to 8.
        if (change % 10 === 0) tell({ ...row, idreg: 100_000 + change });
        else if (change % 10 === 5) tell({ idreg: -row.idreg });
        else tell({ ...row, estado: change % 9 });
      }
      await nextFrame();
      // Keeps the largest distance, so a row that jumps and comes back still counts. An element
      // that has left the document measures as zero, which counts as a move too.
      moved = Math.max(moved, Math.abs(aimed.getBoundingClientRect().top - y));
    }
    return moved;
  }

  /** List, record, and back to the start. */
  async visit(): Promise<void> {
    const nav = this.app.injector.get(NavController);
    await nav.navigateRoot('/muestras-inicio', { animated: false });
    await nav.navigateForward('/muestras', { animated: false });
    // The reference may still point to a collected list until the new one has reported itself.
    await until(() => this.page?.initialized && this.page.rows.length);
    this.page.selectRow(this.page.rows[0]);
    await until(() => location.pathname.startsWith('/muestra/'));
    await nextFrame();
    await nav.navigateRoot('/muestras-inicio', { animated: false });
    // Waits for the elements to leave the document, as the end of the navigation alone doesn't
    // prove it.
    await until(() => !document.querySelector('bench-people, bench-person'));
  }

  /**
   * Tells something about leaks only after a garbage collection, which the caller has to bring
   * about.
   */
  pagesAlive(): number {
    return this.pages.filter((page) => page.deref()).length;
  }

  /**
   * The order counts: the rows are set, the list is told, and the tick draws them before this
   * returns.
   */
  private show(rows: Person[]) {
    this.page.query!.rows = rows;
    this.page.rowsChanged();
    this.app.tick();
  }

  /**
   * Includes the wait for the frame, so even tiny work can take some 16 ms on a 60 Hz screen.
   */
  private async untilPainted(work: () => void): Promise<number> {
    const start = performance.now();
    work();
    await nextFrame();
    return performance.now() - start;
  }
}

const element = (tag: string, text: string | number) => {
  const created = document.createElement(tag);
  created.textContent = String(text);
  return created;
};

/**
 * Mirrors the listRow template of PeoplePage; the two have to change together, or the comparison
 * is no longer fair.
 */
function plainPerson({ nombre, apellidos, email, poblacion }: Person): HTMLElement[] {
  const end = element('span', poblacion);
  end.setAttribute('end', '');
  return [element('h3', `${nombre} ${apellidos}`), element('p', email), end];
}

/**
 * Mirrors the row template of TripsPage, except for the client's line, which that shows only on a
 * condition.
 */
function plainTrip(trip: Trip): HTMLElement[] {
  const icon = (name: string) => {
    const created = element('i', '');
    created.className = 'row-icon';
    created.style.setProperty('--icon', `url("${iconFile(name)}")`);
    return created;
  };
  const dot = (color: string) => {
    const created = element('i', '');
    created.className = 'state-dot';
    created.style.color = color;
    return created;
  };
  const needs = element('span', '');
  needs.append(...trip.requisitos.map(icon), String(trip.plazas));
  const parts: [string, HTMLElement][] = [
    ['type', icon(`assets/icon/${trip.tipo}.svg`)],
    ['state', dot('#3880ff')],
    ['hour', element('b', trip.hora)],
    ['car', dot('#d63636')],
    ['from', element('b', trip.origen)],
    ['to', element('span', trip.destino)],
    ['left', element('span', trip.llegando)],
    ['passed', icon('arrow-redo-outline')],
    ['needs', needs],
    ['price', icon(trip.importe)],
    ['driver', element('span', trip.conductor)],
    ['paid', icon(trip.pago)],
    ['number', element('span', trip.idreg)],
  ];
  // Each name is an area of the grid in the tracks of TripsPage; a name unknown there would put
  // the element elsewhere.
  return parts.map(([track, created]) => {
    created.style.gridArea = track;
    return created;
  });
}

/**
 * Only for synchronous work: a promise would be timed up to its creation, not its end.
 */
function timeOf(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** After the browser has drawn. */
const nextFrame = () =>
  new Promise<void>((resolve) =>
    requestAnimationFrame(() => {
      // A frame callback runs before layout and paint. The message is handled as a task of its
      // own, so the promise resolves after them.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(null);
    }),
  );

/** After what can wait has been drawn too. */
const atRest = () =>
  new Promise<void>((resolve) => {
    const rest = () => {
      observer.disconnect();
      resolve();
    };
    // Resolves after 600 ms without an element added or removed; each such change starts the wait
    // again, while attributes don't matter.
    let timer = setTimeout(rest, 600);
    const observer = new MutationObserver(() => {
      clearTimeout(timer);
      timer = setTimeout(rest, 600);
    });
    observer.observe(document.querySelector('.list-rows')!, { subtree: true, childList: true });
  });

/**
 * Looks at once and then every 10 ms, with no time limit: a condition that never holds waits
 * forever.
 */
async function until(condition: () => unknown): Promise<void> {
  while (!condition()) await new Promise((resolve) => setTimeout(resolve, 10));
}
