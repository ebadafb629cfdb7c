/*
 * Turns a trip and the id of one of its vehicles into a receipt. The trip arrives with its
 * vehicles and places nested in it, while the invoice line and the collecting company are looked
 * up in the store. The company heads the paper, followed by the route, the car and the price split
 * into base, IVA and tasas, and `printed` makes the file answer out of that.
 */
import type { Content } from 'pdfmake';
import { cents, fareOf } from '../billing/numbers.ts';
import { euros, printed, text } from '../documents/print.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import type { FileAnswer } from './export.ts';

const PAYMENTS: Readonly<Record<number, string>> = { 1: 'Efectivo', 7: 'TPV', 9: 'Pago por app' };
const VAT = 0.1;

const PLATFORM = 1;
const [BY_PLATFORM, BY_FLEET] = [1, 3];

/** Whoever collects for a vehicle: the platform, the owner of its fleet, or its own company. */
function issuerOf(store: Store, vehicle: Values): Row | undefined {
  const companies = store.table('empresas');
  const own = companies.get(store.table('vehiculos').get(vehicle['idVehiculo'])?.['idEmpresa']);
  if (vehicle['cobro'] === BY_PLATFORM || own?.idreg === PLATFORM) return companies.get(PLATFORM);
  const owner = companies.get(store.table('flotas').get(own?.['idFlota'])?.['idEmpresa']);
  // A fleet without an owner row falls back to the vehicle's own company. The result is undefined
  // when that is missing too, and the heading then reads 'Taxi'.
  return (vehicle['cobro'] === BY_FLEET && owner) || own;
}

const pair = (label: string, value: string, more: object = {}): Content => ({
  columns: [label, { text: value, alignment: 'right' }],
  ...more,
});
const below = (space: number) => ({ margin: [0, space, 0, 0] as [number, number, number, number] });

/** The receipt of one vehicle of a trip. */
export function ticket(store: Store, trip: Values, idPrestacion: number): Promise<FileAnswer> {
  // The id has to be among the trip's vehicles: the cast hides a failed search, and the next
  // statement reads from the result.
  const vehicle = (trip['prestaciones'] as Values[]).find(({ idreg }) => idreg === idPrestacion) as Values;
  const car = vehicle['vehiculo'] as Values | null;
  const company = issuerOf(store, vehicle);
  const place = (end: string) => text((trip[`${end}Ubicacion`] as Values | null)?.['direccion']);
  const line = store.table('detallesFactura').get(vehicle['idDetalleFactura']);
  const { total } = fareOf(vehicle, line);
  const tasas = Number(vehicle['tasas'] ?? 0);
  // Tasas carry no IVA, so they come off first. A total of 57.5 with tasas of 2.5 gives 55 / 1.1 =
  // 50 as base. The IVA row prints what remains, 5, so that the rows add up to the total.
  const base = cents((total - tasas) / (1 + VAT));
  const numero = `${trip['idreg']}-${vehicle['numVehiculo']}`;
  const title = `Servicio ${numero}`;
  return printed(`ticket-${numero}`, {
    title,
    isReceipt: true,
    content: [
      { text: text(company?.['razonSocial']) || 'Taxi', fontSize: 13, bold: true },
      text(company?.['nif']),
      pair(title, text(trip['recogida']).slice(0, 16), below(10)),
      { text: `De: ${place('recogida')}`, ...below(6) },
      `A: ${place('destino')}`,
      pair('Vehículo', text(car?.['matricula']), below(6)),
      pair('Licencia', text(car?.['licencia'])),
      pair('Base imponible', euros(base), below(10)),
      pair('IVA 10 %', euros(total - tasas - base)),
      ...(tasas ? [pair('Tasas', euros(tasas))] : []),
      pair('TOTAL', euros(total), { fontSize: 13, bold: true, ...below(4) }),
      { text: PAYMENTS[Number(vehicle['idPayment'])] ?? '', ...below(4) },
    ],
  });
}
