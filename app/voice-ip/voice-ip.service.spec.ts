import { TestBed } from '@angular/core/testing';
import { DevicesService } from '@app/devices/devices.service';
import { ApiService } from '@core/api/api.service';
import { BlobService } from '@core/api/blob.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import type { VoiceIpGatewaySnapshot, VoiceIpProviderStatus } from '@core/realtime/channel-contract';
import { WebsocketService } from '@core/realtime/websocket.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { EMPTY, of, Subject, throwError } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { actionOf } from './call-keys';
import { OPEN_USER_AGENT } from './sip-user-agent';
import { fakeAgents } from './testing';
import { VoiceIpService } from './voice-ip.service';

/**
 * This one object sits in both queues of each exchange, so a change written into it in place would
 * show up in both.
 */
const member = { memberKey: 'm1', extension: '1003', callsMissed: 1, callsRescued: 2 };

/**
 * A snapshot with only what the service reads, hence the cast at its end. Both queues bear the
 * same name, so that nothing but the number tells them apart.
 */
function gateway(status: string, ...servers: [id: string, status: VoiceIpProviderStatus][]) {
  const provider = (serverId: string, state: VoiceIpProviderStatus) => ({
    serverId,
    status: state,
    host: serverId,
    port: 1,
    userExtension: '1003',
    queues: [
      { number: '10', name: 'Hotels' },
      { number: '20', name: 'Hotels' },
    ].map((queue) => ({ queue, metrics: {}, waitingCalls: [], members: [member] })),
  });
  const providers = Object.fromEntries(servers.map(([id, state]) => [id, provider(id, state)]));
  // The first choice is deliberately not the first in the list: a server picked by mere order
  // would be s1.
  const cluster = { clusterId: 'costa', primaryServerId: 's2' };
  return { gatewayKey: 'g', status, cluster, providers } as unknown as VoiceIpGatewaySnapshot;
}

/**
 * The one answer that lets a call be placed: host and extension are known, and the state is idle.
 */
const idle = { host: 'pbx', extension: '1009', state: 'idle' };

