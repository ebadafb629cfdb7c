/*
 * Drives FlotasService through sign-ins, screen changes and an absent server, with a testing
 * controller in place of the back-end. The tests share one mutable user and one sign-in subject:
 * `enters` sets the role and announces the person, and `request` catches the question that
 * follows. Answers are flushed by hand, so a test can look at the state before and after a reply.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { ApiService } from '@core/api/api.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { EMPTY, Subject } from 'rxjs';
import { FlotasService } from './flotas.service';

const [girona, vic] = [
  { idreg: 1, nombre: 'Girona', mapBounds: '{"north":42,"south":41,"east":3,"west":2}' },
  { idreg: 2, nombre: 'Vic', mapBounds: null },
];

describe('the fleets to choose among', () => {
  const authenticationChanged = new Subject<{ isAuthenticated: boolean; user: { idreg: number } }>();
  const user = { isSuper: false, isCallCenter: true, isCliente: false };
  let service: FlotasService;
  let http: HttpTestingController;

  beforeEach(() => {
    const providers = [
      { provide: AuthService, useValue: { authenticationChanged } },
      { provide: UserService, useValue: user },
    ];
    TestBed.configureTestingModule({ providers: [...provideCore(), ...providers] });
    service = TestBed.inject(FlotasService);
    http = TestBed.inject(HttpTestingController);
  });
  // Fails a test that leaves a request uncaught, so each refresh that a sign-in starts has to be
  // expected.
  afterEach(() => http.verify());

  const enters = async (idreg: number, isCallCenter = true) => {
    // The role comes before the event, because the service reads it while it handles the event.
    user.isCallCenter = isCallCenter;
    authenticationChanged.next({ isAuthenticated: true, user: { idreg } });
    await settle();
  };
  const request = () => http.expectOne(({ url }) => url.includes('/flotas?'));

  it('belong to the person who is signed in', async () => {
    const loaded: number[] = [];
    service.flotasLoadedSubject.subscribe((flotas) => loaded.push(flotas.length));
    await enters(5);
    request().flush([girona, vic]);
    await settle();
    expect(service.allFlotas[0].mapBounds).toEqual({ north: 42, south: 41, east: 3, west: 2 });
    service.setFlotabyIdReg(2);

    // The same person again: the choice holds while the new list is on its way, and falls only
    // when the answer lacks it.
    await enters(5);
    expect(service.flotaPredeterminada?.nombre).toBe('Vic');
    request().flush([girona]);
    await settle();
    expect(service.flotaPredeterminada, 'the chosen one was deleted').toBe(null);
    service.setFlotabyIdReg(1);

    await enters(5);
    expect(service.flotaPredeterminada?.nombre).toBe('Girona');
    // Stays open until somebody else has signed in.
    const late = request();
    await enters(6, false);
    expect([service.flotaPredeterminada, service.allFlotas]).toEqual([null, []]);
    // It was asked for person 5 and person 6 is here now, so the service drops it.
    late.flush([girona]);
    await settle();
    expect(service.allFlotas).toEqual([]);
    // Two fleets, then one, then the list emptied for person 6; the late answer adds no fourth
    // entry.
    expect(loaded).toEqual([2, 1, 0]);
  });

  it('follow what is on the screen, and are as before afterwards unless somebody has chosen', () => {
    service.allFlotas = [girona, vic];
    const chosen = () => service.flotaPredeterminada?.idreg;
    service.setFlotabyIdReg(1);
    // Three loans in a row hand the first choice on: fleets 2, 1 and 2 show, but the remembered
    // one stays 1.
    service.showFlota(2);
    service.showFlota(1);
    service.showFlota(2);
    expect(chosen()).toBe(2);
    service.showFlota();
    expect(chosen()).toBe(1);
    service.showFlota(2);
    // The default now differs from the lent fleet, so the empty call leaves it alone.
    service.setFlotaPredeterminada(null);
    service.showFlota();
    expect(chosen()).toBeUndefined();
    // Without a choice before, the key to restore is NaN, which no fleet has, and the default is
    // cleared again.
    service.showFlota(2);
    service.showFlota();
    expect(chosen()).toBeUndefined();
  });

  it('are asked for until the server is there again', async () => {
    vi.useFakeTimers();
    vi.spyOn(console, 'warn').mockReturnValue();
    const loaded = vi.fn();
    service.flotasLoadedSubject.subscribe(loaded);
    user.isCallCenter = true;
    // So ends a question while the server is away.
    const away = vi.spyOn(TestBed.inject(ApiService), 'request').mockReturnValue(EMPTY);
    authenticationChanged.next({ isAuthenticated: true, user: { idreg: 5 } });
    await vi.advanceTimersByTimeAsync(12_000);
    expect(loaded).not.toHaveBeenCalled();
    away.mockRestore();
    // The next attempt falls within these five seconds and reaches the testing controller.
    await vi.advanceTimersByTimeAsync(5_000);
    vi.useRealTimers();
    await settle();
    request().flush([girona, vic]);
    await settle();
    expect(service.allFlotas).toHaveLength(2);
  });

  it('have one default, announced when it changes', () => {
    const changes: unknown[] = [];
    service.flotaChangedSubject.subscribe((flota) => changes.push(flota?.idreg ?? null));
    service.allFlotas = [girona, vic];
    service.setFlotabyIdReg(1);
    // The second call finds the same object and announces nothing; 99 matches no fleet and
    // announces null.
    service.setFlotabyIdReg(1);
    service.setFlotabyIdReg(99);
    expect(changes).toEqual([1, null]);
  });
});
