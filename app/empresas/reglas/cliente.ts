import { ENTIDAD_FISICA, ENTIDAD_JURIDICA } from '@core/constants/companies';
import {
  PAGO_DOMICILIADO,
  PAGO_GIRO,
  PAGO_PAGARE,
  PAGO_TALON,
  PAGO_TRANSFERENCIA,
} from '@core/constants/payments';
import type { FieldRule } from '@core/pages/detail/field-rules';
import { normalizePhoneNumber } from '@core/util/phone';
import { fullName } from '@core/util/text';
import { type Empresa, type EmpresaCliente, resolveFlotaReferida } from '../empresa.model';

export type TipoComision = 'sinComision' | 'comisionFija' | 'comisionVariable';

/** A client company as its record page holds it. */
export interface EmpresaForm extends Empresa {
  tipoComisionCliente?: TipoComision;
  /** The company's code, which the back-end keeps with its links. */
  idReferido?: number | null;
  referido?: EmpresaCliente['referido'];
}

/** The record, who looks at it, and where. */
export interface ClienteSituation {
  row: EmpresaForm;
  isStaff: boolean;
  isCliente: boolean;
  /** A client who administers this very company. */
  isAdminEmpresa: boolean;
  /** Companies may go without tax data. */
  omitsFiscalData: boolean;
  /** The console bills. */
  canFacturar: boolean;
  /** The kind of company that it was opened for. */
  forcedEntidad?: number;
  formasPago?: readonly FormaPago[];
}

/** A payment method of the platform's settings. */
export interface FormaPago {
  value: number;
  display: string;
  enabled?: boolean;
  pagoDemorado?: boolean;
  facturarAutomaticamente?: boolean;
}

/** The method that each way of paying by invoice begins with. */
export type FormasPorDefecto = Partial<Record<'pagoDemorado' | 'facturarAutomaticamente', number>>;

const PERIODOS = [
  { value: 0, display: 'facturas.facturarAlFinalizarServicio' },
  { value: 1, display: 'generic.semanal' },
  { value: 2, display: 'generic.quincenal' },
  { value: 3, display: 'generic.mensual' },
];

/** Amounts and rates may come as text: "0.00" is nothing. */
const amount = (value: unknown): number => Number(value) || 0;

export const esComisionista = ({
  comisionFija,
  comisionVariable,
}: Pick<Empresa, 'comisionFija' | 'comisionVariable'>) =>
  !!amount(comisionFija) || !!amount(comisionVariable);

export function tipoComision(row: Pick<Empresa, 'comisionFija' | 'comisionVariable'>): TipoComision {
  if (amount(row.comisionFija)) return 'comisionFija';
  return amount(row.comisionVariable) ? 'comisionVariable' : 'sinComision';
}

/** Money goes to or comes from the company's account. */
const needsAccount = ({
  idCobroComisiones,
  idPagoDemorado,
}: Pick<Empresa, 'idCobroComisiones' | 'idPagoDemorado'>): boolean =>
  [PAGO_TRANSFERENCIA, PAGO_TALON, PAGO_PAGARE].includes(Number(idCobroComisiones)) ||
  [PAGO_GIRO, PAGO_DOMICILIADO].includes(Number(idPagoDemorado));

/** The first administrator's link with a code speaks for the company. */
const referringLink = (clientes: readonly EmpresaCliente[] = []): EmpresaCliente | undefined =>
  clientes.find(({ esAdminEmpresa, idReferido, deleted }) => esAdminEmpresa && idReferido && !deleted);

/** Only who belongs to a fleet with an owner, or to a taxi that is a fleet of its own, may pay later. */
export function canPagoDemorado({ clientes }: Pick<Empresa, 'clientes'>): boolean {
  const link = referringLink(clientes);
  const flota = link && resolveFlotaReferida([link]);
  return !!flota && (!!flota.idEmpresa || !!flota.singular);
}

/** Why a client can't pay later yet, as a translation key. */
export function missingForPagoDemorado(
  row: Pick<EmpresaForm, 'clientes' | 'idReferido'>,
): string | undefined {
  if (canPagoDemorado(row)) return undefined;
  if (referringLink(row.clientes)) return 'empresa.demoradoSinEmpresa';
  return row.idReferido ? 'empresa.demoradoAlGuardar' : 'empresa.demoradoSinCodigo';
}

