/*
 * Says what an action on one vehicle has to know before its request, and what follows from it. The
 * questions write into the copies of trip and vehicle, or answer a text with parameters for the
 * request; false stops the action. While a question is open others may change the trip, so some
 * steps name a basis: the runner compares it before the question and on the newest trip, and asks
 * again where it differs. Price and payment come from the money steps, a missing destination at
 * the end of a ride from the destination step.
 */
import { openPage } from '@core/base/open-page';
import { CONDUCTOR_DISPONIBLE } from '@core/constants/drivers';
import { COLABORACION_DERIVACION, COLABORACION_LIBERACION } from '@core/constants/fleets';
import type { ApiSearchClause } from '@core/entity/clauses';
import { serverClock } from '@core/util/server-clock';
import { hasPrice, isAnnulled } from '../reglas/payments';
import { cancelsInTime } from '../reglas/times';
import type { Prestacion } from '../servicio.model';
import { tryDestino } from './destination';
import {
  askImporte,
  editFormaPago,
  editImporte,
  imprimirTicket,
  PAYMENT,
  editCargoPasajero,
} from './money-steps';
import { confirm, confirmLoss, edit, type Step, type VehicleRun } from './steps';

// Whose trip it is

async function askLiberar(run: VehicleRun): Promise<boolean> {
  // Only the last collaboration counts: after a release, a handover of another kind brings back
  // the ordinary question.
  const isSecondTime = run.prestacion.colaboraciones?.at(-1)?.tipo === COLABORACION_LIBERACION;
  const question = isSecondTime
    ? confirmLoss('colaboraciones.liberacionPenalizada', 'colaboraciones.liberacionPenalizadaMessage')
    : confirmLoss('servicios.liberar', 'servicios.liberarPrestacionMessage');
  return question(run);
}

async function chooseFlotas({ servicios, prestacion }: VehicleRun): Promise<string | false> {
  // Fleets that have already handed the trip on aren't offered it again.
  const tried = (prestacion.colaboraciones ?? [])
    .filter(({ tipo }) => tipo === COLABORACION_DERIVACION)
    .map(({ idFlotaEmisora }) => Number(idFlotaEmisora));
  // Nobody hands a trip to themselves.
  const own = servicios.user.idFlota;
  // With handovers by fleets 4, 7 and 4 and an own fleet 9, the clause leaves out 4, 7 and 9. With
  // nobody to leave out there is no clause at all.
  const others = [...new Set([...tried, ...(own ? [own] : [])])];
  const filter: ApiSearchClause | undefined = others.length ? ['idreg', 'not in', others] : undefined;
  const options = { name: 'seleccionar', mode: 'modal', route: 'flotas', filter } as const;
  const flotas = await servicios.multiSelectRows<{ idreg: number }>(options);
  // Choosing fleets 4 and 12 gives 'flotasReceptoras=4,12', which goes out with the request;
  // choosing none gives false and stops the action.
  return !!flotas.length && `flotasReceptoras=${flotas.map(({ idreg }) => idreg).join(',')}`;
}

async function assignMyself(run: VehicleRun): Promise<boolean> {
  if (!(await confirm('servicios.asignarDisponible', 'servicios.asignarDisponibleMessage')(run)))
    return false;
  run.prestacion.idProveedor = run.servicios.user.proveedor?.idreg ?? null;
  return true;
}

/**
 * All of these have to hold. The inner OR admits drivers without a ban as well as those whose ban
 * date isn't after the server clock's time. With nobody taken the last clause is left out.
 */
const assignable = (taken: readonly number[]): ApiSearchClause => ({
  AND: [
    ['esConductor', '=', 1],
    ['validated', '=', 1],
    ['user.validated', '>=', 1],
    ['user.deleted', 'is', null],
    ['deleted', 'is', null],
    {
      OR: [
        ['user.banned', 'is', null],
        ['user.banned', '<=', serverClock.at()],
      ],
    },
    ...(taken.length ? [['idreg', 'not in', [...taken]] as ApiSearchClause] : []),
  ],
});

/** The other vehicles that come. */
const othersOf = ({ servicio, prestacion }: VehicleRun): Prestacion[] =>
  (servicio.prestaciones ?? []).filter((one) => one.idreg !== prestacion.idreg && !isAnnulled(one));
/**
 * A vehicle without a driver gives an empty list, which flatMap drops, so only ids remain.
 */
const driversOf = (vehicles: readonly Prestacion[]) =>
  vehicles.flatMap(({ idProveedor }) => idProveedor ?? []);

async function chooseConductor(run: VehicleRun): Promise<boolean> {
  const { servicios, servicio, prestacion } = run;
  // A fleet of one has nobody to choose among.
  if (servicios.user.flota?.singular) return assignMyself(run);
  // Who drives another vehicle of this trip can't be chosen for this one; an annulled vehicle
  // doesn't hold its driver back.
  const taken = driversOf(othersOf(run));
  // The defaults fill in kind by kind, only where the trip or the vehicle has null or undefined.
  const required = await servicios.defaultRequisitos();
  const chosen = await servicios.pickRow<{ idreg: number }>({
    route: 'conductores',
    selected: prestacion.idProveedor,
    filter: assignable(taken),
    initialize: {
      requisitos: {
        Cliente: servicio.requisitosCliente ?? required.requisitosCliente,
        Persona: prestacion.requisitosPersona ?? required.requisitosPersona,
        Vehiculo: prestacion.requisitosVehiculo ?? required.requisitosVehiculo,
        Conductor: prestacion.requisitosConductor ?? required.requisitosConductor,
      },
      filterFueraServicio: !servicios.user.hasPermission('servicios.asignar.permitirFueraServicio'),
    },
  });
  // Choosing the driver who is already there counts as giving up: no request is sent.
  if (!chosen || chosen.idreg === prestacion.idProveedor) return false;
  prestacion.idProveedor = chosen.idreg;
  return true;
}

