import { totalPrestacion } from '@app/servicios/reglas/prices';
import type { Servicio } from '@app/servicios/servicio.model';
import { IMPORTE_PRECIO_CERRADO } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { round } from '@core/util/number';
import { minuteText, secondText, timeOf } from '@core/util/timestamp';
import type { DetalleFactura, Factura, PrestacionFacturada } from '../factura.model';
import { amount, finite } from './totals';

/** The VAT of trips, and of everything else. */
const IVA_SERVICIOS = 0.1;
const IVA_GENERAL = 0.21;

type Trip = Pick<Servicio, 'recogida' | 'recogidaUbicacion' | 'destinoUbicacion'>;

export interface LineasOptions {
  idFactura?: number | typeof NEW;
  tipoIva?: number;
  tipoIrpf?: number;
  /** Shown with the line. */
  embedPrestacion?: boolean;
  numLinea?: number;
  /** Of all vehicles, where they don't bring their own. */
  servicio?: Trip;
  now: Date;
  /** Of a translation key. */
  text: (key: string) => string;
}

/** One line for each vehicle of a trip, with VAT and withholding taken out of what was charged. */
export function createDetallesFactura(
  prestaciones: readonly PrestacionFacturada[],
  options: LineasOptions,
): DetalleFactura[] {
  const { idFactura = NEW, tipoIva = IVA_SERVICIOS, tipoIrpf = 0, numLinea = 1 } = options;
  const { embedPrestacion, now, servicio, text } = options;
  const created = minuteText(now);
  return prestaciones.map((prestacion, index) => {
    const total = totalPrestacion(prestacion);
    const tasas = amount(prestacion.tasas);
    const base = baseOfTotal(total, tipoIva, tasas, tipoIrpf);
    const { recogida } = servicio ?? prestacion.servicio ?? {};
    return {
      idreg: NEW,
      idFactura,
      idPrestacion: prestacion.idreg as number,
      numLinea: numLinea + index,
      fecha: recogida ? secondText(new Date(timeOf(recogida))) : null,
      concepto: buildConceptoPrestacion(prestacion, servicio, text),
      cantidad: 1,
      importeUnitario: base,
      baseImponible: base,
      tipoIva,
      // Fees and withholding are in it, too.
      importeIva: round(total - base),
      total,
      tasas,
      created,
      updated: created,
      ...(embedPrestacion && { prestacion }),
    };
  });
}

/** "Servicio taxímetro. Carrer Major, 1 - Estació. Licencia: 12" */
export function buildConceptoPrestacion(
  prestacion: PrestacionFacturada,
  servicio: Trip | undefined,
  text: (key: string) => string,
): string {
  const trip = prestacion.servicio ?? servicio;
  const isFixed = prestacion.tipoImporte === IMPORTE_PRECIO_CERRADO;
  const kind = isFixed
    ? `${text('prestacion.servicioPrecioCerrado')} (T3)`
    : text('prestacion.servicioTaximetro');
  const [from, to] = [trip?.recogidaUbicacion, trip?.destinoUbicacion].map((place) => place?.direccion ?? '');
  const licence = `${text('vehiculo.licencia')}: ${prestacion.vehiculo?.['licencia'] ?? ''}`;
  const discount = amount(prestacion.descuento) > 0 ? `, ${text('cuponesUsers.conDescuentos')}` : '';
  return `${kind}. ${from} - ${to}. ${licence}${discount}`;
}

/** A line to be written by hand. */
export function newDetalle(
  { idreg, detallesIncluyenIva }: Pick<Factura, 'idreg' | 'detallesIncluyenIva'>,
  numLinea: number,
  now: Date,
): DetalleFactura {
  const moment = minuteText(now);
  return {
    idreg: NEW,
    idFactura: idreg as number | typeof NEW,
    idPrestacion: null,
    numLinea,
    fecha: moment,
    concepto: '',
    cantidad: 1,
    importeUnitario: 0,
    baseImponible: 0,
    tipoIva: detallesIncluyenIva ? IVA_SERVICIOS : IVA_GENERAL,
    importeIva: 0,
    total: 0,
    tasas: 0,
    created: moment,
    updated: moment,
  };
}

type Editable = Pick<DetalleFactura, 'cantidad' | 'importeUnitario' | 'tipoIva' | 'total'>;
type Given = { [Name in keyof Editable | 'idPrestacion' | 'tasas']?: unknown };

/** What an invoice says of all its lines. */
export interface LineTerms {
  /** Their totals have the VAT in them. */
  incluyeIva: boolean;
  tipoIrpf: number;
}
export const termsOf = ({ detallesIncluyenIva, tipoIrpf, empresaEmisora }: Partial<Factura>): LineTerms => ({
  incluyeIva: !!detallesIncluyenIva,
  tipoIrpf: amount(tipoIrpf ?? empresaEmisora?.tipoIrpf),
});

/** What is charged for a vehicle has its fees and the withholding in it, too. */
const baseOfTotal = (total: number, tipoIva: number, tasas = 0, tipoIrpf = 0): number =>
  round((total - tasas) / (1 + tipoIva - tipoIrpf));

/** What follows in a line from the field that is being typed in: that one is never rewritten. */
export function recalcularLinea(
  line: Given,
  { incluyeIva, tipoIrpf }: LineTerms,
  changed?: keyof Editable,
): Partial<DetalleFactura> {
  const cantidad = line.cantidad == null ? 1 : amount(line.cantidad);
  const rate = (usual: number) => (line.tipoIva == null ? usual : amount(line.tipoIva));
  let follows: Partial<DetalleFactura>;
  if (incluyeIva) {
    const total = amount(line.total);
    const inTrips = line.idPrestacion ? ([amount(line.tasas), tipoIrpf] as const) : [];
    const baseImponible = baseOfTotal(total, rate(IVA_SERVICIOS), ...inTrips);
    follows = {
      baseImponible,
      importeIva: round(total - baseImponible),
      importeUnitario: round(baseImponible / cantidad),
    };
  } else {
    const baseImponible = round(cantidad * amount(line.importeUnitario));
    const importeIva = round(baseImponible * rate(IVA_GENERAL));
    follows = { baseImponible, importeIva, total: round(baseImponible + importeIva) };
  }
  if (changed) delete follows[changed];
  return finite(follows);
}

/** The lines under another withholding: it lies in what is charged for vehicles, and not in what is written by hand. */
export const withTerms = (lines: readonly DetalleFactura[], terms: LineTerms): DetalleFactura[] =>
  lines.map((line) =>
    line.idPrestacion && terms.incluyeIva ? { ...line, ...recalcularLinea(line, terms) } : line,
  );
