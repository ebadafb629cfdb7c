import type { Page } from '@playwright/test';
import type Axe from 'axe-core';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { atRest, expect, goTo, signIn, test } from './harness';
import { chooseTheme, type SeenText, seenTexts, type Theme } from './look';

/** Every screen is looked at once by each of these: theme, language and width differ each time. */
const TOURS: { theme: Theme; locale: string; width: number }[] = [
  { theme: { mode: 'light', name: 'default' }, locale: 'es-ES', width: 1280 },
  { theme: { mode: 'dark', name: 'default' }, locale: 'ca-ES', width: 390 },
  { theme: { mode: 'light', name: 'ocean' }, locale: 'en-GB', width: 1000 },
  { theme: { mode: 'dark', name: 'silver' }, locale: 'es-ES', width: 390 },
];

const FOR_EVERYBODY = ['/login', '/register', '/test-form'];
/** A new page adds its address here. One test looks at each part, so that none has much to do. */
const SCREENS = {
  'the office': [
    ...['/home', '/administracion', '/config', '/legal', '/notificaciones'],
    ...['/usuarios', '/usuario/5', '/roles', '/permissions?idRole=13', '/traducciones', '/traduccion/1'],
    ...['/clientes', '/cliente/36', '/flotas', '/flota/1', '/areas', '/area/1', '/zona-regla/1?idFlota=1'],
  ],
  'the trips': [
    ...['/conductores', '/conductor/10', '/turnos', '/vehiculos', '/vehiculo/1', '/situacion-flota/list'],
    ...['/servicios', '/servicio/COMING/tracking', '/reservar/new/4', '/presupuestos'],
    ...['/facturas-cobro', '/factura/1'],
    ...['/zonas?idFlota=1', '/tarifas', '/cupones', '/paradas', '/mi-perfil'],
  ],
  'other fleets and the telephone': [
    ...['/comisiones?idFlota=1', '/colaboraciones?idFlota=1', '/colaboracion/1?idFlota=1', '/comision/1'],
    ...['/referidos', '/referido/1', '/referido-qr?codigoReferido=COSTABRAVA'],
    ...['/derivados?idFlota=1', '/derivado/1?idFlota=1', '/derivado/new?idFlota=1'],
    ...['/interactions', '/interaction-messages/2', '/telegram/1', '/whatsApp/1', '/call-center'],
  ],
};

const PICTURES = [
  'home/header.jpg',
  'login/header.jpg',
  'perfil/avatar-perfil.png',
  'info-vuelos/arrival.png',
  'info-vuelos/departure.png',
];

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
const spanish = JSON.parse(
  readFileSync(join(import.meta.dirname, '../assets/i18n/es.json'), 'utf8'),
) as object;
const isKey = (text: string) => /^[\w-]+(\.[\w-]+)+$/.test(text) && text.split('.')[0] in spanish;

const IN_FRONT = 'ion-router-outlet > .ion-page:not(.ion-page-hidden)';

/** Icons without a picture: their name leads to no file. */
const blankIcons = (page: Page) =>
  page
    .locator('ion-icon:visible')
    .evaluateAll((icons) =>
      icons.filter(({ shadowRoot }) => !shadowRoot?.querySelector('svg')).map(({ outerHTML }) => outerHTML),
    );

/** What a common accessibility checker objects to. */
async function obstacles(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(checker);
  return page.evaluate(async () => {
    const { violations } = await (globalThis as unknown as { axe: typeof Axe }).axe.run();
    return violations.map(({ id, nodes }) => `${id}: ${nodes[0].html.slice(0, 200)}`);
  });
}

