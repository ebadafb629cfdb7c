/*
 * Takes quotes through correction, issue, acceptance and refusal, as the staff and the client see
 * them. The tests begin with weekOfTransfers, which turns a pending quote into twelve lines of
 * 30,10, tied to twelve vehicles, and returns its key. From there the sums can be foretold, 361,20
 * for the whole. The state of a quote goes from 0, pending, through 1, issued, to 2, accepted.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

test.use({ isOtherHand: true });

interface Row {
  idreg: number;
  idServicio: number;
  estado: number;
  idPresupuesto: number;
  total: number;
}

const TRIPS = 12;
const record = (page: Page) => page.locator('app-presupuesto-detail');
const button = (page: Page, name: string) => page.locator(`#${name}PresupuestoButton`);

/** A pending quote of the sample client over a week of transfers. */
async function weekOfTransfers(backend: Backend): Promise<number> {
  const [quote] = (await backend.rows<Row>('presupuestos')).filter(({ estado }) => estado === 0);
  await backend.putRows('presupuestos', { idreg: quote.idreg, idCliente: 1, importeTotal: TRIPS * 30.1 });
  // Keys of trips still below state 4. The set is used up further down, as vehicles are matched
  // with it.
  const open = new Set(
    (await backend.rows<Row>('servicios')).filter(({ estado }) => estado < 4).map(({ idreg }) => idreg),
  );
  const known = (await backend.rows<Row>('detallesPresupuesto')).filter(
    (one) => one.idPresupuesto === quote.idreg,
  );
  // Set.delete is true only when the key was still there, so each trip gives one vehicle: of two
  // with idServicio 7 the second is left out.
  const vehicles = (await backend.rows<Row>('prestaciones')).filter(({ idServicio }) =>
    open.delete(idServicio),
  );
  for (const [index, { idreg }] of vehicles.slice(0, TRIPS).entries()) {
    // Lines that the quote already has are used first. If there are three, the fourth vehicle, at
    // index 3, gets the new key 9003.
    const idDetallePresupuesto = known[index]?.idreg ?? 9000 + index;
    // The link is written on both sides: the vehicle names its line here, and the line names the
    // vehicle in idPrestacion.
    await backend.putRows('prestaciones', { idreg, idDetallePresupuesto });
    await backend.putRows('detallesPresupuesto', {
      ...{ idreg: idDetallePresupuesto, idPresupuesto: quote.idreg, idPrestacion: idreg },
      ...{ concepto: `Traslado ${index + 1}`, cantidad: 1, importeUnitario: 30.1, total: 30.1 },
      fecha: `2031-05-${String(index + 1).padStart(2, '0')} 09:00:00`,
    });
  }
  return quote.idreg;
}

