/*
 * Gives a desk at the exchange to each user of role 4, then of role 3, who isn't deleted. Whoever
 * is there then switches between speaking and not speaking for as long as the clock runs, and each
 * switch changes the same desk object and seats it again.
 */
import { Random } from '../engine/random.ts';
import type { Desk } from '../telephone/directory.ts';
import { minutes, mover } from './life.ts';

const [SUPERVISOR, OPERATOR] = [3, 4];
/** Of ten colleagues so many have stayed at home. */
const AWAY = 3;

/** Colleagues who have no console open here speak, wait and pause at the telephones of the house. */
export const operators = mover(({ sandbox, store, clock }) => {
  // A generator of its own, so that draws made here don't shift those taken from `life.random`.
  const random = new Random('operators');
  const now = () => Date.now();
  for (const role of [OPERATOR, SUPERVISOR]) {
    for (const { idreg, deleted } of store.table('users').by('idAbstractRole', role)) {
      if (deleted) continue;
      const desk: Desk = {
        isThere: random.int(0, 9) >= AWAY,
        isPaused: false,
        isSpeaking: random.next() < 0.5,
        taken: random.int(12, 44),
        missed: random.int(0, 3),
        lastCallAt: null,
        lastPauseAt: null,
        since: now(),
      };
      const live = () => {
        if (desk.isSpeaking) {
          Object.assign(desk, { isSpeaking: false, isPaused: random.next() < 0.15, lastCallAt: now() });
        } else {
          Object.assign(desk, { isSpeaking: true, isPaused: false, taken: desk.taken + 1 });
        }
        sandbox.exchange.seat(idreg, desk);
        clock.after(desk.isSpeaking ? minutes(random, 1, 3) : minutes(random, 0.3, 2), live);
      };
      sandbox.exchange.seat(idreg, desk);
      // Whoever is away keeps the desk as first seated, since `live` is never planned for them.
      if (desk.isThere) clock.after(minutes(random, 0.1, 2), live);
    }
  }
});
