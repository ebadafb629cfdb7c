/*
 * Fails the requests of a screen one at a time and checks that the screen still comes right or
 * admits that something is missing. Each test signs in and notes what '/legal' asks for. Then
 * questionsOf loads a screen undisturbed to learn its requests, read takes its words, and mistaken
 * loads it again once per request with a failure planted for it. Complaints are gathered in one
 * list, so a test reports all its faulty screens together.
 */
import type { Page } from '@playwright/test';
import { atRest, type Backend, expect, signIn, test } from './harness';

const SCREENS = [
  ['/home', '/administracion', '/notificaciones', '/mi-perfil', '/usuarios', '/usuario/5', '/roles'],
  ['/permissions?idRole=13', '/traducciones', '/traduccion/1', '/clientes', '/cliente/36', '/flotas'],
  ['/flota/1', '/areas', '/area/1', '/zona-regla/1?idFlota=1', '/conductor/10'],
  ['/turnos', '/vehiculos', '/vehiculo/1', '/servicios', '/servicio/:id'],
  ['/reservar/new/4', '/presupuestos', '/facturas-cobro', '/factura/1', '/zonas?idFlota=1', '/tarifas'],
  ['/cupones', '/paradas', '/comisiones?idFlota=1', '/colaboraciones?idFlota=1'],
  ['/colaboracion/1?idFlota=1', '/comision/1', '/referidos', '/referido/1'],
  ['/referido-qr?codigoReferido=COSTABRAVA', '/derivados?idFlota=1', '/derivado/1?idFlota=1'],
  ['/interactions', '/interaction-messages/2', '/telegram/1', '/whatsApp/1', '/call-center'],
];

interface Question {
  method: string;
  path: string;
}

const SAID = 'No se ha podido leer';
/**
 * One of these on the screen is enough to count as saying so, whatever else is missing.
 */
const SAYS = new RegExp(`${SAID}|inesperado|no responde|Reintentar`);
const RIGHT_WITHIN_MS = 10_000;
const SETTLED_AFTER_MS = 1_000;

/** What is to be read on the screen, also in its fields. */
const read = (page: Page) =>
  page.evaluate(() => {
    // The text of the network strip is taken out, so that it counts neither as a word of the page
    // nor as an admission.
    const strip = document.querySelector<HTMLElement>('.network')?.innerText ?? '';
    const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
      .filter((field) => field.checkVisibility())
      .map(({ value }) => value);
    return [document.body.innerText.replace(strip, ''), ...fields].join('\n').split(/\s+/).filter(Boolean);
  });

async function questionsOf(page: Page, backend: Backend, path: string): Promise<Question[]> {
  // Forgetting comes before loading, or the requests of the screen before would be counted for
  // this one.
  await backend.forgetRequests();
  await page.goto(path);
  await atRest(page);
  await page.waitForTimeout(SETTLED_AFTER_MS);
  // The prefix goes first, because the filter needs the bare path: '/api/search/x' becomes
  // 'search/x' and is kept even when it isn't a GET.
  const asked = (await backend.requests())
    .map(({ method, path }) => ({ method, path: path.replace(/^\/?(api\/)?/, '') }))
    .filter(({ method, path }) => method === 'GET' || path.startsWith('search/'));
  // The query isn't part of the key, so one path asked with two queries is a single question.
  return [...new Map(asked.map((one) => [`${one.method} ${one.path}`, one])).values()];
}

/** Each question meets one of them on this page, and the other one elsewhere. */
const FAILURES = [{ status: 500, body: { http_code: 500, api_code: 500, message: SAID } }, { drop: true }];

/** Those that show other than before, and don't say why. */
async function mistaken(page: Page, backend: Backend, path: string, ofAll: Question[]): Promise<string[]> {
  const questions = await questionsOf(page, backend, path);
  const whole = await read(page);
  const wrong: string[] = [];
  for (const [index, question] of questions.entries()) {
    // What '/legal' asks too is left out here; '/home' gets an empty list and so tries those
    // requests as well.
    if (ofAll.some((one) => one.path === question.path)) continue;
    // The choice is fixed by path and position: '/areas' has 6 characters, so its first question
    // gets status 500 and its second is dropped, while '/area/1' has 7 and starts with the drop.
    const failure = FAILURES[(path.length + index) % FAILURES.length];
    await backend.answer({ ...question, ...failure, times: 1 });
    await page.goto(path);
    const until = Date.now() + RIGHT_WITHIN_MS;
    let missing: string[];
    do {
      await page.waitForTimeout(100);
      const now = await read(page);
      // Bare numbers and times such as 7 or 12:30 may differ between two loads, so their absence
      // proves nothing.
      missing = whole.filter((word) => !now.includes(word) && !/^\d+(:\d+)?$/.test(word));
      if (SAYS.test(now.join(' '))) missing = [];
    } while (missing.length && Date.now() < until);
    if (missing.length)
      wrong.push(`${path} ${question.path} ${JSON.stringify(failure)}: ${missing.slice(0, 12).join(' ')}`);
    // A failure that the page never met must not wait for the next question.
    await backend.forgetAnswers();
  }
  return wrong;
}

for (const screens of SCREENS) {
  test(`after one failed answer a page is right, or says what is missing: ${screens.join(', ')}`, async ({
    page,
    backend,
  }) => {
    test.setTimeout(300_000);
    await page.setViewportSize({ width: 1400, height: 900 });
    await signIn(page);
    // What every page asks is looked at on the first one.
    const ofAll = await questionsOf(page, backend, '/legal');
    const wrong: string[] = [];
    const [trip] = await backend.rows<{ idreg: number }>('servicios');
    for (const path of screens.map((one) => one.replace(':id', String(trip.idreg))))
      wrong.push(...(await mistaken(page, backend, path, path === '/home' ? [] : ofAll)));
    expect(wrong).toEqual([]);
  });
}
