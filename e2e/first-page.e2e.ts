/*
 * Runs the lists against a sandbox with 3000 rows, where the first page of a hundred can't stand
 * for the whole. Most tests work out the right answer from the backend's rows and compare it with
 * the count line, the rows or the sums on the screen. The sandbox belongs to the worker, so its
 * tests share one set of data, and rows put in by one of them may be met by those after it. The
 * locators at the top look at the visible page's list, and bare and holds imitate the search, so
 * that expected and shown results are matched alike.
 */
import type { Page } from '@playwright/test';
import { startSandbox } from '../sandbox/server';
import { APP, type Backend, expect, goTo, showAsTable, signIn, test as base } from './harness';

/** With as many people, companies and invoices as a real fleet has: no list is all on its first page. */
const test = base.extend<object, { sandboxUrl: string }>({
  sandboxUrl: [
    async ({}, use) => {
      // Port 0 lets the system choose a free one, so that several workers can run side by side.
      const sandbox = await startSandbox({ port: 0, appDir: APP, strict: true, rows: 3000 });
      await use(sandbox.url);
      await sandbox.close();
    },
    { scope: 'worker' },
  ],
});

/** Room for the list's menu beside it. */
test.use({ viewport: { width: 1680, height: 900 } });

interface User {
  idreg: number;
  nombre: string;
  apellidos: string;
  email: string;
  telefono: string;
  deleted: string | null;
  banned: string | null;
}

/**
 * Pages left behind stay in the document but hidden, so the list is looked for in the last one
 * that shows.
 */
const list = (page: Page) => page.locator('.ion-page:not(.ion-page-hidden) list-frame').last();
const rows = (page: Page) => list(page).locator('.list-row');
const search = (page: Page) => list(page).locator('ion-searchbar input');
const results = (page: Page) => list(page).locator('results-line');
/**
 * Accents are split from their letters and dropped: 'Palamós' becomes 'palamos'. Null and
 * undefined become an empty text.
 */
