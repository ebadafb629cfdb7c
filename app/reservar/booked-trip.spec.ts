/*
 * Checks on a sample booking that row and form stay in step, and that waiting for answers includes
 * questions raised by earlier ones.
 */
import { sampleTrip } from '@app/servicios/testing';
import { sampleBooking } from './testing';

describe('A booked trip', () => {
  it('keeps what was set when something is typed afterwards, also in a row that was loaded since', () => {
    const { load, page, trip } = sampleBooking();
    const edited = vi.spyOn(page, 'edited');
    load(sampleTrip({ idreg: 71 }));
    // Writes row and form alike; in the row alone, the address would be lost to the form's next
    // change.
    trip.set({ recogidaDireccion: 'Carrer Major, 1' });
    expect([trip.validationRequired, edited.mock.calls.length]).toEqual([true, 1]);
    trip.frm.patchValue({ recogidaObservaciones: 'Timbre roto' });
    const { idreg, recogidaDireccion, recogidaObservaciones } = trip.row;
    expect([idreg, recogidaDireccion, recogidaObservaciones]).toEqual([71, 'Carrer Major, 1', 'Timbre roto']);
  });

  it('is settled once the last question is, those included that an answer has brought up', async () => {
    const { trip } = sampleBooking();
    const told: string[] = [];
    let answer!: () => void;
    const first = trip.whileLoading(new Promise<void>((resolve) => (answer = resolve)));
    void first.then(async () => {
      // Begins only after the first answer, so allAnswered() has to look again for open questions
      // before it settles.
      await trip.whileLoading(Promise.resolve());
      told.push('second');
    });
    const settled = trip.allAnswered().then(() => told.push('settled'));
    answer();
    await settled;
    expect([told, trip.loading]).toEqual([['second', 'settled'], false]);
  });
});