type Rule = (of: ClienteSituation) => boolean;
const isStaff: Rule = (of) => of.isStaff;
const canFacturar: Rule = (of) => of.canFacturar;
const bills: Rule = (of) => of.isStaff && of.canFacturar;
const needsFiscalData: Rule = (of) => !of.omitsFiscalData;
const isDeferred: Rule = ({ row }) => !!row.pagoDemorado;
const isAutomatic: Rule = ({ row }) => !!row.facturarAutomaticamente;
const isSubscriber: Rule = ({ row }) => !!row.atributosCliente?.['usaTarifas'];
const mayNotDefer: Rule = ({ row }) => !canPagoDemorado(row);
const takes = (kind: TipoComision) => (of: ClienteSituation) =>
  bills(of) && (of.row.tipoComisionCliente ?? 'sinComision') === kind;

/** The payment methods in use that are meant. */
const formas = ({ formasPago = [] }: ClienteSituation, isMeant: (forma: FormaPago) => unknown) =>
  formasPago
    .filter((forma) => forma.enabled !== false && isMeant(forma))
    .map(({ value, display }) => ({ value, display }));

/** A client company's record; its members read it, unless they administer the company. */
export const CLIENTE = {
  // Clients follow the code that brought them, and can't choose another.
  idReferido: { required: isStaff },
  razonSocial: { required: true },
  entidad: { fixed: ({ forcedEntidad }) => forcedEntidad === ENTIDAD_JURIDICA },
  nif: { required: needsFiscalData },
  codigo: { shown: isStaff, required: isSubscriber },
  telefono: { required: needsFiscalData, right: (of) => needsFiscalData(of) && 'phone' },
  telefono2: { right: 'phone' },
  email: { required: needsFiscalData, right: (of) => needsFiscalData(of) && 'email' },
  direccionFiscal: { required: needsFiscalData },
  trazabilidad: { shown: (of) => of.isStaff || (of.isCliente && isSubscriber(of)) },
  observaciones: { shown: isStaff },

  tipoIva: { shown: bills, required: true, right: 'notNegative' },
  tipoComisionCliente: { shown: bills },
  comisionFija: { shown: takes('comisionFija'), required: true, right: 'positive' },
  comisionVariable: { shown: takes('comisionVariable'), required: true, right: 'positive' },
  idCobroComisiones: {
    shown: (of) => bills(of) && esComisionista(of.row),
    required: true,
    offers: (of) => formas(of, ({ value }) => value <= PAGO_PAGARE),
  },
  facturarComisiones: { shown: (of) => bills(of) && !takes('sinComision')(of) },
  facturarAutomaticamente: { shown: (of) => of.canFacturar && !isDeferred(of) },
  enviarEmailAutomaticamente: { shown: canFacturar },
  pagoDemorado: { shown: (of) => bills(of) && !isAutomatic(of), fixed: mayNotDefer },
  anticiparPagoDemorado: { shown: (of) => bills(of) && isDeferred(of), fixed: mayNotDefer },
  idPagoDemorado: {
    shown: (of) =>
      of.canFacturar && isDeferred(of) && (of.isStaff || (of.isCliente && !!of.row.idPagoDemorado)),
    fixed: (of) => of.isCliente,
    required: true,
    offers: (of) =>
      formas(of, (forma) =>
        isDeferred(of) ? forma.pagoDemorado : !isAutomatic(of) || forma.facturarAutomaticamente,
      ),
  },
  periodoFacturacion: {
    shown: (of) => of.canFacturar && (of.isStaff || of.isCliente) && (isDeferred(of) || isAutomatic(of)),
    required: true,
    offers: (of) => (isDeferred(of) ? PERIODOS.slice(1) : PERIODOS),
  },
  cuentaBancaria: { shown: ({ row }) => needsAccount(row), required: true, right: 'account' },
} satisfies Record<string, FieldRule<ClienteSituation>>;

/** Whoever founds a company fills it in; after that it is for the staff and for its own administrators. */
export const isLocked = ({ row, isStaff: isOurs, isAdminEmpresa }: ClienteSituation): boolean =>
  row.idreg !== 'new' && !isOurs && !isAdminEmpresa;

/** Whoever fills in the record, for whom a natural person's data are their own. */
export interface Person {
  nombre?: string;
  apellidos?: string;
  telefono?: string | null;
  telefono2?: string | null;
  email?: string | null;
}

const FROM_PERSON = ['razonSocial', 'telefono', 'telefono2', 'email'] as const;

