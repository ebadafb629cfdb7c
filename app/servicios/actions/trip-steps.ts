/*
 * Says what an action on a whole trip asks before its request, does in place of it, or lets
 * follow. Some only open a page that is handed the trip, those on quotes go through the quotes
 * service, and cancelling asks about the cost first and about the linked trip afterwards. The
 * runner looks the steps up by the action's name; a name without an entry is sent without a
 * question. Answers are written into the run's copy, from which the request is made.
 */
import { PresupuestosService } from '@app/presupuestos/presupuestos.service';
import { LocalizeService } from '@core/localization/localize.service';
import { isStaff } from '../reglas/context';
import {
  asksPenalizacion,
  costeCancelacion,
  importePendiente,
  linkedTripToCancel,
  penalizar,
} from '../reglas/prices';
import { isCancelled } from '../reglas/times';
import type { Servicio } from '../servicio.model';
import { showTrip } from './show-trip';
import { confirm, confirmLoss, type Step, type TripRun } from './steps';

/** Opens a page that takes the trip as it is here. */
async function open(
  { servicios, servicio }: TripRun,
  path: readonly unknown[],
  queryParams?: object,
): Promise<void> {
  const letter = { preloadedRow: servicio };
  await servicios.openWith(servicios, letter, () => servicios.navigate(path, { queryParams }));
}
const pageOfTrip = (page: string): Step<TripRun> => ({
  send: (run) => open(run, ['/servicio', run.servicio.idreg, page]),
});

/** The booking page, at the destination when there is none. */
function modificar(run: TripRun): Promise<void> {
  const { idreg, destinoIdUbicacion } = run.servicio;
  return open(run, ['/reservar', idreg], destinoIdUbicacion ? undefined : { editDestino: true });
}

/** A quote without a price is mostly an oversight. */
async function checkImportes(run: TripRun): Promise<boolean> {
  // Number decides, so null, an empty text and '0.00' all count as no price. A trip without a list
  // of vehicles is asked about, too, while an empty list passes.
  const isComplete = run.servicio.prestaciones?.every(({ importe }) => !!Number(importe));
  return isComplete || confirm('common.Atencion', 'servicios.presupuestarServicioSinImporte')(run);
}

/**
 * Only the first vehicle is looked at; without a quote there, checkQuote passes and the other
 * steps on quotes end without doing anything.
 */
const quoteOf = ({ servicio }: TripRun) =>
  servicio.prestaciones?.[0]?.detallePresupuesto?.idPresupuesto ?? undefined;
const quotes = ({ servicios }: TripRun) => servicios.injector.get(PresupuestosService);

async function checkQuote(run: TripRun): Promise<boolean> {
  const idPresupuesto = quoteOf(run);
  return !idPresupuesto || quotes(run).confirmImportesOf(idPresupuesto, run.servicio.prestaciones);
}

async function verPresupuesto(run: TripRun): Promise<void> {
  const idPresupuesto = quoteOf(run);
  if (idPresupuesto) await quotes(run).navegarPresupuesto(idPresupuesto);
}

async function emitir(run: TripRun): Promise<Servicio | void> {
  const idPresupuesto = quoteOf(run);
  if (!idPresupuesto) return;
  const params = { idServicio: Number(run.servicio.idreg) };
  const answer = await quotes(run).doPresupuestoAction<Servicio & { serviciosCount?: number }>(
    'emitir',
    idPresupuesto,
    params,
  );
  // A quote of several trips is looked at as a whole.
  if (Number(answer.serviciosCount) > 1) await verPresupuesto(run);
  // The answer stands for the trip only if it brings the vehicles; otherwise the trip is read,
  // because showTrip passes it on as a whole row.
  const trip = answer.prestaciones ? answer : await run.servicios.getServicio(params.idServicio);
  // What was done is done to the quote: those who show the trip hear of it here.
  showTrip(run, trip);
  return trip;
}

async function askCancelar(run: TripRun): Promise<boolean> {
  const { servicios, servicio, dialogs } = run;
  const context = servicios.context();
  if (asksPenalizacion(context, servicio)) {
    const percentage = await dialogs.cancelar(importePendiente(servicio));
    // Compared with undefined on purpose: 0 percent is an answer, not giving up.
    if (percentage === undefined) return false;
    servicio.prestaciones = penalizar(servicio, percentage);
    return true;
  }
  // Without a cost, or with 0, the plain question is asked; a cost of 12.5 picks the other text
  // and is shown in it as currency.
  const owed = costeCancelacion(context, servicio);
  const question = owed ? 'servicios.cancelarConCosteMessage' : 'servicios.cancelarMessage';
  const amount = owed ? { importe: servicios.injector.get(LocalizeService).currency(owed) } : undefined;
  if (!(await confirmLoss('servicios.cancelar', question, amount)(run))) return false;
  // Staff who come this far weren't asked for a percentage, so theirs is 0. For anybody else the
  // vehicles stay as they are in the copy.
  if (isStaff(context.user)) servicio.prestaciones = penalizar(servicio, 0);
  return true;
}

/** Who doesn't go needn't be brought back. */
async function cancelLinked(run: TripRun): Promise<void> {
  // The first trip is already cancelled by now, so a no below only keeps the other one.
  const { servicios, servicio } = run;
  const linked = linkedTripToCancel(servicios.context(), servicio);
  if (!linked) return;
  const { idreg, isReturn, inTime } = linked;
  const question = isReturn ? 'servicios.cancelarVuelta' : 'servicios.cancelarIda';
  // In time, the other trip is cancelled by a direct request that names this one as its
  // counterpart. It doesn't pass through the steps again, so no further question about a linked
  // trip follows.
  if (!(await confirmLoss('servicios.cancelar', question)(run))) return;
  // Cancelled late it has a price of its own, which is settled on its page.
  if (!inTime) {
    // Goes before the navigation, so that the other trip takes the place of this screen; a host
    // without leave just navigates.
    await run.leave?.();
    await servicios.navegarServicio(idreg);
  } else await servicios.servicioDoAction('servicios.cancelar', { idreg, idServicioContra: servicio.idreg });
}

/** The actions on a whole trip that take more than their request. */
export const TRIP_STEPS: Readonly<Record<string, Step<TripRun>>> = {
  'servicios.modificar': { send: modificar },
  'servicios.edit.destino': { send: modificar },
  'servicios.enviarOfertas': pageOfTrip('ofertas'),
  'servicios.aceptarOferta': pageOfTrip('ofertas'),
  'servicios.pagar': pageOfTrip('pagar'),
  'servicios.tracking': pageOfTrip('tracking'),
  'servicios.presupuestar': { ask: checkImportes },
  'presupuestos.emitir': { ask: checkQuote, send: emitir },
  'presupuestos.verPresupuesto': { send: verPresupuesto },
  'servicios.cancelar': {
    ask: askCancelar,
    // What the question was chosen by: if the cost goes from 0 to 10 while the user thinks, a yes
    // to the plain question no longer counts and it is asked again.
    basis: ({ servicios, servicio }) => [
      asksPenalizacion(servicios.context(), servicio),
      importePendiente(servicio),
      costeCancelacion(servicios.context(), servicio),
    ],
    // When the answer gets lost but the trip turns out cancelled, the action counts as done and
    // the linked trip is still asked about.
    isDone: (_run, now) => isCancelled(now),
    after: cancelLinked,
  },
};
