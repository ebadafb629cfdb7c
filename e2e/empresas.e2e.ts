/*
 * Follows client and supplier companies from creation to the people linked to them, as staff and
 * as those people see them. The locators at the top are built on `record`, the company page in
 * view, so the same helpers serve each console passed in. What is typed in Spanish form, such as
 * per cents and phone numbers, is compared with the rows the backend stores. Several steps save
 * and open the record again, because some parts work just on what is already stored.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';

/**
 * Commissions given in per cent are stored as fractions, so 5 % is 0.05. A null share means that
 * the company gets no commission, which is not the same as zero.
 */
interface Empresa {
  idreg: number;
  razonSocial: string;
  telefono: string;
  comisionVariable: number | null;
  comisionFija: number | null;
  observaciones: string | null;
  repartoComision: number | null;
}
/**
 * Ties a company to a user, a referral code or both. A new company starts with a row that has a
 * code and no user, and a removed link stays in the table with `deleted` set.
 */
interface Cliente {
  idreg: number;
  idUser: number | null;
  idEmpresa: number | null;
  idReferido: number | null;
  esAdminEmpresa: number;
  deleted: string | null;
}

const CLARA = 5;
const SECRETARY = 'secretaria@quendra.test';

/**
 * Client and supplier pages share these tests. Pages that Ionic has hidden are left out, and the
 * last of the others is the one on top.
 */
const record = (page: Page) =>
  page
    .locator('app-empresa-cliente-detail, app-empresa-proveedor-detail')
    .and(page.locator(':not(.ion-page-hidden)'))
    .last();
/**
 * Some fields are bound by `formcontrolname` and others sit in a `credential-field` with a plain
 * `name`; either is found.
 */
const row = (page: Page, name: string) =>
  record(page).locator(`[formcontrolname=${name}], credential-field[name=${name}]`);
const field = (page: Page, name: string) => row(page, name).locator('input, textarea').first();
const toggle = (page: Page, name: string) => row(page, name).locator('ion-toggle');
const save = (page: Page) => record(page).locator('#saveRowButton');
/**
 * Exact, because a short name such as "Si" would otherwise match every button whose name has those
 * letters in it.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const people = (page: Page) => record(page).locator('empresa-usuarios .linked-row');

const companies = (backend: Backend) => backend.rows<Empresa>('empresas');
/**
 * The exclamation mark checks nothing at run time: a company that isn't there comes back undefined
 * and fails in the caller.
 */
const named = async (backend: Backend, name: string) =>
  (await companies(backend)).find(({ razonSocial }) => razonSocial === name)!;
/**
 * Keeps the order of the table, on which the caller that takes the last link relies.
 */
const linksOf = async (backend: Backend, idEmpresa: number) =>
  (await backend.rows<Cliente>('clientes')).filter((link) => link.idEmpresa === idEmpresa && !link.deleted);

/**
 * A form that is still waiting could overwrite what is typed into it, so nothing goes on until
 * that class is gone.
 */
