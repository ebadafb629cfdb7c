import type { TripActionName } from '../reglas/trip-actions';
import type { VehicleActionName } from '../reglas/vehicle-actions';

/** How the button of an action looks; its text is the translation of the action's name. */
export interface ActionButton {
  /** A named icon. */
  icon?: string;
  /** An icon file. */
  src?: string;
  color?: 'success' | 'warning' | 'danger';
}

/** Actions without a button are found in the side menu or on the line that they change. */
export const TRIP_BUTTONS: {
  readonly [Name in TripActionName | 'facturas.facturarServicio']?: ActionButton;
} = {
  'servicios.modificar': { icon: 'pencil' },
  'servicios.enviarOfertas': { icon: 'send' },
  'servicios.aceptarOferta': { icon: 'checkmark-outline', color: 'warning' },
  'servicios.presupuestar': { icon: 'document-text-outline' },
  'servicios.cancelar': { icon: 'close-circle-outline', color: 'danger' },
  'presupuestos.emitir': { icon: 'paper-plane' },
  'presupuestos.verPresupuesto': { icon: 'document-text-outline' },
  'servicios.pagar': { icon: 'wallet-outline' },
  'servicios.pagarPorApp': { icon: 'notifications-outline' },
  'servicios.tracking': { icon: 'navigate-circle' },
  'facturas.facturarServicio': { src: 'assets/icon/invoice.svg' },
};

const DRIVER = 'assets/icon/conductor.svg';

export const VEHICLE_BUTTONS: { readonly [Name in VehicleActionName]: ActionButton } = {
  'servicios.derivar': { icon: 'arrow-redo-outline' },
  'servicios.liberar': { icon: 'balloon-outline' },
  'servicios.confirmar': { icon: 'checkmark-outline', color: 'success' },
  'servicios.asignar': { src: DRIVER, color: 'success' },
  'servicios.asignarDisponible': { src: DRIVER, color: 'success' },
  'servicios.desasignar': { icon: 'close-outline', color: 'warning' },
  'servicios.aceptar': { icon: 'thumbs-up', color: 'success' },
  'servicios.rechazar': { icon: 'thumbs-down', color: 'danger' },
  'servicios.anular': { icon: 'close-circle-outline', color: 'danger' },
  'servicios.enCamino': { icon: 'play-forward-circle-outline' },
  'servicios.llegando': { icon: 'arrow-forward-circle-outline' },
  'servicios.esperando': { icon: 'hourglass-outline' },
  'servicios.iniciar': { icon: 'play-outline', color: 'success' },
  'servicios.finalizar': { icon: 'stop-outline' },
  'servicios.payment.efectivo': { icon: 'cash-outline' },
  'servicios.payment.tpv': { src: 'assets/icon/tpv.svg' },
  'servicios.suplementos': { icon: 'car-sport' },
  'servicios.valorar': { icon: 'star-half-outline' },
  'servicios.anularPagoConductor': { icon: 'arrow-undo-circle-outline', color: 'danger' },
  'servicios.cancelarProcesoPago': { icon: 'alert-circle-outline', color: 'danger' },
  'servicios.imprimirTicket': { icon: 'print' },
};

/** Theirs whoever drives: the other actions speak for the driver. */
const OF_THE_OFFICE: readonly VehicleActionName[] = [
  ...(['servicios.derivar', 'servicios.liberar', 'servicios.confirmar', 'servicios.asignar'] as const),
  ...(['servicios.asignarDisponible', 'servicios.anular', 'servicios.anularPagoConductor'] as const),
];

/** Who acts in the name of somebody else's driver sees it. */
export const vehicleButtonColor = (name: VehicleActionName, isMine: boolean): ActionButton['color'] =>
  isMine || OF_THE_OFFICE.includes(name) ? VEHICLE_BUTTONS[name].color : 'warning';
