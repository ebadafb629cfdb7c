/*
 * Opens four pages in turn, notes their words while the server answers, and opens them again while
 * requests to the API fail. The page must say so and, once requests pass again, recover those
 * words without a reload.
 */
import type { Page } from '@playwright/test';
import { atRest, expect, goTo, signIn, test } from './harness';

const WHOLE_WITHIN_MS = 20_000;

/** What is to be read on the screen, but for figures that go on. */
const words = async (page: Page): Promise<string[]> =>
  (await page.locator('ion-app').innerText()).split(/\s+/).filter((word) => word && !/\d/.test(word));

for (const path of ['/servicios', '/zonas?idFlota=1', '/situacion-flota/list', '/call-center']) {
  test(`${path}, opened while the server is away, says so and is whole once it is back`, async ({ page }) => {
    await signIn(page);
    await goTo(page, path);
    await atRest(page);
    const whole = await words(page);
    // A full page load drops what the console holds in memory, so the page cannot be filled from
    // the first visit.
    await page.goto('/home');
    await atRest(page);

    const api = /\/api\//;
    let isKnown = false;
    await page.route(api, async (route) => {
      // By the time that the others fail the server is known to be away.
      if (isKnown) await new Promise((resolve) => setTimeout(resolve, 2_000));
      isKnown = true;
      await route.abort().catch(() => undefined);
    });
    await goTo(page, path);
    await expect(page.getByRole('button', { name: 'Reintentar' }).first()).toBeVisible();
    await expect(page.getByText('Todavía no hay nada')).toHaveCount(0);
    await expect(page.getByText('La consola sigue intentándolo').first()).toBeVisible();
    await page.unroute(api);
    const missing = async () => {
      // Compares as a set: order, repeats and extra words do not matter.
      const now = new Set(await words(page));
      return whole.filter((word) => !now.has(word));
    };
    await expect.poll(missing, { timeout: WHOLE_WITHIN_MS }).toEqual([]);
  });
}
