import { defineConfig } from '@playwright/test';
import { findBrowser } from '../desktop/browser';

/** The back-end's stand-in writes its times as a server in Spain does. */
process.env['TZ'] = 'Europe/Madrid';

export default defineConfig({
  testDir: '.',
  testMatch: '*.e2e.ts',
  outputDir: '../test-results',
  fullyParallel: true,
  workers: process.env['CI'] ? 4 : 3,
  timeout: process.env['CI'] ? 120_000 : 60_000,
  expect: { timeout: process.env['CI'] ? 20_000 : 10_000 },
  // A busy server gets a second try, and `npm test` names what needed it: most reasons were faults of the console.
  retries: process.env['CI'] ? 1 : 0,
  reporter: 'list',
  use: {
    viewport: { width: 1280, height: 800 },
    locale: 'es-ES',
    timezoneId: process.env['TZ'],
    screenshot: 'only-on-failure',
    trace: 'retain-on-failure',
    launchOptions: { executablePath: findBrowser() },
  },
});
