/*
 * Decides which actions may be offered for one vehicle of a trip. VehicleFacts adds the vehicle to
 * the facts of its trip, so a rule can ask about both, and VEHICLE_ACTIONS holds the rules by
 * action and role. prestacionCanAction filters by name and permission, lets clients be judged at
 * once, and asks how everyone else is involved before it runs their rule. Rules that depend on the
 * time before the pickup take it from the context, so their answers change without any change to
 * the trip.
 */
import { NO_PAGADA, PENDIENTE_PASARELA } from '@core/constants/payments';
import {
  PRESTACION_ACEPTADA,
  PRESTACION_ANULADA,
  PRESTACION_ASIGNADA,
  PRESTACION_CONFIRMADA,
  PRESTACION_EN_CAMINO,
  PRESTACION_EN_CURSO,
  PRESTACION_ESPERANDO,
  PRESTACION_LLEGANDO,
  PRESTACION_PENDIENTE,
  PRESTACION_REALIZADA,
  SERVICIO_EN_CURSO,
} from '@core/constants/trips';
import type { Prestacion, Servicio } from '../servicio.model';
import { idFlotaOf, type TripContext } from './context';
import { isOrdered, isReferredClient, isUserInvolved, matchRequisitosPrestacion } from './involvement';
import { canAnularPago, hasAmount, hasPrice, isAnnulled, isOver, isPaid } from './payments';
import { validUmbraEnCamino, validUmbralLlegando } from './times';
import { TripFacts } from './trip-actions';

/** What the actions ask of one vehicle of a trip. */
class VehicleFacts extends TripFacts {
  constructor(
    context: TripContext,
    servicio: Servicio,
    readonly prestacion: Prestacion,
  ) {
    super(context, servicio);
  }

  isIn(...states: readonly number[]): boolean {
    return states.includes(this.prestacion.estado);
  }
  /**
   * Both ends are included. It depends on the order of the state numbers, whereas isIn compares
   * single states.
   */
  isBetween(first: number, last: number): boolean {
    return this.prestacion.estado >= first && this.prestacion.estado <= last;
  }
  /**
   * A missing payment state counts as unpaid. A payment that waits at the gateway has a state of
   * its own and has to be cancelled before this can hold again.
   */
  get isUnpaid(): boolean {
    return (this.prestacion.pagada ?? NO_PAGADA) === NO_PAGADA;
  }
  get isOrdered(): boolean {
    return isOrdered(this.servicio);
  }
  /**
   * Looks at all vehicles of the trip: an open quote on one holds up the others.
   */
  get isUnsettled(): boolean {
    return this.isUnquoted || this.isQuoteOpen;
  }
  /** The driver may be paid in the taxi. */
  get takesCash(): boolean {
    // One of three reasons is enough: the passenger pays, the client has no company with
    // usaTarifas, or the client doesn't pay later and the user has the permission. A trip without
    // a client falls under the second.
    const { cliente } = this.servicio;
    return (
      !!this.prestacion.cargoPasajero ||
      !cliente?.empresa?.atributosCliente?.['usaTarifas'] ||
      (!this.paysLater && this.has('servicios.mostrarEfectivoTPVParaAbonados'))
    );
  }
  /**
   * The permission replaces the comparison of requirements altogether.
   */
  get isFit(): boolean {
    return (
      this.has('servicios.autoAsignarSinCoincidirRequisitos') ||
      matchRequisitosPrestacion(this.context.user, this.servicio, this.prestacion)
    );
  }
  /**
   * Keeps a driver from taking two vehicles of one trip: if the own key is 5 and vehicle 2 already
   * has provider 5, vehicle 1 is refused. An annulled vehicle doesn't count, and a user without a
   * provider drives none.
   */
  get drivesAnother(): boolean {
    const own = this.context.user.proveedor?.idreg;
    const others = this.prestaciones.filter(({ idreg }) => idreg !== this.prestacion.idreg);
    return !!own && others.some((one) => one.idProveedor === own && !isAnnulled(one));
  }
  /** May be handed to another fleet: it is ours to give, and was not given already. */
  get canLeaveFleet(): boolean {
    const { user, calendarRequired } = this.context;
    const own = idFlotaOf(user);
    const { colaboraciones = [] } = this.prestacion;
    // Without the check of own, a user with no fleet would match a collaboration that names no
    // sender.
    const isOurs = ({ idFlotaEmisora }: { idFlotaEmisora?: number | null }) =>
      !!own && idFlotaEmisora === own;
    // Only the last handover tells who gave the vehicle away most recently. With senders 3 and
    // then 8, fleet 3 may pass on a confirmed vehicle again, but not a pending one, since there
    // any earlier handover of its own counts.
    const latest = colaboraciones.at(-1);
    return (
      user.isAdmin &&
      !this.paysLater &&
      this.isOrdered &&
      this.isIn(PRESTACION_PENDIENTE, PRESTACION_CONFIRMADA) &&
      !(latest && isOurs(latest)) &&
      (this.isIn(PRESTACION_CONFIRMADA) ||
        (isReferredClient(user, this.servicio) && !colaboraciones.some(isOurs))) &&
      !this.isUnsettled &&
      !calendarRequired
    );
  }
}