/** The fields of a natural person's company that are still empty, from the person. */
export function filledIn(row: Partial<EmpresaForm>, person: Person): Partial<EmpresaForm> {
  const own = { ...person, razonSocial: fullName(person) };
  return Object.fromEntries(
    FROM_PERSON.filter((name) => !row[name] && own[name]).map((name) => [name, own[name]]),
  );
}

/** What follows in other fields from the one that has just been changed. */
export function consequences(
  before: EmpresaForm,
  now: EmpresaForm,
  { porDefecto = {}, person }: { porDefecto?: FormasPorDefecto; person?: Person },
): Partial<EmpresaForm> {
  const isSwitched = (name: 'facturarAutomaticamente' | 'pagoDemorado') => !!before[name] !== !!now[name];
  if (isSwitched('facturarAutomaticamente')) {
    const idPagoDemorado = now.facturarAutomaticamente ? porDefecto.facturarAutomaticamente : null;
    return { pagoDemorado: 0, periodoFacturacion: null, idPagoDemorado: idPagoDemorado ?? null };
  }
  if (isSwitched('pagoDemorado')) {
    return {
      facturarAutomaticamente: 0,
      anticiparPagoDemorado: 0,
      periodoFacturacion: null,
      idPagoDemorado: (now.pagoDemorado && porDefecto.pagoDemorado) || null,
    };
  }
  const { tipoComisionCliente, entidad } = now;
  if (tipoComisionCliente !== before.tipoComisionCliente) {
    return {
      ...(tipoComisionCliente !== 'comisionFija' && { comisionFija: 0 }),
      ...(tipoComisionCliente !== 'comisionVariable' && { comisionVariable: 0 }),
    };
  }
  if (person && entidad !== before.entidad && entidad === ENTIDAD_FISICA) return filledIn(now, person);
  return {};
}

/** Figures as numbers: the back-end writes decimals as text. */
export function withNumbers<Row extends object>(row: Row, names: readonly (keyof Row)[]): Row {
  const texts = names.filter((name) => typeof row[name] === 'string');
  const figures = texts.map((name) => [name, row[name] === '' ? null : Number(row[name])]);
  return { ...row, ...Object.fromEntries(figures) };
}

/** What the page opens with: live links, their code, and figures as numbers. */
export function toForm(row: Empresa): EmpresaForm {
  const clientes = (row.clientes ?? []).filter(({ deleted }) => !deleted);
  const { idReferido, referido } = referringLink(clientes) ?? {};
  return {
    ...withNumbers(row, ['tipoIva', 'comisionFija', 'comisionVariable']),
    clientes,
    // A code that has just been chosen isn't in the links yet.
    ...(row.idreg !== 'new' && { idReferido: idReferido ?? null, referido: referido ?? null }),
    tipoComisionCliente: tipoComision(row),
  };
}

/** What is sent; a stored company's code goes with each of its links. */
export function toSave(form: EmpresaForm, clientes: readonly EmpresaCliente[] = []): Partial<EmpresaForm> {
  const { tipoComisionCliente = 'sinComision', referido: _code, idReferido, ...row } = form;
  const isNew = row.idreg === 'new';
  const links = clientes.map(({ user: _user, referido: _its, ...link }) => ({
    ...link,
    // Whoever sees no code changes none.
    ...(!isNew && idReferido && { idReferido }),
  }));
  return {
    ...row,
    ...(isNew && { idReferido }),
    clientes: links,
    cuentaBancaria: needsAccount(form) ? form.cuentaBancaria : null,
    periodoFacturacion: form.facturarAutomaticamente || form.pagoDemorado ? form.periodoFacturacion : null,
    telefono: normalizePhoneNumber(form.telefono) || null,
    telefono2: normalizePhoneNumber(form.telefono2) || null,
    facturarComisiones: tipoComisionCliente === 'sinComision' ? 0 : form.facturarComisiones,
    comisionFija: tipoComisionCliente === 'comisionFija' ? form.comisionFija : 0,
    comisionVariable: tipoComisionCliente === 'comisionVariable' ? form.comisionVariable : 0,
  };
}

/** Whoever has a company as a natural person already founds a legal one. */
export const entidadNueva = (own: readonly { entidad?: unknown; deleted?: unknown }[]): number =>
  own.some(({ entidad, deleted }) => entidad === ENTIDAD_FISICA && !deleted)
    ? ENTIDAD_JURIDICA
    : ENTIDAD_FISICA;
