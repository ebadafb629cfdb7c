/*
 * Opens a record page on a stubbed RowNotifications and checks which notifications about its row
 * are presented, when one gets marked as attended, and when the row is read again. A notification
 * reaches the page in two ways: from the cached rows on entering, or through the two subjects that
 * it follows from ngOnInit on. The page always shows row 5, so a notice counts as its own when its
 * data says `idServicio` 5. The stub is shared by the tests, which set its cache and pending
 * notification before the page is entered.
 */
import { Component, inject, Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AuthService } from '@core/auth/auth.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { CachedNotification } from '@core/realtime/notification-data';
import { RowNotifications } from '@core/realtime/row-notifications';
import { provideCore, settle } from '@core/testing/core-testing';
import { Subject } from 'rxjs';
import { AppDetailComponent } from './app-detail.component';

@Injectable({ providedIn: 'root' })
class ServiciosService extends AppEntityService {
  /**
   * Without `subscribeToRowAction`, ngOnInit returns before following either subject, and the
   * tests that push through them would see nothing happen.
   */
  override readonly schema = { name: 'servicios', subscribeToRowAction: true };
}

@Component({ selector: 'app-servicio-detail', template: '' })
class ServicioPage extends AppDetailComponent {
  readonly service = inject(ServiciosService);
  /**
   * The row is assigned during the call itself, not when the promise settles, because
   * checkNotifications compares against `row.idreg` right after entering.
   */
  override getRow = () => Promise.resolve((this.row = { idreg: 5 }));
}

type Marks = Partial<CachedNotification['notified']> & { processed?: boolean; idServicio?: number };
/**
 * `processed` lands on the notification itself, `idServicio` in its data, and every other mark in
 * `notified`, where it can override the default `needToSolve` of 1.
 */
const notice = (idreg: number, { processed, idServicio = 5, ...notified }: Marks = {}) =>
  ({
    idreg,
    processed,
    notified: { needToSolve: 1, notification: { data: { idServicio } }, ...notified },
  }) as unknown as CachedNotification;

describe('AppDetailComponent', () => {
  const push = {
    cache: { rows: [] as CachedNotification[] },
    mandatoryPending: null as CachedNotification | null,
    notificationReceivedSubject: new Subject<CachedNotification>(),
    executeNotificationSubject: new Subject<CachedNotification>(),
    toastNotification: vi.fn<RowNotifications['toastNotification']>(),
    markAsAttended: vi.fn<RowNotifications['markAsAttended']>(),
  };
  const toasted = () => push.toastNotification.mock.calls.map(([{ idreg }]) => idreg);

  // The rows go into the cache first, since ionViewWillEnter looks through them at once. It is
  // called by hand because no Ionic outlet does so here, and after detectChanges, which runs
  // ngOnInit.
  const open = async (rows: CachedNotification[] = []) => {
    push.cache.rows = rows;
    const fixture = TestBed.createComponent(ServicioPage);
    fixture.detectChanges();
    fixture.componentInstance.ionViewWillEnter();
    await settle();
    return fixture.componentInstance;
  };

  beforeEach(() => {
    push.mandatoryPending = null;
    // False stands for a toast that nobody tapped.
    push.toastNotification.mockReset().mockResolvedValue(false);
    push.markAsAttended.mockReset().mockResolvedValue(undefined);
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: RowNotifications, useValue: push },
        {
          provide: AuthService,
          useValue: { validated: new Subject(), authenticationChanged: new Subject() },
        },
      ],
    });
  });

  const attended = '2024-05-01 10:00:00';
  // In the last two cases the pending notification is looked up among the row's open ones by
  // `idreg`: 9 isn't there, so nothing is shown, while 2 is found and goes before 1.
  it.each([
    ['one, the mandatory first', [notice(1), notice(2, { mandatory: true }), notice(3)], null, [2]],
    [
      'none that is settled or about another row',
      [notice(1, { attended }), notice(2, { processed: true }), notice(3, { idServicio: 6 })],
      null,
      [],
    ],
    ['none while a mandatory one elsewhere is open', [notice(1)], notice(9, { idServicio: 6 }), []],
    ['the mandatory one that is open', [notice(1), notice(2)], notice(2), [2]],
  ])('presents %s on entering', async (_case, rows, pending, shown) => {
    push.mandatoryPending = pending;
    await open(rows);
    expect(toasted()).toEqual(shown);
  });

  // Only a need of 2 that was left untapped is marked as attended by the page.
  it.each([
    [2, false, 1],
    [2, true, 0],
    [1, false, 0],
    [3, false, 0],
  ] as const)('need %i, tapped %s: marks %i as attended', async (needToSolve, tapped, marked) => {
    push.toastNotification.mockResolvedValue(tapped);
    await open();
    push.executeNotificationSubject.next(notice(1, { needToSolve }));
    await settle();
    expect([toasted(), push.markAsAttended.mock.calls.length]).toEqual([[1], marked]);
    expect(push.toastNotification.mock.calls[0][1]).toEqual({ showYesNo: false });
  });

  // Entering first shows 1, whose need of 1 makes it processed once its toast resolves. The second
  // entry therefore finds only 2, and so does the third, as a need of 3 never sets `processed`.
  it('tells news once, and what asks for something on each return', async () => {
    const page = await open([notice(1, { needToSolve: 1 }), notice(2, { needToSolve: 3 })]);
    page.ionViewWillEnter();
    await settle();
    page.ionViewWillEnter();
    await settle();
    expect(toasted()).toEqual([1, 2, 2]);
  });

  // The notice about row 6 is ignored, so one read is expected from two notices. That read fails,
  // and the page must keep the row it had.
  it('reads its row again when something is said about it', async () => {
    const page = await open();
    const preload = vi.spyOn(page.service, 'preloadRow').mockRejectedValue(new Error('offline'));
    push.notificationReceivedSubject.next(notice(1, { idServicio: 6 }));
    push.notificationReceivedSubject.next(notice(2));
    await settle();
    expect(preload).toHaveBeenCalledExactlyOnceWith(page.query, 5);
    expect(page.row).toEqual({ idreg: 5 });
  });
});