type Rule = (vehicle: VehicleFacts) => boolean;

/**
 * A role without a rule is refused. Unlike for whole trips, there is no rule of its own for
 * collaborators who ordered.
 */
interface VehicleAction {
  client?: Rule;
  /** Who drives the vehicle. */
  driver?: Rule;
  staff?: Rule;
  /** For drivers who don't drive it yet. */
  unassigned?: boolean;
}

/** The same for whoever drives and for staff. */
const both = (rule: Rule): VehicleAction => ({ driver: rule, staff: rule });

/**
 * Shared by cash and card terminal, so both buttons appear together. A vehicle that already stands
 * on an invoice, or has no amount, can't be collected.
 */
const collects: Rule = (vehicle) =>
  isOver(vehicle.prestacion) &&
  // A company that pays later doesn't pay for those who travel at their own expense.
  (!vehicle.paysLater || !!vehicle.prestacion.cargoPasajero) &&
  vehicle.isUnpaid &&
  !vehicle.prestacion.idDetalleFactura &&
  hasAmount(vehicle.prestacion) &&
  vehicle.takesCash;

/** In the order in which their buttons stand. */
export const VEHICLE_ACTIONS = {
  'servicios.derivar': { staff: (vehicle) => vehicle.canLeaveFleet && !vehicle.prestacion.liberada },
  'servicios.liberar': { staff: (vehicle) => vehicle.canLeaveFleet },
  'servicios.confirmar': {
    // Confirming waits until every quote of the trip is settled and a required calendar has been
    // dealt with.
    staff: (vehicle) =>
      vehicle.isOrdered &&
      vehicle.isIn(PRESTACION_PENDIENTE) &&
      !vehicle.isUnsettled &&
      !vehicle.context.calendarRequired,
  },
  'servicios.asignar': { staff: (vehicle) => vehicle.isBetween(PRESTACION_CONFIRMADA, PRESTACION_EN_CURSO) },
  'servicios.asignarDisponible': {
    unassigned: true,
    // Since unassigned lets in drivers who have nothing to do with the vehicle, the rule itself
    // has to make sure that it is still free.
    driver: (vehicle) =>
      vehicle.has('servicios.autoAsignarDisponibles') &&
      vehicle.isFit &&
      !vehicle.isIn(PRESTACION_ANULADA) &&
      !vehicle.prestacion.idProveedor &&
      !vehicle.drivesAnother,
  },
  'servicios.desasignar': { staff: (vehicle) => vehicle.isIn(PRESTACION_ASIGNADA, PRESTACION_ACEPTADA) },
  'servicios.aceptar': both((vehicle) => vehicle.isIn(PRESTACION_ASIGNADA)),
  'servicios.rechazar': {
    // With several vehicles the trip may be under way while this one is only assigned; then just
    // staff can still reject.
    driver: (vehicle) => vehicle.isIn(PRESTACION_ASIGNADA) && !vehicle.reached(SERVICIO_EN_CURSO),
    staff: (vehicle) => vehicle.isIn(PRESTACION_ASIGNADA),
  },
  'servicios.anular': {
    // The only vehicle of a trip can't be annulled on its own.
    staff: (vehicle) =>
      vehicle.isBetween(PRESTACION_CONFIRMADA, PRESTACION_EN_CURSO) && vehicle.prestaciones.length > 1,
  },
  'servicios.enCamino': both(
    (vehicle) =>
      vehicle.isIn(PRESTACION_ACEPTADA) &&
      validUmbraEnCamino(vehicle.context, vehicle.servicio, vehicle.prestacion),
  ),
  'servicios.llegando': both(
    (vehicle) =>
      vehicle.isIn(PRESTACION_ACEPTADA, PRESTACION_EN_CAMINO) &&
      validUmbralLlegando(vehicle.context, vehicle.servicio),
  ),
  'servicios.esperando': both((vehicle) => vehicle.isBetween(PRESTACION_ACEPTADA, PRESTACION_LLEGANDO)),
  'servicios.iniciar': both(
    (vehicle) => vehicle.isBetween(PRESTACION_ACEPTADA, PRESTACION_ESPERANDO) && !vehicle.isQuoteIssued,
  ),
  'servicios.finalizar': both((vehicle) => vehicle.isIn(PRESTACION_EN_CURSO)),
  'servicios.payment.efectivo': both(collects),
  'servicios.payment.tpv': both(collects),
  'servicios.suplementos': both(
    (vehicle) =>
      vehicle.isIn(PRESTACION_EN_CURSO, PRESTACION_REALIZADA) &&
      vehicle.isUnpaid &&
      hasPrice(vehicle.prestacion),
  ),
  'servicios.valorar': {
    // Either rating, of the driver or of the vehicle, closes the action for both.
    client: ({ prestacion }) =>
      isOver(prestacion) &&
      prestacion.estado !== PRESTACION_ANULADA &&
      !prestacion.valoracionConductor &&
      !prestacion.valoracionVehiculo,
  },
  'servicios.anularPagoConductor': both(({ context, servicio, prestacion }) =>
    canAnularPago(context, servicio, prestacion),
  ),
  'servicios.cancelarProcesoPago': { staff: ({ prestacion }) => prestacion.pagada === PENDIENTE_PASARELA },
  'servicios.imprimirTicket': both(
    ({ context, servicio, prestacion }) =>
      context.user.canFacturar &&
      isPaid(prestacion) &&
      (!!prestacion.cargoPasajero || !servicio.cliente?.idEmpresa),
  ),
} satisfies Record<string, VehicleAction>;

