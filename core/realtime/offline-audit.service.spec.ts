/*
 * Puts the audit service through losses, refusals and returns of a fake channel and checks which
 * questions reach the mocked `post` and what becomes of the answers. Each test starts one minute
 * after the sign-in, with the line open, the 'users' room joined and the opening audit cleared
 * from the mock. Time moves only through `pass`, and tests change the signed-in driver by writing
 * to the plain `user` object.
 */
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { fakeChannel } from '@core/testing/fake-channel';
import { of, Subject, throwError } from 'rxjs';
import { ApiService } from '../api/api.service';
import { UserService } from '../auth/user.service';
import { ActiveComponentsService } from '../base/active-components.service';
import { serverClock } from '../util/server-clock';
import type { AuditAnswer, AuditRequest, RowAction } from './channel-contract';
import { AuditoriaService } from './offline-audit.service';
import { TrackingBuffer, type TrackingBufferSample } from './tracking-buffer';
import { WebsocketService } from './websocket.service';

/**
 * Without a zone suffix this is local time, and `lastAuditTime` is written in local time too, so
 * the expected strings don't depend on the machine's zone.
 */
const START = new Date('2026-05-01T10:00:00');
const DRIVER = 50;
const sample = (sampleId: string, idProveedor = DRIVER) =>
  ({ sampleId, idProveedor }) as TrackingBufferSample;

