import {
  FACTURA_EMITIDA,
  FACTURA_IMPAGADA,
  FACTURA_PAGADA,
  FACTURA_PENDIENTE,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_PROVEEDOR_APP,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import { PAGO_PASARELA } from '@core/constants/payments';
import type { Choice } from '@core/controls/choice';
import type { ApiSearchClause, ClauseValue } from '@core/entity/clauses';
import { NEW } from '@core/entity/entity-schema';
import { sentAsStored } from '@core/entity/added-up';
import type { FieldRule } from '@core/pages/detail/field-rules';
import { shownRows } from '@core/pages/detail/own-rows';
import { differsFromPristine } from '@core/pages/detail/pristine';
import { isKept, isRemoved } from '@core/util/rows';
import {
  amount,
  finite,
  recalcularFactura,
  totalesMostrados,
  type TotalesFactura,
} from '../calculation/totals';
import {
  calculateVencimiento,
  hasCheque,
  isCuentaBancariaEmisoraRequired,
  isCuentaBancariaReceptoraRequired,
} from '../calculation/due-date';
import type { DetalleFactura, Factura } from '../factura.model';

/** An invoice, and who looks at it. */
export interface FacturaSituation {
  row: Factura;
  isCliente: boolean;
  /** Works for a fleet or for the call center. */
  isStaff: boolean;
  /** Administrators, super users and supervisors. */
  isManager: boolean;
  /** Other people's: it can only be read. */
  isForeign: boolean;
  /** Permissions, by the last part of their names. */
  may: (name: 'delete' | 'emitir' | 'edit.pagado' | 'edit.createNewDetalle') => boolean;
  /** The received amount is being typed: nothing is decided by half a number. */
  isTypingPagado: boolean;
  formasPago: readonly Choice[];
}

type Rule = (of: FacturaSituation) => boolean;

export const isEmitida = ({ estado }: Pick<Factura, 'estado'>): boolean => Number(estado) > FACTURA_PENDIENTE;
/** Its number is known outside: it keeps it, and stays. */
export const hasGoneOut = (row: Pick<Factura, 'estado' | 'emitida'>): boolean =>
  !!row.emitida || isEmitida(row);
export const isPagada = ({ estado, pagado, importeTotal }: Factura): boolean =>
  Number(estado) === FACTURA_PAGADA && amount(pagado) >= amount(importeTotal);
/** Lines of an invoice to a client have their VAT in them. */
export const receptorCliente = ({ tipo }: Pick<Factura, 'tipo'>): boolean =>
  tipo === TIPO_FACTURA_APP_CLIENTE || tipo === TIPO_FACTURA_PROVEEDOR_CLIENTE;
/** The issuer's share goes to the tax office. */
export const isTipoIrpfRequired = ({ empresaEmisora }: Pick<Factura, 'empresaEmisora'>): boolean =>
  amount(empresaEmisora?.tipoIrpf) > 0;
/** Lines that bill a vehicle of a trip. */
const detallesAsociados = ({ detalles }: Pick<Factura, 'detalles'>): DetalleFactura[] =>
  shownRows(detalles).filter(({ idPrestacion }) => !!idPrestacion);

const issued: Rule = ({ row }) => isEmitida(row);
const numbered: Rule = ({ row }) => hasGoneOut(row);
const paid: Rule = ({ row, isTypingPagado }) => !isTypingPagado && isPagada(row);

export const FACTURA = {
  interno: {
    shown: ({ row, isCliente }) =>
      !isCliente && row.tipo === TIPO_FACTURA_PROVEEDOR_APP && row.idreg !== NEW && !isEmitida(row),
    fixed: numbered,
  },
  numero: { fixed: numbered, required: true },
  estado: { fixed: (of) => paid(of) && !of.isManager },
  idPayment: {
    fixed: ({ row }) => isEmitida(row) || (receptorCliente(row) && detallesAsociados(row).length > 0),
    required: true,
    offers: ({ formasPago }) => formasPago,
  },
  emision: { fixed: issued },
  vencimiento: { fixed: paid },
  vencimientoCheque: { shown: ({ row }) => hasCheque(row.idPayment), fixed: paid },
  cuentaBancariaEmisora: {
    shown: ({ row }) => isCuentaBancariaEmisoraRequired(row.idPayment),
    fixed: () => true,
  },
  cuentaBancariaReceptora: {
    shown: ({ row }) => isCuentaBancariaReceptoraRequired(row.idPayment),
    fixed: () => true,
  },
  tipoIrpf: {
    shown: ({ row }) => isTipoIrpfRequired(row) && shownRows(row.detalles).length > 0,
    fixed: issued,
    required: true,
  },
  // What nobody has made by hand is paid when it comes.
  pagado: {
    shown: ({ row }) => !!row.creador,
    fixed: (of) => !issued(of) || paid(of) || !of.may('edit.pagado'),
  },
  // Whoever can't write any isn't asked to.
  observaciones: {
    shown: (of) =>
      isLocked(of) ? !!of.row.observaciones : of.isStaff || of.row.tipo === TIPO_FACTURA_PROVEEDOR_CLIENTE,
  },
} satisfies Record<string, FieldRule<FacturaSituation>>;

/** Clients, and whoever has nothing to do with the issuer, change nothing. */
export const isLocked: Rule = ({ isCliente, isForeign }) => isCliente || isForeign;

export interface LineRights {
  /** Vehicles of trips can be put on it. */
  associate: boolean;
  add: boolean;
  edit: boolean;
}

export function lineRights(of: FacturaSituation): LineRights {
  const edit = !isLocked(of) && !isEmitida(of.row);
  return {
    associate: edit && of.isManager && !receptorCliente(of.row),
    add: edit && of.may('edit.createNewDetalle'),
    edit,
  };
}

/** The one thing to be done now: save while there is something to save, else issue what is ready for it. */
export function nextStep(of: FacturaSituation, isTouched: boolean): 'save' | 'issue' | undefined {
  if (!of.isStaff || isLocked(of)) return undefined;
  if (of.row.idreg === NEW || isTouched || isEmitida(of.row)) return 'save';
  return of.may('emitir') ? 'issue' : undefined;
}

/**
 * Money that has come in pays an invoice, and money that is taken back doesn't. An unpaid one is paid only by what has
 * come in since: what the bank sends back is set so by hand, and was received all the same.
 */
export function stateByPayment({ estado, pagado, importeTotal }: Factura, stored?: Factura | null): number {
  const [received, due] = [Math.abs(amount(pagado)), Math.abs(amount(importeTotal))];
  if (!received) return estado;
  const isNew = amount(stored?.pagado) !== amount(pagado);
  const isOpen = estado === FACTURA_EMITIDA || (estado === FACTURA_IMPAGADA && isNew);
  if (isOpen && received >= due) return FACTURA_PAGADA;
  if (estado !== FACTURA_PAGADA || received >= due) return estado;
  return stored?.estado === FACTURA_IMPAGADA ? FACTURA_IMPAGADA : FACTURA_EMITIDA;
}

/**
 * What has come in, by the state that was chosen: all of it where that is "paid", and for whoever thinks better of it
 * what stood there. Nothing where the received amount says so itself.
 */
export function paidByState(before: Factura, now: Factura, stood: number | undefined): number | undefined {
  const [received, due] = [amount(now.pagado), amount(now.importeTotal)];
  if (now.estado === before.estado) return undefined;
  if (now.estado === FACTURA_PAGADA) return Math.abs(received) < Math.abs(due) ? due : undefined;
  return before.estado === FACTURA_PAGADA && received === due ? stood : undefined;
}

interface Operator {
  idEmpresa?: number | null;
  flotasOperadas?: { idFlota?: unknown; flota?: { idreg: number } | null }[];
}
export const fleetsOf = ({ flotasOperadas = [] }: Operator): number[] =>
  flotasOperadas.map(({ idFlota, flota }) => Number(idFlota ?? flota?.idreg)).filter(Boolean);

/** Who may change an invoice: the platform, its issuer, and whoever operates the issuer's fleet. */
export function isForeign(
  { idEmpresaEmisora, empresaEmisora }: Pick<Factura, 'idEmpresaEmisora' | 'empresaEmisora'>,
  user: { isSuper: boolean; proveedor?: Operator | null },
): boolean {
  if (user.isSuper) return false;
  const { idEmpresa } = user.proveedor ?? {};
  const fleet = empresaEmisora?.idFlota;
  const operates = !!fleet && fleetsOf(user.proveedor ?? {}).includes(fleet);
  return !operates && !(idEmpresa && idEmpresa === idEmpresaEmisora);
}

/** What follows in other fields from the one that has just been changed. */
export function consequences(before: Factura, now: Factura, row: Factura): Partial<Factura> {
  if (now.idPayment !== before.idPayment) {
    const { empresaEmisora, empresaReceptora } = row;
    return {
      cuentaBancariaEmisora:
        (isCuentaBancariaEmisoraRequired(now.idPayment) && empresaEmisora?.cuentaBancaria) || null,
      cuentaBancariaReceptora:
        (isCuentaBancariaReceptoraRequired(now.idPayment) && empresaReceptora?.cuentaBancaria) || null,
    };
  }
  if (now.emision !== before.emision && !isEmitida(now))
    return { vencimiento: calculateVencimiento({ ...row, emision: now.emision }) };
  return {};
}

export const yearOf = ({ emision }: Pick<Factura, 'emision'>): string => String(emision).slice(0, 4);
/** The year and the issuer's own letters, or its key, before the number itself. */
export const numberPrefix = (row: Factura): string =>
  `${yearOf(row)}-${row.empresaEmisora?.prefixNumFactura || `${row.idEmpresaEmisora}-`}`;

/** Lines say their place; those that are taken off keep theirs. */
export const reorderNumLines = (lines: readonly DetalleFactura[]): DetalleFactura[] =>
  lines.map((line, index) =>
    isRemoved(line) || line.numLinea === index + 1 ? line : { ...line, numLinea: index + 1 },
  );

/** The lines with each vehicle once: where somebody else has put it on the invoice meanwhile, the new line goes. */
export function billedOnce(lines: readonly DetalleFactura[]): DetalleFactura[] {
  const stored = new Set(
    lines.filter((line) => line.idreg !== NEW && isKept(line)).map(({ idPrestacion }) => idPrestacion),
  );
  return lines.filter(
    ({ idreg, idPrestacion }) => idreg !== NEW || !idPrestacion || !stored.has(idPrestacion),
  );
}

/** What an issued invoice goes on saying; its payment and remarks may change. */
export function asIssued(invoice: Factura): Partial<Factura> {
  const { estado, vencimiento, vencimientoCheque, pagado, observaciones, ...said } = invoice;
  return said;
}

export const hasOtherLines = (stored: Factura, { detalles }: Factura): boolean =>
  differsFromPristine({ of: stored.detalles }, { of: detalles });

/** Whether its vehicle is billed by this line: a commission's names the trip for which it is owed, and others were paid for that. */
export const billsVehicle = ({ idreg, prestacion }: DetalleFactura): boolean =>
  !!prestacion && (idreg === NEW || Number(prestacion.idDetalleFactura) === Number(idreg));

/** A vehicle that was put on the invoice here, and isn't stored with it yet. */
export const isAdded = ({ idreg, idPrestacion }: DetalleFactura): boolean => idreg === NEW && !!idPrestacion;

/** The line of a vehicle that costs something else by now; what was written on it stays. */
export const repriced = (
  line: DetalleFactura,
  prestacion: DetalleFactura['prestacion'],
  { baseImponible, importeIva, importeUnitario, tasas, total }: DetalleFactura,
): DetalleFactura => ({
  ...line,
  ...{ baseImponible, importeIva, importeUnitario, prestacion, tasas, total },
});

/** What its lines come to. */
export function totalesDe(
  row: Pick<Factura, 'tipo' | 'descuento' | 'tipoIrpf' | 'detalles'>,
  lines = shownRows(row.detalles),
  tipoIrpf = amount(row.tipoIrpf),
): TotalesFactura {
  const incluyenIva = receptorCliente(row);
  const sums = recalcularFactura(lines, incluyenIva, tipoIrpf, amount(row.descuento));
  return totalesMostrados(sums, lines, incluyenIva, tipoIrpf);
}

/** What of the totals is stored with the invoice. */
export const amountsOf = ({ ivas: _rates, ...totals }: TotalesFactura): Partial<Factura> => finite(totals);

/**
 * The invoice once more, where it doesn't come to its lines: somebody else has stored others at the same moment, and
 * neither of the two has added up both.
 */
export function addedUp(sent: Factura, stored: Factura): Factura | undefined {
  if (!stored.detalles || isEmitida(stored)) return undefined;
  const totals = totalesDe(stored);
  const isRight = [sent, stored].some(({ importeTotal }) => amount(importeTotal) === totals.importeTotal);
  if (isRight) return undefined;
  return toSave({ ...sentAsStored(sent, stored), ...amountsOf(totals) }, stored.detalles);
}

/** What is sent of an invoice; its lines go without what was joined to be shown. */
export function toSave(form: Factura, detalles: readonly DetalleFactura[]): Factura {
  return {
    ...form,
    cuentaBancariaEmisora: isCuentaBancariaEmisoraRequired(form.idPayment)
      ? form.cuentaBancariaEmisora
      : null,
    cuentaBancariaReceptora: isCuentaBancariaReceptoraRequired(form.idPayment)
      ? form.cuentaBancariaReceptora
      : null,
    detalles: detalles.map(({ prestacion: _vehicle, idregNew: _page, ...line }) => line),
  };
}

/** Nothing is equal to what is missing. */
const isSame = (field: string, value?: ClauseValue): ApiSearchClause =>
  value === undefined || value === null ? [field, 'is', null] : [field, '=', value];

/** Vehicles that can be put on an invoice: of its receiver, not billed yet, and paid as those that are on it. */
export function buildAssociateClauses(row: Factura, since: string): ApiSearchClause[] {
  const clauses: ApiSearchClause[] = [
    ['servicio.cliente.idEmpresa', '=', row.idEmpresaReceptora ?? null],
    ['idDetalleFactura', 'is', null],
    ['servicio.recogida', '>=', since],
  ];
  const linked = detallesAsociados(row);
  const first = linked[0]?.prestacion;
  if (!linked.length) return clauses;
  clauses.push(
    ['idreg', 'not in', linked.map(({ idPrestacion }) => idPrestacion!)],
    isSame('pagada', first?.pagada),
    isSame('idPayment', first?.idPayment),
  );
  if (first?.idPayment === PAGO_PASARELA)
    clauses.push(isSame('idGatewayCredentials', first.idGatewayCredentials));
  return clauses;
}
