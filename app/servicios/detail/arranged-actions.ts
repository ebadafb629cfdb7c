import type { VehicleActionName } from '../reglas/vehicle-actions';
import type { VehicleView } from '../reglas/view';

/** What the console itself has to do before anybody can drive. */
const TO_DO: readonly VehicleActionName[] = [
  'servicios.confirmar',
  'servicios.asignar',
  'servicios.asignarDisponible',
];

/** The way of a ride: of these, the first that is offered is the next step. */
const RIDE: readonly VehicleActionName[] = [
  ...(['servicios.aceptar', 'servicios.enCamino', 'servicios.llegando', 'servicios.esperando'] as const),
  ...(['servicios.iniciar', 'servicios.finalizar', 'servicios.valorar'] as const),
];

/** The other answer to "accept" stands beside it. */
const REFUSING: readonly VehicleActionName[] = ['servicios.rechazar'];

/** Two ways of one step, which is whoever collects to choose. */
const PAYING: readonly VehicleActionName[] = ['servicios.payment.efectivo', 'servicios.payment.tpv'];

/** What takes back or gives up stands apart. */
const LAST: readonly VehicleActionName[] = [
  ...(['servicios.desasignar', 'servicios.anularPagoConductor'] as const),
  ...(['servicios.cancelarProcesoPago', 'servicios.anular'] as const),
];

export interface ArrangedActions {
  /** The one thing that waits for the console. */
  toDo?: VehicleActionName;
  /** The step that comes next where nothing waits for the console. */
  next: VehicleActionName[];
  /** Refusing and later steps first, the others in their given order. */
  others: VehicleActionName[];
  last: VehicleActionName[];
}

type Situation = Pick<VehicleView, 'actions' | 'isForLater'> & {
  prestacion: Pick<VehicleView['prestacion'], 'idProveedor'>;
};

export function arrangeActions({ actions, isForLater, prestacion }: Situation): ArrangedActions {
  const offered = (names: readonly VehicleActionName[]) => names.filter((name) => actions.includes(name));
  const toDo = offered(TO_DO).find((name) => !prestacion.idProveedor || name === 'servicios.confirmar');
  const ride = offered(RIDE);
  const paying = offered(PAYING);
  const steps = paying.length || isForLater ? paying : ride.slice(0, 1);
  const last = offered(LAST);
  const first = toDo ? [toDo] : steps;
  const others = [...new Set([...offered(REFUSING), ...ride, ...actions])].filter(
    (name) => ![...first, ...last].includes(name),
  );
  return { toDo, next: toDo ? [] : steps, others, last };
}

/** What a trip waits for before its vehicles can go on, what its client has to answer, and what gives it up. */
const TRIP_KINDS: { readonly [name: string]: 'to-do' | 'last' } = {
  'servicios.aceptarOferta': 'to-do',
  'servicios.presupuestar': 'to-do',
  'presupuestos.emitir': 'to-do',
  'servicios.pagar': 'to-do',
  'servicios.cancelar': 'last',
};
const PLACES = ['to-do', '', 'last'] as const;

/** A quote that was issued waits for its client, and for nobody else. */
export const tripButtonKind = (name: string, isCliente: boolean) =>
  isCliente && name === 'presupuestos.verPresupuesto' ? 'to-do' : (TRIP_KINDS[name] ?? '');

/** The buttons of a whole trip, by what they are worth now. */
export const arrangeTripButtons = <Name extends string>(names: readonly Name[], isCliente: boolean): Name[] =>
  PLACES.flatMap((kind) => names.filter((name) => tripButtonKind(name, isCliente) === kind));
