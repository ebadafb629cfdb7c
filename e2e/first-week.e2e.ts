/*
 * Follows a new fleet through the screens in the order in which its records depend on one another,
 * up to a paid and invoiced trip. The platform's console makes the fleet, its owner with her
 * company, and a referral code; then the owner signs in on a second console and adds vehicle,
 * tariff, price and client before she books. Both consoles talk to the same backend, whose rows
 * supply the ids that the screens don't show. Because each step builds on the records of the ones
 * before, the steps can't be reordered freely. The helpers take the page as an argument, so they
 * serve both consoles.
 */
import type { Page } from '@playwright/test';
import { expect, goTo, otherConsole, PASSWORD, test, signIn, typeCredentials } from './harness';
import { newestTrip } from './people';
import { press, type Row, trip, vehicle } from './trips';

/**
 * Used for the price as well as for the booking: the price applies because both name the same two
 * places.
 */
const [FROM, TO] = ['hotel mirador palamos', 'farmacia palamos'];

/**
 * A record can open above another, as the company does above the driver, so the last visible one
 * is meant.
 */
const record = (page: Page, name: string) => page.locator(`app-${name}-detail:not(.ion-page-hidden)`).last();
/**
 * Most controls carry a formcontrolname, but some inputs sit in a credential-field with a name
 * instead; either is found.
 */
const field = (page: Page, name: string, control: string) =>
  record(page, name)
    .locator(`[formcontrolname=${control}] :is(input, textarea), credential-field[name=${control}] input`)
    .first();
const picked = (page: Page, text: string) => page.locator('ion-modal .list-row', { hasText: text }).first();
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * The screen's tag is derived from the path, so it has to be given when the path has a query or
 * the tag differs, as for 'clientes', which is shown by app-empresas-list.
 */
async function make(page: Page, list: string, screen = `app-${list}-list`): Promise<void> {
  await goTo(page, `/${list}`);
  await page.locator(`${screen}:not(.ion-page-hidden) #createNewRowButton`).click();
}
async function fill(page: Page, name: string, values: Record<string, string>): Promise<void> {
  // Values typed while the form is still waiting could be lost when its data arrives.
  await expect(record(page, name).locator('form')).not.toHaveClass(/waiting/);
  for (const [control, value] of Object.entries(values)) await field(page, name, control).fill(value);
}
async function pick(page: Page, name: string, control: string, text: string): Promise<void> {
  await field(page, name, control).click();
  await picked(page, text).click();
}
/** Finds a place by its name on the map. */
async function place(page: Page, name: string): Promise<void> {
  const map = page.locator('app-pick-map');
  await map.locator('ion-searchbar input').fill(name);
  await map.locator('place-list button', { hasText: 'Palamós' }).first().click();
  await map.locator('#aceptarButton').click();
  // The map must be gone before the next step, or it could lie over the record.
  await expect(map).toHaveCount(0);
}
async function choose(page: Page, name: string, control: string, option: string): Promise<void> {
  await record(page, name).locator(`[formcontrolname=${control}] ion-select`).click();
  // The options open outside the record, so they are looked for on the whole page.
  await page.locator('ion-alert, ion-popover, ion-select-modal').getByText(option, { exact: true }).click();
}
async function save(page: Page, name: string): Promise<void> {
  await record(page, name).locator('#saveRowButton').click();
  // A record that stays open hasn't been saved, so a refusal fails here and not in some later
  // step.
  await expect(record(page, name)).toHaveCount(0);
}

