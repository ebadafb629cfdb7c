import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

interface Factura {
  idreg: number;
  tipo: number;
  estado: number;
  numero: string;
  idEmpresaEmisora: number;
  idEmpresaReceptora: number;
  importeTotal: number;
  importeIrpf: number;
  pagado: number;
}
interface Detalle {
  idreg: number;
  idFactura: number;
  idPrestacion: number | null;
  numLinea: number;
  concepto: string;
  total: number;
}

// An accountant's screen, with the options beside.
test.use({ viewport: { width: 1920, height: 1080 } });

const [DRAFT, ISSUED, PAID] = [1, 2, 3];
const record = (page: Page) => page.locator('app-factura-detail:not(.ion-page-hidden)').last();
const lines = (page: Page) => record(page).locator('.linked-row');
const total = (page: Page) => record(page).locator('sum-step.total .sum-amount');
const field = (page: Page, name: string) => record(page).locator(`[formcontrolname=${name}] input`);
const editor = (page: Page) => page.locator('app-factura-concepto');
const inLine = (page: Page, name: string) =>
  editor(page).locator(`[formcontrolname=${name}]`).locator('input, textarea').first();
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const list = (page: Page) => page.locator('app-facturas-list:not(.ion-page-hidden)').last();

const invoices = (backend: Backend) => backend.rows<Factura>('facturas');
const invoice = async (backend: Backend, id: number) =>
  (await invoices(backend)).find(({ idreg }) => idreg === id)!;
const first = async (backend: Backend, tipo: number, estado: number) =>
  (await invoices(backend)).find((one) => one.tipo === tipo && one.estado === estado)!;
const linesOf = async (backend: Backend, id: number) =>
  (await backend.rows<Detalle>('detallesFactura'))
    .filter(({ idFactura }) => idFactura === id)
    .sort((a, b) => a.numLinea - b.numLinea);

async function open(page: Page, id: number): Promise<void> {
  await goTo(page, `/factura/${id}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

test('an invoice is written by hand, and its total follows every key', async ({ page, backend }) => {
  // A supplier who withholds fifteen per cent bills the platform.
  const draft = await first(backend, 4, DRAFT);
  await backend.putRows('empresas', { idreg: draft.idEmpresaEmisora, tipoIrpf: 0.15 });
  await signIn(page);
  await open(page, draft.idreg);
  await lines(page).getByRole('button', { name: 'Eliminar' }).focus();
  await page.keyboard.press('Delete');
  await expect(lines(page)).toHaveCount(0);

  await record(page).getByRole('button', { name: 'Añadir' }).click();
  await inLine(page, 'cantidad').fill('4');
  await inLine(page, 'importeUnitario').fill('12,50');
  await expect(total(page)).toHaveText(/^60,50/);
  await inLine(page, 'concepto').fill('Carteles');
  await page.keyboard.press('Enter');
  // The next one stands ready where this one was.
  await expect(inLine(page, 'concepto')).toHaveValue('');
  await inLine(page, 'importeUnitario').fill('100');
  await inLine(page, 'tipoIva').fill('10');
  await inLine(page, 'concepto').fill('Traslado');
  await editor(page).locator('#saveRowButton').click();
  await expect(lines(page)).toHaveText([/Carteles/, /Traslado/]);
  await expect(total(page)).toHaveText(/^170,50/);
  await field(page, 'tipoIrpf').fill('15');
  await expect(total(page)).toHaveText(/^148,00/);

  await lines(page).last().locator('.row-layer').focus();
  await page.keyboard.press('Alt+ArrowUp');
  await expect(lines(page)).toHaveText([/Traslado/, /Carteles/]);
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  expect(await invoice(backend, draft.idreg)).toMatchObject({ importeTotal: 148, importeIrpf: 22.5 });
  expect((await linesOf(backend, draft.idreg)).map(({ concepto }) => concepto)).toEqual([
    'Traslado',
    'Carteles',
  ]);
});

test('a new invoice gets its number, is issued, printed and paid, and back', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/facturas-cobro');
  await page.getByText('Nueva factura de cliente').click();
  await page.locator('ion-modal .list-row', { hasText: 'Taxis Palamós' }).click();
  await page.locator('ion-modal .list-row', { hasText: 'Hotel Montseny' }).click();
  await expect(field(page, 'numero')).toHaveValue(/^2\d{3}-F1-\d{5}$/);
  const numero = await field(page, 'numero').inputValue();
  await record(page).getByRole('button', { name: 'Añadir' }).click();
  await inLine(page, 'importeUnitario').fill('100');
  await inLine(page, 'concepto').fill('Vehículo a disposición');
  await editor(page).locator('#saveRowButton').click();
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  const made = (await invoices(backend)).find((one) => one.numero === numero)!;
  expect(made).toMatchObject({ tipo: 2, estado: DRAFT, importeTotal: 121 });

  // Refused, it stays a draft and says why.
  await open(page, made.idreg);
  const refusal = { http_code: 409, api_code: 409, message: 'Falta el certificado' };
  await backend.answer({ method: 'POST', path: 'facturas.emitir', status: 409, body: refusal, times: 1 });
  const issue = async () => {
    await record(page).locator('#emitirFacturaButton').click();
    await press(page, 'Emitir original');
  };
  await issue();
  await expect(page.getByRole('alertdialog')).toContainText('Falta el certificado');
  await press(page, 'Aceptar');
  await issue();
  await expect(page.getByRole('alertdialog')).toContainText('Proceso completado con éxito');
  await press(page, 'Aceptar');
  await expect(record(page).locator('[formcontrolname=numero] .control-lock')).toBeVisible();
  expect((await invoice(backend, made.idreg)).estado).toBe(ISSUED);

  const [document] = await Promise.all([
    page.waitForEvent('download'),
    page
      .getByText('Imprimir factura', { exact: true })
      .click()
      .then(() => press(page, 'Copia')),
  ]);
  expect(document.suggestedFilename()).toBe(`factura-${numero}.pdf`);

  const received = field(page, 'pagado');
  await received.fill('121');
  await received.press('Tab');
  await expect(record(page).locator('[formcontrolname=estado]')).toContainText('Pagada');
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  expect(await invoice(backend, made.idreg)).toMatchObject({ estado: PAID, pagado: 121 });
});

test('all shown invoices are issued in one request', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/facturas-cobro');
  await expect(list(page).locator('.list-row').first()).toBeVisible();
  const count = (await invoices(backend)).filter((one) => one.estado === DRAFT && one.tipo < 4).length;
  await page.getByText('Emitir facturas', { exact: true }).click();
  await press(page, 'Si');
  await expect(page.getByRole('alertdialog')).toContainText(`Emitidas: ${count}.`);
  await press(page, 'Aceptar');
  expect(await backend.requests('facturas.emitir')).toHaveLength(1);
  await expect(list(page).locator('.state-dot[title=Pendiente]')).toHaveCount(0);
});
