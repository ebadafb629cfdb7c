/*
 * Decides which actions on a whole trip may be offered to a user. servicioCanAction checks the
 * trip, the action's name and the permission, then picks the one rule that TRIP_ACTIONS holds for
 * the user's role and runs it on a TripFacts. The facts are worked out anew at each read from the
 * trip and the context, so an answer holds only for that state and that moment. The rules for
 * single vehicles extend TripFacts, so a changed getter here can change their answers too.
 */
import { PRESUPUESTO_EMITIDO, PRESUPUESTO_PENDIENTE } from '@core/constants/quotes';
import {
  IMPORTE_PRESUPUESTO,
  PRESTACION_ANULADA,
  PRESTACION_LLEGANDO,
  SERVICIO_ASIGNADO,
  SERVICIO_EN_CAMINO,
  SERVICIO_ESPERANDO,
  SERVICIO_PENDIENTE,
  SERVICIO_REALIZADO,
  TIPO_SERVICIO_RESERVA,
  TIPO_SERVICIO_SOLICITUD,
} from '@core/constants/trips';
import type { Prestacion, Servicio } from '../servicio.model';
import type { TripContext } from './context';
import { hasOrdered, hasWholeTrip, isUserInvolved } from './involvement';
import { canPagarPorApp, isFacturado, paysLater } from './payments';
import { isQuoted } from './prices';
import { validUmbralCancelacion } from './times';

/** What the actions ask of a trip. */
export class TripFacts {
  constructor(
    readonly context: TripContext,
    readonly servicio: Servicio,
  ) {}

  /**
   * Stands in for a missing list, so that the getters below find no vehicle instead of failing.
   */
  get prestaciones(): readonly Prestacion[] {
    return this.servicio.prestaciones ?? [];
  }
  get isBooking(): boolean {
    return this.servicio.tipo === TIPO_SERVICIO_RESERVA;
  }
  get isRequest(): boolean {
    return this.servicio.tipo === TIPO_SERVICIO_SOLICITUD;
  }
  get isPending(): boolean {
    return this.servicio.estado === SERVICIO_PENDIENTE;
  }
  /**
   * Strictly beyond the finished state, whereas isDone includes it: a trip that is just finished
   * is done but not closed.
   */
  get isClosed(): boolean {
    return this.servicio.estado > SERVICIO_REALIZADO;
  }
  get isDone(): boolean {
    return this.servicio.estado >= SERVICIO_REALIZADO;
  }
  get hasOffers(): boolean {
    return !!this.servicio.ofertas?.length;
  }
  /**
   * One vehicle with any payment state other than 0 or none is enough, even if the others are
   * untouched.
   */
  get isPaymentStarted(): boolean {
    return this.prestaciones.some(({ pagada }) => !!pagada);
  }
  get isInvoiced(): boolean {
    return isFacturado(this.servicio);
  }
  get paysLater(): boolean {
    return paysLater(this.servicio.cliente);
  }
  /** A vehicle is priced by quote and on none. */
  get isUnquoted(): boolean {
    return this.prestaciones.some((one) => one.tipoImporte === IMPORTE_PRESUPUESTO && !isQuoted(one));
  }
  get isQuotePending(): boolean {
    return this.prestaciones.some((one) => quoteState(one) === PRESUPUESTO_PENDIENTE);
  }
  get isQuoteIssued(): boolean {
    return this.prestaciones.some(
      (one) => one.tipoImporte === IMPORTE_PRESUPUESTO && quoteState(one) === PRESUPUESTO_EMITIDO,
    );
  }
  get isQuoteOpen(): boolean {
    return this.isQuotePending || this.isQuoteIssued;
  }
  /** There is a taxi to be followed on the map. */
  get isTrackable(): boolean {
    // The first check ends tracking for the whole trip; an annulled vehicle is excluded by name,
    // whatever its number is.
    return (
      !this.isDone &&
      this.prestaciones.some(({ estado }) => estado >= PRESTACION_LLEGANDO && estado !== PRESTACION_ANULADA)
    );
  }
  /** Where several fleets drive, somebody's own vehicles aren't the trip. */
  get isWhole(): boolean {
    return hasWholeTrip(this.context.user, this.servicio);
  }
  /**
   * The limit itself is already too late: with 60 minutes and a pickup at 12:00, 10:59 is in time
   * and 11:00 isn't. A pickup that can't be read as a time is never in time.
   */
  get isInCancelTime(): boolean {
    return validUmbralCancelacion(this.context, this.servicio);
  }
  has(permission: string): boolean {
    return this.context.user.hasPermission(permission);
  }
  /**
   * Relies on the state numbers rising as a trip proceeds; a new state has to fit into that order.
   */
  reached(estado: number): boolean {
    return this.servicio.estado >= estado;
  }
}

/**
 * Undefined for a vehicle without a quote, which equals none of the quote states.
 */
const quoteState = ({ detallePresupuesto }: Prestacion) => detallePresupuesto?.presupuesto?.estado;

type Rule = (trip: TripFacts) => boolean;