test('somebody who owns a taxi goes from nothing to the first invoice', async ({
  page,
  browser,
  backend,
}) => {
  // The platform lets the new fleet in.
  await signIn(page);
  await make(page, 'flotas');
  await fill(page, 'flota', { nombre: 'Taxi Begur' });
  await record(page, 'flota')
    .locator('link-list', { hasText: 'Áreas' })
    .getByRole('button', { name: 'Añadir' })
    .click();
  await picked(page, 'Baix Empordà').click();
  // The fleet is saved without a company for now: the company needs a fleet to choose, and the
  // fleet gets its company further down.
  await save(page, 'flota');

  // Its owner is made in one go, with the company that isn't there yet.
  await goTo(page, '/conductor/new?idAbstractRole=5');
  const name = { nombre: 'Marta', apellidos: 'Pons Vila' };
  const owner = { ...name, telefono: '611223344', email: 'marta@quendra.test' };
  await fill(page, 'conductor', { ...owner, alias: 'Marta 1' });
  // The password and its repetition get the same value, however many such fields there are.
  for (const input of await record(page, 'conductor').locator('input[type=password]').all())
    await input.fill(PASSWORD);
  await record(page, 'conductor').locator('[formcontrolname=idEmpresa] input').click();
  // The company is made from within the driver's picker, which leaves the half-filled driver open
  // underneath.
  await button(page, 'Añadir nuevo proveedor').click();
  const company = {
    razonSocial: 'Marta Pons',
    nif: '40123456X',
    telefono: owner.telefono,
    email: owner.email,
    direccionFiscal: 'Carrer Nou, 1, Begur',
    cuentaBancaria: '0049 1500 05 1234567892',
  };
  await fill(page, 'empresa-proveedor', company);
  await pick(page, 'empresa-proveedor', 'idFlota', 'Taxi Begur');
  await choose(page, 'empresa-proveedor', 'periodoFacturacion', 'Mensual');
  await save(page, 'empresa-proveedor');
  // Back in the driver, the new company must be chosen already and what was typed before must
  // still be there.
  await expect(record(page, 'conductor').locator('[formcontrolname=idEmpresa]')).toContainText('Marta Pons');
  await expect(field(page, 'conductor', 'nombre')).toHaveValue('Marta');
  await record(page, 'conductor').locator('[formcontrolname=validated] ion-toggle').click();
  await save(page, 'conductor');

  // Whom the fleet belongs to, and the code by which its clients come.
  await goTo(page, '/flotas');
  await page.locator('app-flotas-list .list-row', { hasText: 'Taxi Begur' }).click();
  await pick(page, 'flota', 'idEmpresa', 'Marta Pons');
  await save(page, 'flota');
  await make(page, 'referidos');
  await fill(page, 'referido', { codigoReferido: 'BEGUR' });
  await record(page, 'referido')
    .locator('link-list', { hasText: 'Flotas' })
    .getByRole('button', { name: 'Añadir' })
    .click();
  await picked(page, 'Taxi Begur').click();
  await save(page, 'referido');

  // From here on she works alone.
  const taxi = await otherConsole(browser, { baseURL: backend.url, locale: 'es-ES' });
  await typeCredentials(taxi, 'marta');
  const pin = taxi.locator('app-validation');
  await expect(pin.locator('input')).toHaveCount(2);
  // There are two pins, and each one is asked for before it is filled in.
  for (const part of [0, 1]) {
    await pin.getByRole('button', { name: 'Enviar Pin' }).first().click();
    await pin.locator('input').nth(part).fill('123456');
  }
  await pin.getByRole('button', { name: 'CONFIRMAR' }).click();
  await taxi.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await taxi.locator('app-legal').getByRole('button', { name: 'Aceptar' }).click();
  await taxi.waitForURL('**/home');
  await taxi.locator('#selectUserEstadoConductor').click();
  await taxi
    .locator('ion-popover')
    .getByText(/, disponible$/)
    .first()
    .click();

  // The vehicle comes before the driver's record is opened, since the driver has to choose it
  // there.
  await make(taxi, 'vehiculos');
  await pick(taxi, 'vehiculo', 'idArea', 'Baix Empordà');
  await pick(taxi, 'vehiculo', 'idEmpresa', 'Marta Pons');
  await fill(taxi, 'vehiculo', { matricula: '4821 MKL', descripcion: 'Škoda gris' });
  await save(taxi, 'vehiculo');
  await goTo(taxi, '/conductores');
  await taxi.locator('app-conductores-list .list-row', { hasText: 'Marta' }).click();
  await pick(taxi, 'conductor', 'idVehiculo', 'Škoda');
  await save(taxi, 'conductor');

  // The newest fleet is the last row, and its id is needed for the paths of tariffs and prices.
  const [{ idreg: idFlota }] = (await backend.rows<Row>('flotas')).slice(-1);

  // A tariff holds on the days that are ticked, and a price on the way that it is for.
  await make(taxi, `tarifas?idFlota=${idFlota}`, 'app-tarifas-list');
  await fill(taxi, 'tarifa', { descripcion: 'Siempre' });
  await expect(record(taxi, 'tarifa')).toContainText('No se aplica ningún día');
  for (const day of await record(taxi, 'tarifa').locator('app-checkbox').all()) await day.click();
  await expect(record(taxi, 'tarifa')).not.toContainText('No se aplica ningún día');
  await save(taxi, 'tarifa');
  await make(taxi, `precios-tarifas?idFlota=${idFlota}`, 'app-precios-tarifas-list');
  await record(taxi, 'precio-tarifa').locator('[formcontrolname=idTarifa] input').click();
  await picked(taxi, 'Siempre').click();
  // This picker wants the choice confirmed, unlike those that pick() deals with.
  await button(taxi, 'Aceptar').click();
  await fill(taxi, 'precio-tarifa', { precio: '15' });
  for (const [end, name] of [
    ['Origen', FROM],
    ['Destino', TO],
  ]) {
    await record(taxi, 'precio-tarifa')
      .locator('record-section', { hasText: end })
      .getByText('Dirección', { exact: true })
      .click();
    await place(taxi, name);
  }
  await save(taxi, 'precio-tarifa');

  await make(taxi, 'clientes', 'app-empresas-list');
  await fill(taxi, 'empresa-cliente', { razonSocial: 'Hotel Begur', codigo: 'HB1' });
  // This makes the client pay by tariff, and it is also what a taxi must accept before it can be
  // given the trip.
  await record(taxi, 'empresa-cliente').getByText('Abonado: usa tarifas').click();
  await save(taxi, 'empresa-cliente');

  // The first trip costs what she has set.
  const known = await backend.rows<Row>('servicios');
  const hotel = (await backend.rows<Row>('empresas')).at(-1)!;
  // The booking goes by the client's row, not by the company's, so the row that points to the new
  // company is looked up.
  const client = (await backend.rows<Row>('clientes')).find((one) => one['idEmpresa'] === hotel.idreg)!;
  await goTo(taxi, `/reservar/new/${client.idreg}?tipo=1`);
  const booking = taxi.locator('app-reservar');
  await booking.locator('#nextSlideToRecorrido').click();
  for (const [end, name] of [
    ['recogida', FROM],
    ['destino', TO],
  ]) {
    // The focus has to move on by itself after each choice, because the names are typed without
    // clicking a field.
    await expect(booking.locator(`#${end}`)).toBeFocused();
    await taxi.keyboard.type(name);
    await booking.locator('place-list button').first().click();
  }
  await booking.locator('#nextSlideToConfirmar').click();
  await expect(booking.locator('#fechaRecogida button').first()).toBeFocused();
  // A day ahead, so the trip lies in the future. Months count from 0, hence the 1 added: the fifth
  // of March is typed as '5/3 1830'.
  const date = new Date(Date.now() + 86_400_000);
  await taxi.keyboard.type(`${date.getDate()}/${date.getMonth() + 1} 1830`);
  await taxi.keyboard.press('Enter');
  // The word boundary lets '15' and '15,00' pass but not '150'.
  await expect(booking.locator('.rate input')).toHaveValue(/^15\b/);
  await booking.locator('#saveRowButton').click();
  await taxi.locator('#AlertButtonNo').last().click();
  const id = await newestTrip(backend, known);
  await goTo(taxi, `/servicio/${id}`);
  // The dot stands for whatever single space is set before the euro sign, even one that doesn't
  // break.
  await expect(vehicle(taxi, 1)).toContainText(/15(,00)?.€/);
  await press(taxi, 1, 'Confirmar');
  await press(taxi, 1, 'Asignar');
  const drivers = taxi.locator('ion-modal app-conductores-list');
  // Her taxi doesn't accept subscribers yet, so the list names the requirement, and it is closed
  // without choosing anybody.
  await expect(drivers).toContainText('Requisitos del cliente: Abonado: usa tarifas');
  await taxi.keyboard.press('Escape');
  await expect(drivers).toHaveCount(0);

  // Her taxi takes subscribers from now on.
  await goTo(taxi, '/vehiculos');
  await taxi.locator('app-vehiculos-list .list-row', { hasText: '4821 MKL' }).click();
  // The section is clicked first, then the requirement in it.
  for (const text of ['Requisitos del cliente', 'Abonado: usa tarifas'])
    await record(taxi, 'vehiculo').getByText(text).click();
  await save(taxi, 'vehiculo');
  await goTo(taxi, `/servicio/${id}`);
  await press(taxi, 1, 'Asignar');
  await drivers.locator('.list-row', { hasText: 'Marta' }).click();
  // The order matters: a trip is assigned, then started, then finished, and after that the way of
  // payment is chosen.
  await press(taxi, 1, 'Iniciar');
  await taxi.locator('#AlertButtonYes').last().click();
  await press(taxi, 1, 'Finalizar');
  await press(taxi, 1, 'Efectivo');
  await taxi.locator('#AlertButtonYes').last().click();

  const invoices = (await backend.rows<Row>('facturas')).length;
  await trip(taxi).locator('#facturas_facturarServicio').click();
  await expect(taxi.getByRole('alertdialog')).toBeVisible();
  await button(taxi, 'Aceptar').click();
  // Counting beforehand leaves just the new rows: with 40 invoices before, slice(40) starts at the
  // one made now.
  const [invoice] = (await backend.rows<Row>('facturas')).slice(invoices);
  // The 15 set as the price has to arrive unchanged on the invoice, which goes to the hotel's
  // company.
  expect(invoice).toMatchObject({ importeTotal: 15, idEmpresaReceptora: hotel.idreg });

  // Whoever answers the telephone for her looks after her fleet.
  await goTo(page, '/conductor/new?idAbstractRole=4');
  // The spread comes first, so that the name, telephone and email after it replace hers; the
  // surname stays the same.
  await fill(page, 'conductor', {
    ...owner,
    nombre: 'Pau',
    telefono: '611223355',
    email: 'pau@quendra.test',
  });
  for (const input of await record(page, 'conductor').locator('input[type=password]').all())
    await input.fill(PASSWORD);
  await pick(page, 'conductor', 'idEmpresa', 'Marta Pons');
  // Choosing the company is enough to bring in its fleet; nobody adds it by hand.
  await expect(record(page, 'conductor').locator('link-list')).toContainText('Taxi Begur');
  await save(page, 'conductor');
  const operator = (await backend.rows<Row>('proveedores')).at(-1)!;
  const operated = (await backend.rows<Row>('flotasOperadas')).filter(
    ({ idProveedor }) => idProveedor === operator.idreg,
  );
  // Comparing with a list checks its length too, so one operated fleet is expected, no more.
  expect(operated).toMatchObject([{ idFlota }]);
});
