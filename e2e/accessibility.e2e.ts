/*
 * Walks through the login page, the home screen and a list of paths, runs axe-core inside each of
 * them and gathers what it finds by screen. The comparison comes once, at the end, so a single run
 * reports all screens with findings.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults } from 'axe-core';
import { expect, signIn, test } from './harness';

/**
 * Kept as text because it has to run in the browser page, not in Node.
 */
const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
const SCREENS = [
  '/administracion',
  '/config',
  '/usuarios',
  '/usuario/5',
  '/clientes',
  '/cliente/36',
  '/areas',
  '/area/1',
  '/conductor/10',
  '/turnos',
  '/vehiculos',
  '/vehiculo/1',
  '/flota/1',
  '/zona-regla/1?idFlota=1',
  '/zonas?idFlota=1',
  '/servicios',
  '/reservar/new/4',
  '/legal',
  '/interactions',
  '/interaction-messages/2',
  '/telegram/1',
];

test('a common accessibility checker finds nothing on any screen', async ({ page }) => {
  const findings: Record<string, string[]> = {};
  const look = async (name: string) => {
    await page.waitForLoadState('networkidle');
    // Loading another page discards its globals, so axe is put in again before each run.
    await page.evaluate(checker);
    const { violations } = await page.evaluate(() =>
      (globalThis as unknown as { axe: { run(): Promise<AxeResults> } }).axe.run(),
    );
    const found = violations.map(({ id, nodes }) => `${id}: ${String(nodes[0].target)}`);
    if (found.length) findings[name] = found;
  };
  await page.goto('/login');
  await look('/login');
  await signIn(page);
  await look('/home');
  for (const path of SCREENS) {
    await page.goto(path);
    await look(path);
  }
  expect(findings).toEqual({});
});