/** Who may take an action, and when; whoever is left out may not. */
interface TripAction {
  client?: Rule;
  /** Drivers and collaborators of the trip. */
  driver?: Rule;
  /** A collaborator, such as a hotel's reception, who has ordered it for somebody. */
  orderer?: Rule;
  staff?: Rule;
}

/**
 * An open quote or a waiting taxi rules it out for everyone who uses this rule. Past the time
 * limit, only a request can still be cancelled, and only with the extra permission.
 */
const cancelsAsClient: Rule = (trip) =>
  !trip.isQuoteOpen &&
  !trip.reached(SERVICIO_ESPERANDO) &&
  (trip.isInCancelTime || (trip.isRequest && trip.has('servicios.cancelarSolicitudes')));

/**
 * Shared by drivers and staff, so both see the button under the same conditions.
 */
const collectsByApp: Rule = (trip) =>
  !trip.paysLater &&
  !trip.context.settings.payments?.notificarPagoPorApp &&
  canPagarPorApp(trip.servicio) &&
  trip.isDone &&
  !trip.isInvoiced;

/** In the order in which their buttons stand; the last two have none. */
export const TRIP_ACTIONS = {
  'servicios.modificar': {
    // Clients are bound by the time limit but may change a trip for longer in its course than
    // staff, who must do so before it is assigned.
    client: (trip) => !trip.reached(SERVICIO_EN_CAMINO) && trip.isInCancelTime,
    staff: (trip) => !trip.reached(SERVICIO_ASIGNADO) && trip.isWhole,
  },
  'servicios.enviarOfertas': { staff: (trip) => trip.isBooking && trip.isPending && !trip.isQuoteOpen },
  'servicios.aceptarOferta': { client: (trip) => trip.isBooking && trip.isPending && trip.hasOffers },
  'servicios.presupuestar': { staff: (trip) => trip.isPending && trip.isUnquoted },
  'servicios.cancelar': {
    client: cancelsAsClient,
    orderer: cancelsAsClient,
    // No time limit applies to staff; payment and invoice stop them instead.
    staff: (trip) =>
      !trip.isQuoteOpen && !trip.isPaymentStarted && !trip.isInvoiced && !trip.isClosed && trip.isWhole,
  },
  'presupuestos.emitir': {
    // Operators are shut out by role, even where they have the permission.
    staff: (trip) => !trip.context.user.isOperador && trip.isPending && trip.isQuotePending,
  },
  'presupuestos.verPresupuesto': {
    client: (trip) => trip.isQuoteIssued,
    staff: (trip) => !trip.context.user.isOperador && trip.isQuoteIssued,
  },
  'servicios.pagar': {
    // The setting notificarPagoPorApp isn't asked here; it only stops others from collecting by
    // app.
    client: (trip) => !trip.paysLater && trip.isDone && canPagarPorApp(trip.servicio) && !trip.isInvoiced,
  },
  'servicios.pagarPorApp': { driver: collectsByApp, staff: collectsByApp },
  'servicios.tracking': { client: (trip) => trip.isTrackable, staff: (trip) => trip.isTrackable },
  'servicios.edit.destino': {
    // Collaborators are judged by the driver's rule too, so they have to be excluded here.
    driver: (trip) => trip.context.user.isConductor && !trip.isInvoiced,
    staff: (trip) => !trip.isInvoiced,
  },
  'servicios.cambiarTipo': { staff: (trip) => !trip.isBooking && trip.isWhole },
} satisfies Record<string, TripAction>;

export type TripActionName = keyof typeof TRIP_ACTIONS;

/**
 * An empty object or an array counts as no trip. The single fields aren't checked.
 */
const isRecord = (value: unknown): value is Servicio =>
  !!value && typeof value === 'object' && !Array.isArray(value) && Object.keys(value).length > 0;

/** Whether the action, named as its permission, may be offered for the trip now. */
export function servicioCanAction(
  context: TripContext,
  servicio: Servicio | null | undefined,
  name: string,
): boolean {
  const { user } = context;
  // hasOwn keeps inherited names such as 'toString' from being taken for actions.
  if (!isRecord(servicio) || !Object.hasOwn(TRIP_ACTIONS, name) || !user.hasPermission(name)) return false;
  // The wider type is needed because each entry of the table is typed with only the roles it
  // names.
  const { client, driver, orderer, staff }: TripAction = TRIP_ACTIONS[name as TripActionName];
  const trip = new TripFacts(context, servicio);
  if (user.isCliente) return !!client?.(trip);
  // Has to come before the involvement check: who ordered the trip is judged by this rule alone.
  // Where an action has none, the collaborator goes on as a driver.
  if (user.isColaborador && orderer && hasOrdered(user, servicio)) return orderer(trip);
  const { isAsignado, isEditable } = isUserInvolved(user, servicio);
  // Drivers need to be assigned, whereas staff need the trip to be editable.
  if (user.isConductor || user.isColaborador) return isAsignado && !!driver?.(trip);
  return isEditable && !!staff?.(trip);
}
