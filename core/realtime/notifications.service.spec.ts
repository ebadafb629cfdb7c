/*
 * Checks from outside how notifications come in, are told to the user, open their screens and get
 * marked as attended. Rows enter either through the websocket subject or as an answer of
 * `api.request`; the outcome is read from the cache, the open overlays, the calls of `api.put` and
 * the `open` of a rule. The clock is fake, so whatever waits stands still until a test lets time
 * pass. What happens to a row depends on the rule for its type, so a test that needs a screen
 * registers one before its rows arrive.
 */
import { TestBed } from '@angular/core/testing';
import { SessionScope } from '@core/base/session-scope';
import { OverlayStage, provideCore, type ShownOverlay } from '@core/testing/core-testing';
import { fakeChannel } from '@core/testing/fake-channel';
import { AlertController, ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { EMPTY, of, Subject, throwError } from 'rxjs';
import { ApiUserStore } from '../api/api-user-store';
import { ApiService } from '../api/api.service';
import { UserService } from '../auth/user.service';
import { ActiveComponentsService } from '../base/active-components.service';
import type { Notified, NotifiedUser } from './channel-contract';
import type { NotificationRule } from './notification-owner';
import { NotificationsService } from './notifications.service';
import { WebsocketService } from './websocket.service';

/** A notification as the server sends it. */
function notice(idreg: number, notified: Partial<Notified> = {}, type = 32, data: object = {}): NotifiedUser {
  // With idreg 3 the ids become 103 and 203, and `created` ends in :01 because 3 >> 1 is 1, the
  // same second as idreg 2. So the order of those two can't come from `created` alone. `notified`
  // is spread last and may replace a whole field, even `notification`.
  return {
    idreg,
    idUser: 7,
    idNotified: idreg + 100,
    notified: {
      idreg: idreg + 100,
      idNotification: idreg + 200,
      action: '',
      mandatory: 0,
      needToSolve: 2,
      idAttended: null,
      attended: null,
      notification: {
        idreg: idreg + 200,
        idNotificationType: type,
        data: JSON.stringify({ idPresupuesto: String(idreg), nombre: '<b>Ana</b>', ...data }),
        // Two in each second.
        created: `2026-05-01 10:00:${String(idreg >> 1).padStart(2, '0')}`,
        notificationType: {
          idLocalize: 1,
          description: '',
          localize: { path: 'notification', key: 'QUOTE' },
        },
      },
      ...notified,
    },
  };
}

describe('NotificationsService', () => {
  let push: NotificationsService;
  let api: Record<'request' | 'put' | 'get' | 'post', ReturnType<typeof vi.fn>>;
  let user: { idreg: number; isAuthenticated: boolean; instant: object } & Record<string, unknown>;
  let screens: ActiveComponentsService;
  // Even with 0 it runs the timers that are due and lets pending promises settle, so expectations
  // come after the service's asynchronous steps.
  const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);
  const arrive = async (...rows: NotifiedUser[]) => {
    TestBed.inject(WebsocketService).notifiedUsersSubject.next(rows);
    await pass();
  };
  // The core providers put an `OverlayStage` in place of each controller; `open` holds what is on
  // the screen now, so a dismissed toast no longer counts.
  const overlays = (controller: unknown): ShownOverlay[] =>
    TestBed.inject<OverlayStage>(controller as never).open;
  const toasts = () => overlays(ToastController);
  const alerts = () => overlays(AlertController);
  const ids = () => push.cache.rows.map(({ idreg }) => idreg);

  // The fake clock has to come first: a timer started by the service while it is created would
  // otherwise run on real time.
  beforeEach(async () => {
    vi.useFakeTimers();
    api = {
      request: vi.fn(() => of([])),
      put: vi.fn(() => of({})),
      get: vi.fn(() => of({})),
      post: vi.fn(() => of([])),
    };
    // The two subjects must exist before the service is created, because its constructor
    // subscribes to them. `idreg` 7 comes back as `idAttended`, and `allowPushNotifications: 1` is
    // what lets ordinary toasts appear.
    user = {
      idreg: 7,
      isAuthenticated: true,
      instant: { device: { notifications: { allowPushNotifications: 1 } } },
      devicePermissionsChecking: new Subject(),
      devicePermissionsChecked: new Subject(),
    };
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        fakeChannel().providers,
        { provide: UserService, useValue: user },
        { provide: ApiService, useValue: api },
      ],
    });
    // Only these keys have words. Any other is returned as the key itself, which is why tests can
    // expect a message such as 'common.registroEliminado'.
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('es', {
      notification: { QUOTE: 'Presupuesto de {{nombre}}' },
      notificaciones: { quiere_atenderla: '¿Quiere atenderlo?' },
    });
    translate.use('es');
    screens = TestBed.inject(ActiveComponentsService);
    push = TestBed.inject(NotificationsService);
    await pass();
  });
  afterEach(() => {
    // Without this the fake clock and the silenced console would last into the next test.
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  // Each call registers one more owner, and the first one that owns a type wins, so a second call
  // should name other types. The returned `open` is the default mock: a test that passes its own
  // `open` in `more` has to watch that one instead.
  const quotes = (more: Partial<NotificationRule> = {}) => {
    const open = vi.fn<NotificationRule['open']>();
    const rule = { types: [32], screen: 'app-presupuesto-detail', dataId: 'idPresupuesto', open, ...more };
    return { open, owner: push.own(rule), rule };
  };

  it('loads page after page until there is none, without losing what came in the meantime', async () => {
    const page = (from: number, count: number) => Array.from({ length: count }, (_, i) => notice(from - i));
    push.notificationsSettings = { audit: { itemsPerPage: 3 } };
    await arrive(notice(9));
    // A freshly read row has `processed` false, so a true afterwards shows that the page did not
    // reset the row that was already there.
    push.cache.rows[0].processed = true;
    api.request.mockReturnValueOnce(of(page(9, 3)));
    await push.loadCache(false);
    // Three rows fill a page of three, so there may be more and `completed` stays false. The next
    // page brings only 6 and 5, two of three, which ends the list.
    expect([ids(), push.cache.completed, push.cache.rows[0].processed]).toEqual([[9, 8, 7], false, true]);
    api.request.mockReturnValueOnce(of(page(6, 2)));
    await push.loadCache(false);
    // Nothing is left to fetch, so this makes no third request: the count stays at 2.
    await push.loadCache(true);
    expect([ids(), push.cache.completed, api.request.mock.calls.length]).toEqual([[9, 8, 7, 6, 5], true, 2]);
  });

  it('announces a row once as new and then as changed, newest first, and counts the open ones', async () => {
    const log: string[] = [];
    push.notificationReceivedSubject.subscribe(({ idreg }) => log.push(`new ${idreg}`));
    push.notificationUpdatedSubject.subscribe(({ idreg }) => log.push(`changed ${idreg}`));
    await arrive(notice(1), notice(2));
    await arrive(notice(3), notice(1, { attended: '2026-05-01 11:00:00' }));
    // A copy that was on its way for long changes nothing back.
    await arrive(notice(1));
    // The late copy of row 1 is announced as a change, yet its empty `attended` doesn't undo the
    // mark: rows 2 and 3 are open, which makes 2.
    expect(log).toEqual(['new 1', 'new 2', 'new 3', 'changed 1', 'changed 1']);
    expect([ids(), push.unattendedCount]).toEqual([[3, 2, 1], 2]);
  });

  it('toasts a single one, escaped, and opens it when it is tapped', async () => {
    const { open } = quotes();
    await arrive(notice(1));
    const [toast] = toasts();
    // The screen kit writes a header as text and a message as HTML.
    expect(toast.options).toMatchObject({
      header: 'Presupuesto de <b>Ana</b>',
      message: '¿Quiere atenderlo?',
    });
    // The role is what tells a tap from a toast that went away by itself; the data argument isn't
    // needed.
    await toast.dismiss(undefined, 'tapped');
    await pass();
    // `open` gets the parsed data, where the id is still the string '1', and the very row from the
    // cache.
    expect(open).toHaveBeenCalledWith(expect.objectContaining({ idPresupuesto: '1' }), push.cache.rows[0]);
    // For row 1 the body carries `idNotified` 101 and the signed-in user 7. The data goes out as
    // an object, though it came in as a JSON string.
    expect(api.put).toHaveBeenCalledWith('notifiedUser?id=1&rel=notified', {
      idNotified: 101,
      notified: {
        attended: expect.any(String),
        idAttended: 7,
        notification: { idNotificationType: 32, data: expect.objectContaining({ idPresupuesto: '1' }) },
      },
    });
    expect(push.unattendedCount).toBe(0);
  });

  const GONE = { api_code: 404, message: 'no trip' };
  // The columns are the end of the title, what `open` does, whether the row ends up attended, and
  // the alerts shown. Returning undefined counts as opened and false doesn't. An error with 404
  // still marks the row, as its record is gone, while a 500 leaves it open and shows the server's
  // message.
  it.each<[string, NotificationRule['open'], boolean, string[]]>([
    ['opens', () => undefined, true, []],
    ['fails', () => throwError(() => ({ api_code: 500, message: 'down' })), false, ['down']],
    ['has no record any more', () => throwError(() => GONE), true, ['common.registroEliminado']],
    ['stays closed, as its user goes on elsewhere', () => false, false, []],
  ])('counts one whose screen %s', async (_name, open, attended, said) => {
    quotes({ open });
    await arrive(notice(1));
    await toasts()[0].dismiss(undefined, 'tapped');
    await pass();
    expect(!!push.cache.rows[0].notified.attended).toBe(attended);
    expect(alerts().map(({ options }) => options.message)).toEqual(said);
  });

  // `needToSolve` decides: 1 is attended once its toast has gone, 2 needs a tap, and 3 stays open
  // even after the tap, until something else settles it.
  it.each<[string, 1 | 2 | 3, boolean, boolean]>([
    ['an informative one that nobody touches', 1, false, true],
    ['an optional one that nobody touches', 2, false, false],
    ['a required one, even when it is tapped', 3, true, false],
  ])('marks or leaves %s', async (_name, needToSolve, tapped, attended) => {
    quotes();
    await arrive(notice(1, { needToSolve }));
    await toasts()[0].dismiss(undefined, tapped ? 'tapped' : 'timeout');
    await pass();
    expect(!!push.cache.rows[0].notified.attended).toBe(attended);
  });

  it('asks once whether to look at several, but a required one speaks for itself', async () => {
    quotes();
    await arrive(notice(1), notice(2), notice(3, { needToSolve: 3 }));
    // Rows 1 and 2 share one question, while row 3 gets its own toast. The question is the flag
    // `alertActive`, not an overlay, hence no alerts.
    expect([push.alertActive, alerts().length, toasts().length]).toEqual([true, 0, 1]);
    // Stubbed, so that the answer is seen as a call and no route has to exist.
    const navigate = vi.spyOn(push, 'navigateToNotificationsList').mockResolvedValue();
    await push.answerQuestion(true);
    expect([navigate.mock.calls.length, push.alertActive]).toEqual([1, false]);
    // An answer doesn't silence the question for good: the next row raises it again.
    await arrive(notice(4));
    expect(push.alertActive).toBe(true);
  });

  it('keeps quiet when the user wants it so, or the page of the record is open', async () => {
    quotes();
    // The page holds the number 1 and the data of the row the string '1'; the two have to be taken
    // as the same record.
    screens.add({ selector: 'app-presupuesto-detail', row: { idreg: 1 } });
    await arrive(notice(1));
    expect(toasts()).toHaveLength(0);
    await push.markAsAttended(push.cache.rows[0]);
    // No device settings means no permission for toasts. Row 2 belongs to another record than the
    // open page, so the page can't be what keeps it quiet.
    user.instant = {};
    await arrive(notice(2));
    expect(toasts()).toHaveLength(0);
    // An alarm ignores that setting and is shown all the same.
    quotes({ types: [57], options: { isAlarm: true } });
    await arrive(notice(3, {}, 57));
    expect(toasts()).toHaveLength(1);
  });

  it('tells afterwards what came while something had to be dealt with', async () => {
    quotes({ types: [32, 33], mandatory: [33] });
    await arrive(notice(1, { mandatory: true }, 33));
    await arrive(notice(2));
    // Row 1 has taken the user's attention, so row 2 shows neither toast nor question until the
    // completion below.
    expect([toasts().length, push.alertActive]).toEqual([0, false]);
    push.mandatoryNotificationCompleted.next(true);
    await pass();
    expect([push.alertActive, push.newest?.idreg]).toEqual([true, 2]);
  });

  it('says on the card what opens by itself and could not', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    // The same failure after a tap would show an alert. Here nobody asked for the screen, so the
    // row falls back to the question and nothing is left pending.
    quotes({ mandatory: [32], open: () => throwError(() => new Error('down')) });
    await arrive(notice(1));
    expect([push.alertActive, push.mandatoryPending, alerts().length]).toEqual([true, null, 0]);
  });

  it('asks a server again that has failed', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    api.request.mockReturnValueOnce(throwError(() => ({ api_code: 500 })));
    api.request.mockReturnValueOnce(of([notice(1)]));
    // This signal starts the first load. The 500 must not count as a refusal, since a refused load
    // is not tried again.
    (user['devicePermissionsChecked'] as Subject<void>).next();
    await pass();
    expect(ids()).toEqual([]);
    // Holds only while the wait before another try is at most 5000 ms.
    await pass(5_000);
    expect(ids()).toEqual([1]);
  });

  // `EMPTY` completes without a value, so an answer that never came has to be treated like an
  // error.
  it.each([
    ['refuses', () => throwError(() => new Error('no'))],
    ['does not answer', () => EMPTY],
  ])('takes a mark back when the server %s', async (_name, answer) => {
    await arrive(notice(1));
    api.put.mockImplementation(answer);
    await push.markAsAttended(push.cache.rows[0]);
    await pass();
    // The mark was set before the server answered; it goes back to null, the row counts as open
    // again, and one alert says so.
    expect([push.cache.rows[0].notified.attended, push.unattendedCount]).toEqual([null, 1]);
    expect(alerts()).toHaveLength(1);
  });

  it('deals with mandatory ones in turn, and is never held up by one that does not open', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const opened: unknown[] = [];
    // Newest first, the five rows take different ways: 5 has no owner and is passed over, 4
    // throws, 3 declines with false, 2 opens and becomes pending, and 1 has to wait for it.
    quotes({
      mandatory: [32],
      open: ({ idPresupuesto }) => {
        opened.push(idPresupuesto);
        if (idPresupuesto === '4') throw new Error('gone');
        if (idPresupuesto === '3') return false;
        // Plays the part of a screen that reports its row as the pending one while it opens.
        push.executeMandatory(
          push.cache.rows.find(({ idreg }) => idreg === Number(idPresupuesto))!,
          false,
        );
        return true;
      },
    });
    const mandatory = { mandatory: true };
    api.request.mockReturnValueOnce(
      of([
        notice(5, mandatory, 99),
        notice(4, mandatory),
        notice(3, mandatory),
        notice(2, mandatory),
        notice(1, mandatory),
      ]),
    );
    await push.loadCache(true);
    await pass(1_500);
    expect([opened, push.mandatoryPending?.idreg]).toEqual([['4', '3', '2'], 2]);
    // While row 2 is pending, another run of the queue opens nothing, so the count stays at 3.
    push.executeQueue();
    expect(opened).toHaveLength(3);

    // Completing with false withdraws the demand instead of attending: the server gets `mandatory:
    // false`, and row 1 takes its turn.
    push.mandatoryNotificationCompleted.next(false);
    await pass();
    expect(api.put).toHaveBeenLastCalledWith(
      'notifiedUser?id=2&rel=notified',
      expect.objectContaining({ notified: expect.objectContaining({ mandatory: false }) }),
    );
    expect(push.mandatoryPending?.idreg).toBe(1);
    // Its page closes without a word.
    const page = { selector: 'app-presupuesto-detail', row: { idreg: 1 } };
    // Adding and then removing the page of record 1 is enough to release the pending row, without
    // any completion event.
    screens.add(page);
    screens.remove(page);
    await pass();
    expect(push.mandatoryPending).toBeNull();
    // With nothing pending, a completion must not mark a row by accident; all five are still
    // unattended.
    push.mandatoryNotificationCompleted.next(true);
    await pass();
    expect(push.cache.rows.every(({ notified }) => !notified.attended)).toBe(true);
  });

  it('is done with all that ask for the same of a trip, and goes on with the next', async () => {
    const { open } = quotes({ mandatory: [32] });
    // Rows 1 and 2 differ in `idPresupuesto` and share trip 70, so it is `idServicio` that makes
    // them one task.
    const ask = (idreg: number, idServicio: number) => notice(idreg, { mandatory: true }, 32, { idServicio });
    await arrive(ask(1, 70), ask(2, 70), ask(3, 71));
    push.mandatoryNotificationCompleted.next(true);
    await pass();
    const left = push.cache.rows.filter(({ notified }) => !notified.attended);
    expect(left.map(({ idreg }) => idreg)).toEqual([3]);
    // Two calls for three rows: completing row 1 settled row 2 as well, so the next screen is that
    // of trip 71.
    expect(open.mock.calls.map(([{ idServicio }]) => idServicio)).toEqual([70, 71]);
  });

  it('opens the screen of a mandatory one as it arrives', async () => {
    const { open } = quotes({ mandatory: [32] });
    // Both rows carry `mandatory: 0`, so being listed in the rule is enough to open on arrival.
    // One screen at a time: row 2 doesn't open over row 1.
    await arrive(notice(1), notice(2));
    expect([open.mock.calls.length, push.mandatoryPending?.idreg, toasts().length]).toEqual([1, 1, 0]);
  });

  it('is told above a form with unsaved changes, and opens when it is pressed or the form is left', async () => {
    const { open } = quotes({ mandatory: [32] });
    let isEdited = true;
    // The function reads the variable afresh on each call, so the test can make the form dirty or
    // clean while the service waits.
    screens.add({ selector: 'app-reservar', hasUnsavedChanges: () => isEdited });
    await arrive(notice(1, { mandatory: true }));
    expect([open.mock.calls.length, toasts().length]).toEqual([0, 1]);
    await toasts()[0].dismiss();
    // Nothing else is silent meanwhile.
    await arrive(notice(9, {}, 99), notice(8));
    expect(push.alertActive).toBe(true);
    // However long the form stays dirty, nothing opens over it, and the dismissed toast isn't
    // repeated.
    await pass(10_000);
    expect([open.mock.calls.length, toasts().length]).toEqual([0, 0]);
    // A clean form is noticed within a second, without any event to announce it.
    isEdited = false;
    await pass(1_000);
    expect(open).toHaveBeenCalledTimes(1);

    isEdited = true;
    push.mandatoryNotificationCompleted.next(true);
    await arrive(notice(2, { mandatory: true, needToSolve: 3 }));
    // `isEdited` is still true here, so a tap on the toast is consent enough to open above the
    // form.
    await toasts()[0].dismiss(undefined, 'tapped');
    await pass(1_000);
    expect(open).toHaveBeenCalledTimes(2);
  });

  it('opens a screen once, however slow, where both its arrival and the queue have waited for a form', async () => {
    // Calling `open` swaps this empty function for the promise's `resolve`, which keeps the screen
    // half open for as long as the test wants.
    let opened: (isThere: boolean) => void = () => undefined;
    const open = vi.fn(() => new Promise<boolean>((resolve) => (opened = resolve)));
    quotes({ mandatory: [32], open });
    let isEdited = true;
    screens.add({ selector: 'app-reservar', hasUnsavedChanges: () => isEdited });
    await arrive(notice(1, { mandatory: true }));
    await pass(200);
    // Sets a second attempt waiting beside the one from the arrival. Both wake when the form is
    // clean, and only one may call `open`.
    push.executeQueue();
    isEdited = false;
    await pass(2_000);
    expect(open).toHaveBeenCalledTimes(1);
    opened(true);
    await pass();
    expect(push.mandatoryPending?.idreg).toBe(1);
  });

  it('opens nothing that has waited until its session was over', async () => {
    const { open } = quotes({ mandatory: [32] });
    let isEdited = true;
    screens.add({ selector: 'app-reservar', hasUnsavedChanges: () => isEdited });
    await arrive(notice(1, { mandatory: true }));
    const scope = TestBed.inject(SessionScope);
    scope.end();
    await push.clearCache();
    isEdited = false;
    // The new session begins before any timer runs. A wait that only looked at the form, or at
    // whether some session is on, would now open row 1 for the wrong session.
    scope.begin();
    await pass(1_000);
    expect(open).not.toHaveBeenCalled();
    // The new session itself works as usual, so the single call belongs to row 2.
    await arrive(notice(2, { mandatory: true }));
    expect(open).toHaveBeenCalledTimes(1);
  });

  it('is done with what another console has dealt with: toast, question and mandatory one', async () => {
    const { open } = quotes({ mandatory: [33], types: [32, 33] });
    await arrive(notice(1));
    await arrive(notice(2));
    await arrive(notice(3, { mandatory: true }, 33));
    // Arriving one by one, row 1 gets the toast, row 2 the question since a toast is already up,
    // and row 3 the mandatory screen.
    expect([toasts().length, push.alertActive, push.mandatoryPending?.idreg]).toEqual([1, true, 3]);
    const attended = '2026-05-01 11:00:00';
    await arrive(notice(1, { attended }), notice(3, { mandatory: true, attended }, 33));
    // Only what belongs to rows 1 and 3 is withdrawn; the question remains for row 2 until that
    // one is attended too.
    expect([toasts().length, push.alertActive, push.mandatoryPending]).toEqual([0, true, null]);
    await arrive(notice(2, { attended }));
    expect([push.alertActive, open.mock.calls.length]).toEqual([false, 1]);
  });

  it('takes the keyboard from nobody who types', async () => {
    const { open } = quotes({ mandatory: [33], types: [32, 33] });
    // An element has to be in the document to take the focus; it is removed at the end so that
    // later tests start without it.
    const field = document.body.appendChild(document.createElement('input'));
    field.focus();
    // `bubbles` lets a listener further up, such as one on the document, notice the key.
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
    await arrive(notice(1), notice(2), notice(3, { mandatory: true }, 33));
    expect([alerts().length, open.mock.calls.length]).toEqual([0, 0]);
    field.blur();
    // The next key is on its way.
    await pass(500);
    expect(open).not.toHaveBeenCalled();
    await pass(2_000);
    expect([alerts().length, open.mock.calls.length]).toEqual([0, 1]);
    field.remove();
  });

  it('says at once that somebody is in danger, and lets nobody attend to it unseen', async () => {
    const { open } = quotes({ options: { isAlarm: true }, mandatory: [33], attend: true });
    // False means that the screen did not open, so nobody has seen the alarm and the tap must
    // leave it unattended.
    open.mockReturnValue(false);
    await arrive(notice(1, { mandatory: true }, 33), notice(2, {}, 33), notice(3));
    expect(toasts()).toHaveLength(1);
    await toasts()[0].dismiss(undefined, 'tapped');
    await pass();
    const alarm = () => push.cache.rows.find(({ idreg }) => idreg === 3)!;
    expect([open.mock.calls.length, alarm().notified.attended]).toEqual([1, null]);
    open.mockReturnValue(true);
    // Now the screen does open, and with `attend: true` in the rule that marks the row.
    await push.executeNotification(alarm());
    await pass();
    expect(alarm().notified.attended).toBeTruthy();

    await arrive(notice(4));
    expect([toasts().length, push.alertActive]).toEqual([1, false]);
    // An alarm whose toast runs out is not forgotten: the question takes over.
    await toasts()[0].dismiss(undefined, 'timeout');
    await pass();
    expect(push.alertActive).toBe(true);
  });

  it('tells an alarm once, whichever of list and channel brings it, and none of former days', async () => {
    quotes({ options: { isAlarm: true } });
    // At 10:02 the rows created around 10:00 lie within the ten minutes in which an alarm is news;
    // the one from the day before doesn't.
    vi.setSystemTime(new Date('2026-05-01T10:02:00'));
    const [answer, ago] = [new Subject<NotifiedUser[]>(), notice(3)];
    ago.notified.notification.created = '2026-04-30 10:00:00';
    // An answer that is held back lets row 1 arrive by the channel while the list is still
    // loading.
    api.request.mockReturnValueOnce(answer);
    const loading = push.loadCache(false);
    await arrive(notice(1));
    const [alarm] = push.cache.rows;
    answer.next([
      ago,
      notice(2),
      notice(1),
      notice(4, { attended: '2026-05-01 10:01:00' }),
      notice(5, {}, 99),
    ]);
    answer.complete();
    await loading;
    await pass();
    // Of the rows in play only 1 and 2 are told: 3 is old, 4 is attended, and 5 has no owner. Row
    // 1 came both ways and still has one toast.
    expect(toasts()).toHaveLength(2);
    expect(push.cache.rows, 'whoever is told of it speaks of the same one').toContain(alarm);
    await arrive(notice(2));
    expect(toasts()).toHaveLength(2);
  });

  it('lists silent ones only, and leaves some to the page that announces them', async () => {
    quotes({ silent: true });
    // `screen: undefined` overrides the default, so only `announcedBy` ties this rule to a page,
    // and that page being open keeps the service quiet.
    const drivers = quotes({
      types: [47],
      screen: undefined,
      announcedBy: ['app-conductores-list'],
      attend: true,
    });
    screens.add({ selector: 'app-conductores-list' });
    await arrive(notice(1), notice(2, {}, 47));
    expect([toasts().length, alerts().length]).toEqual([0, 0]);
    // The newest row comes first, so this is row 2, of type 47.
    await push.executeNotification(push.cache.rows[0]);
    await pass();
    expect(drivers.open).toHaveBeenCalled();
    expect(push.cache.rows[0].notified.attended).toBeTruthy();
  });

  it('forgets everything with the user who leaves', async () => {
    document.title = 'Quendra';
    quotes({ mandatory: [33] });
    await arrive(notice(1));
    push.executeMandatory(push.cache.rows[0], false);
    user.isAuthenticated = false;
    TestBed.inject(ApiUserStore).userRemoved.next();
    // Gives leftover timers the chance to bring something back; nothing may reappear.
    await pass(5_000);
    expect([ids(), push.unattendedCount, push.mandatoryPending, toasts().length]).toEqual([[], 0, null, 0]);
    // A title such as '(1) Quendra' would still show the count of the user who left.
    expect(document.title).not.toMatch(/^\(/);
    // With nobody signed in, rows from the channel are dropped.
    await arrive(notice(2));
    expect(ids()).toEqual([]);
  });
});
