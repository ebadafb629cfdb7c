/*
 * Tests the phone check with a fake clock and with answers given by hand. Each question leaves its
 * resolver in answers under the bare number, so a test decides when and in which order the replies
 * come. The helper state sums up the two public flags, and told keeps the names of the owners that
 * were reported.
 */
import { PhoneCheck } from './phone-check';

interface Person {
  nombre: string;
}

describe('the check of a phone number', () => {
  // Asking again for the same number replaces its resolver, so an answer goes to the latest
  // question.
  let answers: Record<string, (owner: Person | null | Error) => void>;
  let told: (string | undefined)[];
  let check: PhoneCheck<Person>;
  const state = () => `${check.isPending ? 'pending' : 'settled'} ${check.isTaken ? 'taken' : 'free'}`;
  const answer = async (number: string, owner: Person | null | Error) => {
    answers[number](owner);
    // Moving the clock by nothing still lets the promise callbacks run, so the state can be
    // checked right after.
    await vi.advanceTimersByTimeAsync(0);
  };

  beforeEach(() => {
    vi.useFakeTimers();
    answers = {};
    told = [];
    const ask = (number: string) =>
      new Promise<Person | null>((resolve, reject) => {
        answers[number] = (owner) => (owner instanceof Error ? reject(owner) : resolve(owner));
      });
    check = new PhoneCheck(ask, (owner) => told.push(owner?.nombre));
  });
  afterEach(() => vi.useRealTimers());

  it('asks for the bare number once one pauses, and knows nothing until the answer', async () => {
    check.typed('+34 600-12');
    expect(state()).toBe('pending free');
    vi.advanceTimersByTime(500);
    // The second typing starts the pause anew: the question comes 800 ms after it, 1300 ms after
    // the first.
    check.typed('+34 600-12.34 56');
    vi.advanceTimersByTime(799);
    expect(Object.keys(answers)).toEqual([]);
    vi.advanceTimersByTime(1);
    expect(Object.keys(answers)).toEqual(['600123456']);
    expect(state()).toBe('pending free');
    await answer('600123456', { nombre: 'Ana' });
    expect([state(), told]).toEqual(['settled taken', ['Ana']]);
  });

  it('lets only the answer about the newest number count, in whatever order they come', async () => {
    check.typed('600000001');
    vi.advanceTimersByTime(800);
    check.typed('600000002');
    vi.advanceTimersByTime(800);
    await answer('600000002', null);
    // This question is no longer the current one, so its owner neither changes the state nor
    // reaches told.
    await answer('600000001', { nombre: 'Ana' });
    expect([state(), told]).toEqual(['settled free', [undefined]]);
  });

  it('keeps the last answer when there is none, and asks again when one leaves the field', async () => {
    check.typed('600000001');
    vi.advanceTimersByTime(800);
    await answer('600000001', { nombre: 'Ana' });
    check.typed('600000002');
    vi.advanceTimersByTime(800);
    await answer('600000002', new Error('no network'));
    expect([state(), told]).toEqual(['settled taken', ['Ana']]);
    // Asks again without any typing, which puts a fresh resolver in answers for the next line to
    // use.
    void check.settled();
    await answer('600000002', null);
    expect([state(), told]).toEqual(['settled free', ['Ana', undefined]]);
  });

  it('is asked at once by whoever saves, and waits also for what is typed meanwhile', async () => {
    let saved = false;
    check.typed('600000001');
    void check.settled().then(() => (saved = true));
    // Typed while the first question is open. The clock is never moved by 800 ms here: settled
    // itself cuts the pause short once the first answer is in.
    check.typed('600000002');
    await answer('600000001', { nombre: 'Ana' });
    expect(saved).toBe(false);
    await answer('600000002', null);
    expect([saved, state()]).toEqual([true, 'settled free']);
  });
});
