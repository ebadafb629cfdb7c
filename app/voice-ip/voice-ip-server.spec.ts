/*
 * Drives `VoiceIpServer` through losses, refusals, changed settings and sign-outs, with fake
 * telephones in place of the library and a fake clock. A case changes `world` and speaks through
 * the subjects or through the reports of the latest telephone, then lets time pass and looks at
 * the server, the calls and the number of telephones opened. That number tells a restart from a
 * line that was kept. The three subjects serve all cases, while `world`, the telephones and the
 * recorded changes are set anew for each.
 */
import type { AuthService } from '@core/auth/auth.service';
import type { UserService } from '@core/auth/user.service';
import type { AppPlugin } from '@core/plugins/app.plugin';
import type { NetworkPlugin } from '@core/plugins/network.plugin';
import type { VoiceIpProviderSnapshot } from '@core/realtime/channel-contract';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeAgents } from './testing';
import { VoiceIpServer } from './voice-ip-server';
import type { VoiceIpSessionChange } from './voice-ip.model';

const cluster = { clusterId: 'costa' };
const ready: VoiceIpProviderSnapshot = {
  serverId: 's1',
  status: 'ready',
  host: 'pbx',
  port: 8089,
  userExtension: '1003',
  queues: [],
};

describe('a telephone server', () => {
  // What the stubs answer when they are asked. A case that sends a signal sets the matching field
  // first, so that both tell the same story.
  const world = { connected: true, isActive: true, isAuthenticated: true };
  const [network, app, session] = [new Subject<unknown>(), new Subject<unknown>(), new Subject<unknown>()];
  let telephones: ReturnType<typeof fakeAgents>;
  let changes: VoiceIpSessionChange[];

  beforeEach(() => {
    vi.useFakeTimers();
    Object.assign(world, { connected: true, isActive: true, isAuthenticated: true });
    telephones = fakeAgents();
    changes = [];
  });
  afterEach(() => vi.useRealTimers());

  // With 0 it only lets promises settle and runs what is due now, which is enough for a telephone
  // to be opened.
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
  // Looked up at each use: after a restart it means the new telephone, no longer the one a case
  // began with.
  const last = () => telephones.agents.at(-1)!;

  function create(settings = ready) {
    const server = new VoiceIpServer(
      's1',
      cluster,
      settings,
      { openUserAgent: telephones.open, debug: false, sayNoMicrophone: vi.fn() },
      {
        stateChangedSubject: app,
        get isActive() {
          return Promise.resolve(world.isActive);
        },
      } as unknown as AppPlugin,
      {
        authenticationChanged: session,
        get isAuthenticated() {
          return world.isAuthenticated;
        },
      } as unknown as AuthService,
      {
        connectionChangedSubject: network,
        getStatus: async () => ({ connected: world.connected }),
      } as unknown as NetworkPlugin,
      { instant: { idUnique: 'secret' } } as unknown as UserService,
    );
    // Subscribed before anything starts, so `changes` holds the first session as well.
    server.sessionChangedSubject.subscribe((change) => changes.push(change));
    return server;
  }
  async function connected(settings = ready) {
    const server = create(settings);
    server.start();
    await pass(0);
    // A fake telephone doesn't register by itself; the test has to say so once `open` has
    // resolved.
    last().reports.registered();
    return server;
  }

  it('registers the extension with its password, and is ready', async () => {
    const server = await connected();
    expect(last().account).toEqual({ host: 'pbx', port: 8089, extension: '1003', password: 'secret' });
    expect([server.ready, server.serverKey]).toEqual([true, 'costa:s1']);
  });

  it('comes back after losses, each time more slowly, and fast again once it was there', async () => {
    const server = await connected();
    last().reports.lost('gone');
    expect(server.status).toBe('reconnecting');
    // Each loss adds five seconds to a period that begins at five: the first wait is 10 seconds,
    // the second 15. Nothing is opened at 9, and the second telephone is there at 10.
    await pass(9);
    expect(telephones.agents).toHaveLength(1);
    await pass(1);
    expect(telephones.agents).toHaveLength(2);
    last().reports.lost('gone');
    expect(server.reconnectPeriod).toBe(15_000);
    last().reports.registered();
    expect([server.status, server.reconnectPeriod]).toEqual(['connected', 5_000]);
  });

  it('tries again, each time more slowly, when its program does not come', async () => {
    // `create` takes `telephones.open` as it is at that moment, so the spy has to be in place
    // first. After two rejections the real function answers again.
    const open = vi.spyOn(telephones, 'open').mockRejectedValueOnce(new Error('away'));
    open.mockRejectedValueOnce(new Error('away'));
    const server = create();
    server.start();
    await pass(9);
    expect([open.mock.calls.length, server.status]).toEqual([1, 'reconnecting']);
    await pass(2);
    expect(open).toHaveBeenCalledTimes(2);
    // The tries fall at 0, 10 and 25 seconds; 9, 2 and 16 add up to 27, just past the third.
    await pass(16);
    last().reports.registered();
    expect(server.ready).toBe(true);
  });

  it('knocks again after a refusal, and so seldom that nobody locks it out', async () => {
    const server = create();
    server.start();
    await pass(0);
    last().reports.refused(403);
    expect([server.isRefused, last().isOn]).toEqual([true, false]);
    // Counts the telephones opened in a stretch of time, while every ten seconds a network report
    // and unchanged settings give the server an occasion to try early.
    const tries = async (seconds: number) => {
      const before = telephones.agents.length;
      for (let passed = 0; passed < seconds; passed += 10) {
        network.next({ connected: true });
        await server.updateSettings(cluster, ready);
        await pass(10);
      }
      return telephones.agents.length - before;
    };
    // The first refusal is followed by a try between 50 and 70 seconds later, the second by one
    // between 290 and 310, however often the server is prodded.
    expect(await tries(50)).toBe(0);
    expect(await tries(20)).toBe(1);
    last().reports.refused(403);
    expect(await tries(290)).toBe(0);
    expect(await tries(20)).toBe(1);
    last().reports.registered();
    expect([server.ready, server.isRefused]).toEqual([true, false]);

    last().reports.refused(403);
    // Another extension isn't bound by the wait for the refused one: its telephone is on as soon
    // as the settings are taken over.
    await server.updateSettings(cluster, { ...ready, userExtension: '1004' });
    expect([last().account.extension, last().isOn]).toEqual(['1004', true]);
  });

  it('begins when the exchange is ready, and leaves with it', async () => {
    // An exchange that isn't ready yet gets no telephone from `start`; the settings that call it
    // ready open one.
    const server = create({ ...ready, status: 'connecting' });
    server.start();
    await pass(0);
    expect(telephones.agents).toHaveLength(0);
    await server.updateSettings(cluster, ready);
    last().reports.registered();
    await server.updateSettings(cluster, { ...ready, status: 'reconnecting' });
    expect([server.status, last().isOn]).toEqual(['closing', false]);
    await server.updateSettings(cluster, ready);
    await pass(5);
    expect(last().isOn).toBe(true);
  });

  it('is found by its exchange also when that came back during the wait for a restart', async () => {
    const server = await connected();
    last().reports.lost('gone');
    // Set directly, not through `updateSettings`, so the server learns of it only when its ten
    // seconds are over. It then falls back to "initial", and the next settings must be able to
    // start it from there.
    server.settings = { ...ready, status: 'disconnected' };
    await pass(10);
    expect(server.status).toBe('initial');
    await server.updateSettings(cluster, ready);
    expect(last().isOn).toBe(true);
  });

  // Each entry runs inside its case, when `last()` and the server exist. Those that touch `world`
  // leave it so during the call, and the case puts it right before hanging up.
  const interruptions: [string, (server: VoiceIpServer) => unknown][] = [
    ['a lost line', () => last().reports.lost('gone')],
    ['a report of the network', () => network.next({ connected: true })],
    [
      'a network that is away',
      () => {
        world.connected = false;
        network.next({ connected: false });
      },
    ],
    [
      'a window that is put away',
      () => {
        world.isActive = false;
        app.next({ isActive: false });
      },
    ],
    [
      'an exchange that leaves its gateway',
      (server) => server.updateSettings(cluster, { ...ready, status: 'reconnecting' }),
    ],
    ['another extension', (server) => server.updateSettings(cluster, { ...ready, userExtension: '1004' })],
  ];
  it.each(interruptions)('lets nobody be cut off by %s, and follows it afterwards', async (_name, happen) => {
    const server = await connected();
    const call = last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    call.answer();
    await happen(server);
    // Far longer than the ten seconds after which a loss would otherwise bring a new telephone, so
    // a single one proves that the call held it back.
    await pass(60);
    expect([call.state, telephones.agents.length, server.sessions.length]).toEqual(['talking', 1, 1]);
    Object.assign(world, { connected: true, isActive: true });
    call.terminate();
    await pass(60);
    // Comparing with the server's own settings covers the changed extension too: the telephone
    // must be on as 1004 there, and as 1003 in the others. Only the exchange that left ends in
    // "closing".
    const isRegistered = last().isOn && last().account.extension === server.settings.userExtension;
    const isClosed = server.status === 'closing' && !last().isOn;
    expect(server.settings.status === 'ready' ? isRegistered : isClosed).toBe(true);
  });

  it('lets nobody wait at the other end who was hung up on while the line was away', async () => {
    const server = await connected();
    const call = last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    call.answer();
    last().reports.lost('gone');
    server.sessions[0].endCall();
    await pass(10);
    // The goodbye can't leave without a line, so the session goes at once while the call stays up
    // with its microphone muted. It ends when the same telephone registers again.
    expect([call.state, call.muted.audio, server.sessions.length]).toEqual(['talking', true, 0]);
    last().reports.registered();
    expect([call.state, server.ready, telephones.agents.length]).toEqual(['over', true, 1]);

    // The line goes once more: the time of the former goodbye isn't that of this one.
    await pass(40);
    const next = last().ring({ 'X-Asterisk-Linkedid': '77.2' });
    next.answer();
    last().reports.lost('gone');
    server.sessions[0].endCall();
    // Twenty seconds after this hang-up, but 70 after the first one (10, 40 and 20), so a time
    // limit left over from that would show here.
    await pass(20);
    expect(next.state).toBe('talking');
    last().reports.registered();
    expect(next.state).toBe('over');
  });

  it('offers no answer that can not leave, and has whoever speaks find a new way after a loss', async () => {
    const server = await connected();
    const spoken = last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    spoken.answer();
    // Leaves an agreement open before the line goes, which the new way then has to wait for.
    server.sessions[0].toggleHold();
    const ringing = last().ring({ 'X-Asterisk-Linkedid': '77.2' });
    last().reports.lost('gone');
    // The call that only rings is given up with the line, since an answer couldn't reach the
    // exchange; the one being spoken stays.
    expect([ringing.state, server.sessions.length]).toEqual(['over', 1]);
    last().reports.registered();
    await pass(1);
    // The hold that was under way comes first.
    expect(spoken.renegotiated).toBe(0);
    // Plays the other side agreeing to the hold. The new way is asked for within that very call,
    // without any time passing.
    spoken.agreements.shift()!();
    expect([spoken.renegotiated, spoken.state, telephones.agents.length]).toEqual([1, 'talking', 1]);
    spoken.terminate();
  });

  it('asks for a new way on a line that has frozen only once the exchange answers', async () => {
    const server = await connected();
    const call = last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    // An event target with the one property is enough here to tell the server that the voices have
    // stopped.
    const connection = Object.assign(new EventTarget(), { iceConnectionState: 'disconnected' });
    call.report('peerconnection', { peerconnection: connection });
    call.answer();
    // The line freezes without a report of loss: only `isHeard` tells, and it now answers false.
    last().isOn = false;
    connection.dispatchEvent(new Event('iceconnectionstatechange'));
    await pass(20);
    expect([call.renegotiated, server.sessions[0].canHold]).toEqual([0, false]);
    // Nothing announces that the exchange is back. The server has to ask again by itself, and does
    // so within two seconds.
    last().isOn = true;
    await pass(2);
    expect(call.renegotiated).toBe(1);
    call.terminate();
  });

  it('hangs up when its user signs out, and never comes back once it was removed', async () => {
    const server = await connected();
    const call = last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    call.answer();
    // Must be false before the signal, as the server may ask for it while it handles the signal.
    world.isAuthenticated = false;
    session.next({ isAuthenticated: false });
    expect([call.state, server.sessions.length]).toEqual(['over', 0]);
    // A session is named after the server's key and the linked id of the call: "costa:s1" and
    // "77.1".
    expect(changes.map(({ action, sessionId }) => `${action} ${sessionId}`)).toEqual([
      'add costa:s1:77.1',
      'remove costa:s1:77.1',
    ]);
    world.isAuthenticated = true;
    // Signed in and with a network again, the server has reason to return; `stop` follows with no
    // time between, and ten minutes later there is still one telephone.
    network.next({ connected: true });
    server.stop();
    await pass(600);
    expect(telephones.agents).toHaveLength(1);
  });

  it('keeps two calls to one number apart', async () => {
    const server = await connected();
    const calls = [server.call('1009', { callee: 'Olga' }), server.call('1009', { callee: 'Olga' })];
    // Number and callee are the same and calls placed here bring no linked id, so the ids must
    // differ by something else. Otherwise ending the first would take the second away.
    expect(new Set(calls.map((call) => call!.id)).size).toBe(2);
    expect(changes.map(({ action }) => action)).toEqual(['add', 'add']);
    calls[0]!.endCall();
    expect(server.sessions).toEqual([calls[1]]);
  });

  it('has one session for a call that rings again', async () => {
    const server = await connected();
    const first = last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    last().ring({ 'X-Asterisk-Linkedid': '77.1' });
    // The first ring fails while the second, with the same linked id, goes on. The session belongs
    // to both, so no "remove" may follow.
    first.report('failed');
    expect(changes.map(({ action }) => action)).toEqual(['add', 'update']);
    expect(server.sessions).toHaveLength(1);
  });
});
