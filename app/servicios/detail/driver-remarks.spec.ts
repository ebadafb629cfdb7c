/*
 * Follows the draft for one vehicle through a failed save, a successful one and a return to the
 * stored text, with a mocked `send`.
 */
import { sampleVehicle } from '../testing';
import { DriverRemarks } from './driver-remarks';

it('keeps remarks while they are written, and what was typed after they were sent', async () => {
  const send = vi.fn().mockResolvedValueOnce(undefined).mockResolvedValue({});
  const remarks = new DriverRemarks(send);
  const vehicle = sampleVehicle({ observacionesConductor: 'Cartel' });
  remarks.type(vehicle, 'Cartel «Ash»');
  const changedByOthers = { ...vehicle, observacionesConductor: 'Otro', estado: 3 };
  expect(remarks.of(changedByOthers)).toBe('Cartel «Ash»');

  const all = [changedByOthers, sampleVehicle({ idreg: 8 })];
  // The first send resolves to undefined, so saving answers false and the draft stays open.
  // Vehicle 8 has no draft and is not sent.
  expect([await remarks.save(all), remarks.areOpen]).toEqual([false, true]);
  const saved = remarks.save(all);
  remarks.type(changedByOthers, 'Cartel «Ashcombe»');
  expect([await saved, remarks.of(changedByOthers)]).toEqual([true, 'Cartel «Ashcombe»']);
  // Both calls carry the first text with `estado` 3, from the row given to `save` and not the one
  // typed on.
  const sent = { idreg: 7, estado: 3, observacionesConductor: 'Cartel «Ash»' };
  expect(send.mock.calls).toMatchObject([[sent], [sent]]);

  remarks.type(changedByOthers, 'Otro');
  expect(remarks.areOpen).toBe(false);
});
