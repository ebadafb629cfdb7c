/*
 * Checks that a typed remark outlives changes by others, and goes once stored or typed back.
 */
import { sampleVehicle } from '../testing';
import { DriverRemarks } from './driver-remarks';

it('keeps remarks while they are written, and what was typed after they were sent', () => {
  const remarks = new DriverRemarks();
  const vehicle = sampleVehicle({ observacionesConductor: 'Cartel' });
  remarks.type(vehicle, 'Cartel «Ash»');
  const changedByOthers = { ...vehicle, observacionesConductor: 'Otro', estado: 3 };
  expect(remarks.of(changedByOthers)).toBe('Cartel «Ash»');

  // Vehicle 8 has nothing typed, so only 7 comes out.
  const [sent] = remarks.pending([changedByOthers, sampleVehicle({ idreg: 8 })]);
  expect(sent).toMatchObject({ idreg: 7, estado: 3, observacionesConductor: 'Cartel «Ash»' });
  remarks.type(changedByOthers, 'Cartel «Ashcombe»');
  // What was sent ends in «Ash», what is typed now in «Ashcombe»: they differ, so the entry stays.
  remarks.stored(sent);
  expect([remarks.areOpen, remarks.of(changedByOthers)]).toEqual([true, 'Cartel «Ashcombe»']);

  remarks.type(changedByOthers, 'Otro');
  expect(remarks.areOpen).toBe(false);
});
