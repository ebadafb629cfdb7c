/*
 * Drives the channel service through a fake socket and a fake clock: opening and closing with the
 * session, reconnecting, joining rooms, bundling events by frame and settling questions. Most
 * tests call `connected` first and then let the socket lose, refuse, accept or hear something,
 * while others look at what happens without a connection. What the service sends is read from the
 * socket, what it tells from its subjects and callbacks.
 */
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { fakeChannel } from '@core/testing/fake-channel';
import { ActiveComponentsService } from '../base/active-components.service';
import { ApiUserStore } from '../api/api-user-store';
import type { RowAction, TrackingNotified } from './channel-contract';
import { WebsocketService } from './websocket.service';

describe('WebsocketService', () => {
  let channel: ReturnType<typeof fakeChannel>;
  let ws: WebsocketService;
  let states: string[];
  const socket = () => channel.sockets.at(-1)!;
  const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
  // Not part of `beforeEach`, because some tests have to act before the line opens, such as
  // following a room or setting the user.
  const connected = async () => {
    channel.session.enter();
    await pass();
    socket().answers['subscribeRowAction'] = () => ({ success: null });
    socket().accept();
    await pass();
  };

  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(Math, 'random').mockReturnValue(0.5);
    channel = fakeChannel();
    TestBed.configureTestingModule({ providers: [provideCore(), channel.providers] });
    ws = TestBed.inject(WebsocketService);
    states = [];
    ws.statusChanged.subscribe((status) => states.push(status));
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('opens with the session, presents the token of the moment, and closes with the session', async () => {
    await pass(60_000);
    expect(channel.sockets).toHaveLength(0);
    const store = TestBed.inject(ApiUserStore);
    store.user = { idreg: 7, idAbstractRole: 2, device: { apiToken: 'first' } };
    await connected();
    expect(socket().address).toEqual({ url: 'https://ws.test', path: '/ws' });
    store.user = { ...store.user, device: { apiToken: 'renewed' } };
    // The handshake is worked out when it is asked for, so a token renewed after the opening is
    // the one presented.
    expect(socket().handshake()).toEqual({ apiToken: 'renewed', idreg: 7, idAbstractRole: 2 });
    channel.session.leave();
    expect([ws.wsConnected, ws.socket, states]).toEqual([
      false,
      undefined,
      ['connecting', 'connected', 'closing'],
    ]);
    await pass(120_000);
    expect(channel.sockets).toHaveLength(1);
  });

  it('opens once for a session that had begun before it was asked for', async () => {
    channel = fakeChannel();
    // `beforeEach` has already created a service, so a new injector is needed for one that finds
    // the session begun. The `enter` that follows must not open a second socket.
    TestBed.resetTestingModule().configureTestingModule({ providers: [provideCore(), channel.providers] });
    channel.session.isAuthenticated = true;
    TestBed.inject(WebsocketService);
    channel.session.enter();
    await pass();
    expect(channel.sockets).toHaveLength(1);
  });

  it('comes back after a loss, with longer and longer pauses, into the same rooms', async () => {
    ws.subscribeRowAction('users');
    await connected();
    const joined = vi.fn();
    ws.roomsJoinedSubject.subscribe(joined);
    const errors = vi.fn();
    ws.socketErrorSubject.subscribe(errors);

    socket().lose();
    expect([ws.disconnectedAt, ws.isListening]).toEqual([expect.any(String), false]);
    // One millisecond short of the pause nothing has happened yet. The first pause lasts 1,000 ms,
    // the one after the refusal 2,000 ms; between attempts `hasActiveConnectionOrAttempt` is
    // false.
    await pass(999);
    expect(socket().connections).toBe(1);
    await pass(1);
    expect([socket().connections, ws.hasActiveConnectionOrAttempt]).toEqual([2, true]);
    socket().refuse();
    await pass(1_999);
    expect([socket().connections, ws.hasActiveConnectionOrAttempt]).toEqual([2, false]);
    await pass(1);
    expect(socket().connections).toBe(3);
    socket().accept();
    await pass();
    // `joined` was subscribed after the first opening, so its single call belongs to the return.
    expect([joined, errors].map((spy) => spy.mock.calls.length)).toEqual([1, 1]);
    expect(socket().sentTimes('subscribeRowAction', 'users')).toBe(2);
    expect(states).toEqual(['connecting', 'connected', 'reconnecting', 'connected']);
    expect(channel.sockets).toHaveLength(1);
  });

  it('tries at once when the network is back', async () => {
    await connected();
    socket().lose();
    window.dispatchEvent(new Event('online'));
    await pass();
    expect(channel.sockets).toHaveLength(2);
    // The socket opened by the first event is still connecting, so a second event must not open a
    // third.
    window.dispatchEvent(new Event('online'));
    await pass();
    expect(channel.sockets).toHaveLength(2);
  });

  it('counts what was missed while the machine slept, whatever arrives at waking', async () => {
    ws.subscribeRowAction('users');
    await connected();
    await pass(5_000);
    const asleep = Date.now();
    // Sets the clock an hour ahead without running any timer, as sleep does. The row action
    // therefore arrives before a timer could notice the jump, and must not count as a sign of
    // life: `heardAt` stays at or before the moment of falling asleep.
    vi.setSystemTime(asleep + 3_600_000);
    socket().hear('rowAction', { action: 'x', entity: 'users', data: [] });
    expect([ws.heardAt <= asleep, ws.status]).toEqual([true, 'reconnecting']);
    await pass();
    expect(channel.sockets).toHaveLength(2);
  });

  it('follows a driver once for all who ask, and tells them what is known, also after a loss', async () => {
    await connected();
    let lat = 1;
    socket().answers['subscribeTracking'] = () => ({
      success: [{ idProveedor: 7, location: { lat, lng: 2 } }],
    });
    const heard: unknown[] = [];
    const places = (samples: TrackingNotified[]) => heard.push(samples.map(({ location }) => location?.lat));
    const following = ws.tracking(7).subscribe(places);
    const stop = ws.subscribeTracking(7, places);
    await pass();
    // Driver 7 is told at 2 and 3, driver 8 at 4. Within one frame only the newest position of a
    // driver counts, and that of driver 8 concerns nobody here, which leaves [3] after the two
    // answers to joining.
    for (const idProveedor of [7, 7, 8]) {
      socket().hear('trackingNotified', { idProveedor, location: { lat: ++lat, lng: 2 } });
    }
    await pass(20);
    expect(heard.splice(0)).toEqual([[1], [1], [3]]);
    socket().lose();
    await pass(1_000);
    socket().accept();
    await pass();
    // The answer reads `lat` when asked, and that is 4 by now: after the reconnection both
    // followers are told afresh.
    expect(heard).toEqual([[4], [4]]);
    stop();
    // Stopping twice counts once. Otherwise the second call would take away the other follower's
    // place and leave the room too early.
    stop();
    expect(socket().sentTimes('unsubscribeTracking', 7)).toBe(0);
    following.unsubscribe();
    expect(socket().sentTimes('unsubscribeTracking', 7)).toBe(1);
  });

  it('keeps nothing for later that would come too late', async () => {
    await connected();
    ws.subscribeWalkie(true, false);
    socket().lose();
    const answer = vi.fn();
    expect(ws.startAudioTransmission({ audio: 'x' })).toBe(false);
    ws.sendVoiceIpCommand({ type: 'pause' }, answer);
    await pass(1_000);
    expect(answer.mock.calls).toEqual([[{ failed: { message: 'api.noAnswer', code: 8 } }]]);
    socket().accept();
    await pass();
    // The room is joined again after the return, but neither the audio nor the command is sent
    // late: the one was turned down with `false`, the other answered as failed.
    expect(socket().sent.map(([event]) => event)).toEqual(['subscribeWalkie', 'subscribeWalkie']);
  });

  it('leaves a room with its last follower', async () => {
    await connected();
    for (const act of ['subscribe', 'subscribe', 'unsubscribe'] as const) ws[`${act}RowAction`]('users');
    expect(socket().sent).toEqual([['subscribeRowAction', 'users']]);
    ws.unsubscribeRowAction('users');
    // One call more than there were followers: the room is gone already, so nothing is sent again.
    ws.unsubscribeRowAction('users');
    expect(socket().sent.slice(1)).toEqual([['unsubscribeRowAction', 'users']]);
  });

  it('hands on the changes of a frame together, each row as last told, and notifications at once', async () => {
    await connected();
    const actions: RowAction[] = [];
    const notified = vi.fn();
    const ack = vi.fn();
    ws.rowActionSubject.subscribe((action) => actions.push(action));
    ws.notifiedUsersSubject.subscribe(notified);
    const tell = (entity: string, ...data: object[]) =>
      socket().hear('rowAction', { action: 'modified', entity, data, notifications: [{ idreg: 1 }] }, ack);
    tell('users', { idreg: 1, nombre: 'Ana' }, { idreg: 2 });
    tell('flotas', { idreg: 1 });
    tell('users', { idreg: 1, nombre: 'Anna' }, { idreg: -2 }, { idreg: 3 });
    // Notifications and acknowledgements don't wait for the frame; only the row actions do.
    expect([actions.length, notified.mock.calls.length, ack.mock.calls.length]).toEqual([0, 3, 3]);
    await pass(20);
    // One action for each entity, in the order in which they were first told. Row 1 keeps its
    // place with its newer name, and -2 replaces 2, since a negative key means the same row, now
    // gone.
    expect(actions.map(({ entity, data }) => [entity, data])).toEqual([
      ['users', [{ idreg: 1, nombre: 'Anna' }, { idreg: -2 }, { idreg: 3 }]],
      ['flotas', [{ idreg: 1 }]],
    ]);
  });

  it('settles a question once: by its answer, its time limit, or at once without a connection', async () => {
    // Awaited without moving the clock, so this would hang if the question waited for its time
    // limit instead of settling at once.
    expect(await ws.resolveVoiceIpExtension(5, 'user')).toEqual({});
    await connected();
    socket().answers['resolveVoiceIpExtension'] = (owner) => ({ success: owner });
    expect(await ws.resolveVoiceIpExtension(5, 'user')).toEqual({ ownerId: 5, kind: 'user' });
    delete socket().answers['resolveVoiceIpExtension'];
    const unanswered = ws.resolveVoiceIpExtension(5, 'user');
    await pass(3_000);
    expect(await unanswered).toEqual({});
  });

  it('says within 20 seconds what became of a chat message', async () => {
    await connected();
    const answer = vi.fn();
    const received = vi.fn();
    ws.chatMessagesReceivedSubject.subscribe(received);
    // Not awaited, since without an answer it can settle only when the clock is moved on. The
    // failure hands the message back in `data`, so the caller knows which one it was.
    void ws.sendChatMessage({ idInteractionSession: 4 }, answer);
    await pass(20_000);
    expect(answer.mock.calls).toEqual([
      [{ failed: expect.objectContaining({ code: 8, data: { idInteractionSession: 4 } }) }],
    ]);
    expect(received).not.toHaveBeenCalled();
    socket().answers['sendChatMessage'] = () => ({ success: { idreg: 9 } });
    await ws.sendChatMessage({ idInteractionSession: 4 }, answer);
    expect(received).toHaveBeenCalledWith({ message: { idreg: 9 }, isCallback: true });
  });

  it('knows which screens show an entity', () => {
    const screens = TestBed.inject(ActiveComponentsService);
    const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    expect([ws.someActiveComponents('zonas'), ws.someInteractionActiveComponent]).toEqual([false, false]);
    screens.add({ selector: 'app-zonas-list' });
    screens.add({ selector: 'app-interaction-messages' });
    // The list of zones counts for both 'zonas' and 'zona', the messages screen for
    // 'interactionSessions'. No screen of 'servicios' is open; 'other' gives false too, but is
    // also named in an error on the console.
    expect(
      ['zonas', 'zona', 'interactionSessions', 'servicios', 'other'].map((e) => ws.someActiveComponents(e)),
    ).toEqual([true, true, true, false, false]);
    expect(log).toHaveBeenCalledWith(expect.stringContaining("'other'"));
  });

  // Number and name are each optional: with both the name goes in brackets, and with neither a
  // fixed text takes their place.
  it.each([
    [{ number: 12, name: 'Taxis' }, '#12 (Taxis)'],
    [{ number: 12 }, '#12'],
    [{ name: 'Taxis' }, 'Taxis'],
    [{}, 'sense identificador'],
  ])('names a queue that belongs to nobody: %j', (queue, text) => {
    const toast = vi.spyOn(ws, 'showToast').mockResolvedValue();
    ws.showVoiceIpUnresolvedResourceAlert({ ...queue, serverId: 's', clusterId: 'c' });
    expect(toast.mock.calls[0][0]!.message).toContain(`La cua ${text} del servidor s`);
  });
});
