import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { NumberRound, round } from '../../core/util/number.ts';

/** Each issuer counts by itself, and anew each year: "2027-F1-00012". */
export const prefixOf = (issuer: Row | undefined, emision: unknown): string =>
  `${String(emision).slice(0, 4)}-${issuer?.['prefixNumFactura'] || `${issuer?.idreg}-`}`;

const DIGITS = 5;
export const numberOf = (prefix: string, count: number): string =>
  prefix + String(count).padStart(DIGITS, '0');

/**
 * The first number that an issuer hasn't given yet: a deleted draft leaves no gap, nor does somebody else who bills
 * with the same letters. The platform numbers what it receives itself, whoever has issued it.
 */
export function nextNumber(store: Store, prefix: string, idEmpresaEmisora?: unknown): string {
  const invoices = store.table('facturas');
  const taken = new Set(
    idEmpresaEmisora
      ? invoices.by('idEmpresaEmisora', idEmpresaEmisora).map(({ numero }) => numero)
      : invoices.all().map(({ interno }) => interno),
  );
  let count = 1;
  while (taken.has(numberOf(prefix, count))) count++;
  return numberOf(prefix, count);
}

/** Halves go up, as on paper. */
export const cents = (amount: number): number => NumberRound(amount, 2);
const sum = (lines: readonly Values[], name: string) =>
  cents(lines.reduce((total, line) => total + Number(line[name]), 0));

/**
 * What a vehicle of a trip comes to, in euros, rounded as the console rounds it: the same on every paper. Once it is
 * billed the line says so, which may have been corrected.
 */
export function fareOf(
  vehicle: Values,
  line?: Values,
): Record<'importe' | 'descuento' | 'propina' | 'total', number> {
  const [price, descuento, share] = ['importe', 'descuento', 'propina'].map((name) =>
    Number(vehicle[name] ?? 0),
  );
  const net = price - descuento;
  const charged = round(net * (1 + share));
  const propina = cents(charged - net);
  const total = Number(line?.['total'] ?? charged);
  return { importe: cents(total - propina + descuento), descuento, propina, total };
}

/** The amounts of an invoice: its lines have their VAT in them, or it is reckoned for each rate. */
export function totalsOf(lines: readonly Values[], hasVat: boolean): Values {
  const baseImponible = sum(lines, 'baseImponible');
  const rates = [...new Set(lines.map(({ tipoIva }) => Number(tipoIva)))];
  const vat = rates.map((rate) =>
    cents(
      sum(
        lines.filter(({ tipoIva }) => Number(tipoIva) === rate),
        'baseImponible',
      ) * rate,
    ),
  );
  const importeTotal = hasVat
    ? sum(lines, 'total')
    : cents(vat.reduce((all, one) => all + one, baseImponible));
  return {
    baseImponible,
    importeBase: baseImponible,
    importeTotal,
    tasas: sum(lines, 'tasas'),
  };
}

/** A line from what it comes to. */
export function lineOf(total: number, tipoIva: number, more: Values = {}): Values {
  const cantidad = Number(more['cantidad'] ?? 1);
  const baseImponible = cents(total / (1 + tipoIva));
  const importeIva = cents(total - baseImponible);
  return {
    importeUnitario: cents(baseImponible / cantidad),
    baseImponible,
    importeIva,
    tipoIva,
    total,
    tasas: 0,
    ...more,
  };
}
