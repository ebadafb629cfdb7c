import { ENTIDAD_FISICA, ENTIDAD_JURIDICA } from '@core/constants/companies';
import {
  PAGO_DOMICILIADO,
  PAGO_GIRO,
  PAGO_PAGARE,
  PAGO_TALON,
  PAGO_TRANSFERENCIA,
} from '@core/constants/payments';
import { normalizePhoneNumber } from '@core/util/phone';
import { type Empresa, type EmpresaCliente, flotaReferida } from '../empresa.model';

export type TipoComision = 'sinComision' | 'comisionFija' | 'comisionVariable';

/** A client company as its record page holds it. */
export interface EmpresaForm extends Empresa {
  tipoComisionCliente?: TipoComision;
  /** The company's code, which the back-end keeps with its links. */
  idReferido?: number | null;
  referido?: EmpresaCliente['referido'];
}

/** Who looks at the record, and where. */
export interface ClienteViewer {
  isStaff: boolean;
  isCliente: boolean;
  /** A client who administers this very company. */
  isAdminEmpresa: boolean;
  /** Companies may go without tax data. */
  omitsFiscalData: boolean;
  /** The console bills. */
  canFacturar: boolean;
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

/** What a field's value must be. */
export type Check = 'required' | 'positive' | 'phone' | 'email';

export interface ClienteRules {
  /** A member of the company reads its record. */
  isLocked: boolean;
  /** The fields that show, beside those that always do. */
  shows: ReadonlySet<string>;
  /** Of those, the ones that may only be read. */
  fixed: ReadonlySet<string>;
  checks: Readonly<Record<string, readonly Check[]>>;
  periodos: readonly { value: number; text: string }[];
  formasPagoDemorado: readonly { value: number; text: string }[];
  formasCobro: readonly { value: number; text: string }[];
}

const PERIODOS = [
  { value: 0, text: 'facturas.facturarAlFinalizarServicio' },
  { value: 1, text: 'generic.semanal' },
  { value: 2, text: 'generic.quincenal' },
  { value: 3, text: 'generic.mensual' },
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
export const needsAccount = ({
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
  const flota = link && flotaReferida([link]);
  return !!flota && (!!flota.idEmpresa || !!flota.singular);
}

export function clienteRules(
  row: EmpresaForm,
  viewer: ClienteViewer,
  formasPago: readonly FormaPago[] = [],
): ClienteRules {
  const { isStaff, isCliente, canFacturar, omitsFiscalData } = viewer;
  const isDeferred = !!row.pagoDemorado;
  const isAutomatic = !!row.facturarAutomaticamente;
  const isSubscriber = !!row.atributosCliente?.['usaTarifas'];
  const bills = isStaff && canFacturar;
  const commission = row.tipoComisionCliente ?? 'sinComision';
  const mayDefer = canPagoDemorado(row);

  const shown: Record<string, boolean> = {
    codigo: isStaff,
    tipoIva: bills,
    tipoComisionCliente: bills,
    comisionFija: bills && commission === 'comisionFija',
    comisionVariable: bills && commission === 'comisionVariable',
    idCobroComisiones: bills && esComisionista(row),
    facturarComisiones: bills && commission !== 'sinComision',
    facturarAutomaticamente: canFacturar && !isDeferred,
    enviarEmailAutomaticamente: canFacturar,
    pagoDemorado: bills && !isAutomatic,
    anticiparPagoDemorado: bills && isDeferred,
    idPagoDemorado: canFacturar && isDeferred && (isStaff || (isCliente && !!row.idPagoDemorado)),
    periodoFacturacion: canFacturar && (isStaff || isCliente) && (isDeferred || isAutomatic),
    cuentaBancaria: needsAccount(row),
    trazabilidad: isStaff || (isCliente && isSubscriber),
    observaciones: isStaff,
  };
  const fixed: Record<string, boolean> = {
    pagoDemorado: !mayDefer,
    anticiparPagoDemorado: !mayDefer,
    idPagoDemorado: isCliente,
  };
  // What doesn't show can't be filled in, so nothing is asked of it.
  const when = (name: string, ...checks: Check[]) => (shown[name] ? checks : []);
  const fiscal = (...checks: Check[]) => (omitsFiscalData ? [] : checks);
  const usable = formasPago.filter(({ enabled }) => enabled !== false);
  const options = (isMeant: (forma: FormaPago) => unknown) =>
    usable.filter(isMeant).map(({ value, display }) => ({ value, text: display }));

  return {
    isLocked: row.idreg !== 'new' && isCliente && !viewer.isAdminEmpresa,
    shows: new Set(Object.keys(shown).filter((name) => shown[name])),
    fixed: new Set(Object.keys(fixed).filter((name) => fixed[name])),
    checks: {
      nif: fiscal('required'),
      direccionFiscal: fiscal('required'),
      telefono: fiscal('required', 'phone'),
      email: fiscal('required', 'email'),
      codigo: isSubscriber ? when('codigo', 'required') : [],
      comisionFija: when('comisionFija', 'required', 'positive'),
      comisionVariable: when('comisionVariable', 'required', 'positive'),
      idCobroComisiones: when('idCobroComisiones', 'required'),
      idPagoDemorado: when('idPagoDemorado', 'required'),
      periodoFacturacion: when('periodoFacturacion', 'required'),
      cuentaBancaria: when('cuentaBancaria', 'required'),
      // Clients follow the code that brought them, and can't choose another.
      idReferido: isStaff ? ['required'] : [],
    },
    periodos: isDeferred ? PERIODOS.slice(1) : PERIODOS,
    formasPagoDemorado: options((forma) =>
      isDeferred ? forma.pagoDemorado : !isAutomatic || forma.facturarAutomaticamente,
    ),
    formasCobro: options(({ value }) => value <= PAGO_PAGARE),
  };
}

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
  const own = { ...person, razonSocial: `${person.nombre ?? ''} ${person.apellidos ?? ''}`.trim() };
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
    ...(!isNew && { idReferido }),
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
