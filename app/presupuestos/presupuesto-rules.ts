import { SERVICIO_EN_CAMINO, SERVICIO_EN_CURSO, SERVICIO_REALIZADO } from '@core/constants/trips';
import { PRESUPUESTO_ACEPTADO, PRESUPUESTO_EMITIDO } from '@core/constants/quotes';
import { sentAsStored } from '@core/entity/added-up';
import { shownRows } from '@core/pages/detail/own-rows';
import type { Joining } from '@core/pages/detail/rebase';
import { serverClock } from '@core/util/server-clock';
import { timeOf } from '@core/util/timestamp';
import type { DetallePresupuesto, Presupuesto } from './presupuesto.model';

/** Hundredths, halves upward. */
export const cents = (amount: number): number => Math.floor(amount * 100 + 0.5 + 1e-7) / 100;

export const totalOf = (detalles: readonly DetallePresupuesto[]): number =>
  cents(detalles.reduce((sum, { total }) => sum + (Number(total) || 0), 0));

export const lineTotal = (cantidad?: number | string | null, importeUnitario?: number | string | null) =>
  cents(Number(cantidad ?? 1) * Number(importeUnitario ?? 0));

/** What is sent of a quote: its lines go without what was joined to be shown. */
export const toSave = (row: Presupuesto, detalles = row.detalles): Presupuesto => ({
  ...row,
  detalles: detalles?.map(({ prestacion: _trip, idregNew: _page, ...line }) => line),
});

/** The quote once more, where two people have changed its lines at the same moment and it comes to those of one. */
export function addedUp(sent: Presupuesto, stored: Presupuesto): Presupuesto | undefined {
  if (!stored.detalles) return undefined;
  const importeTotal = totalOf(stored.detalles);
  const isRight = [sent, stored].some((one) => Number(one.importeTotal) === importeTotal);
  return isRight ? undefined : toSave({ ...sentAsStored(sent, stored), importeTotal }, stored.detalles);
}

/** What one reads of a quote before agreeing to it. */
export const amountsOf = ({ importeTotal, detalles }: Pick<Presupuesto, 'importeTotal' | 'detalles'>) =>
  [importeTotal, ...shownRows(detalles).map(({ total }) => total)].map(Number).sort().join();

const tripOf = ({ prestacion }: DetallePresupuesto) => prestacion?.idServicio;

/** The lines of one trip belong together. */
export const sameTrip = (detalles: readonly DetallePresupuesto[], line: DetallePresupuesto) =>
  detalles.filter((other) => other === line || (tripOf(line) && tripOf(other) === tripOf(line)));

const isOpen = (estado: number) => estado < PRESUPUESTO_ACEPTADO;

export interface Who {
  isCliente: boolean;
  hasPermission(name: string): boolean;
}

export const isEditable = ({ isCliente }: Who, { estado }: Pick<Presupuesto, 'estado'>): boolean =>
  !isCliente && isOpen(estado);

/** A trip whose driver is on the way costs what was agreed. */
export function canEditLine(who: Who, presupuesto: Pick<Presupuesto, 'estado'>, line: DetallePresupuesto) {
  const trip = line.prestacion?.servicio;
  return !!trip && isEditable(who, presupuesto) && Number(trip.estado) < SERVICIO_EN_CAMINO;
}

export type FooterButton =
  'aceptar' | 'rechazar' | 'confirmar' | 'cancelar' | 'emitir' | 'delete' | 'undo' | 'save';

/** Its price no longer holds, or a trip should be under way by now: only the office knows whether a taxi waits. */
export function isOutdated({
  vencimiento,
  detalles,
}: Pick<Presupuesto, 'vencimiento' | 'detalles'>): boolean {
  const pickups = shownRows(detalles).flatMap(({ prestacion }) =>
    prestacion?.servicio && Number(prestacion.servicio.estado) <= SERVICIO_REALIZADO
      ? [prestacion.servicio.recogida]
      : [],
  );
  return [vencimiento, ...pickups].some((moment) => timeOf(moment) < serverClock.now().getTime());
}

/** What may be done with a quote now: `formState` is the state after the user's changes. */
export function footerOf(
  who: Who,
  presupuesto: Pick<Presupuesto, 'estado' | 'detalles' | 'vencimiento'>,
  { hasChanges, formState }: { hasChanges: boolean; formState: number },
): FooterButton[] {
  const { estado } = presupuesto;
  if (who.isCliente) {
    if (estado !== PRESUPUESTO_EMITIDO) return [];
    return isOutdated(presupuesto) ? ['rechazar'] : ['rechazar', 'aceptar'];
  }
  if (!isEditable(who, presupuesto)) return [];
  if (hasChanges) return isOpen(formState) ? ['undo', 'save'] : [];
  if (estado === PRESUPUESTO_EMITIDO) return ['cancelar', 'confirmar'];
  const isAwaited = shownRows(presupuesto.detalles).some(
    ({ prestacion }) => prestacion?.servicio && Number(prestacion.servicio.estado) < SERVICIO_EN_CURSO,
  );
  const issue = who.hasPermission('presupuestos.emitir') ? (['emitir'] as const) : [];
  return isAwaited ? [...issue] : ['delete', ...issue];
}

/** Two people may write on one quote: what its lines come to is worked out from both. */
export const joiningOfQuotes: Joining<Presupuesto> = {
  within: {
    detalles: {
      together: [['idPrestacion', 'prestacion']],
      follows: ({ cantidad, importeUnitario }) => ({ total: lineTotal(cantidad, importeUnitario) }),
      written: {
        title: ({ concepto }) => concepto,
        fields: {
          concepto: { label: 'generic.concepto' },
          importeUnitario: { label: 'presupuestoDetalle.importeUnitario', as: 'currency' },
        },
      },
    } satisfies Joining<DetallePresupuesto>,
  },
  follows: ({ detalles }) => ({ importeTotal: totalOf(shownRows(detalles)) }),
};
