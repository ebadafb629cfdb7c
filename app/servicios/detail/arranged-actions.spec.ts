/*
 * Checks how offered actions are split into the one to do, the next steps, the others and the last
 * ones, and how the buttons of a trip are ordered. Rows hold short names that a helper expands,
 * and the lists are compared in order, not only by content.
 */
import type { VehicleActionName } from '../reglas/vehicle-actions';
import { arrangeActions, arrangeTripButtons } from './arranged-actions';

/**
 * An empty text has to give an empty list: splitting it would yield one empty name, and so the
 * action `servicios.`.
 */
const names = (text: string) =>
  text ? (text.split(' ').map((name) => `servicios.${name}`) as VehicleActionName[]) : [];

it.each([
  ['one to confirm', 'derivar confirmar', false, 'confirmar', '', 'derivar', ''],
  [
    'one without a driver',
    'derivar liberar asignar anular',
    false,
    'asignar',
    '',
    'derivar liberar',
    'anular',
  ],
  [
    'one that arrives',
    'asignar anular esperando iniciar',
    true,
    '',
    'esperando',
    'iniciar asignar',
    'anular',
  ],
  [
    'one that its driver has to accept',
    'asignar desasignar aceptar rechazar anular',
    true,
    ...['', 'aceptar', 'rechazar asignar', 'desasignar anular'],
  ],
  [
    'one to be paid, in whichever way',
    'payment.efectivo payment.tpv suplementos',
    true,
    ...['', 'payment.efectivo payment.tpv', 'suplementos', ''],
  ],
  [
    'one that was accepted for tomorrow',
    'asignar esperando iniciar',
    'later',
    '',
    '',
    'esperando iniciar asignar',
    '',
  ],
  ['one that nobody may touch', '', true, '', '', '', ''],
] as const)('shows the next step of %s', (_case, offered, driver, toDo, next, others, last) => {
  // `later` is truthy, so that row has a driver too; `asignar` then no longer counts as to do and
  // falls among the others.
  const prestacion = { idProveedor: driver ? 50 : null };
  expect(arrangeActions({ actions: names(offered), isForLater: driver === 'later', prestacion })).toEqual({
    toDo: names(toDo)[0],
    next: names(next),
    others: names(others),
    last: names(last),
  });
});

it('puts what a trip waits for first, and giving it up last', () => {
  const offered = ['servicios.modificar', 'servicios.cancelar', 'presupuestos.emitir', 'servicios.tracking'];
  expect(arrangeTripButtons(offered, false)).toEqual([offered[2], offered[0], offered[3], offered[1]]);
  // The same two buttons change places only for a client, who has the quote to answer.
  const quoted = ['servicios.modificar', 'presupuestos.verPresupuesto'];
  expect(arrangeTripButtons(quoted, false)).toEqual(quoted);
  expect(arrangeTripButtons(quoted, true)).toEqual([quoted[1], quoted[0]]);
});
