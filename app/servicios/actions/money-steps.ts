/*
 * Holds what is asked about the price of a vehicle's ride and its payment, and the printing or
 * mailing of its ticket. The questions write into the run's copy of the vehicle and answer whether
 * the request may go out, so a change that the user gives up is dropped with the copy. Payments
 * share one step, which can recognise a payment whose answer got lost and can insist when the
 * back-end refuses.
 */
import { askText } from '@core/base/ask-text';
import { apiErrorCode } from '@core/api/api-error';
import { API_CODE_FORZAR_PAGO, PAGADA } from '@core/constants/payments';
import { IMPORTE_PRECIO_CERRADO, IMPORTE_TARIFA, IMPORTE_TAXIMETRO } from '@core/constants/trips';
import { patterns } from '@core/util/patterns';
import { hasPrice } from '../reglas/payments';
import { totalPrestacion } from '../reglas/prices';
import { confirm, edit, type Step, type TripDialogs, type VehicleRun } from './steps';

/** A meter without an amount begins with the least that a ride costs. */
export const askImporte = (options: Parameters<TripDialogs['importe']>[1] = {}) =>
  edit(({ servicios, prestacion, dialogs }) => {
    if (prestacion.tipoImporte !== IMPORTE_TAXIMETRO || hasPrice(prestacion)) {
      return dialogs.importe(prestacion, options);
    }
    const config = servicios.user.flota?.['config'] as { precioMinimoTaximetro?: number } | null | undefined;
    // Without a configured minimum it is 0. The amount goes on a further copy, so with a minimum
    // of 5 the window is handed 5, while the run's vehicle keeps its own amount until edit takes
    // over an answer.
    const precioMinimo = Number(config?.precioMinimoTaximetro ?? 0);
    return dialogs.importe({ ...prestacion, importe: precioMinimo }, { ...options, precioMinimo });
  });

/**
 * Kinds of amount whose change is confirmed first; another kind finds no text here and goes
 * straight to the window.
 */
const AGREED = new Map<number | null | undefined, string>([
  [IMPORTE_TARIFA, 'servicios.importeTarifa.editImporteMessage'],
  [IMPORTE_PRECIO_CERRADO, 'servicios.importePrecioCerrado.editImporteMessage'],
]);

export async function editImporte(run: VehicleRun): Promise<boolean> {
  const agreed = AGREED.get(run.prestacion.tipoImporte);
  if (agreed && !(await confirm('common.Atencion', agreed)(run))) return false;
  return askImporte({ idCliente: run.servicio.idCliente })(run);
}

export async function editFormaPago(run: VehicleRun): Promise<boolean> {
  if (!(await confirm('common.Atencion', 'servicios.formaPago.formaPagoMessage')(run))) return false;
  // Written before the window opens, so a cargoPasajero in its answer still wins when edit lays
  // that over the copy.
  run.prestacion.cargoPasajero = false;
  return edit(({ dialogs, prestacion }) => dialogs.formaPago(prestacion))(run);
}

export async function editCargoPasajero(run: VehicleRun): Promise<boolean> {
  const header = 'common.Atencion';
  if (!run.servicio.idCliente) {
    await run.servicios.showAlert({ header, message: 'servicios.cargoPasejo.clienteNoAsociadoMessage' });
    return false;
  }
  // A no to the question below leaves this in the copy alone, which is never sent.
  run.prestacion.cargoPasajero = false;
  return confirm(header, 'servicios.cargoPasejo.editCargoPasejoMessage')(run);
}

/** A gateway may still hold the payment that the driver has in his hand. */
async function forcePayment({ servicios }: VehicleRun, error: unknown): Promise<string | undefined> {
  // Only this refusal can be overridden. Others are told here, because the first request went out
  // with alertError false and has shown nothing yet.
  if (apiErrorCode(error) !== API_CODE_FORZAR_PAGO) {
    await servicios.tellFailure(error, 'common.error');
    return undefined;
  }
  const told = (error as { message?: string }).message;
  const message = told || 'servicios.errorPrestacionPendientePasarela';
  const isForced = await servicios.showAlert({ header: 'common.Atencion', message, YesNo: true });
  return isForced ? 'forzarPago=1' : undefined;
}

export const PAYMENT: Step<VehicleRun> = {
  ask: confirm('servicios.pagar_texto', 'servicios.pregunta_pagar_prestacion'),
  // The yes holds for this total: if it goes from 20 to 25 while the question is open, it is asked
  // again.
  basis: ({ prestacion }) => totalPrestacion(prestacion),
  // Looks for this very vehicle, as another one of the trip may have been paid already.
  isDone: ({ prestacion }, now) =>
    now.prestaciones?.find(({ idreg }) => idreg === prestacion.idreg)?.pagada === PAGADA,
  insist: forcePayment,
};

export function imprimirTicket(run: VehicleRun): Promise<void> {
  const { servicios, servicio, prestacion } = run;
  return servicios.showActionSheet<void>(
    [
      {
        text: 'buttons.print',
        icon: 'print',
        handler: () => servicios.imprimirTicket(servicio, prestacion).then(() => undefined),
      },
      { text: 'generic.sendByEmail', icon: 'mail-outline', handler: () => sendTicketByEmail(run) },
    ],
    { cancelHandler: () => undefined },
  );
}

async function sendTicketByEmail(run: VehicleRun): Promise<void> {
  const { servicios, servicio, prestacion } = run;
  // Proposes the first email among the passengers; without one the field starts empty.
  const known = prestacion.pasajeros?.find(({ persona }) => !!persona?.email)?.persona?.email ?? '';
  const email = await askEmail(run, known);
  if (!email) return;
  if (patterns.email.test(email)) return void (await servicios.imprimirTicket(servicio, prestacion, email));
  await servicios.showAlert({ header: 'common.error', message: 'generic.email_invalid' });
  // Starts over with the known address, not with the text that was refused.
  return sendTicketByEmail(run);
}

const askEmail = ({ servicios }: VehicleRun, value: string): Promise<string | undefined> =>
  askText(servicios, {
    header: 'servicios.enviarTicket',
    message: 'servicios.enviarTicketQuestion',
    button: 'buttons.send',
    input: { type: 'email', value, placeholder: servicios.translate.instant('common.email') as string },
  });
