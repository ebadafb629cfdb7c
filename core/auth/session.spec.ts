/*
 * Drives `Session` through ports that keep one user in memory and write each effect to a log, so
 * that the tests can check the order of events and not just the outcome. Renewals stay open until
 * a test answers them through `renewals`, which lets it leave or sign in while one is under way.
 * `settle` gives pending promises and timers time to run before the log is read.
 */
import { pause } from '@core/util/pause';
import { RedirectLoopError, Session, SessionEndedError, SessionPorts } from './session';

interface User {
  token: string;
  /** Whose token it is; everybody's is the same person's where it doesn't matter. */
  name?: string;
  /**
   * Makes the `redirect` port say that the same question must be asked again.
   */
  elsewhere?: boolean;
}

/** A session in a small world that writes down what happens. */
function world(stored: User | null = null) {
  const log: string[] = [];
  // One entry per call of `renew`, in order; calling an entry answers that renewal.
  const renewals: ((user: User) => void)[] = [];
  let user = stored;
  const ports: SessionPorts<User> = {
    read: async () => user,
    // Replaces the user while logging, so that a later `read` finds the new token.
    store: async (next) => void log.push(`store ${(user = next).token}`),
    forget: async () => {
      log.push(`forget ${user?.token ?? '-'}`);
      user = null;
    },
    // Users without a name count as the same person.
    isPresent: (next) => next.name === user?.name,
    tokenOf: (of) => of?.token ?? '',
    renew: (token) => {
      log.push(`renew ${token}`);
      return new Promise((answer) => renewals.push(answer));
    },
    redirect: (answer) => !!answer.elsewhere,
    here: () => () => void log.push('back'),
    ended: () => void log.push('ended'),
    changed: (action, of) => void log.push(`${action} ${of?.token ?? '-'}`),
    // Runs at once, as if there were no other window.
    alone: (renewal) => renewal(),
    renewed: () => void log.push('renewed'),
  };
  const settle = () => pause(5);
  // `ports` is the very object that the session uses, so a test can replace a port afterwards.
  return { session: new Session(ports), log, ports, renewals, settle };
}

describe('Session', () => {
  it('stores first, answers the caller, and tells the listeners afterwards', async () => {
    const { session, log, settle } = world();
    await session.login(async () => ({ token: 'A' }));
    log.push('answered');
    await settle();
    // `login A` comes last because `enter` announces from a timer, after the caller has its
    // answer.
    expect(log).toEqual(['store A', 'answered', 'login A']);
  });

  it('renews once for all who ask, silently while someone is in', async () => {
    const { session, log, renewals, settle } = world({ token: 'old' });
    const all = Promise.all([session.refresh(), session.refresh()]);
    // The session reads the stored user before it calls `renew`, so `renewals[0]` exists only
    // after this wait.
    await settle();
    renewals[0]({ token: 'new' });
    expect((await all).map((user) => user.token)).toEqual(['new', 'new']);
    await settle();
    const again = session.refresh();
    await settle();
    renewals[1]({ token: 'newer' });
    await again;
    // The first renewal brings somebody in and is announced as `refresh`; the second finds the
    // user signed in and only calls `renewed`.
    expect(log).toEqual(['renew old', 'store new', 'refresh new', 'renew new', 'store newer', 'renewed']);
  });

  it('asks again where it is sent, but not for ever', async () => {
    const { session, log } = world();
    const answers = [{ token: 'A', elsewhere: true }, { token: 'B' }];
    expect((await session.login(async () => answers.shift()!)).token).toBe('B');
    // The answer that pointed elsewhere is never stored. The announcement is still waiting for its
    // timer.
    expect(log).toEqual(['store B']);
    // Always sent on: after the first question and three more, `follow` gives up and goes back to
    // where it started.
    const lost = world();
    await expect(lost.session.login(async () => ({ token: 'A', elsewhere: true }))).rejects.toThrow(
      RedirectLoopError,
    );
    expect(lost.log).toEqual(['back']);
  });

  it('drops the answer to a renewal that the user did not wait for', async () => {
    const { session, log, renewals, settle } = world({ token: 'ana' });
    const late = session.refresh();
    await settle();
    await session.leave();
    const next = session.login(async () => ({ token: 'pau' }));
    renewals[0]({ token: 'ana2' });
    await expect(late).rejects.toThrow(SessionEndedError);
    await next;
    await settle();
    // The late answer leaves no trace. Not even `back` is logged, since `follow` returns to the
    // former address only while the session number is unchanged.
    expect(log).toEqual(['renew ana', 'ended', 'forget ana', 'logout -', 'store pau', 'login pau']);
  });

  it('renews nothing for the next one on behalf of who has left while another window was renewing', async () => {
    const { session, log, ports, settle } = world({ token: 'ana' });
    let grant = () => {};
    // Holds the renewal back until `grant` is called, as a lock held by another window would.
    ports.alone = async (renewal) => {
      await new Promise<void>((resolve) => (grant = resolve));
      return renewal();
    };
    const late = session.exchange('ana');
    await settle();
    await session.leave();
    await session.login(async () => ({ token: 'pau' }));
    grant();
    await expect(late).rejects.toThrow(SessionEndedError);
    // The number was taken when the renewal was requested. By now the stored token is `pau`, and
    // only the comparison of numbers keeps it from being renewed.
    expect(log).not.toContain('renew pau');
  });

  it('drops the answer to a login made before leaving', async () => {
    const { session, log, settle } = world();
    let answer!: (user: User) => void;
    const login = session.login(() => new Promise((resolve) => (answer = resolve)));
    await session.leave();
    answer({ token: 'A' });
    await expect(login).rejects.toThrow(SessionEndedError);
    await settle();
    expect(session.isAuthenticated).toBe(false);
    // Leaving runs in full although nobody was signed in, and there is no `store A` after it.
    expect(log).toEqual(['ended', 'forget -', 'logout -']);
  });

  it('exchanges an expired token once, and never for one of another user', async () => {
    const { session, log, renewals, settle } = world({ token: 'old' });
    const first = session.exchange('old');
    await settle();
    renewals[0]({ token: 'new' });
    expect(await first).toBe('new');
    // `old` is among the spent tokens, so the stored `new` is handed out without a second renewal.
    expect(await session.exchange('old')).toBe('new');
    expect(log.filter((line) => line.startsWith('renew '))).toEqual(['renew old']);
    await session.leave();
    await session.login(async () => ({ token: 'pau' }));
    await expect(session.exchange('old')).rejects.toThrow(SessionEndedError);
    // Leaving has emptied the list of spent tokens, so `old` no longer belongs to anyone here.
    expect(session.owns('old', 'pau')).toBe(false);
  });

  it('ends the session of one user before that of another begins', async () => {
    const { session, log, settle } = world();
    await session.login(async () => ({ token: 'A', name: 'ana' }));
    await settle();
    await session.login(async () => ({ token: 'B', name: 'pau' }));
    await settle();
    // Signed in as `ana`, the session gets a record named `pau`; `isPresent` says no, and `enter`
    // waits for `leave` before it stores B.
    expect(log).toEqual(['store A', 'login A', 'ended', 'forget A', 'logout -', 'store B', 'login B']);
  });

  it('has nothing to renew without a token', async () => {
    await expect(world().session.refresh()).rejects.toThrow(SessionEndedError);
  });
});