const bare = (text: unknown) =>
  String(text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();
/**
 * The words may be spread over several values: 'marta quendra' holds when one is in the name and
 * the other in the email.
 */
const holds = (words: string, ...values: unknown[]) =>
  bare(words)
    .split(' ')
    .every((word) => values.some((value) => bare(value).includes(word)));
const fullName = ({ nombre, apellidos }: User) => `${nombre} ${apellidos}`;

async function living(backend: Backend): Promise<User[]> {
  return (await backend.rows<User>('users')).filter(({ deleted }) => !deleted);
}

test('a list tells of all that there is, not of its first page', async ({ page, backend }) => {
  const users = await living(backend);
  await showAsTable(backend, 'usuariosListSettings');
  await signIn(page);
  await goTo(page, '/usuarios');
  await expect(results(page)).toContainText('100 usuarios');
  // Some of them are here, most aren't.
  const found = users.filter((user) => holds('casals', fullName(user), user.email));
  expect(found.length).toBeGreaterThan(20);
  await search(page).pressSequentially('casals');
  await expect(results(page)).toContainText(`${found.length} usuarios con casals`);
  await expect(rows(page)).toHaveCount(found.length);

  // As it is printed on a card, and as an exchange has it.
  const { telefono } = found[0];
  // Nine digits are cut into 3, 2, 2 and 2: 612345678 becomes '+34 612 34 56 78'. Both ways of
  // writing must find the number that is stored without a prefix.
  const spaced = `+34 ${telefono.replace(/(...)(..)(..)(..)/, '$1 $2 $3 $4')}`;
  for (const number of [spaced, `0034${telefono}`]) {
    await search(page).fill(number);
    await expect(rows(page)).toHaveCount(1);
    await expect(rows(page).locator('.filtered')).toHaveText(telefono);
  }
  await search(page).fill('');
  await expect(results(page)).toContainText('100 usuarios');

  // The last name of all, not the last one of the first page.
  const title = list(page).locator('list-title', { hasText: 'Nombre y apellidos' });
  await title.click();
  await title.click();
  // Sorted from the end of the alphabet, to match the order after the second click on the title.
  const names = users.map(fullName).sort((a, b) => (bare(a) < bare(b) ? 1 : -1));
  // The names shown are sorted again in the same way, so the test is about which hundred are
  // there, not about their exact order on the screen.
  const shown = async () =>
    (await rows(page).locator('b').allTextContents())
      .map((name) => name.trim())
      .sort((a, b) => (bare(a) < bare(b) ? 1 : -1));
  await expect.poll(shown).toEqual(names.slice(0, 100));

  // A number that may grow says so, and what is folded away leaves room for the rest.
  const titles = list(page).locator('.list-divider');
  await expect(titles.first()).toContainText(/\d\+/);
  const asked = async () => (await backend.requests('users')).length;
  const before = await asked();
  // The titles are counted anew in each round, since folding can bring in more of them. Those
  // already folded are passed over, because a click would open them again.
  for (let i = 0; i < (await titles.count()); i++) {
    if ((await titles.nth(i).getAttribute('aria-expanded')) === 'true') await titles.nth(i).click();
  }
  // More requests than before show that the list has fetched further rows for the room it gained.
  await expect.poll(asked).toBeGreaterThan(before);
});

for (const [path, word] of [
  ['/clientes', 'sant'],
  ['/proveedores', 'rovira'],
  ['/facturas-cobro', 'hotel'],
  ['/facturas-pago', 'taxis'],
  ['/comisiones', 'taxis'],
  ['/colaboraciones', 'taxis'],
  ['/presupuestos', 'hotel'],
]) {
  test(`${path} says how many there are with "${word}"`, async ({ page, backend }) => {
    await signIn(page);
    await goTo(page, path);
    // Whatever it opens with, all its rows are meant.
    await expect(results(page)).toContainText(/\d/);
    if (await results(page).getByRole('button').isEnabled()) await results(page).getByRole('button').click();
    await search(page).fill(word);
    await page.keyboard.press('Enter');
    await expect(results(page)).toContainText(`con ${word}`);
    // Without a progress bar the search has been answered, so the last request with a limit is the
    // one behind the count on the screen.
    await expect(list(page).locator('ion-progress-bar')).toHaveCount(0);
    const asked = (await backend.requests()).findLast(({ query }) => 'limit' in query)!;
    // The same request without its limit and offset gives all the matches, and their number is
    // what the page has to tell.
    const { limit: _limit, offset: _offset, ...query } = asked.query;
    const all = await fetch(`${backend.url}/${asked.path.replace(/^\//, '')}?${new URLSearchParams(query)}`, {
      method: asked.method,
      headers: { authorization: asked.authorization, 'content-type': 'application/json' },
      body: JSON.stringify(asked.body),
    });
    const { length } = (await all.json()) as unknown[];
    expect(length).toBeGreaterThan(0);
    // All of them, or so many pages.
    const told = length > 100 ? `(${length} |\\d+00 .*pág. \\d+$)` : `${length} `;
    await expect(results(page)).toContainText(new RegExp(`^\\s*${told}`));
  });
}

test('Enter takes the only one there is, and never one of several', async ({ page, backend }) => {
  const [fleet] = await backend.rows<{ idreg: number; nombre: string }>('flotas');
  // The 120 in between put Xavier and both Zoes beyond the first hundred, so a search among loaded
  // rows alone would find just Abril.
  const names = [
    'Abril Roquer',
    ...Array.from({ length: 120 }, (_, i) => `Cliente ${i}`),
    'Xavier Roquer',
    'Zoe Roquer',
    'Zoe Roquer',
  ];
  const company = { tipo: 1, entidad: 2, idFlota: fleet.idreg, telefono: '972000000' };
  // The position ends up in the nif: the two Zoes stand at 122 and 123 and get B17122 and B17123,
  // by which they can be told apart.
  await backend.putRows(
    'empresas',
    names.map((razonSocial, i) => ({ ...company, idreg: 90_000 + i, razonSocial, nif: `B17${i}` })),
  );
  await signIn(page);
  await goTo(page, '/facturas-cobro');
  await page.getByText('Nueva factura de cliente').click();
  const picker = page.locator('ion-modal app-empresas-list').last();
  await expect(picker.locator('.list-row').first()).toBeVisible();
  // The picker asks for the fleet first. Its name leaves one row, so Enter takes it and the
  // companies come next.
  await page.keyboard.type(bare(fleet.nombre));
  await page.keyboard.press('Enter');
  await expect(picker.locator('.list-row').first()).toContainText('Abril Roquer');
  await page.keyboard.type('roquer');
  // Four names match, so this Enter must leave the picker open with all of them.
  await page.keyboard.press('Enter');
  await expect(picker.locator('h3')).toHaveText([
    'Abril Roquer',
    'Xavier Roquer',
    'Zoe Roquer',
    'Zoe Roquer',
  ]);
  // Nothing but the name was searched, and two have the same.
  await expect(picker.locator('.list-row', { hasText: 'Zoe' })).toContainText(['B17122', 'B17123']);
  await expect(picker.locator('.list-row', { hasText: 'Xavier' })).not.toContainText('B17');
  // This is added to what stands there, making 'roquer xa'. Xavier alone matches, and Enter now
  // closes the picker.
  await page.keyboard.type(' xa');
  await page.keyboard.press('Enter');
  await expect(picker).toHaveCount(0);
  await expect(page.locator('app-factura-detail')).toContainText('Xavier Roquer');
});

test('what a fleet is owed is the sum of all, and stands there only when it is', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/comisiones');
  await expect(results(page)).toContainText('mes actual');
  // The list opens on the current month; the button lifts that, and the sums below need all the
  // rows.
  await results(page).getByRole('button').click();
  const all = await backend.rows<{ total: number; comision: number; idEmpresaReceptora: number }>(
    'comisiones',
  );
  await expect(results(page)).toContainText(`${all.length} comisiones`);
  const titles = list(page).locator('.list-divider');
  // Rows whose comision is zero or empty add nothing to what is owed.
  const owed = all.reduce((sum, { comision, total }) => sum + (comision ? total : 0), 0);
  // Folded, all of them are in sight.
  const fleets = new Set(all.map(({ idEmpresaReceptora }) => idEmpresaReceptora)).size;
  for (let at = 0; at < fleets; at++) {
    await titles.nth(at).click();
    // Waiting for the fold keeps the positions of the titles steady before the next one is
    // clicked.
    await expect(titles.nth(at)).toHaveAttribute('aria-expanded', 'false');
  }
  // Dropping all but the digits turns '1.234,50 €' into 123450 cents, which holds as long as two
  // decimals are shown. The expected total is rounded to cents as well, since adding fractions
  // leaves tiny errors.
  const sums = (await titles.locator('.sum').allTextContents()).map((text) =>
    Number(text.replace(/\D/g, '')),
  );
  expect(sums.reduce((sum, cents) => sum + cents, 0)).toBe(Math.round(owed * 100));
});

