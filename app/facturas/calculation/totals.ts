import { round } from '@core/util/number';
import type { DetalleFactura } from '../factura.model';

/** What an invoice comes to. */
export interface TotalesFactura {
  /** Before the discount. */
  importeBase: number;
  importeDescuento: number;
  baseImponible: number;
  ivas: { tipoIva: number; importeIva: number }[];
  tasas: number;
  importeIrpf: number;
  importeTotal: number;
}

type Amount = 'total' | 'tasas' | 'baseImponible' | 'importeIva';

/** An emptied field counts as nothing, and so does what is no number. */
export const amount = (value: unknown): number => Number(value) || 0;

export const sum = (amounts: readonly unknown[]): number =>
  round(amounts.reduce<number>((total, one) => total + amount(one), 0));

/** Without what is no amount, such as the share of nothing: what stood there before stays. */
export const finite = <Amounts extends object>(amounts: Amounts): Partial<Amounts> =>
  Object.fromEntries(
    Object.entries(amounts).filter(([, value]) => typeof value !== 'number' || Number.isFinite(value)),
  ) as Partial<Amounts>;

/** The totals of an invoice by rate of VAT, each rate where it first occurs. */
export function recalcularFactura(
  lines: readonly DetalleFactura[],
  incluyenIva: boolean,
  tipoIrpf: number,
  descuento: number,
): TotalesFactura {
  const rates = [...new Set(lines.map(({ tipoIva }) => amount(tipoIva)))];
  const groups = rates.map((tipoIva) => {
    const group = lines.filter((line) => amount(line.tipoIva) === tipoIva);
    const of = (name: Amount) => sum(group.map((line) => line[name]));
    return (incluyenIva ? included : excluded)(of, tipoIva, tipoIrpf, descuento);
  });
  const all = (name: Exclude<keyof TotalesFactura, 'ivas'>) =>
    round(groups.reduce((total, group) => total + group[name], 0));
  return {
    importeBase: all('importeBase'),
    importeDescuento: all('importeDescuento'),
    baseImponible: all('baseImponible'),
    ivas: groups.map(({ tipoIva, importeIva }) => ({ tipoIva, importeIva })),
    tasas: all('tasas'),
    importeIrpf: all('importeIrpf'),
    importeTotal: all('importeTotal'),
  };
}

type Group = (of: (name: Amount) => number, tipoIva: number, tipoIrpf: number, descuento: number) => Totals;
type Totals = Omit<TotalesFactura, 'ivas'> & TotalesFactura['ivas'][number];

/** The lines' totals are what is due; the withholding lies in their bases already. */
const included: Group = (of, tipoIva, tipoIrpf, descuento) => {
  const baseImponible = of('baseImponible');
  const importeBase = round(baseImponible / (1 - descuento));
  return {
    tipoIva,
    importeBase,
    baseImponible,
    importeDescuento: round(importeBase * descuento),
    importeIva: of('importeIva'),
    tasas: of('tasas'),
    importeIrpf: round(baseImponible * tipoIrpf),
    importeTotal: of('total'),
  };
};

const excluded: Group = (of, tipoIva, tipoIrpf, descuento) => {
  const [importeBase, tasas] = [of('baseImponible'), of('tasas')];
  const importeDescuento = round(importeBase * descuento);
  const baseImponible = round(importeBase - importeDescuento);
  const importeIva = round(baseImponible * tipoIva);
  const importeIrpf = round(baseImponible * tipoIrpf);
  return {
    tipoIva,
    importeBase,
    importeDescuento,
    baseImponible,
    importeIva,
    tasas,
    importeIrpf,
    importeTotal: round(baseImponible + importeIva + tasas - importeIrpf),
  };
};

/**
 * The totals as their steps lead from base to total. A line of a trip carries its fees and the withholding in its VAT;
 * where they have steps of their own, they aren't counted there a second time. From what was written by hand the
 * withholding is still to be taken off.
 */
export function totalesMostrados(
  totals: TotalesFactura,
  lines: readonly DetalleFactura[],
  incluyenIva: boolean,
  tipoIrpf: number,
): TotalesFactura {
  if (!incluyenIva) return totals;
  const trips = lines.filter(({ idPrestacion }) => !!idPrestacion);
  let carried = 0;
  const ivas = totals.ivas.map(({ tipoIva, importeIva }) => {
    const ofRate = trips.filter((line) => amount(line.tipoIva) === tipoIva);
    const withheld = round(sum(ofRate.map(({ baseImponible }) => baseImponible)) * tipoIrpf);
    carried += withheld;
    return { tipoIva, importeIva: round(importeIva - sum(ofRate.map(({ tasas }) => tasas)) + withheld) };
  });
  return { ...totals, ivas, importeTotal: round(totals.importeTotal - totals.importeIrpf + carried) };
}