describe('the telephone of the console', () => {
  // Made anew for each test, so that a snapshot reaches only the service of that test.
  const subjects = () => ({
    voiceIpGatewaySnapshot: new Subject<VoiceIpGatewaySnapshot>(),
    voiceIpProviderEventSubject: new Subject<unknown>(),
    voiceIpCallEventSubject: new Subject<unknown>(),
    wokeSubject: new Subject<void>(),
  });
  const resolve = vi.fn();
  // Not reset between tests, unlike the extension look-up: a test that counts requests has to
  // reset it first.
  const get = vi.fn();
  const deviceCallsChanged = new Subject<unknown>();
  let user: Record<string, unknown> & {
    instant: { nombre: string; apellidos: string; device: { idreg: number; calls: object } };
  };
  let ws: ReturnType<typeof subjects> & { status: string };
  let telephones: ReturnType<typeof fakeAgents>;
  let service: VoiceIpService;

  beforeEach(async () => {
    // A call is only placed once a microphone has been opened; a stream without tracks is enough
    // for that.
    const microphone = { getUserMedia: async () => ({ getTracks: () => [] }) };
    Object.defineProperty(navigator, 'mediaDevices', { value: microphone, configurable: true });
    telephones = fakeAgents();
    // The status counts too: without a connected socket the service isn't ready and places no
    // call.
    ws = { ...subjects(), status: 'connected' };
    user = {
      instant: { nombre: 'Joan', apellidos: 'Mas', device: { idreg: 7, calls: { activateCalls: 1 } } },
      isCliente: false,
      idFlota: 4,
      clientes: [],
    };
    // The wait for a missing telephone only begins for somebody who is signed in.
    const auth = { isAuthenticated: true, authenticationChanged: new Subject() };
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: WebsocketService, useValue: Object.assign(ws, { resolveVoiceIpExtension: resolve }) },
        { provide: UserService, useValue: user },
        { provide: AuthService, useValue: auth },
        { provide: ApiService, useValue: { get } },
        { provide: BlobService, useValue: { follow: async () => undefined } },
        { provide: DevicesService, useValue: { deviceCallsChanged } },
        { provide: OPEN_USER_AGENT, useValue: telephones.open },
      ],
    });
    service = TestBed.inject(VoiceIpService);
    // Brings in both servers, s1 before s2, so the first agent is that of s1 and the second that
    // of s2.
    ws.voiceIpGatewaySnapshot.next(gateway('connected', ['s1', 'ready'], ['s2', 'ready']));
    await settle();
    // A server takes calls only once it is registered. This also stops the one-minute wait that
    // began while none was ready.
    for (const { reports } of telephones.agents) reports.registered();
    // Comes after the set-up, so that the first recorded look-up is one that the test itself
    // caused.
    resolve.mockReset().mockResolvedValue(idle);
  });
  afterEach(() => {
    vi.useRealTimers();
    // Possible because the property was defined as configurable.
    Reflect.deleteProperty(navigator, 'mediaDevices');
  });

  it('calls through the first choice as long as that is ready, and nobody who is busy', async () => {
    const [first, second] = telephones.agents;
    await service.makeCall({ idreg: 9, nombre: 'Olga', apellidos: 'Prat' });
    expect(second.called[0][0]).toBe('sip:1009@pbx');
    expect(service.webRTCSessions[0].usernameOrPhone).toBe('Olga Prat');
    expect(second.called[0][1]).toMatchObject({ fromDisplayName: 'Joan Mas' });
    // Ends the call and takes s2 out of service, so that the next call has to fall back on s1.
    second.calls[0].terminate();
    second.reports.lost('gone');
    // The second of the pair finds the first still being placed and gives up, so s1 gets one call,
    // not two.
    await Promise.all([service.makeCall({ idreg: 9 }), service.makeCall({ idreg: 9 })]);
    // With the extension in use no call is placed, which keeps the counts at one each.
    resolve.mockResolvedValue({ host: 'pbx', extension: '1009', state: 'inuse' });
    await service.makeCall({ idreg: 9 });
    expect([first.called.length, second.called.length]).toEqual([1, 1]);
  });

  // The first two rows fail at the look-up, before a call exists; the others fail on the call
  // itself. 408 has no entry of its own in the table of answers and so becomes silent. A call that
  // failed from this side, as in the last row, needs no word.
  it.each([
    ['busy', { host: 'pbx', extension: '1009', state: 'inuse' }],
    ['off', {}],
    ['busy', idle, 486],
    ['refused', idle, 480],
    ['off', idle, 404],
    ['silent', idle, 408],
    [undefined, idle, 487, 'local'],
  ])('says why somebody can not be reached: %s', async (why, answer, status_code?, originator = 'remote') => {
    const toast = vi.spyOn(service, 'showToast').mockResolvedValue();
    resolve.mockResolvedValue(answer);
    await service.makeCall({ idreg: 9, nombre: 'Olga' });
    // There is no call to report on when the look-up has already ruled it out.
    telephones.agents[1].calls[0]?.report('failed', { originator, message: { status_code } });
    const told = toast.mock.calls.map(([options]) => options);
    const message = { message: `voiceIp.unreached.${why}`, interpolateMessage: { nombre: 'Olga' } };
    expect(told).toEqual(why ? [expect.objectContaining(message)] : []);
    expect(service.webRTCSessions).toEqual([]);
  });

  // Three calls ring at once on one telephone, and each step goes on from the state that the one
  // before it left.
  it('has keys that mean the caller one thinks of', async () => {
    const [agent] = telephones.agents;
    const press = (key: string, shiftKey = false) => actionOf({ key, shiftKey }, service)?.();
    const calls = ['1', '2', '3'].map((id) => agent.ring({ 'X-Asterisk-Linkedid': id }));
    // Reading the state also moves it on: holds that are still waiting for the other side are
    // agreed to first. A call that talks but is held is shown as waiting.
    const now = () => {
      for (const call of calls) call.agreements.splice(0).forEach((agree) => agree());
      return calls.map(({ state, held }) => (held && state === 'talking' ? 'waits' : state)).join(' ');
    };
    // The second Shift+F8 in a row must change nothing: with nobody being spoken with, it neither
    // ends the call that waits nor turns away the one that rings. The last F9 finds no current
    // call and brings back the one on hold.
    const steps: [key: string, after: string][] = [
      ['F8', 'talking ringing ringing'],
      ['F8', 'waits talking ringing'],
      ['F9', 'waits waits ringing'],
      ['F9', 'waits talking ringing'],
      ['Shift+F8', 'waits over ringing'],
      ['Shift+F8', 'waits over ringing'],
      ['F8', 'waits over talking'],
      ['Shift+F8', 'waits over over'],
      ['F9', 'talking over over'],
    ];
    for (const [key, after] of steps) {
      await press(key.replace('Shift+', ''), key.startsWith('Shift'));
      await settle();
      expect([key, now()]).toEqual([key, after]);
    }
    // Placing a call puts whoever is spoken with on hold before the other telephone rings.
    await service.makeCall({ idreg: 9 });
    expect(now()).toBe('waits over over');
    // The placed call is current although nobody has answered it yet, so it is the one that ends,
    // not the one on hold.
    press('F8', true);
    expect([telephones.agents[1].calls[0].state, now()]).toEqual(['over', 'waits over over']);
    const [waiting] = service.webRTCSessions;
    const other = agent.ring({ 'X-Asterisk-Linkedid': '4' });
    await service.answer(service.ringing[0]);
    // Bringing one call back makes the other wait, so there is never more than one voice at a
    // time.
    service.toggleHold(waiting);
    expect([now(), other.held]).toEqual(['talking over over', true]);
  });

  // Each call is told twice, first without a name and then with it. The undefined in between comes
  // from the first call ending; the second call's name is still being looked up when the test
  // ends.
  it('says who is spoken with, and when nobody is', async () => {
    get.mockReturnValue(of({ persona: { idreg: 5 } }));
    const heard: unknown[] = [];
    service.spokenWith.subscribe((one) => heard.push(one && [one.call.linkedId, one.who?.persona?.idreg]));
    const [agent] = telephones.agents;
    const [first] = ['1', '2'].map((id) => agent.ring({ 'X-Asterisk-Linkedid': id }));
    await service.answer(service.ringing[0]);
    await settle();
    first.terminate();
    await service.answer(service.ringing[0]);
    expect(heard).toEqual([undefined, ['1', undefined], ['1', 5], undefined, ['2', undefined]]);
  });

  it('leaves whoever is spoken with alone when the next one hangs up before they are answered', async () => {
    const [agent] = telephones.agents;
    const [first, second] = ['1', '2'].map((id) => agent.ring({ 'X-Asterisk-Linkedid': id }));
    await service.answer(service.ringing[0]);
    // Not awaited yet, so that the hang-up falls between the answering and the moment the call
    // gets through.
    const answered = service.answer(service.ringing[0]);
    second.report('failed');
    await answered;
    // Accepting came to nothing, so the service never turned to the second call and never asked
    // the first to wait.
    expect([first.state, first.held]).toEqual(['talking', false]);
    expect(service.current).toBe(service.webRTCSessions[0]);
  });

  it('does on a slow line what was asked for last, and a double press once', async () => {
    // With the clock standing still, both presses below fall on the same moment.
    vi.useFakeTimers();
    const [agent] = telephones.agents;
    const [first, second] = ['1', '2'].map((id) => agent.ring({ 'X-Asterisk-Linkedid': id }));
    const [one, other] = service.webRTCSessions;
    const agree = (call: typeof first) => call.agreements.shift()!();
    first.answer();
    service.toggleHold(one);
    service.toggleHold(one);
    agree(first);
    // One hold was asked for and none is left to agree to: the second press didn't undo the first.
    expect([first.held, first.agreements.length]).toEqual([true, 0]);

    service.toggleHold(one);
    second.answer();
    service.toggleHold(other);
    // A second later, another press on the same call counts as a new wish, even though its hold
    // hasn't been agreed to.
    vi.advanceTimersByTime(1_000);
    // The first one is still being brought back.
    service.toggleHold(other);
    // The last wish was to speak with the second call. It therefore ends up not held, and the
    // first one, whose return was asked for earlier, goes back to waiting once its own line
    // agrees.
    agree(second);
    expect(second.held).toBe(false);
    agree(first);
    expect(first.held).toBe(true);
  });

  // Covers the three cases that the page tells apart: an answered call and one placed from here
  // are ended, a ringing one from outside is not.
  it('hangs up with the page, and lets whoever rings go on ringing', async () => {
    const [first, second] = telephones.agents;
    const [spoken, ringing] = [first.ring({ 'X-Asterisk-Linkedid': '1' }), second.ring()];
    spoken.answer();
    await service.makeCall({ idreg: 9 });
    window.dispatchEvent(new Event('pagehide'));
    // The agent lists incoming calls as well, so the placed one comes second, after the one that
    // rings.
    expect([spoken, ringing, second.calls[1]].map(({ state }) => state)).toEqual(['over', 'ringing', 'over']);
  });

  it('says after a minute why there is no telephone', () => {
    // Set before the refusals, because the minute is counted from the moment no telephone is ready
    // any more.
    vi.useFakeTimers();
    for (const { reports } of telephones.agents) reports.refused(403);
    vi.advanceTimersByTime(59_000);
    expect(service.noTelephone).toBeUndefined();
    // 61 seconds in all, just past the limit of 60.
    vi.advanceTimersByTime(2_000);
    expect(service.noTelephone).toBe('refused');
    // One registered telephone is enough to clear the notice, although the other is still refused.
    telephones.agents[0].reports.registered();
    expect(service.noTelephone).toBeUndefined();
  });

  // Staff ask for the fleet they work for; a client asks for the first referral among their client
  // records, here 8. Without a referral nothing is looked up at all.
  it.each([
    [{ isCliente: false, idFlota: 4 }, [4, 'flota']],
    [{ isCliente: true, clientes: [{ idreg: 1 }, { idreg: 2, idReferido: 8 }] }, [8, 'referidos']],
    [{ isCliente: true, clientes: [{ idreg: 1 }] }, undefined],
  ])('finds the administrators of %o', async (who, asked) => {
    Object.assign(user, who);
    await service.makeCallAdmins();
    expect(resolve.mock.calls[0]).toEqual(asked);
  });

  it('loses no call to a gateway that restarts, and every call to a telephone that is switched off', async () => {
    const [first] = telephones.agents;
    const call = first.ring({ 'X-Asterisk-Linkedid': '1' });
    call.answer();
    expect([service.isFooterVisible, service.visibleButtons]).toEqual([true, true]);
    ws.voiceIpGatewaySnapshot.next(gateway('reconnecting', ['s1', 'ready'], ['s2', 'ready']));
    // The exchange without a call goes at once, while the one with somebody talking is kept until
    // that call ends.
    expect([call.state, service.servers.map(({ id }) => id)]).toEqual(['talking', ['s1']]);
    call.terminate();
    expect(service.servers).toEqual([]);

    ws.voiceIpGatewaySnapshot.next(gateway('connected', ['s1', 'ready']));
    await settle();
    // The returning exchange got a new server, and with it another agent at the end of the list.
    const next = telephones.agents.at(-1)!.ring({ 'X-Asterisk-Linkedid': '2' });
    next.answer();
    // Has to change before the event is sent: the event only prompts a check, which reads the
    // setting from the user.
    user.instant.device.calls = { activateCalls: 0 };
    const change = { previous: { activateCalls: 1 }, current: { activateCalls: 0 } };
    // Meant for device 8, while this one is 7, so the call goes on.
    deviceCallsChanged.next({ idDevice: 8, ...change });
    expect(next.state).toBe('talking');
    deviceCallsChanged.next({ idDevice: 7, ...change });
    expect([next.state, service.webRTCSessions, service.isFooterVisible]).toEqual(['over', [], false]);
  });

  // The member is in both queues, and only the figures in queue 20 may change. The rescued calls
  // aren't part of the event and stay at 2.
  it("keeps a member's figures in the queue that they are of", () => {
    const change = {
      type: 'queueMemberMetricsChanged',
      queue: { number: '20' },
      memberKey: 'm1',
      callsMissed: 5,
    };
    ws.voiceIpProviderEventSubject.next({ gatewayKey: 'g', serverId: 's1', change });
    const members = service.gateways.get('g')?.providers['s1'].queues.map(({ members: [one] }) => one);
    expect(members?.map(({ callsMissed, callsRescued }) => [callsMissed, callsRescued])).toEqual([
      [1, 2],
      [5, 2],
    ]);
  });

  // A number whose name is the same is looked up directly. With another name the extension is
  // resolved first, and only one that belongs to a user is asked for by user id; a fleet's is
  // still asked for by number. A caller without a numeric number isn't asked about at all.
  it.each([
    ['652908614', 'Hotels', {}, 'telephone=652908614&idUser='],
    ['652908614', '652908614', {}, 'telephone=652908614&idUser='],
    ['5004', 'F:4-Centre', { kind: 'flota', ownerId: 4 }, 'telephone=5004&idUser='],
    ['1003', 'OPR:3-Joan', { kind: 'user', ownerId: 3 }, 'telephone=&idUser=3'],
    ['anonymous', 'Marta', {}, undefined],
  ])('finds out who %s is that the exchange calls %s', async (from, name, extension, asked) => {
    get.mockReset().mockReturnValue(of(null));
    resolve.mockResolvedValue(extension);
    telephones.agents[0].ring({}, name, from);
    expect(await service.whoIsCalling(service.webRTCSessions[0])).toBeUndefined();
    expect(get.mock.calls.flat()).toEqual(asked ? [`resolveWhoIsCalling?${asked}`] : []);
  });

  // A refusal counts as an answer and not as a failure, so the promise resolves to nothing instead
  // of rejecting.
  it.each([{ api_code: 404 }, { status: 403 }])(
    'takes %j for an answer: nobody is known',
    async (refusal) => {
      get.mockReset().mockReturnValue(throwError(() => refusal));
      telephones.agents[0].ring();
      expect(await service.whoIsCalling(service.webRTCSessions[0])).toBeUndefined();
    },
  );

  it('asks again who calls when nobody could say so, in an address that the caller can not change', async () => {
    const persona = { idreg: 1, nombre: 'Hugo' };
    const away = throwError(() => new Error('away'));
    // The first request fails, the second ends without a value and the third succeeds. The first
    // two must both count as failures, or an empty result would be remembered for the whole call.
    get.mockReset().mockReturnValueOnce(away).mockReturnValueOnce(EMPTY).mockReturnValue(of({ persona }));
    // Number and name are the same, so the text goes straight into the request without an
    // extension look-up.
    telephones.agents[0].ring({}, '+34&idUser=1', '+34&idUser=1');
    const [session] = service.webRTCSessions;
    await expect(service.whoIsCalling(session)).rejects.toThrow('away');
    await expect(service.whoIsCalling(session)).rejects.toThrow();
    expect(await service.whoIsCalling(session)).toEqual({ persona });
    expect(await service.whoIsCalling(session)).toEqual({ persona });
    // Four questions but three requests: the last one is answered from what the session remembers.
    expect(get).toHaveBeenCalledTimes(3);
    // The ampersand and the equals sign are encoded, so they stay part of the telephone number and
    // add no user id of their own.
    expect(get).toHaveBeenCalledWith('resolveWhoIsCalling?telephone=%2B34%26idUser%3D1&idUser=');
  });
});