/** Waits until the screen has come to rest, and says what is wrong with it. */
async function findings(page: Page, name: string): Promise<string[]> {
  // A screen that goes on asking, such as the map of an arriving taxi, is looked at all the same.
  await atRest(page, 5_000);
  // For a moment the page before it is still there, and a colour that is changing is no colour.
  await expect(page.locator(IN_FRONT), name).toHaveCount(1);
  await expect(page.locator(':is(#graph, .mermaid:not(svg)):not(.drawn)'), name).toHaveCount(0);
  await page.evaluate(() =>
    Promise.allSettled(
      document
        .getAnimations()
        .filter(({ effect }) => effect?.getComputedTiming().iterations !== Infinity)
        .map(({ finished }) => finished),
    ),
  );
  await expect.poll(() => blankIcons(page), name).toEqual([]);
  // Nor does a text have a ground before the list has scrolled to its place.
  let [before, now]: Buffer[] = [];
  for (let look = 0; look < 10 && !(before && now?.equals(before)); look++) {
    [before, now] = [now, await page.screenshot()];
  }
  const faintOnes = (seen: SeenText[]) => seen.filter(({ contrast, needed }) => contrast < needed);
  let texts = await seenTexts(page);
  // A row that moved between the picture and the reading stood on something else: faint is what stays faint.
  for (let look = 0; look < 2 && faintOnes(texts).length; look++) texts = await seenTexts(page);
  expect(texts.length, name).toBeGreaterThan(1);
  return [
    ...faintOnes(texts).map(
      ({ text, contrast, needed }) => `faint: ${text}: ${contrast.toFixed(1)} of ${needed}`,
    ),
    ...texts.filter(({ cut }) => cut).map(({ text }) => `cut: ${text}`),
    ...texts.filter(({ text }) => isKey(text)).map(({ text }) => `no text: ${text}`),
    ...(await obstacles(page)),
  ];
}

for (const { theme, locale, width } of TOURS) {
  test.describe(`${theme.mode} theme ${theme.name}, ${locale}, ${width} pixels wide`, () => {
    test.use({ locale, viewport: { width, height: 800 } });
    let wrong: Record<string, string[]>;
    const look = async (page: Page, name: string) => {
      const found = await findings(page, name);
      if (found.length) wrong[name] = found;
    };

    test.beforeEach(async ({ page }) => {
      wrong = {};
      await page.goto('/login');
      await expect(page.locator('app-login h1')).toBeVisible();
      await chooseTheme(page, theme);
    });

    test('every text can be read, and everybody finds the way: at the door', async ({ page }) => {
      for (const path of FOR_EVERYBODY) {
        await page.goto(path);
        await look(page, path);
      }
      await page.locator('ion-select').first().click();
      await look(page, 'a choice');
      expect(wrong).toEqual({});

      for (const picture of PICTURES) {
        const answer = await page.request.get(`/assets/themes/${theme.mode}/${theme.name}/${picture}`);
        expect(answer.headers()['content-type'], picture).toMatch(/^image/);
      }
    });

    for (const [part, screens] of Object.entries(SCREENS)) {
      test(`every text can be read, and everybody finds the way: ${part}`, async ({ page, backend }) => {
        // A badge that comes between the picture and the reading would stand on nothing.
        await page.route(/\/api\/.*notifiedUsers/, (route) => route.fulfill({ json: [] }));
        await signIn(page);
        await expect(page.locator(IN_FRONT)).toHaveCount(1);
        const vehicles = await backend.rows<{ idServicio: number; idProveedor: number; estado: number }>(
          'prestaciones',
        );
        const coming = vehicles.find(
          ({ estado, idProveedor }) => idProveedor && (estado === 4 || estado === 5),
        )!;
        for (const path of screens.map((screen) => screen.replace('COMING', `${coming.idServicio}`))) {
          if (!page.url().endsWith(path)) {
            await page.locator(IN_FRONT).evaluate((left) => left.setAttribute('data-left', ''));
            await goTo(page, path);
            await expect(page.locator(`${IN_FRONT}:not([data-left])`), path).toHaveCount(1);
          }
          await look(page, path);
        }
        expect(wrong).toEqual({});
      });
    }
  });
}
