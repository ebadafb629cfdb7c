/*
 * Finds an open trip and its vehicles on the page, and puts a trip of the backend into a known
 * state. `twoVehicles` writes to the tables and returns the trip's `idreg`, by which a test can
 * open it or ask `vehiclesOf` for what is stored.
 */
import type { Page } from '@playwright/test';
import type { Backend } from './harness';

export interface Row {
  idreg: number;
  [column: string]: unknown;
}
export interface Vehicle extends Row {
  estado: number;
  pagada: number;
  importe: number;
  observacionesConductor: string | null;
}

/**
 * Pages left behind may stay in the document, so hidden ones are passed over.
 */
export const trip = (page: Page) => page.locator('app-servicio-detail:not(.ion-page-hidden)').last();
/**
 * `number` counts from 1, while `nth` counts from 0.
 */
export const vehicle = (page: Page, number: number) =>
  trip(page)
    .locator('trip-vehicle')
    .nth(number - 1);
export const press = (page: Page, number: number, name: string) =>
  vehicle(page, number).getByRole('button', { name, exact: true }).click();
export const answer = (page: Page, name: string) =>
  page.locator('ion-alert').getByRole('button', { name, exact: true }).click();

/** A trip of the sample client in two vehicles with drivers, two hours from now; `more` holds for each vehicle. */
export async function twoVehicles(backend: Backend, estado: number, more: object = {}): Promise<number> {
  const all = await backend.rows<Vehicle>('prestaciones');
  const links = await backend.rows<Row>('flotasAsignadas');
  const [drivers, taxis] = [await backend.rows<Row>('proveedores'), await backend.rows<Row>('vehiculos')];
  const companies = await backend.rows<Row>('empresas');
  const own = companies.find((one) => one['idFlota'] === 1)!;
  const ofFleet = drivers.filter((one) => one['esConductor'] && one['idEmpresa'] === own.idreg);
  // The sample data must hold a trip linked to fleet 1 with exactly two vehicles.
  const found = links.find(
    ({ idFlota, idServicio }) =>
      idFlota === 1 && all.filter((one) => one['idServicio'] === idServicio).length === 2,
  )!;
  const idreg = Number(found['idServicio']);
  const vehicles = all.filter((one) => one['idServicio'] === idreg);
  const taxi = taxis.find((one) => one['idEmpresa'] === own.idreg)!;
  // Each vehicle gets its own driver, so the fleet needs at least two. `more` is spread last and
  // so overrides the values above it.
  await backend.putRows(
    'prestaciones',
    vehicles.map((one, index) => ({
      idreg: one.idreg,
      estado,
      pagada: 0,
      idPayment: null,
      importe: 20,
      tipoImporte: 1,
      cargoPasajero: 0,
      idDetalleFactura: null,
      idDetallePresupuesto: null,
      idProveedor: ofFleet[index].idreg,
      idVehiculo: taxi.idreg,
      ...more,
    })),
  );
  // With `estado` 8 the pickup lies two hours back instead of ahead.
  const at = new Date(Date.now() + (estado === 8 ? -2 : 2) * 3_600_000);
  // The Swedish format gives `YYYY-MM-DD HH:mm:ss`, and the cut at 16 drops the seconds. The fixed
  // zone makes the result independent of the machine's own.
  const recogida = at.toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' }).slice(0, 16);
  await backend.putRows('servicios', { idreg, idCliente: 1, tipo: 1, estado, recogida, llegada: null });
  return idreg;
}

export const vehiclesOf = async (backend: Backend, idServicio: number) =>
  (await backend.rows<Vehicle>('prestaciones')).filter((one) => one['idServicio'] === idServicio);
