/*
 * Drives act through a small service against a fake HTTP back-end and checks what is sent, what is
 * announced on modified and when a row stops being busy. The tests start an action, let pending
 * promises run, flush an answer by hand and then look at the result. Some leave the returned
 * promises unawaited at first, because these settle only after the flush.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AuthService } from '@core/auth/auth.service';
import { type OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { AlertController } from '@ionic/angular';
import { Subject } from 'rxjs';
import { SessionScope } from '../base/session-scope';
import { AppEntityService } from './app-entity.service';
import type { EntitySchema } from './entity-schema';

const schema: EntitySchema = { name: 'trips', detail: { relations: ['stops(idreg)'] } };

@Injectable({ providedIn: 'root' })
class TripsService extends AppEntityService {
  override readonly schema = schema;
}

describe('act', () => {
  let service: TripsService;
  let http: HttpTestingController;
  let alerts: OverlayStage;
  const row = { idreg: 7, state: 1 };
  const url = (action: string) => `https://api.test/pro/api/${action}?id=7&rel=stops(idreg)`;
  // act resolves the address asynchronously, so the request exists only after settling. expectOne
  // also fails on two matches, which is how a doubled click would show.
  const asked = async (action: string) => {
    await settle();
    return http.expectOne({ method: 'PUT', url: url(action) });
  };

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: AuthService, useValue: { authenticationChanged: new Subject() } },
      ],
    });
    service = TestBed.inject(TripsService);
    http = TestBed.inject(HttpTestingController);
    alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
  });
  // Fails a test that sent a request which no expectation picked up.
  afterEach(() => http.verify());

  it('sends a second click once, keeps the row busy, and announces the answer', async () => {
    const heard: unknown[] = [];
    service.modified.subscribe(({ row: changed, isWhole }) => heard.push([changed, isWhole]));
    const answers = [service.act('trips.start', row), service.act('trips.start', row)];
    // Read before anything is awaited: run enters the row under its key at once, ahead of the
    // request.
    expect([service.busy.has(7), service.busy.get(7), service.busy.has(8)]).toEqual([
      true,
      'trips.start',
      false,
    ]);
    const request = await asked('trips.start');
    expect(request.request.body).toEqual(row);
    request.flush({ idreg: 7, state: 2 });
    expect(await Promise.all(answers)).toEqual([
      { idreg: 7, state: 2 },
      { idreg: 7, state: 2 },
    ]);
    // One announcement for two calls, since the second shares the first one's promise. It is whole
    // because the answer carries the row's own key, 7.
    expect([heard, service.busy.has(7)]).toEqual([[[{ idreg: 7, state: 2 }, true]], false]);
  });

  it('asks for relations only where a row of its own comes back', async () => {
    // With neither row nor query there is no key, hence POST without id or relations. The plain
    // action keeps its id=7 but drops the relations.
    const answers = [
      service.act('trips.grant', null, { body: { right: 1 } }),
      service.act('trips.unlink', row, { isPlain: true }),
    ];
    await settle();
    http.expectOne({ method: 'POST', url: 'https://api.test/pro/api/trips.grant' }).flush({});
    http.expectOne({ method: 'PUT', url: 'https://api.test/pro/api/trips.unlink?id=7' }).flush({ idreg: 7 });
    await Promise.all(answers);
  });

  it('has record pages read again what an action has not answered', async () => {
    const read: unknown[] = [];
    service.modified.subscribe(({ row: { idreg }, isWhole }) => read.push([idreg, isWhole]));
    const done = service.act('trips.rate', row, { body: { stars: 5 } });
    // Key 99 is not 7, so the answer counts as another kind of row and the one sent is announced
    // instead, as not whole.
    (await asked('trips.rate')).flush({ idreg: 99 });
    await done;
    expect(read).toEqual([[7, false]]);
  });

  it('frees the row and tells a refusal in the words of the server before it fails', async () => {
    const refused = service.act('trips.start', row);
    const next = service.act('trips.stop', row);
    (await asked('trips.start')).flush(
      { api_code: 480, message: 'Ya ha empezado' },
      { status: 400, statusText: 'x' },
    );
    // Another action of the same row follows the first, whatever came of it.
    (await asked('trips.stop')).flush(row);
    await next;
    // The row is freed when the request fails, before the alert is closed.
    expect([service.busy.has(7), alerts.open[0].options.message]).toEqual([false, 'Ya ha empezado']);
    // act rethrows only once the telling of the failure has finished, so the alert is dismissed
    // before the rejection is awaited.
    await alerts.open[0].dismiss();
    await expect(refused).rejects.toMatchObject({ error: { api_code: 480 } });
  });

  it('asks for nothing in the name of the next user', async () => {
    const first = service.act('trips.start', row, { alertError: false });
    const waiting = service.act('trips.stop', row, { alertError: false });
    const request = await asked('trips.start');
    // Ends the session while the first request is under way and the second still queues behind it.
    // The first keeps its answer; the second checks the session when its turn comes and fails
    // without sending.
    TestBed.inject(SessionScope).end();
    request.flush(row);
    await first;
    await expect(waiting).rejects.toThrow('api.notSent');
  });
});
