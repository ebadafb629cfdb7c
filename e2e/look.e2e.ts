/*
 * Opens the app's screens one after the other, before and after signing in, and judges the texts
 * that seenTexts finds on them. tour does the walking and takes the judgement as a callback, so
 * the theme tests can ask about contrast and the language tests about cut texts and raw
 * translation keys. Findings are gathered under the screen's name, and a test passes only if there
 * are none at the end.
 */
import type { Page } from '@playwright/test';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, signIn, test } from './harness';
import { chooseTheme, seenTexts, type SeenText, type Theme } from './look';

const THEMES: Theme[] = [
  { mode: 'light', name: 'default' },
  { mode: 'light', name: 'ocean' },
  { mode: 'dark', name: 'default' },
  { mode: 'dark', name: 'silver' },
];
const OPEN = ['/login', '/register', '/test-form'];
const SIGNED_IN = [
  ...['/home', '/usuarios', '/usuario/5', '/roles', '/permissions?idRole=13'],
  ...['/areas', '/area/1', '/config', '/interaction-messages/2'],
];

const PICTURES = [
  'home/header.jpg',
  'login/header.jpg',
  'perfil/avatar-perfil.png',
  'info-vuelos/arrival.png',
  'info-vuelos/departure.png',
];

const spanish = JSON.parse(
  readFileSync(join(import.meta.dirname, '../assets/i18n/es.json'), 'utf8'),
) as object;
/**
 * A dotted word counts as a key if its first part is a top-level name in the Spanish texts. A
 * price such as 12.50 has the same shape, but would need a top-level name 12 to be reported.
 */
const isKey = (text: string) => /^[\w-]+(\.[\w-]+)+$/.test(text) && text.split('.')[0] in spanish;

/** Icons without a picture: their name leads to no file. */
const blankIcons = (page: Page) =>
  page
    .locator('ion-icon:visible')
    .evaluateAll((icons) =>
      icons.filter(({ shadowRoot }) => !shadowRoot?.querySelector('svg')).map(({ outerHTML }) => outerHTML),
    );

/** Shows every screen and gathers what is wrong with the texts on it. */
async function tour(
  page: Page,
  wrong: (text: SeenText) => string | false,
): Promise<Record<string, string[]>> {
  const findings: Record<string, string[]> = {};
  const look = async (name: string) => {
    await page.waitForLoadState('networkidle');
    // A colour that is still changing is no colour.
    await page.evaluate(() => Promise.allSettled(document.getAnimations().map(({ finished }) => finished)));
    await expect.poll(() => blankIcons(page), name).toEqual([]);
    const texts = await seenTexts(page);
    // A screen that stayed empty would have nothing wrong with it, so it has to show at least two
    // texts.
    expect(texts.length, name).toBeGreaterThan(1);
    const found = texts.map(wrong).filter((finding) => finding !== false);
    if (found.length) findings[name] = found;
  };
  for (const path of OPEN) {
    await page.goto(path);
    await look(path);
  }
  // Still on the last of the open paths, /test-form, whose first select is opened here.
  await page.locator('ion-select').first().click();
  await look('a choice');
  // A badge that comes between the picture and the reading would stand on nothing.
  await page.route(/\/api\/.*notifiedUsers/, (route) => route.fulfill({ json: [] }));
  await signIn(page);
  for (const path of SIGNED_IN) {
    if (!page.url().endsWith(path)) await page.goto(path);
    await look(path);
  }
  return findings;
}

for (const theme of THEMES) {
  test(`every text can be read in the ${theme.mode} theme ${theme.name}`, async ({ page }) => {
    await page.goto('/login');
    await expect(page.locator('app-login h1')).toBeVisible();
    await chooseTheme(page, theme);
    // A text at 4.46 that needs 4.5 is reported, although rounding prints it as 4.5 of 4.5.
    const faint = await tour(
      page,
      ({ text, contrast, needed }) => contrast < needed && `${text}: ${contrast.toFixed(1)} of ${needed}`,
    );
    expect(faint).toEqual({});

    for (const picture of PICTURES) {
      // The type is checked, not the status: a server may answer an unknown path with the app's
      // own HTML page and 200.
      const answer = await page.request.get(`/assets/themes/${theme.mode}/${theme.name}/${picture}`);
      expect(answer.headers()['content-type'], picture).toMatch(/^image/);
    }
  });
}

for (const [locale, width] of [
  ['es-ES', 390],
  ['ca-ES', 390],
  ['en-GB', 1000],
] as const) {
  test.describe(`${locale}, ${width} pixels wide`, () => {
    test.use({ locale, viewport: { width, height: 800 } });
    test('every text is a text, and whole', async ({ page }) => {
      const broken = await tour(page, ({ text, cut }) => (cut || isKey(text)) && text);
      expect(broken).toEqual({});
    });
  });
}
