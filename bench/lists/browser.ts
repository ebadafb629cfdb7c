/*
 * Opens the built bench page in a browser and answers its requests from this process. Two made-up
 * origins keep the page and its backend apart: the first gets files from dist/bench, the second
 * generated people and trips. openBench must run first, because the routes it sets are what
 * openPeople, openTrips and openWidgets load their pages through.
 */
import { chromium, type Page } from '@playwright/test';
import { existsSync, readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { environmentOf } from '../../sandbox/http/files';
import { findBrowser } from '../../desktop/browser';
import type { Figures } from './figures';
import { people } from './people';
import { trips } from './trips';
import type { WidgetsPage } from './widgets.page';

const DIST = join(import.meta.dirname, '../../dist/bench');
const ORIGIN = 'https://bench.quendra.test';
const BACKEND = 'https://api.quendra.test';
const TYPES: Record<string, string> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.html': 'text/html',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
};

declare global {
  // Types alone: the page itself has to set both objects, and the bench scripts use them inside
  // evaluate.
  interface Window {
    figures: Figures;
    widgets: WidgetsPage;
  }
}

/** The built bench page in a real browser, without a server: its files and its rows are answered right here. */
export async function openBench(): Promise<{ page: Page; close: () => Promise<void> }> {
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox'],
  });
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  page.on('pageerror', (error) => console.error(error));
  // Set before the first visit, so no request goes looking for the made-up hosts.
  await page.route('**/*', async (route) => {
    const { origin, pathname, searchParams } = new URL(route.request().url());
    // Comes before the origin check, which would look for a file of that name.
    if (pathname === '/assets/environment.json') return route.fulfill({ json: await environmentOf(BACKEND) });
    if (origin === ORIGIN) {
      const file = join(DIST, pathname);
      // A path without an extension, such as /muestras, gets index.html, so the page can choose
      // its view from the path. A missing file gets it too.
      const found = extname(pathname) && existsSync(file) ? file : join(DIST, 'index.html');
      return route.fulfill({ body: readFileSync(found), contentType: TYPES[extname(found)] });
    }
    // The page and the backend differ in origin, and with credentials a browser accepts no
    // asterisk here, so the origin is named.
    const headers = {
      'access-control-allow-origin': ORIGIN,
      'access-control-allow-credentials': 'true',
      'access-control-allow-headers': 'authorization, content-type',
    };
    if (pathname.endsWith('/viajes')) return route.fulfill({ headers, json: trips(100) });
    const rows = people(100);
    // Ids count from 1: id=3 gives rows[2]. Without an id the place is -1, and the answer becomes
    // an empty array.
    const body = pathname.endsWith('/muestras') ? rows : rows[Number(searchParams.get('id')) - 1];
    return route.fulfill({ headers, json: body ?? [] });
  });
  return { page, close: () => browser.close() };
}

export async function openPeople(page: Page): Promise<void> {
  await page.goto(`${ORIGIN}/muestras`);
  await page.waitForSelector('.list-row');
}

export async function openTrips(page: Page): Promise<void> {
  await page.goto(`${ORIGIN}/viajes`);
  await page.waitForSelector('.list-row');
}

export async function openWidgets(page: Page): Promise<void> {
  await page.goto(`${ORIGIN}/piezas`);
  // Waits for the object itself, since callers use window.widgets as soon as this returns.
  await page.waitForFunction(() => window.widgets);
}
