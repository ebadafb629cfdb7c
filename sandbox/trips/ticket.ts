import type { Content } from 'pdfmake';
import { euros, printed, text } from '../documents/print.ts';
import type { Values } from '../engine/entity.ts';
import type { FileAnswer } from './export.ts';

const PAYMENTS: Readonly<Record<number, string>> = { 1: 'Efectivo', 7: 'TPV', 9: 'Pago por app' };

const pair = (label: string, value: string, more: object = {}): Content => ({
  columns: [label, { text: value, alignment: 'right' }],
  ...more,
});
const below = (space: number) => ({ margin: [0, space, 0, 0] as [number, number, number, number] });

/** The receipt of one vehicle of a trip. */
export function ticket(trip: Values, idPrestacion: number): Promise<FileAnswer> {
  const vehicle = (trip['prestaciones'] as Values[]).find(({ idreg }) => idreg === idPrestacion) as Values;
  const car = vehicle['vehiculo'] as Values | null;
  const company = car?.['empresa'] as Values | null;
  const place = (end: string) => text((trip[`${end}Ubicacion`] as Values | null)?.['direccion']);
  const net = Number(vehicle['importe']) - Number(vehicle['descuento'] ?? 0);
  const total = net * (1 + Number(vehicle['propina'] ?? 0));
  const title = `Servicio ${trip['idreg']}`;
  return printed(`ticket-${trip['idreg']}-${vehicle['numVehiculo']}`, {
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
      pair('Base imponible', euros(total / 1.1), below(10)),
      pair('IVA 10 %', euros(total - total / 1.1)),
      pair('TOTAL', euros(total), { fontSize: 13, bold: true, ...below(4) }),
      { text: PAYMENTS[Number(vehicle['idPayment'])] ?? '', ...below(4) },
    ],
  });
}
