import { pdf, type PdfLine } from '../documents/pdf.ts';
import type { Values } from '../engine/entity.ts';
import type { FileAnswer } from './export.ts';

const PAYMENTS: Readonly<Record<number, string>> = { 1: 'Efectivo', 7: 'TPV', 9: 'Pago por app' };
const euros = (amount: number) => `${amount.toFixed(2).replace('.', ',')} €`;
const text = (value: unknown) => (value === null || value === undefined ? '' : String(value));

/** The receipt of one vehicle of a trip. */
export function ticket(trip: Values, idPrestacion: number): FileAnswer {
  const vehicle = (trip['prestaciones'] as Values[]).find(({ idreg }) => idreg === idPrestacion) as Values;
  const car = vehicle['vehiculo'] as Values | null;
  const company = car?.['empresa'] as Values | null;
  const place = (end: string) => text((trip[`${end}Ubicacion`] as Values | null)?.['direccion']);
  const net = Number(vehicle['importe']) - Number(vehicle['descuento'] ?? 0);
  const total = net * (1 + Number(vehicle['propina'] ?? 0));
  const lines: PdfLine[] = [
    { text: text(company?.['razonSocial']) || 'Taxi', size: 13, bold: true },
    { text: text(company?.['nif']) },
    { text: `Servicio nº ${trip['idreg']}`, right: text(trip['recogida']).slice(0, 16), above: 10 },
    { text: `De: ${place('recogida')}`, above: 6 },
    { text: `A: ${place('destino')}` },
    { text: 'Vehículo', right: text(car?.['matricula']), above: 6 },
    { text: 'Licencia', right: text(car?.['licencia']) },
    { text: 'Base imponible', right: euros(total / 1.1), above: 10 },
    { text: 'IVA 10 %', right: euros(total - total / 1.1) },
    { text: 'TOTAL', right: euros(total), size: 13, bold: true, above: 4 },
    { text: PAYMENTS[Number(vehicle['idPayment'])] ?? '', above: 4 },
  ];
  return {
    fileName: `ticket-${trip['idreg']}-${vehicle['numVehiculo']}.pdf`,
    fileType: 'application/pdf',
    base64: pdf(lines).toString('base64'),
  };
}
