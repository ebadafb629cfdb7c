import type { VehicleActionName } from '../reglas/vehicle-actions';
import { arrangeActions } from './arranged-actions';

const names = (text: string) =>
  text ? (text.split(' ').map((name) => `servicios.${name}`) as VehicleActionName[]) : [];

it.each([
  ['one to confirm', 'derivar confirmar', false, 'confirmar', 'derivar'],
  ['one without a driver', 'derivar liberar asignar anular', false, 'asignar', 'derivar liberar anular'],
  ['one that arrives', 'asignar anular esperando iniciar', true, '', 'esperando iniciar asignar anular'],
  [
    'one that is done',
    'payment.efectivo payment.tpv suplementos',
    true,
    '',
    'payment.efectivo payment.tpv suplementos',
  ],
  ['one that nobody may touch', '', true, '', ''],
])('shows the next step of %s first', (_case, offered, hasDriver, toDo, others) => {
  expect(arrangeActions(names(offered), hasDriver)).toEqual({
    toDo: names(toDo)[0],
    others: names(others),
  });
});