describe('AuditoriaService', () => {
  let channel: ReturnType<typeof fakeChannel>;
  let ws: WebsocketService;
  let audit: AuditoriaService;
  let user: { idreg: number; trackingAllowed: boolean; proveedor: { idreg: number } };
  const post = vi.fn<(url: string, body: AuditRequest) => unknown>();
  let atStart: AuditRequest[];
  const asked = () => post.mock.calls.map(([, body]) => body);
  const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
  const socket = () => channel.sockets.at(-1)!;

  beforeEach(async () => {
    vi.useFakeTimers({ now: START });
    // The clock is one object that all tests share: telling it the present moment takes back the
    // offset that another test has given it.
    serverClock.told(START.toISOString());
    vi.spyOn(Math, 'random').mockReturnValue(0.5);
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    post.mockReset().mockImplementation(() => of<AuditAnswer>({}));
    channel = fakeChannel();
    user = { idreg: 7, trackingAllowed: false, proveedor: { idreg: DRIVER } };
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        channel.providers,
        { provide: UserService, useValue: user },
        { provide: ApiService, useValue: { post, outdate: () => undefined } },
      ],
    });
    ws = TestBed.inject(WebsocketService);
    audit = TestBed.inject(AuditoriaService);
    channel.session.enter();
    await pass();
    // Answer and follower have to be there before `accept`: opening the line joins the rooms, and
    // the opening audit waits for that.
    socket().answers['subscribeRowAction'] = () => ({ success: null });
    ws.subscribeRowAction('users');
    socket().accept();
    await pass(60_000);
    atStart = asked();
    post.mockClear();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('asks nothing while nothing is missing, and once after each start and return', async () => {
    expect(atStart).toEqual([{ lastAuditTime: '2026-05-01 10:00:00', tracking: [], auditServicios: false }]);
    socket().hear('userLogged');
    await pass(20_000);
    socket().lose();
    await pass(1_000);
    socket().accept();
    await pass(300_000);
    // The last sign of life came at 10:01:00, not at the loss 20 seconds later; less the margin of
    // 5 seconds the period starts at 10:00:55.
    expect(asked()).toEqual([{ lastAuditTime: '2026-05-01 10:00:55', tracking: [], auditServicios: false }]);
  });

  it('asks at every failed attempt, and once more when the channel is back', async () => {
    socket().lose();
    await pass(1_000);
    socket().refuse();
    await pass(2_000);
    socket().accept();
    await pass(300_000);
    // The audit of the refused attempt at 10:01:01 asks from 10:00:00. It moves the start to
    // 10:01:01 but leaves the gap open, as the channel wasn't listening, so the return asks once
    // more from there.
    expect(asked().map(({ lastAuditTime }) => lastAuditTime)).toEqual([
      '2026-05-01 10:00:00',
      '2026-05-01 10:01:01',
    ]);
  });

  it("reckons by the server's clock once it is known", async () => {
    // This device is an hour and a half ahead.
    socket().hear('userLogged', '2026-05-01 08:31:00');
    socket().lose();
    await pass(1_000);
    socket().accept();
    await pass();
    // 10:01:00 here was 08:31:00 there, an offset of minus 90 minutes: the start at 10:00:55 is
    // sent as 08:30:55.
    expect(asked().map(({ lastAuditTime }) => lastAuditTime)).toEqual(['2026-05-01 08:30:55']);
  });

  it('repeats what failed, from the same moment, until it succeeds', async () => {
    post.mockImplementation(() => throwError(() => new Error('down')));
    socket().lose();
    await pass(1_000);
    socket().accept();
    await pass(2_000);
    expect(post).toHaveBeenCalledTimes(2);
    post.mockImplementation(() => of<AuditAnswer>({}));
    await pass(300_000);
    // A failure leaves `complete` where it was, so the first call, its retry and the one that
    // succeeds name the same moment.
    expect(asked().map(({ lastAuditTime }) => lastAuditTime)).toEqual(Array(3).fill('2026-05-01 10:00:00'));
  });

  it('looks again when the channel came back in the middle of an audit', async () => {
    const answers: Subject<AuditAnswer>[] = [];
    post.mockImplementation(() => (answers.push(new Subject()), answers.at(-1)));
    socket().lose();
    await pass(1_000);
    socket().refuse();
    socket().refuse();
    await pass(2_000);
    socket().accept();
    await pass();
    expect(post).toHaveBeenCalledTimes(1);
    answers[0].next({});
    await pass();
    // The first audit began while the channel wasn't listening and closes no gap. The timer set in
    // its `finally` finds the gap still open and starts the second.
    expect(post).toHaveBeenCalledTimes(2);
    answers[1].next({});
    await pass(300_000);
    expect(post).toHaveBeenCalledTimes(2);
  });

  it('hands on what was missed, but not over what the channel has told since', async () => {
    const answer = new Subject<AuditAnswer>();
    const actions: RowAction[] = [];
    const notified = vi.fn();
    post.mockReturnValue(answer);
    ws.rowActionSubject.subscribe((action) => actions.push(action));
    ws.notifiedUsersSubject.subscribe(notified);
    socket().lose();
    await pass(1_000);
    socket().accept();
    await pass();
    // Told while the audit is in flight, this marks trip 1 by its absolute key: row 1 of the
    // answer is older and left out, row 2 is handed on.
    socket().hear('rowAction', {
      action: 'deleted',
      entity: 'servicios',
      data: [{ idreg: -1 }],
    });
    await pass(20);
    answer.next({ servicios: [{ idreg: 1 }, { idreg: 2 }], notifiedUsers: [{ idreg: 3 } as never] });
    await pass(20);
    expect(actions.map(({ entity, data }) => [entity, data])).toEqual([
      ['servicios', [{ idreg: -1 }]],
      ['servicios', [{ idreg: 2 }]],
      ['users', []],
    ]);
    expect(notified).toHaveBeenCalledWith([{ idreg: 3 }]);
  });

  it('has all but trips read again once the channel is back', async () => {
    const unknown: string[] = [];
    ws.rowActionSubject.subscribe(({ entity, isIncomplete }) => isIncomplete && unknown.push(entity));
    ws.subscribeRowAction('zonas');
    socket().lose();
    await pass(1_000);
    socket().refuse();
    await pass(1_000);
    // The refused attempt has been audited by now, but pages are told to read again only by an
    // audit that began with the channel listening.
    expect(unknown).toEqual([]);
    socket().accept();
    await pass(300_000);
    expect(unknown).toEqual(['users', 'zonas']);
  });

  it('drops the answer for somebody who has left', async () => {
    const answer = new Subject<AuditAnswer>();
    const notified = vi.fn();
    post.mockReturnValue(answer);
    ws.notifiedUsersSubject.subscribe(notified);
    void audit.requestAuditoria();
    channel.session.leave();
    // The audit under way has noted user 7 and finds 8 when its answer comes, so it drops it. The
    // new session's line is never accepted, hence no second question.
    user.idreg = 8;
    channel.session.enter();
    answer.next({ notifiedUsers: [{ idreg: 3 } as never] });
    await pass(300_000);
    expect(notified).not.toHaveBeenCalled();
    expect(post).toHaveBeenCalledTimes(1);
  });

  it('delivers the positions of a driver once', async () => {
    const buffer = TestBed.inject(TrackingBuffer);
    const other = sample('x', 51);
    buffer.data = [other, sample('a'), sample('b')];
    await audit.requestAuditoria();
    user.trackingAllowed = true;
    post.mockReturnValueOnce(throwError(() => new Error('down')));
    await audit.requestAuditoria();
    const answer = new Subject<AuditAnswer>();
    post.mockReturnValue(answer);
    const running = audit.requestAuditoria();
    // The positions to send were chosen before the first `await`, so 'c' isn't among them. Success
    // removes just the samples that were sent, 'a' and 'b', and neither the late one nor that of
    // driver 51.
    buffer.data.push(sample('c'));
    answer.next({});
    await running;
    const sent = asked().map(({ tracking }) =>
      (tracking as TrackingBufferSample[]).map((one) => one.sampleId),
    );
    expect(sent).toEqual([[], ['a', 'b'], ['a', 'b']]);
    // Those of whoever drove before wait for them.
    expect(buffer.data).toEqual([other, sample('c')]);
  });

  it('names the trips that the open screens show', async () => {
    const screens = TestBed.inject(ActiveComponentsService);
    const trip = (selector: string, idreg: unknown) => ({ selector, row: { idreg } });
    const [detail, booking, list] = ['app-servicio-detail', 'app-reservar', 'app-servicios-list'];
    const map = { selector: 'app-servicio-tracking', servicio: { idreg: 8 } };
    // Screens add up from round to round. A trip with the key 'new' has no number yet and adds
    // nothing, the map brings its 8 under `servicio` instead of `row`, and one open list outweighs
    // the numbers: all trips are asked for.
    for (const screen of [trip(detail, 5), trip(detail, 'new'), trip(booking, 7), map, { selector: list }]) {
      screens.add(screen);
      await audit.requestAuditoria();
    }
    expect(asked().map(({ auditServicios }) => auditServicios)).toEqual([[5], [5], [5, 7], [5, 7, 8], true]);
  });
});
