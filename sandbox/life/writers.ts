/*
 * Keeps chats coming in. Open sessions that aren't `VOICE` are first handed to `waitForAnswer`;
 * after that, each turn of the clock adds a session on a ready account and lets its client write
 * the first message.
 */
import { settingsOf } from '../conversations/accounts.ts';
import { TELEGRAM, VOICE, WHATSAPP, wishOf } from '../conversations/chat.ts';
import { sessionOf } from '../conversations/history.ts';
import { clientWrites, waitForAnswer } from '../conversations/people.ts';
import { minutes, mover } from './life.ts';

/** Minutes between two people who begin to write, in all fleets together. */
const [SOON, LATE] = [2, 7];

/** People who ask for a taxi by chat. Their conversations go on with `conversations/people.ts`. */
export const writers = mover(({ clock, random, sandbox, store }) => {
  const sessions = store.table('interactionSessions');
  for (const session of sessions.all()) {
    if (!session['closed'] && session['providerType'] !== VOICE) waitForAnswer(sandbox, session);
  }

  const begin = () => {
    const accounts = store.table('chatAccounts').by('status', 'ready');
    if (!accounts.length) return;
    // The chance is drawn anew for each account, so `own` can end up empty although accounts are
    // ready; the choice then falls on all of them.
    const own = accounts.filter(
      ({ providerType }) => providerType === (random.chance(0.75) ? WHATSAPP : TELEGRAM),
    );
    const { providerType, idFlota } = random.pick(own.length ? own : accounts);
    const rows = (name: string) => store.table(name).all();
    const [type, fleet] = [Number(providerType), Number(idFlota)];
    const { aiEnabled = true } = settingsOf(store, type, fleet);
    const session = sessions.add({ ...sessionOf({ random, rows }, type, fleet), aiEnabled });
    clientWrites(sandbox, session, wishOf(store, session).say(random.chance(0.5) ? 'whole' : 'vague'));
  };
  // Plans one turn at a time, also after a turn that found no ready account. A draw of 0.5 gives
  // 60 * (2 + 0.5 * 5) = 270 seconds.
  const often = () =>
    clock.after(minutes(random, SOON, LATE), () => {
      begin();
      often();
    });
  often();
});