/**
 * The keys stay exact because the table is checked with satisfies instead of being typed as a
 * record.
 */
export type VehicleActionName = keyof typeof VEHICLE_ACTIONS;

/** Whether the action, named as its permission, may be offered for one vehicle of the trip now. */
export function prestacionCanAction(
  context: TripContext,
  servicio: Servicio | null | undefined,
  prestacion: Prestacion | null | undefined,
  name: string,
): boolean {
  const { user } = context;
  // An unknown name is refused before the table is read, inherited names such as 'constructor'
  // included.
  if (!servicio || !prestacion || !Object.hasOwn(VEHICLE_ACTIONS, name) || !user.hasPermission(name)) {
    return false;
  }
  const { client, driver, staff, unassigned }: VehicleAction = VEHICLE_ACTIONS[name as VehicleActionName];
  const vehicle = new VehicleFacts(context, servicio, prestacion);
  // Clients leave here, before involvement is looked at; their rule alone decides.
  if (user.isCliente) return !!client?.(vehicle);
  // The vehicle is passed along, so the answer is about this one and not just about the trip.
  const { isAsignado, isEditable } = isUserInvolved(user, servicio, prestacion);
  // Applies to drivers as well as staff, whereas for whole trips a driver only has to be assigned.
  if (!isEditable) return false;
  // For an action marked unassigned the driver's rule is asked even without an assignment.
  // Collaborators go the same way as drivers.
  if (user.isConductor || user.isColaborador) return (isAsignado || !!unassigned) && !!driver?.(vehicle);
  return !!staff?.(vehicle);
}
