import { inShift, type ShiftTimes } from '../core/auth/shifts.ts';
import type { Row } from './engine/entity.ts';
import type { Store } from './engine/store.ts';
import type { Sandbox } from './sandbox.ts';

/** Shifts say who is off shift, whatever was chosen; only who has none says so himself. */
export function isOffShift(store: Store, idProveedor: unknown, chosen: unknown): boolean {
  const shifts = store.table('turnos').by('idProveedor', idProveedor) as readonly (Row & ShiftTimes)[];
  return shifts.length ? !inShift(shifts, new Date()) : Boolean(chosen);
}

/** Brings a driver in step with his shifts, and tells him where they say otherwise than he or his record does. */
export function followShifts({ store, channel }: Sandbox, driver: Row, chosen = driver['fueraTurno']): void {
  const fueraTurno = isOffShift(store, driver.idreg, chosen);
  if (Boolean(driver['fueraTurno']) !== fueraTurno)
    store.table('proveedores').change(driver.idreg, { fueraTurno });
  if (Boolean(chosen) !== fueraTurno)
    channel.emit('conductorCambioDeTurno', [{ fueraTurno }], Number(driver['idUser']));
}