// The ride

/** Without a destination it is chosen first, on the booking page; whoever comes back with one goes on. */
async function askIniciar(run: VehicleRun): Promise<boolean> {
  const { servicios, servicio } = run;
  if (!servicio.destinoIdUbicacion) {
    await servicios.showAlert({ message: 'reservar.indique_direccion_destino' });
    await servicios.openWith(servicios, { preloadedRow: servicio }, () =>
      openPage(servicios, `/reservar/${servicio.idreg}?editDestino=true`),
    );
    // The copy is older than the visit to the booking page, so the trip is read again; if it still
    // has no destination, the ride doesn't start.
    run.servicio = await servicios.getServicio(Number(servicio.idreg));
    if (!run.servicio.destinoIdUbicacion) return false;
  }
  return confirm('servicios.iniciar', 'servicios.iniciar_pregunta')(run);
}

/** A ride ends somewhere, and costs something. */
async function askFinalizar(run: VehicleRun): Promise<boolean> {
  if (!run.servicio.destinoIdUbicacion) {
    const destino = await tryDestino(run);
    if (!destino) return false;
    // Only the id and the new destination stay on the copy. Fields that it doesn't carry can't
    // clash with what others changed meanwhile, and asking for the price below needs none of them.
    run.servicio = { idreg: run.servicio.idreg, ...destino } as VehicleRun['servicio'];
  }
  // Closing the window without an amount stops the action, so the ride isn't finished without a
  // price.
  if (!hasPrice(run.prestacion) && !(await askImporte()(run))) return false;
  // What there is to pay is the back-end's to say.
  delete run.prestacion.total;
  return true;
}

async function askAnular(run: VehicleRun): Promise<boolean> {
  const { servicios, servicio, prestacion, dialogs } = run;
  // Too late to annul for free, the window settles what stands of the amount; in time, a yes is
  // enough and the amount becomes 0.
  if (!cancelsInTime(servicios.context(), servicio)) return edit(() => dialogs.anular(prestacion))(run);
  if (!(await confirmLoss('servicios.anular_texto', 'servicios.pregunta_anular_prestacion')(run)))
    return false;
  prestacion.importe = 0;
  return true;
}

/** The actions on one vehicle that take more than their request. */
export const VEHICLE_STEPS: Readonly<Record<string, Step<VehicleRun>>> = {
  'servicios.derivar': { ask: chooseFlotas },
  'servicios.liberar': { ask: askLiberar },
  'servicios.asignar': {
    ask: chooseConductor,
    // Somebody may have given them another vehicle of this trip meanwhile: one taxi would come for two.
    basis: (run, { prestacion }) => driversOf(othersOf(run)).includes(Number(prestacion.idProveedor)),
  },
  'servicios.asignarDisponible': { ask: assignMyself },
  'servicios.desasignar': { ask: ({ prestacion }) => delete prestacion.proveedor },
  'servicios.anular': {
    ask: askAnular,
    // The vehicle before the question is compared with the newest one, not with the answered copy,
    // so the 0 that askAnular writes is no difference. If the only other vehicle is annulled
    // meanwhile, the last value turns from true to false and the question comes again.
    basis: (run) => [
      cancelsInTime(run.servicios.context(), run.servicio),
      run.prestacion.importe,
      // Without another one nobody comes.
      othersOf(run).length > 0,
    ],
  },
  'servicios.iniciar': { ask: askIniciar },
  'servicios.finalizar': {
    ask: askFinalizar,
    // If somebody else sets a destination or a price meanwhile, the step starts over on the newest
    // copies, where what is now known need not be asked for.
    basis: ({ servicio, prestacion }) => [servicio.destinoIdUbicacion, prestacion.importe],
    // Only the user's own ride makes them available again; finishing it for another driver leaves
    // the user's own state alone.
    after: ({ servicios, prestacion }) =>
      servicios.miPrestacion(prestacion) &&
      servicios.user.storeProveedor({ disponible: CONDUCTOR_DISPONIBLE }),
  },
  'servicios.payment.efectivo': PAYMENT,
  'servicios.payment.tpv': PAYMENT,
  'servicios.anularPagoConductor': { ask: confirmLoss('servicios.anularPagoAsk') },
  'servicios.suplementos': {
    ask: edit(({ dialogs, prestacion }) =>
      dialogs.suplementos(prestacion, { idFlota: prestacion.vehiculo?.empresa?.idFlota }),
    ),
  },
  'servicios.valorar': { ask: edit(({ dialogs, prestacion }) => dialogs.valorar(prestacion)) },
  'servicios.imprimirTicket': { send: imprimirTicket },
  'servicios.edit.importe': { ask: editImporte },
  'servicios.edit.formaPago': { ask: editFormaPago },
  'servicios.edit.cargoPasajero': { ask: editCargoPasajero },
};
