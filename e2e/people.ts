import { type Browser, expect, type Page, test } from '@playwright/test';
import { type Backend, goTo, signIn } from './harness';
import { type Row, trip } from './trips';

/** What somebody reads of a trip, in the words of the screen. */
export interface Seen {
  state: string;
  /** Plates, vehicle by vehicle. */
  taxis: string[];
  /** Amounts, where they are shown. */
  prices: string[];
  from: string;
  to: string;
}

/** Seconds within which everybody has to read the same. */
const SOON_S = 1;

/** Nothing of somebody who looks at something else. */
const read = (page: Page): Promise<Seen | undefined> =>
  page.evaluate(() => {
    const screen = [...document.querySelectorAll('app-servicio-detail:not(.ion-page-hidden)')].at(-1);
    if (!screen) return undefined;
    const text = (element: Element | null | undefined) => (element?.textContent ?? '').trim();
    const all = (selector: string) => [...screen.querySelectorAll(selector)];
    // Clients read a place's name first, the staff its address.
    const ends = all('.route button.value').map((end) => text(end.querySelector('.second, .name')));
    const places = all('.route button.value').map((end) => text(end.querySelector('.second')) || text(end));
    return {
      state: text(screen.querySelector('.head .title')),
      taxis: all('trip-vehicle').map((one) => /\d{4} [A-Z]{3}/.exec(text(one))?.[0] ?? ''),
      prices: all('trip-vehicle .amount').map((one) => text(one).replace(/\s/g, ' ')),
      from: places[0] ?? ends[0] ?? '',
      to: places[1] ?? '',
    };
  });

/** Drivers learn the destination with the trip, and not everybody is told what it costs. */
const shownOf = (seen: Partial<Seen> = {}): Partial<Seen> =>
  Object.fromEntries(Object.entries(seen).filter(([, value]) => value.length));

/** Who drives, and whether he has agreed, is the fleet's own affair: clients read that the trip is confirmed. */
const UNTOLD = ['Asignado', 'Aceptado', 'En camino'];

/** As much of one as the other has. */
const pick = (values: Partial<Seen>, of: Partial<Seen>) =>
  Object.fromEntries(Object.entries(values).filter(([name]) => name in of));

/**
 * Several people at work on the same trips, each with a console of their own: whatever one of them does, the others
 * read at once. With `SHOTS` naming a folder each step leaves a picture of every screen there, for whoever walks along.
 */
export class People<Name extends string> {
  private step = 0;
  /** How long it took after each step until all of them had read it, in seconds. */
  private readonly delays: number[] = [];

  private constructor(private readonly pages: Record<Name, Page>) {}

  /** Signs them in by their accounts: `{ office: 'flota', driver: 'conductor' }`. */
  static async signIn<Name extends string>(
    browser: Browser,
    backend: Backend,
    accounts: Record<Name, string>,
  ): Promise<People<Name>> {
    const entries = Object.entries<string>(accounts).map(async ([name, account]) => {
      const context = await browser.newContext({
        baseURL: backend.url,
        locale: 'es-ES',
        timezoneId: 'Europe/Madrid',
        viewport: { width: 1280, height: 800 },
      });
      const page = await context.newPage();
      // News can wait while somebody is at work.
      const news = page.locator('ion-alert', { hasText: 'Notificaciones recibidas' });
      await page.addLocatorHandler(news, () => news.getByRole('button', { name: 'No' }).click());
      await signIn(page, account);
      return [name, page] as const;
    });
    return new People(Object.fromEntries(await Promise.all(entries)) as Record<Name, Page>);
  }

  /** Somebody's screen. */
  of(name: Name): Page {
    return this.pages[name];
  }

  async open(idServicio: number, ...names: Name[]): Promise<void> {
    const pages = names.length ? names.map((name) => this.pages[name]) : Object.values<Page>(this.pages);
    for (const page of pages) {
      await goTo(page, `/servicio/${idServicio}`);
      await expect(trip(page).locator('.head .title')).toBeVisible();
    }
  }

  /** Does something, after which all who look at the trip have to read this state, and the same of all else. */
  async after(state: string, act: () => Promise<unknown>, expected: Partial<Seen> = {}): Promise<Seen> {
    return test.step(state, async () => {
      await act();
      const since = performance.now();
      let common: Partial<Seen> = {};
      await expect(async () => {
        const looking = Object.entries<Page>(this.pages).map(async ([name, page]) => {
          const seen = shownOf(await read(page));
          return [name, seen] as const;
        });
        const all = await Promise.all(looking);
        common = Object.assign({}, ...all.map(([, seen]) => seen).reverse()) as Partial<Seen>;
        for (const [name, seen] of all) {
          const told = name === 'client' && UNTOLD.includes(state) ? 'Confirmado' : state;
          expect({ name, ...seen }).toEqual({
            name,
            ...pick(common, seen),
            ...pick(expected, seen),
            ...(seen.state && { state: told }),
          });
        }
      }).toPass({ intervals: [50], timeout: 30_000 });
      this.delays.push((performance.now() - since) / 1000);
      await this.shoot(state);
      return common as Seen;
    });
  }

  /** The slowest steps may have met a busy machine: what counts is how long it takes as a rule. */
  inTime(): void {
    const sorted = [...this.delays].sort((a, b) => a - b);
    expect(sorted[Math.floor(sorted.length / 2)], `seconds: ${sorted.join(' ')}`).toBeLessThan(SOON_S);
  }

  private async shoot(what: string): Promise<void> {
    const folder = process.env['SHOTS'];
    if (!folder) return;
    const number = String(++this.step).padStart(2, '0');
    for (const [name, page] of Object.entries<Page>(this.pages))
      await page.screenshot({ path: `${folder}/${test.info().title}/${number} ${what} - ${name}.png` });
  }
}

/** The newest trip, once it is there. */
export async function newestTrip(backend: Backend, known: readonly Row[]): Promise<number> {
  const ids = new Set(known.map(({ idreg }) => idreg));
  let found: Row | undefined;
  await expect
    .poll(async () => (found = (await backend.rows<Row>('servicios')).find(({ idreg }) => !ids.has(idreg))))
    .toBeTruthy();
  return found!.idreg;
}

/** The account of somebody who runs this fleet's office, ready to sign in with. */
export async function officeOf(backend: Backend, idFlota: number): Promise<string> {
  const [users, staff, companies] = await Promise.all(
    ['users', 'proveedores', 'empresas'].map((name) => backend.rows<Row>(name)),
  );
  const own = new Set(companies.filter((one) => one['idFlota'] === idFlota).map(({ idreg }) => idreg));
  const office = users.find(
    (user) =>
      user['idRole'] === 15 &&
      staff.some((one) => one['idUser'] === user.idreg && own.has(Number(one['idEmpresa']))),
  )!;
  const more = { validated: 3, permanentTrusted: 1, banned: null, deleted: null, idLang: 1 };
  await backend.putRows('users', { idreg: office.idreg, ...more, email: `oficina-${idFlota}@quendra.test` });
  return `oficina-${idFlota}`;
}
