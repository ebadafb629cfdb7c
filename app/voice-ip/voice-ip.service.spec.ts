import { TestBed } from '@angular/core/testing';
import { DevicesService } from '@app/devices/devices.service';
import { ApiService } from '@core/api/api.service';
import { BlobService } from '@core/api/blob.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import type { VoiceIpGatewaySnapshot, VoiceIpProviderStatus } from '@core/realtime/channel-contract';
import { WebsocketService } from '@core/realtime/websocket.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { of, Subject, throwError } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { OPEN_USER_AGENT } from './sip-user-agent';
import { fakeAgents } from './testing';
import { VoiceIpService } from './voice-ip.service';

const member = { memberKey: 'm1', extension: '1003', callsMissed: 1, callsRescued: 2 };

function gateway(status: string, ...servers: [id: string, status: VoiceIpProviderStatus][]) {
  const provider = (serverId: string, state: VoiceIpProviderStatus) => ({
    ...{ serverId, status: state, host: serverId, port: 1, userExtension: '1003' },
    queues: [
      { number: '10', name: 'Hotels' },
      { number: '20', name: 'Hotels' },
    ].map((queue) => ({ queue, metrics: {}, waitingCalls: [], members: [member] })),
  });
  const providers = Object.fromEntries(servers.map(([id, state]) => [id, provider(id, state)]));
  const cluster = { clusterId: 'costa', primaryServerId: 's2' };
  return { gatewayKey: 'g', status, cluster, providers } as unknown as VoiceIpGatewaySnapshot;
}

describe('the telephone of the console', () => {
  const subjects = () => ({
    voiceIpGatewaySnapshot: new Subject<VoiceIpGatewaySnapshot>(),
    voiceIpProviderEventSubject: new Subject<unknown>(),
    voiceIpCallEventSubject: new Subject<unknown>(),
    wokeSubject: new Subject<void>(),
  });
  const resolve = vi.fn();
  const get = vi.fn();
  const deviceCallsChanged = new Subject<unknown>();
  let user: Record<string, unknown> & { instant: { device: { idreg: number; calls: object } } };
  let ws: ReturnType<typeof subjects> & { status: string };
  let telephones: ReturnType<typeof fakeAgents>;
  let service: VoiceIpService;

  beforeEach(async () => {
    const microphone = { getUserMedia: async () => ({ getTracks: () => [] }) };
    Object.defineProperty(navigator, 'mediaDevices', { value: microphone, configurable: true });
    telephones = fakeAgents();
    ws = { ...subjects(), status: 'connected' };
    user = {
      instant: { device: { idreg: 7, calls: { activateCalls: 1 } } },
      isCliente: false,
      idFlota: 4,
      clientes: [],
    };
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
    ws.voiceIpGatewaySnapshot.next(gateway('connected', ['s1', 'ready'], ['s2', 'ready']));
    await settle();
    for (const { reports } of telephones.agents) reports.registered();
    resolve.mockReset().mockResolvedValue({ host: 'pbx', extension: '1009', state: 'idle' });
  });
  afterEach(() => Reflect.deleteProperty(navigator, 'mediaDevices'));

  it('calls through the first choice as long as that is ready, and nobody who is busy', async () => {
    const [first, second] = telephones.agents;
    await service.makeCall({ idreg: 9, nombre: 'Olga', apellidos: 'Prat' });
    expect(second.called[0][0]).toBe('sip:1009@pbx');
    expect(service.webRTCSessions[0].usernameOrPhone).toBe('Olga Prat');
    second.calls[0].terminate();
    second.reports.lost('gone');
    await Promise.all([service.makeCall({ idreg: 9 }), service.makeCall({ idreg: 9 })]);
    resolve.mockResolvedValue({ host: 'pbx', extension: '1009', state: 'inuse' });
    await service.makeCall({ idreg: 9 });
    expect([first.called.length, second.called.length]).toEqual([1, 1]);
  });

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
    expect([call.state, service.servers.map(({ id }) => id)]).toEqual(['talking', ['s1']]);
    call.terminate();
    expect(service.servers).toEqual([]);

    ws.voiceIpGatewaySnapshot.next(gateway('connected', ['s1', 'ready']));
    await settle();
    const next = telephones.agents.at(-1)!.ring({ 'X-Asterisk-Linkedid': '2' });
    next.answer();
    user.instant.device.calls = { activateCalls: 0 };
    const change = { previous: { activateCalls: 1 }, current: { activateCalls: 0 } };
    deviceCallsChanged.next({ idDevice: 8, ...change });
    expect(next.state).toBe('talking');
    deviceCallsChanged.next({ idDevice: 7, ...change });
    expect([next.state, service.webRTCSessions, service.isFooterVisible]).toEqual(['over', [], false]);
  });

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

  it('asks who calls in an address that the caller can not change, and lives without an answer', async () => {
    get.mockReturnValueOnce(of(null)).mockReturnValueOnce(throwError(() => new Error()));
    expect(await service.resolveWhoIsCalling({ telephone: '+34&idUser=1' })).toBeUndefined();
    expect(await service.resolveWhoIsCalling({ idUser: 3 })).toBeUndefined();
    expect(get.mock.calls.flat()).toEqual([
      'resolveWhoIsCalling?telephone=%2B34%26idUser%3D1&idUser=',
      'resolveWhoIsCalling?telephone=&idUser=3',
    ]);
  });
});
