/*
 * Turns what a user asks for into the clause trees that the server searches by: a clause is a
 * triple of field, operator and value, or an AND or OR of clauses. busquedaClauses() gathers the
 * parts of the form, each helper returning an empty list where nothing is asked. restrictSearch()
 * narrows any such search to the kinds and clients allowed, and namedSearchClauses() does the like
 * for searches from the settings. phoneSearch() goes the other way and fills in a form value, to
 * be translated like one entered by hand. Nothing here keeps state.
 */
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import {
  SERVICIO_CANCELADO_ADMIN,
  SERVICIO_CANCELADO_USUARIO,
  SERVICIO_REALIZADO,
  tiposServicio,
} from '@core/constants/trips';
import {
  type ApiSearchClause,
  type ClauseSource,
  type ClauseValue,
  combineClauses,
} from '@core/entity/clauses';
import { momentOf } from '@core/util/wall-clock';
import { type Tipos, tipoValue, validTipos } from './kinds';

interface Choice {
  value: number;
  selected?: boolean | null;
}
interface Town {
  idreg: number;
}
type Values = Record<string, ClauseValue>;

/** What the advanced search and the export ask for, as the form has it. */
export interface BusquedaServicios {
  /**
   * A switch for the two dates below: while it is off they are ignored, even if filled in. estado,
   * tipo and entrePoblaciones do the same for their fields.
   */
  recogida?: boolean | null;
  recogidaDesde?: string | null;
  recogidaHasta?: string | null;
  requisitosCliente?: Values | null;
  requisitosPersona?: Values | null;
  requisitosVehiculo?: Values | null;
  requisitosConductor?: Values | null;
  /** "pendiente" or "facturado" */
  facturado?: string | false | null;
  /** Cancelled by: "usuario" or "admin" */
  eliminado?: string | false | null;
  estado?: boolean | null;
  estados?: Choice[];
  tipo?: boolean | null;
  tipos?: Choice[];
  entrePoblaciones?: boolean | null;
  poblacionDesde?: Town | null;
  poblacionHasta?: Town | null;
  words?: string | null;
}

export interface BusquedaContext {
  /** The driver who wants his own trips only. */
  idProveedor?: number;
  /** Since when trips can be billed. */
  fechaLimiteFacturacion: string;
  /** The clauses of free words, as the search bar has them. */
  words(text: string): ApiSearchClause | null;
  /** How an attribute is asked for: by its own column, or inside a record's values. */
  atributo(entidad: ATTR_ENTIDAD, path: string, name: string, value: ClauseValue): ApiSearchClause;
}

/**
 * A list, so that callers can spread it or take its first element; without a driver it is empty
 * and restricts nothing.
 */
export const ownTripsClause = (idProveedor: number | undefined): ApiSearchClause[] =>
  idProveedor ? [['prestacion.idProveedor', '=', idProveedor]] : [];

/**
 * Form field, path in the query, and entity. What is asked of the client is stored with the trip,
 * hence the prefix that the other three lack.
 */
const NEEDS = [
  ['requisitosCliente', 'servicio.requisitosCliente', ATTR_ENTIDAD.Cliente],
  ['requisitosPersona', 'requisitosPersona', ATTR_ENTIDAD.Persona],
  ['requisitosVehiculo', 'requisitosVehiculo', ATTR_ENTIDAD.Vehiculo],
  ['requisitosConductor', 'requisitosConductor', ATTR_ENTIDAD.Conductor],
] as const;

export function busquedaClauses(
  value: BusquedaServicios,
  context: BusquedaContext,
): ApiSearchClause | undefined {
  const clauses = [
    ...ownTripsClause(context.idProveedor),
    ...NEEDS.flatMap(([field, path, entidad]) =>
      Object.entries(value[field] ?? {}).map(([name, wanted]) =>
        context.atributo(entidad, path, name, wanted),
      ),
    ),
    ...pickupClauses(value),
    ...billingClauses(value, context),
    ...townClauses(value),
    ...choiceClauses('servicio.estado', value.estado, value.estados),
    ...choiceClauses('servicio.tipo', value.tipo, value.tipos),
    ...wordClauses(value, context),
  ];
  // With nothing asked the result is undefined, not an empty AND.
  return clauses.length ? { AND: clauses } : undefined;
}

function pickupClauses({ recogida, recogidaDesde, recogidaHasta }: BusquedaServicios): ApiSearchClause[] {
  const clauses: ApiSearchClause[] = [];
  // Whole days are compared and both ends count: the column is cut to its date and the form's
  // value to its first ten characters, so a time of day in either has no effect.
  if (recogida && recogidaDesde) clauses.push(['DATE(servicio.recogida)', '>=', recogidaDesde.slice(0, 10)]);
  if (recogida && recogidaHasta) clauses.push(['DATE(servicio.recogida)', '<=', recogidaHasta.slice(0, 10)]);
  return clauses;
}

