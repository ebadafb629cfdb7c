import type { ApplicationRef } from '@angular/core';
import type { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { NavController } from '@ionic/angular';
import { people, type Person } from './people';

/** Taken inside the page, where the clock of the driver doesn't count. All times are milliseconds. */
export class Figures {
  private list?: WeakRef<AbstractListComponent<Person>>;
  private readonly pages: WeakRef<object>[] = [];

  constructor(private readonly app: ApplicationRef) {}

  opened(page: object): void {
    this.pages.push(new WeakRef(page));
    if ('selectRow' in page) this.list = new WeakRef(page as AbstractListComponent<Person>);
  }

  private get page(): AbstractListComponent<Person> {
    return this.list!.deref()!;
  }

  /** Until the rows are on the screen. */
  async paint(count: number): Promise<number> {
    await this.load(0);
    const rows = people(count);
    return this.untilPainted(() => this.show(rows));
  }

  /** The same elements, made by hand. */
  async paintPlain(count: number): Promise<number> {
    await this.load(0);
    const rows = people(count);
    const place = document.querySelector('.list-rows')!;
    const box = document.createElement('div');
    box.className = place.className;
    const element = (tag: string, text: string) => {
      const created = document.createElement(tag);
      created.textContent = text;
      return created;
    };
    const time = await this.untilPainted(() => {
      for (const { nombre, apellidos, email, poblacion } of rows) {
        const row = element('div', '');
        row.className = 'list-row';
        const end = element('span', poblacion);
        end.setAttribute('end', '');
        row.append(element('h3', `${nombre} ${apellidos}`), element('p', email), end);
        box.append(row);
      }
      place.parentElement!.append(box);
    });
    box.remove();
    return time;
  }

  async load(count: number): Promise<void> {
    this.show(people(count));
    await nextFrame();
    await nextFrame();
  }

  /** Filtering, ordering and grouping for one more letter. */
  type(text: string): number {
    this.page.match = text;
    return timeOf(() => this.page.ngDoCheck());
  }

  /** What every event costs while nothing has changed. */
  check(): number {
    return (
      timeOf(() => {
        for (let i = 0; i < 300; i++) this.app.tick();
      }) / 300
    );
  }

  /** A turn of the wheel after the other, as fast as the browser draws. */
  async scroll(): Promise<void> {
    const area = await this.page.content!.getScrollElement();
    for (let i = 1; i <= 40; i++) {
      // As far as a hundred rows reach.
      area.scrollTop = (i * 300) % 4200;
      await nextFrame();
    }
    area.scrollTop = 0;
    await nextFrame();
  }

  /** How many rows the page touches when another console changes one of them. */
  async liveChange(): Promise<number> {
    const touched = new Set<Element>();
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes) {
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
    const changed = { ...page.rows[20], email: 'nuevo@quendra.test' };
    page.onWsRowAction({ action: 'update', entity: 'muestras', data: changed });
    await new Promise((resolve) => setTimeout(resolve, 1000));
    observer.disconnect();
    return touched.size;
  }

  /** List, record, and back to the start. */
  async visit(): Promise<void> {
    const nav = this.app.injector.get(NavController);
    await nav.navigateRoot('/muestras-inicio', { animated: false });
    await nav.navigateForward('/muestras', { animated: false });
    await until(() => this.page?.initialized && this.page.rows.length);
    this.page.selectRow(this.page.rows[0]);
    await until(() => location.pathname.startsWith('/muestra/'));
    await nextFrame();
    await nav.navigateRoot('/muestras-inicio', { animated: false });
    await until(() => !document.querySelector('bench-people, bench-person'));
  }

  pagesAlive(): number {
    return this.pages.filter((page) => page.deref()).length;
  }

  private show(rows: Person[]) {
    this.page.query!.rows = rows;
    this.page.rowsChanged();
    this.app.tick();
  }

  private async untilPainted(work: () => void): Promise<number> {
    const start = performance.now();
    work();
    await nextFrame();
    return performance.now() - start;
  }
}

function timeOf(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** After the browser has drawn. */
const nextFrame = () =>
  new Promise<void>((resolve) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(null);
    }),
  );

async function until(condition: () => unknown): Promise<void> {
  while (!condition()) await new Promise((resolve) => setTimeout(resolve, 10));
}
