import type { Prestacion, Servicio, TripFactura } from '../servicio.model';
import type { TripContext } from './context';
import { canChangeCliente, canProgramarVuelta, isFacturable, extractFacturas } from './billing';
import { canVerDestino } from './display';
import * as edits from './edits';
import { isUserInvolved, miPrestacion, type UserInvolvement } from './involvement';
import { importeColor, paymentColor, paymentIcon } from './payments';
import { importeMostrado, mostrarPrecio, mostrarTotalServicio, totalServicio } from './prices';
import { isForLater, isLate } from './times';
import { servicioCanAction, TRIP_ACTIONS, type TripActionName } from './trip-actions';
import { prestacionCanAction, VEHICLE_ACTIONS, type VehicleActionName } from './vehicle-actions';

/** What a screen shows of one vehicle, and offers for it. */
export interface VehicleView {
  prestacion: Prestacion;
  /** In the order in which their buttons stand. */
  actions: readonly VehicleActionName[];
  isMine: boolean;
  /** It was accepted for later: until its driver has to set off, there is nothing to do. */
  isForLater: boolean;
  /** Nothing when the user may not know it. */
  importe?: number;
  importeColor: string;
  paymentIcon?: string;
  paymentColor?: string;
  canEditImporte: boolean;
  canEditFormaPago: boolean;
  canEditEstadoConductor: boolean;
  canEditObservacionesConductor: boolean;
}

/** What a screen shows of a trip, and offers for it: worked out once for each change, read by the template. */
export interface TripView extends UserInvolvement {
  actions: readonly TripActionName[];
  vehicles: readonly VehicleView[];
  isLate: boolean;
  canVerDestino: boolean;
  canEditRecogida: boolean;
  canEditLlegada: boolean;
  /** Nothing when it is not shown. */
  total?: number;
  facturas: readonly TripFactura[];
  canFacturar: boolean;
  canProgramarVuelta: boolean;
  canChangeCliente: boolean;
}

const TRIP_NAMES = Object.keys(TRIP_ACTIONS) as TripActionName[];
const VEHICLE_NAMES = Object.keys(VEHICLE_ACTIONS) as VehicleActionName[];

export function tripView(context: TripContext, servicio: Servicio): TripView {
  const { user, now } = context;
  return {
    ...isUserInvolved(user, servicio),
    actions: TRIP_NAMES.filter((name) => servicioCanAction(context, servicio, name)),
    vehicles: (servicio.prestaciones ?? []).map((one) => vehicleView(context, servicio, one)),
    isLate: isLate(servicio, now),
    canVerDestino: canVerDestino(user, servicio),
    canEditRecogida: edits.canEditRecogida(context, servicio),
    canEditLlegada: edits.canEditLlegada(context, servicio),
    total: mostrarTotalServicio(context, servicio) ? totalServicio(servicio) : undefined,
    facturas: extractFacturas(user, servicio),
    canFacturar:
      user.canFacturar &&
      user.hasPermission('facturas.canFacturarServicio') &&
      (!user.isAdmin || edits.isConcerned(user, servicio)) &&
      isFacturable(context, servicio),
    canProgramarVuelta: canProgramarVuelta(context, servicio),
    canChangeCliente: canChangeCliente(context, servicio),
  };
}

function vehicleView(context: TripContext, servicio: Servicio, prestacion: Prestacion): VehicleView {
  const { cliente } = servicio;
  return {
    prestacion,
    actions: VEHICLE_NAMES.filter((name) => prestacionCanAction(context, servicio, prestacion, name)),
    isMine: miPrestacion(context.user, prestacion),
    isForLater: isForLater(context, servicio, prestacion),
    importe: mostrarPrecio(context, servicio, prestacion) ? importeMostrado(prestacion) : undefined,
    importeColor: importeColor(prestacion, cliente),
    paymentIcon: paymentIcon(prestacion, cliente),
    paymentColor: paymentColor(prestacion, cliente),
    canEditImporte: edits.canEditImporte(context, servicio, prestacion),
    canEditFormaPago: edits.canEditFormaPago(context, prestacion),
    canEditEstadoConductor: edits.canEditEstadoConductor(context, servicio, prestacion),
    canEditObservacionesConductor: edits.canEditObservacionesConductor(context, servicio, prestacion),
  };
}

/** What can still be read of a trip that is gone, and no longer be changed. */
export const readOnly = (view: TripView): TripView => ({
  ...view,
  actions: [],
  canEditRecogida: false,
  canEditLlegada: false,
  canFacturar: false,
  canProgramarVuelta: false,
  canChangeCliente: false,
  vehicles: view.vehicles.map((vehicle) => ({
    ...vehicle,
    actions: [],
    canEditImporte: false,
    canEditFormaPago: false,
    canEditEstadoConductor: false,
    canEditObservacionesConductor: false,
  })),
});
