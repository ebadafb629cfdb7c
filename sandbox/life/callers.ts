import { Random } from '../engine/random.ts';
import { extensionOf } from '../telephone/directory.ts';
import { minutes, mover } from './life.ts';

const CLIENT = 6;
/** Seconds until a caller gives up, and until everything is said. */
const [RINGS_FOR_S, TALKS_FOR_S] = [30, 240];
/** One in so many is known to nobody. */
const STRANGERS = 4;

/** People ring at the consoles of the office, while time runs by itself: who steps through it wants no surprise. */
export const callers = mover(({ clock, sandbox, store }) => {
  const random = new Random('callers');
  const ring = () => {
    clock.after(minutes(random, 4, 9), ring);
    const desks = sandbox.exchange.idle.filter(
      (id) => Number(store.table('users').get(id)?.['idAbstractRole']) < CLIENT,
    );
    const clients = store
      .table('users')
      .by('idAbstractRole', CLIENT)
      .filter((user) => user['telefono'] && !user['deleted']);
    if (!clock.pace || !desks.length || !clients.length) return;
    const from =
      random.int(1, STRANGERS) === 1 ? `9723${random.int(10_000, 99_999)}` : random.pick(clients)['telefono'];
    const call = sandbox.exchange.ring(extensionOf(random.pick(desks)), { from: String(from) });
    clock.after(RINGS_FOR_S, () => call?.state === 'ringing' && call.hangUp());
    clock.after(TALKS_FOR_S, () => call?.hangUp());
  };
  clock.after(minutes(random, 1, 2), ring);
});