async function open(page: Page, path: string): Promise<void> {
  await goTo(page, path);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

/**
 * Options are picked in an alert without a button to confirm, so the click on the option has to be
 * enough.
 */
async function choose(page: Page, name: string, option: string): Promise<void> {
  await row(page, name).locator('ion-select').click();
  await page.locator('ion-alert').getByText(option, { exact: true }).click();
}

/**
 * Returns without waiting for the outcome, so it serves for links that succeed and for those that
 * are refused.
 */
async function link(page: Page, email: string): Promise<void> {
  await record(page).locator('empresa-usuarios .add').click();
  await page.locator('ion-alert input').fill(email);
  await button(page, 'Vincular').click();
}

test('staff make a company with its rules and people, and its administrator works with it alone', async ({
  page,
  backend,
  browser,
}) => {
  await signIn(page);
  await goTo(page, '/clientes');
  await page.locator('app-empresas-list #createNewRowButton').click();
  await page.locator('ion-modal .list-row', { hasText: 'Taxis Palamós' }).click();
  await expect(record(page)).toContainText('Sin código de referido');
  await row(page, 'idReferido').locator('input').click();
  await page.locator('ion-modal .list-row', { hasText: 'PALAMOS' }).click();
  await expect(row(page, 'idReferido')).toContainText('PALAMOS');
  await field(page, 'razonSocial').fill('Hotel Les Roques, S.L.');
  // Typed with prefix, spaces and a hyphen on purpose: it has to be stored as 972314500.
  await field(page, 'telefono').fill('+34 972 31-45 00');

  // Five per cent, not five euros, whichever was tried first.
  await row(page, 'tipoComisionCliente').getByTitle('Comisión fija').click();
  await field(page, 'comisionFija').fill('5');
  await row(page, 'tipoComisionCliente').getByTitle('Comisión variable').click();
  // The 5 typed as a fixed sum doesn't count for the variable kind, so the form can't be saved
  // until a per cent is given.
  await expect(save(page)).toHaveClass(/button-disabled/);
  await field(page, 'comisionVariable').fill('5');
  await field(page, 'comisionVariable').press('Tab');
  await choose(page, 'idCobroComisiones', 'Transferencia');
  await field(page, 'cuentaBancaria').fill('ES9121000418450200051332');
  await save(page).click();
  // The record closes once it is stored; reading the table before that could miss the new company.
  await expect(record(page)).toHaveCount(0);

  const stored = await named(backend, 'Hotel Les Roques, S.L.');
  expect(stored).toMatchObject({ comisionVariable: 0.05, comisionFija: 0, telefono: '972314500' });
  // The chosen code is kept in a link of its own while the company has nobody yet.
  expect(await linksOf(backend, stored.idreg)).toMatchObject([{ idUser: null, idReferido: 1 }]);

  await page.locator('app-empresas-list .list-row', { hasText: 'Les Roques' }).click();
  // 0.05 comes back as "5 %". The pattern takes any white space before the sign, as number formats
  // often put a non-breaking one there.
  await expect(field(page, 'comisionVariable')).toHaveValue(/^5\s%$/);
  await toggle(page, 'pagoDemorado').click();
  await expect(row(page, 'idPagoDemorado')).toContainText('Transferencia');
  await choose(page, 'periodoFacturacion', 'Mensual');
  // With changes still to be saved nobody can be added, hence the save and the second opening
  // before `link`.
  await expect(record(page).locator('empresa-usuarios .add')).toBeDisabled();
  await save(page).click();
  await page.locator('app-empresas-list .list-row', { hasText: 'Les Roques' }).click();
  await link(page, 'cliente@quendra.test');
  await expect(people(page)).toHaveCount(1);
  await people(page).getByRole('button', { name: 'Administrador', exact: true }).click();
  await button(page, 'Si').click();
  // Polled because the change is stored after the click on Si. The person's link also takes over
  // the code that the company was made with.
  await expect
    .poll(async () => (await linksOf(backend, stored.idreg)).at(-1))
    .toMatchObject({
      idUser: CLARA,
      esAdminEmpresa: 1,
      idReferido: 1,
    });

  // Clara finds the company among her own, and no other; what the staff have agreed with her she reads.
  const hers = await otherConsole(browser);
  await signIn(hers, 'cliente');
  await goTo(hers, '/mi-perfil/mis-datos-facturacion?miPerfil=true');
  await expect(hers.locator('app-empresas-list .list-row')).toHaveText([/Hotel Les Roques/]);
  await hers.locator('app-empresas-list .list-row').click();
  await expect(field(hers, 'razonSocial')).toHaveValue('Hotel Les Roques, S.L.');
  await expect(row(hers, 'tipoComisionCliente')).toBeHidden();
  await expect(row(hers, 'idPagoDemorado').locator('.control-lock')).toBeVisible();
  await link(hers, SECRETARY);
  await expect(people(hers)).toHaveCount(2);
  // She may add people but not make them administrators, so neither row has that button.
  await expect(people(hers).getByRole('button', { name: 'Administrador', exact: true })).toHaveCount(0);

  // What the staff may leave out, she has to give.
  await field(hers, 'nif').fill('B17123456');
  await field(hers, 'direccionFiscal').fill('Passeig del Mar, 4, Palamós');
  // Both write at once: each keeps what they type, and sees what the other has stored.
  await field(page, 'observaciones').fill('Llamar a recepción');
  await field(hers, 'email').fill('reservas@lesroques.test');
  await save(hers).click();
  // Her address shows up in the staff's open form without a reload, and the remark typed there
  // survives it. The save that follows then has to store both.
  await expect(field(page, 'email')).toHaveValue('reservas@lesroques.test');
  await expect(field(page, 'observaciones')).toHaveValue('Llamar a recepción');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  expect(await named(backend, 'Hotel Les Roques, S.L.')).toMatchObject({
    email: 'reservas@lesroques.test',
    observaciones: 'Llamar a recepción',
    comisionVariable: 0.05,
  });
});

test('what is refused or lost is told, and members who do not administer a company change nothing', async ({
  page,
  backend,
  browser,
}) => {
  const [secretary] = (await backend.rows<{ idreg: number; email: string }>('users')).filter(
    ({ email }) => email === SECRETARY,
  );
  // The first row of that user gives the company that the rest of the test works on.
  const [own] = (await backend.rows<Cliente>('clientes')).filter(({ idUser }) => idUser === secretary.idreg);
  await signIn(page);
  await open(page, `/cliente/${own.idEmpresa}`);

  await link(page, 'nadie');
  await expect(page.locator('ion-alert')).toContainText('formato reconocible');
  await button(page, 'Aceptar').click();
  // Closing the error leads back to the prompt, so the address is corrected there without clicking
  // the add button again.
  await page.locator('ion-alert input').fill('nadie@quendra.test');
  await button(page, 'Vincular').click();
  await expect(page.locator('ion-alert')).toContainText('No existe ningun usuario');
  await button(page, 'Aceptar').click();

  // The answer gets lost, the company doesn't come twice.
  const before = (await companies(backend)).length;
  // With the fleet in the address there is no fleet to pick first, unlike when the list's button
  // is used.
  await open(page, '/cliente/new?idFlota=1');
  await row(page, 'idReferido').locator('input').click();
  await page.locator('ion-modal .list-row', { hasText: 'PALAMOS' }).click();
  await field(page, 'razonSocial').fill('Bodega Perdida');
  await backend.answer({ method: 'POST', path: 'empresa', lose: true, times: 1 });
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  // One more and not two: the lost answer must lead neither to a second company nor to a record
  // that stays open.
  expect((await companies(backend)).length).toBe(before + 1);

  // Done before she signs in, so that her console starts out with a plain member's rights.
  await backend.putRows('clientes', { idreg: own.idreg, esAdminEmpresa: 0 });
  const hers = await otherConsole(browser);
  await signIn(hers, 'secretaria');
  await open(hers, `/mi-perfil/mis-datos-facturacion/${own.idEmpresa}?miPerfil=true`);
  await expect(record(hers).locator('.locked')).toBeVisible();
  await expect(save(hers)).toHaveCount(0);
  await expect(record(hers).locator('empresa-usuarios')).toHaveCount(0);
});

test('the terms of a supplier are stored to the digit, and its driver reads them', async ({
  page,
  backend,
  browser,
}) => {
  await signIn(page);
  await goTo(page, '/proveedores');
  await page.locator('app-empresas-list #createNewRowButton').click();
  await page.locator('ion-modal .list-row', { hasText: 'Taxis Palamós' }).click();
  await expect(row(page, 'idFlota')).toContainText('Taxis Palamós');
  // The fleet has another owner, who has fees of its own.
  await field(page, 'cuotaFijaFlota').fill('12,50');
  const typed = {
    razonSocial: 'Marc Figueras Mas',
    nif: '40123456A',
    telefono: '972 31 45 00',
    email: 'marc@quendra.test',
    direccionFiscal: 'Carrer Major, 3',
    cuentaBancaria: 'ES9121000418450200051332',
  };
  for (const [name, value] of Object.entries(typed)) await field(page, name).fill(value);
  await choose(page, 'tipo', 'Autónomo');
  await field(page, 'tipoIrpf').fill('7');
  await choose(page, 'periodoFacturacion', 'Mensual');
  await choose(page, 'tipoRepartoComision', 'Reparto específico');
  // A specific share needs its figure before it can be saved.
  await expect(save(page)).toHaveClass(/button-disabled/);
  // Has to arrive as exactly 0.1235, since the comparison below allows no rounding remainder from
  // dividing by a hundred.
  await field(page, 'repartoComision').fill('12,35');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  const stored = await named(backend, typed.razonSocial);
  expect(stored).toMatchObject({
    entidad: 1,
    idFlota: 1,
    repartoComision: 0.1235,
    tipoIrpf: 0.07,
    telefono: '972314500',
    cuotaFijaFlota: 12.5,
  });

  await page.locator('app-empresas-list .list-row', { hasText: typed.razonSocial }).click();
  await expect(field(page, 'repartoComision')).toHaveValue(/^12,35\s%$/);
  // Choosing no commission has to clear the share stored above, and null is expected rather than
  // 0.
  await choose(page, 'tipoRepartoComision', 'No percibe comisiones');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  expect((await named(backend, typed.razonSocial)).repartoComision).toBeNull();

  // User 6 has to be the one that signs in as conductor below, or the company would not be his.
  const [driver] = (await backend.rows<{ idUser: number; idEmpresa: number }>('proveedores')).filter(
    ({ idUser }) => idUser === 6,
  );
  const his = await otherConsole(browser);
  await signIn(his, 'conductor');
  await open(his, `/proveedor/${driver.idEmpresa}`);
  await expect(field(his, 'razonSocial')).toHaveValue('Conrad Duran Mas');
  // The form is filled in but locked, and without a save button he can just read it.
  await expect(record(his).locator('form')).toHaveClass(/locked/);
  await expect(save(his)).toHaveCount(0);
});
