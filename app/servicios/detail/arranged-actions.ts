import type { VehicleActionName } from '../reglas/vehicle-actions';

/** What the console itself has to do before anybody can drive. */
const TO_DO: readonly VehicleActionName[] = [
  'servicios.confirmar',
  'servicios.asignar',
  'servicios.asignarDisponible',
];

/** The way of a ride: of these, the first that is offered is the next step. */
const RIDE: readonly VehicleActionName[] = [
  ...(['servicios.aceptar', 'servicios.enCamino', 'servicios.llegando', 'servicios.esperando'] as const),
  ...(['servicios.iniciar', 'servicios.finalizar', 'servicios.payment.efectivo'] as const),
  ...(['servicios.payment.tpv', 'servicios.valorar'] as const),
];

const LAST: readonly VehicleActionName[] = ['servicios.anular'];

export interface ArrangedActions {
  /** The one thing that waits for the console. */
  toDo?: VehicleActionName;
  /** The next step first, annulling last, the others between them in their given order. */
  others: VehicleActionName[];
}

export function arrangeActions(actions: readonly VehicleActionName[], hasDriver: boolean): ArrangedActions {
  const toDo = TO_DO.find((name) => actions.includes(name) && (!hasDriver || name === 'servicios.confirmar'));
  const place = (name: VehicleActionName) => (RIDE.includes(name) ? 0 : LAST.includes(name) ? 2 : 1);
  const others = actions.filter((name) => name !== toDo).sort((a, b) => place(a) - place(b));
  return { toDo, others };
}
