import { defineConfig } from '@playwright/test';
import { findHeadlessBrowser } from '../desktop/browser';

/** The back-end's stand-in writes its times as a server in Spain does. */
process.env['TZ'] = 'Europe/Madrid';

export default defineConfig({
  testDir: '.',
  testMatch: '*.e2e.ts',
  outputDir: '../test-results',
  fullyParallel: true,
  workers: '75%',
  // Limits end what hangs. They measure nothing: the machine may be busy with other things.
  timeout: 300_000,
  expect: { timeout: 30_000 },
  // A busy server gets a second try, and `npm test` names what needed it: most reasons were faults of the console.
  retries: process.env['CI'] ? 1 : 0,
  reporter: 'dot',
  use: {
    viewport: { width: 1280, height: 800 },
    locale: 'es-ES',
    timezoneId: process.env['TZ'],
    screenshot: 'only-on-failure',
    // Recording costs as much as the journey itself; `--trace on` has one for whoever looks for a fault.
    trace: 'on-first-retry',
    launchOptions: { executablePath: findHeadlessBrowser() },
  },
});