test('the history of a client is what they have travelled, and leads back', async ({ page, backend }) => {
  interface Trip {
    idreg: number;
    idCliente: number;
    tipo: number;
    recogida: string;
  }
  // The day in UTC as text. Dates written year first sort as text, so a plain comparison finds the
  // trips before today.
  const today = new Date().toISOString().slice(0, 10);
  const trips = await backend.rows<Trip>('servicios');
  const links = await backend.rows<{ idreg: number; idUser: number; idEmpresa: number | null }>('clientes');
  const users = await living(backend);
  const over = (link: { idreg: number }) =>
    trips.filter(
      ({ idCliente, tipo, recogida }) => idCliente === link.idreg && tipo <= 2 && recogida < today,
    );
  // A user with several client links could have a history from more than one of them, so one with
  // a single link and at least three past trips is taken.
  const own = links.find(
    ({ idreg, idUser }) =>
      idreg > 1 && over({ idreg }).length > 2 && links.filter((link) => link.idUser === idUser).length === 1,
  )!;
  const user = users.find(({ idreg }) => idreg === own.idUser)!;
  await signIn(page);
  await goTo(page, `/usuario/${user.idreg}`);
  await page.getByText('Historial de servicios del cliente').click();
  await expect(results(page)).toContainText(`de ${fullName(user)}`);
  for (const { idreg } of over(own))
    await expect(rows(page).filter({ hasText: String(idreg) })).not.toHaveCount(0);
  // Earlier pages may still be in the document with a back button of their own, hence the last
  // one.
  await page.getByRole('button', { name: 'Atrás' }).last().click();
  await page.waitForURL(`**/usuario/${user.idreg}`);
});