test('a quote of twelve trips is corrected, issued and accepted in a second console', async ({
  page,
  browser,
  backend,
  baseURL,
}) => {
  const id = await weekOfTransfers(backend);
  await signIn(page, 'super');
  await goTo(page, `/presupuesto/${id}`);
  const lines = record(page).locator('.linked-row');
  await expect(lines).toHaveCount(TRIPS);
  await expect(record(page)).toContainText('361,20');

  await lines.first().click();
  await page.locator('app-presupuesto-concepto textarea').fill('Recogida de ponentes');
  await page.locator('app-presupuesto-concepto #saveRowButton').click();
  await expect(lines.first()).toContainText('Recogida de ponentes');
  await lines.last().locator('.remove').click();
  await expect(lines).toHaveCount(TRIPS - 1);
  // One line of 30,10 less: 361,20 becomes 331,10.
  await expect(record(page)).toContainText('331,10');
  // Saved before it is issued, so that the client reads the corrected sum.
  await button(page, 'save').click();
  await button(page, 'emitir').click();
  await expect(record(page)).toHaveCount(0);

  // A page taken straight from the browser has a context of its own, so the client's session does
  // not replace that of the staff.
  const client = await browser.newPage({ baseURL });
  await signIn(client, 'cliente');
  await goTo(client, `/presupuesto/${id}`);
  await expect(record(client)).toContainText('331,10');
  await button(client, 'aceptar').click();
  await expect(record(client)).toHaveCount(0);

  // One's own: first those of this month, then what has become of them.
  await goTo(client, '/mis-presupuestos?idCliente=1');
  const quotes = client.locator('app-presupuestos-list');
  await expect(quotes).toContainText('331,10');
  await quotes.locator('#menuButton').click();
  await client.getByText('Presupuestos aceptados').click();
  await expect(quotes).toContainText(/1\s+presupuestos? aceptados/);
  await expect(quotes).toContainText('331,10');

  await goTo(page, `/presupuesto/${id}`);
  await expect(record(page)).toContainText('Aceptado');
  // An accepted quote offers no further step.
  await expect(page.locator('ion-footer ion-button:visible')).toHaveCount(0);
  const lineOf = (await backend.rows<Row & { idPrestacion: number }>('detallesPresupuesto')).filter(
    (one) => one.idPresupuesto === id,
  );
  // The removed line must be gone from the table too, not only from the screen.
  expect(lineOf).toHaveLength(TRIPS - 1);
  const quoted = new Set(lineOf.map(({ idPrestacion }) => idPrestacion));
  // Acceptance has to reach the vehicles: those named by the remaining lines must have left state
  // 0.
  const vehicles = (await backend.rows<Row>('prestaciones')).filter(({ idreg }) => quoted.has(idreg));
  expect(vehicles.every(({ estado }) => estado > 0)).toBe(true);
});

test('a quote is accepted at the price that was read', async ({ page, backend }) => {
  const id = await weekOfTransfers(backend);
  // Put directly into state 1, the one from which the client can accept.
  await backend.putRows('presupuestos', { idreg: id, estado: 1 });
  await signIn(page, 'cliente');
  await goTo(page, `/presupuesto/${id}`);
  await expect(record(page)).toContainText('361,20');
  // The office makes it dearer, and nobody here hears of it.
  await backend.channel(false);
  // A function, since the state is read twice: after the refused press and after the accepted one.
  const quote = async () => (await backend.rows<Row>('presupuestos')).find(({ idreg }) => idreg === id)!;
  // Quote and line change together, so the sums still agree: eleven lines of 30,10 and one of
  // 60,10 make 391,20.
  await backend.putRows('presupuestos', { idreg: id, importeTotal: 391.2 });
  const [line] = (await backend.rows<Row>('detallesPresupuesto')).filter((one) => one.idPresupuesto === id);
  await backend.putRows('detallesPresupuesto', { idreg: line.idreg, importeUnitario: 60.1, total: 60.1 });
  await button(page, 'aceptar').click();
  await expect(page.getByRole('alertdialog')).toContainText('Los importes han cambiado');
  await page.getByRole('alertdialog').getByRole('button').click();
  await expect(record(page)).toContainText('391,20');
  // The first press accepts nothing. It brings the new price to the screen, and the next press
  // accepts that one.
  expect((await quote()).estado).toBe(1);
  await button(page, 'aceptar').click();
  await expect(record(page)).toHaveCount(0);
  expect((await quote()).estado).toBe(2);
});

test('a refused step is told and loses nothing', async ({ page, backend }) => {
  const id = await weekOfTransfers(backend);
  await signIn(page, 'super');
  await goTo(page, `/presupuesto/${id}`);
  const refusal = { http_code: 409, api_code: 4001, message: 'Ya lo ha emitido otra persona' };
  // Only one attempt is refused, and the dialog has to show the message that came with it.
  await backend.answer({ method: 'PUT', path: 'presupuestos.emitir', status: 409, body: refusal, times: 1 });
  await button(page, 'emitir').click();
  await expect(page.getByRole('alertdialog')).toContainText('Ya lo ha emitido otra persona');
  await page.getByRole('alertdialog').getByRole('button').click();
  // The record stays open with its lines, and the button can be pressed again.
  await expect(record(page).locator('.linked-row')).toHaveCount(TRIPS);
  await expect(button(page, 'emitir')).toBeEnabled();
});
