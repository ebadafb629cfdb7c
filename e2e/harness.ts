import {
  type Browser,
  type BrowserContextOptions,
  expect,
  type Page,
  type Request,
  test as base,
} from '@playwright/test';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { USUAL_DELAY } from '../sandbox/http/delay';
import { startSandbox } from '../sandbox/server';

export { expect };

export interface LoggedRequest {
  method: string;
  path: string;
  query: Record<string, string>;
  authorization: string;
  body: unknown;
  at: string;
}

export interface ScriptedAnswer {
  method: string;
  /** Without query. */
  path: string;
  body?: unknown;
  status?: number;
  /** Milliseconds. */
  delay?: number;
  /** Cuts the connection instead of answering. */
  drop?: boolean;
  /** Does what is asked, and cuts the connection in place of the answer. */
  lose?: boolean;
  times?: number;
}

/** The back-end's stand-in as a journey steers it. */
export class Backend {
  constructor(readonly url: string) {}

  private async call<T>(method: string, path: string, body?: unknown): Promise<T> {
    const response = await fetch(`${this.url}/sandbox/${path}`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    if (!response.ok)
      throw new Error(`${method} /sandbox/${path}: ${response.status} ${await response.text()}`);
    const text = await response.text();
    return (text ? JSON.parse(text) : undefined) as T;
  }

  /** Answers take as long as from a real back-end. */
  farAway = () => this.call<void>('POST', 'delay', USUAL_DELAY);
  /** Answers are written as other servers write them. */
  otherHand = () => this.call<void>('POST', 'hand', { other: true });
  reset = () => this.call<void>('POST', 'reset', {});
  /** The requests so far, those of one path when it is given. */
  async requests(path?: string): Promise<LoggedRequest[]> {
    const log = await this.call<LoggedRequest[]>('GET', 'requests');
    return path ? log.filter((request) => request.path.replace(/^\/?(api\/)?/, '') === path) : log;
  }
  faults = () => this.call<string[]>('GET', 'faults');
  forgetRequests = () => this.call<void>('DELETE', 'requests');
  answer = (answer: ScriptedAnswer | ScriptedAnswer[]) => this.call<void>('POST', 'answers', answer);
  forgetAnswers = () => this.call<void>('DELETE', 'answers');
  /** Tells an event as soon as a console listens: what is told before is lost. */
  async emit(event: string, args: unknown[], idUser?: number): Promise<void> {
    const tell = () => this.call<{ heard: number }>('POST', 'emit', { event, args, idUser });
    await expect.poll(async () => (await tell()).heard, `nobody hears ${event}`).toBeGreaterThan(0);
  }
  channel = (up: boolean) => this.call<void>('POST', 'socket', { up });
  /** Lives through so many seconds at once: between two calls time stands still. */
  live = (seconds: number) => this.call<void>('POST', 'time', { step: seconds });
  /** Puts a driver somewhere, or lets them press the red button, as their phone would. */
  driver = (id: number, does: { location?: { lat: number; lng: number }; redButton?: boolean }) =>
    this.call<void>('POST', `driver/${id}`, does);
  /** Somebody rings at an operator's telephone; nothing while there is none. */
  ring = (caller: { idUser: number; from: string; name?: string }) =>
    this.call<{ id: string; linkedId: string }>('POST', 'calls', caller).catch(() => undefined);
  callState = <State>(id: string) => this.call<State>('GET', `calls/${id}`);
  hangUp = (id: string) => this.call<void>('DELETE', `calls/${id}`);
  /** Telephone exchanges fail and come back, all or one. */
  exchange = (up: boolean, serverId?: string) => this.call<void>('POST', 'exchange', { up, serverId });
  /** Whether each extension may be registered by one console alone. */
  oneLine = (oneLine: boolean) => this.call<void>('POST', 'exchange', { oneLine });
  rows = <Row>(plural: string) => this.call<Row[]>('GET', `rows/${plural}`);
  putRows = (plural: string, rows: unknown) => this.call<void>('POST', `rows/${plural}`, rows);
}

/** The built console. */
export const APP = join(import.meta.dirname, '../dist/app');

/** The file that brings a page or window, as an address. A watching builder leaves old ones beside those in use. */
export function codeOf(selector: string): string {
  const used = new Map<string, string>();
  const read = (name: string) => {
    if (used.has(name) || !existsSync(join(APP, name))) return;
    const text = readFileSync(join(APP, name), 'utf8');
    used.set(name, text);
    for (const [file] of text.matchAll(/[\w-]+\.js\b/g)) read(file);
  };
  read('index.html');
  const found = [...used.keys()]
    .sort()
    .find((name) => name !== 'index.html' && used.get(name)!.includes(selector));
  if (!found) throw new Error(`No file in use has '${selector}'.`);
  return `**/${found}`;
}

export const PASSWORD = 'Clave123';

/** Everybody finds that list as a table. */
export async function showAsTable(backend: Backend, settings: string): Promise<void> {
  const blobs = await backend.rows<{ key: string; value: { view: object } }>('blobs');
  const blob = blobs.find(({ key }) => key === settings)!;
  const view = { ...blob.value.view, current: 'list-table' };
  await backend.putRows('blobs', { ...blob, value: { ...blob.value, view } });
}

export async function typeCredentials(page: Page, who: string): Promise<void> {
  await page.goto('/login');
  await page.locator('app-login input[type=email]').fill(`${who}@quendra.test`);
  await page.locator('app-login input[type=password]').fill(PASSWORD);
  await page.keyboard.press('Enter');
}

export async function signIn(page: Page, who = 'super'): Promise<void> {
  await typeCredentials(page, who);
  await page.waitForURL('**/home');
}

/** A console of somebody else's, on the same back-end. */
export const otherConsole = async (browser: Browser, options?: BrowserContextOptions): Promise<Page> =>
  (await browser.newContext(options)).newPage();

/** Goes to another screen of the running console, as the browser's own buttons would. */
export async function goTo(page: Page, path: string): Promise<void> {
  await page.evaluate((to) => {
    history.pushState(null, '', to);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);
}

/** What each page has asked of the back-end and has no answer for, since when. */
const waitingFor = new WeakMap<Page, Map<Request, number>>();
/** One that takes longer may be a line that stays open. */
const LONG_MS = 5_000;
const REST_MS = 500;

/**
 * Waits until the page has had no open question to the back-end for a moment. Playwright's own "networkidle" is said
 * once for each document, and never where one request stays open.
 */
export async function atRest(page: Page, atMostMs = 20_000): Promise<void> {
  const open = waitingFor.get(page) ?? new Map<Request, number>();
  const isAsking = () => [...open.values()].some((since) => Date.now() - since < LONG_MS);
  const end = Date.now() + atMostMs;
  for (let restingSince = Date.now(); Date.now() < end && Date.now() - restingSince < REST_MS;) {
    await page.waitForTimeout(50);
    if (isAsking()) restingSince = Date.now();
  }
}

/** Each worker has a back-end of its own; each test begins with the same sample data. */
export const test = base.extend<
  { backend: Backend; isFarAway: boolean; isOtherHand: boolean; otherConsoles: void },
  { sandboxUrl: string }
>({
  /** `test.use({ isFarAway: true })`: the file's journeys meet the delays of a real back-end. */
  isFarAway: [false, { option: true }],
  /** The same for a back-end that writes its answers in another style; with OTHER_HAND=1 all journeys do. */
  isOtherHand: [!!process.env['OTHER_HAND'], { option: true }],
  sandboxUrl: [
    async ({}, use) => {
      const sandbox = await startSandbox({ port: 0, appDir: APP, strict: true });
      await use(sandbox.url);
      await sandbox.close();
    },
    { scope: 'worker' },
  ],
  baseURL: ({ sandboxUrl }, use) => use(sandboxUrl),
  page: async ({ page }, use) => {
    const open = new Map<Request, number>();
    waitingFor.set(page, open);
    page.on('request', (request) => request.url().includes('/api/') && open.set(request, Date.now()));
    page.on('requestfinished', (request) => open.delete(request));
    page.on('requestfailed', (request) => open.delete(request));
    await use(page);
  },
  /** A console that a test opened beside its own is not there for the next one. */
  otherConsoles: [
    async ({ browser }, use) => {
      await use();
      await Promise.all(browser.contexts().map((context) => context.close()));
    },
    { auto: true },
  ],
  // Also for those that never speak to it: what the test before them has scripted would be theirs.
  backend: [
    async ({ sandboxUrl, isFarAway, isOtherHand }, use) => {
      const backend = new Backend(sandboxUrl);
      await backend.reset();
      if (isFarAway) await backend.farAway();
      if (isOtherHand) await backend.otherHand();
      await use(backend);
      expect(await backend.faults(), 'requests that the contract does not have').toEqual([]);
    },
    { auto: true },
  ],
});