function billingClauses(
  { eliminado, facturado }: BusquedaServicios,
  { fechaLimiteFacturacion }: BusquedaContext,
): ApiSearchClause[] {
  const clauses: ApiSearchClause[] = [];
  if (eliminado) {
    // Whatever is filled in other than 'admin' counts as cancelled by the user.
    const state = eliminado === 'admin' ? SERVICIO_CANCELADO_ADMIN : SERVICIO_CANCELADO_USUARIO;
    clauses.push(['servicio.estado', '=', state]);
  }
  // States above SERVICIO_REALIZADO pass as well.
  const isDone: ApiSearchClause = ['servicio.estado', '>=', SERVICIO_REALIZADO];
  if (facturado === 'facturado')
    clauses.push({ AND: [isDone, ['prestacion.idDetalleFactura', 'is not', null]] });
  // To be billed, a trip needs a client with a company, an amount above 0 that the passenger does
  // not pay, a pickup no earlier than the billing limit, and no invoice line yet.
  if (facturado === 'pendiente') {
    clauses.push({
      AND: [
        isDone,
        ['servicio.cliente.idEmpresa', 'is not', null],
        ['prestacion.importe', '>', 0],
        ['prestacion.cargoPasajero', '=', 0],
        ['servicio.recogida', '>=', fechaLimiteFacturacion],
        ['prestacion.idDetalleFactura', 'is', null],
      ],
    });
  }
  return clauses;
}

function townClauses({
  entrePoblaciones,
  poblacionDesde,
  poblacionHasta,
}: BusquedaServicios): ApiSearchClause[] {
  if (!entrePoblaciones) return [];
  // Each end works alone: with only a pickup town of idreg 12, the result is the single clause
  // servicio.recogidaUbicacion.idPoblacion = 12.
  const ends: [string, Town | null | undefined][] = [
    ['recogida', poblacionDesde],
    ['destino', poblacionHasta],
  ];
  return ends.flatMap(([end, town]) =>
    town ? [[`servicio.${end}Ubicacion.idPoblacion`, '=', town.idreg] as ApiSearchClause] : [],
  );
}

function choiceClauses(field: string, isOn: unknown, choices: readonly Choice[] = []): ApiSearchClause[] {
  const chosen = choices.filter(({ selected }) => selected);
  // With the switch on but nothing ticked, the field is left unrestricted; an OR without members
  // is never built.
  if (!isOn || !chosen.length) return [];
  // Ticking 1 and 4 finds trips in either: field = 1 OR field = 4.
  return [{ OR: chosen.map(({ value }): ApiSearchClause => [field, '=', value]) }];
}

function wordClauses({ words }: BusquedaServicios, context: BusquedaContext): ApiSearchClause[] {
  const clauses = words ? context.words(words) : null;
  if (!clauses) return [];
  // An AND is opened up, since its members join the outer AND anyway. A triple or an OR has to
  // stay whole and goes in as one clause.
  return 'AND' in clauses ? (clauses.AND as ApiSearchClause[]) : [clauses];
}

/** What every server search is restricted to: the kinds that show, and the clients, if any, with who shares a number. */
export function restrictSearch(
  clauses: ClauseSource,
  tipos: Tipos,
  clientes: readonly number[] = [],
  telefono?: string,
): ApiSearchClause | undefined {
  const shown = validTipos(tipos);
  // When every kind shows, no clause is needed. Otherwise the names are turned into numbers,
  // relying on validTipos() to leave only names that tipoValue() knows.
  const kinds: ClauseSource =
    shown.length < tiposServicio.length
      ? { OR: shown.map((name): ApiSearchClause => ['servicio.tipo', '=', tipoValue(name)!]) }
      : undefined;
  const [only, ...others] = clientes;
  // Without a client the phone number is not used either.
  if (!only) return combineClauses(clauses, kinds);
  const theirs: ApiSearchClause = others.length
    ? ['servicio.idCliente', 'in', [...clientes]]
    : ['servicio.idCliente', '=', only];
  // Built even when there is no number, but used below only when there is one, which is what the
  // assertion on telefono relies on.
  const withNumber = ['servicio.cliente.user.telefono', 'persona.telefono'].map((field): ApiSearchClause => [
    field,
    '=',
    telefono!,
  ]);
  // The number widens the choice of clients and nothing else. For clients 4 and 9 a trip must meet
  // the search and the kinds, and then either belong to 4 or 9 or have that number on its client
  // or passenger.
  return combineClauses(combineClauses(clauses, kinds), telefono ? { OR: [theirs, ...withNumber] } : theirs);
}

/** A search of the settings: the one for what can be billed knows since when. */
export function namedSearchClauses(
  { name, search }: { name: string; search?: { clauses?: unknown } },
  { idProveedor, fechaLimiteFacturacion }: Pick<BusquedaContext, 'idProveedor' | 'fechaLimiteFacturacion'>,
): ApiSearchClause | undefined {
  // For anyone but a driver the list is empty and its first element undefined, which leaves the
  // saved clauses as they are.
  const own = combineClauses(search?.clauses as ClauseSource, ownTripsClause(idProveedor)[0]);
  return name === 'facturables'
    ? combineClauses(own, ['servicio.recogida', '>=', fechaLimiteFacturacion])
    : own;
}

/** The trips of an unknown caller, a month back and three ahead. */
export function phoneSearch(telefono: string, now: Date): BusquedaServicios {
  // Each bound starts from a fresh momentOf(now), so shifting one cannot move the other. Called on
  // 15 May, it gives 15 April to 15 August.
  const inMonths = (months: number) => momentOf(now).add(months, 'month').format('YYYY-MM-DD');
  // recogida has to be true, or pickupClauses() would pass over both dates.
  return { recogida: true, recogidaDesde: inMonths(-1), recogidaHasta: inMonths(3), words: telefono };
}
