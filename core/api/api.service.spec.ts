/*
 * Checks how ApiService shares pending requests, treats answers and reports failures, with
 * HttpTestingController in the place of a server. A test starts a request, catches it with
 * expectOne or match, answers or breaks it by hand, and only then awaits the result; awaited
 * earlier, it would hang. Each test has a fresh injector, but window events, fake timers and
 * AppConfig outlive it and have to be put back. The signed-in user in ApiUserStore matters for
 * several outcomes, so those tests set one first.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup } from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { LoadingController } from '@ionic/angular';
import { firstValueFrom, Subject } from 'rxjs';
import { apiErrorMessage, NoAnswerError } from './api-error';
import { ApiService, REQUEST_TURN } from './api.service';
import { ApiUserStore } from './api-user-store';
import { BlobService } from './blob.service';
import { ServerPresence } from './server-presence';

const BASE = 'https://api.test/pro/api';

describe('ApiService', () => {
  let api: ApiService;
  let http: HttpTestingController;
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    api = TestBed.inject(ApiService);
    http = TestBed.inject(HttpTestingController);
  });
  // The offline state comes from a window event, so it is taken back here for the next test.
  // verify() then fails if a request was sent that the test never caught.
  afterEach(() => {
    window.dispatchEvent(new Event('online'));
    http.verify();
  });

  it('sends identical pending requests once, each caller with an answer of its own', async () => {
    const [one, other] = [api.get<{ a: number }[]>('zonas'), api.get<{ a: number }[]>('zonas')].map(
      firstValueFrom,
    );
    http.expectOne(`${BASE}/zonas`).flush([{ a: 1 }]);
    expect([await one, await other]).toEqual([[{ a: 1 }], [{ a: 1 }]]);
    // Equal but not the same object: a caller that changes its answer doesn't change the other's.
    expect(await one).not.toBe(await other);
    // Only pending requests are shared; after the answer, the same question goes out again. It is
    // sent although nobody subscribes to it.
    api.get('zonas');
    http.expectOne(`${BASE}/zonas`);
  });

  it("never gives one user the answer to another's question", async () => {
    const users = TestBed.inject(ApiUserStore);
    await users.set({ idreg: 1 });
    // Left pending on purpose: the second user's identical question must not join it, so two
    // requests are found.
    api.get('zonas');
    await users.remove();
    await users.set({ idreg: 2 });
    api.get('zonas');
    expect(http.match(`${BASE}/zonas`)).toHaveLength(2);
  });

  it('tells requests apart by their body, as it was when it was sent', async () => {
    const row = { idreg: 1, nombre: 'a' };
    // The second and third have the same body, yet three are sent, because useCache: false keeps
    // the third from joining the second.
    api.post('search/servicios', ['estado', '=', 1]);
    api.post('search/servicios', ['estado', '=', 2]);
    api.post('search/servicios', ['estado', '=', 2], { useCache: false });
    expect(http.match(`${BASE}/search/servicios`)).toHaveLength(3);
    api.put('zona', row);
    // The same object is sent twice with other contents. A comparison by reference, or with the
    // body as it is now, would take both for one request.
    row.nombre = 'b';
    api.put('zona', row);
    expect(http.match(`${BASE}/zona`)).toHaveLength(2);
  });

  it('never answers with what was read before a change', async () => {
    api.get('zonas');
    // match() takes the request out of the queue without answering it. The expectOne for zonas
    // further down therefore finds only the later one.
    const [early] = http.match(`${BASE}/zonas`);
    const saved = firstValueFrom(api.put('zona?id=1', {}));
    http.expectOne(`${BASE}/zona?id=1`).flush({});
    await saved;
    const after = firstValueFrom(api.get('zonas'));
    // The old answer arrives after the change, while the new question is still open, and must not
    // reach it.
    early.flush(['old']);
    http.expectOne(`${BASE}/zonas`).flush(['new']);
    expect(await after).toEqual(['new']);
    api.get('zonas');
    // Without arguments, outdate() has the effect of a change: the next read doesn't join the one
    // still pending.
    api.outdate();
    api.get('zonas');
    expect(http.match(`${BASE}/zonas`)).toHaveLength(2);
  });

  // Only a list in data is unwrapped. A row with a text in its data column, or a data of 0,
  // arrives whole.
  it.each([
    ['a list in data', { data: [1] }, [1]],
    ['an empty list in data', { data: [] }, []],
    ['a row that has a column data', { idreg: 5, data: 'x' }, { idreg: 5, data: 'x' }],
    ['an empty data', { data: 0 }, { data: 0 }],
  ])('delivers %s', async (_name, answer, expected) => {
    const received = firstValueFrom(api.get('x'));
    http.expectOne(`${BASE}/x`).flush(answer);
    expect(await received).toEqual(expected);
  });

  it('keeps the blobs that ride on an answer before anybody sees it', async () => {
    const blobs = TestBed.inject(BlobService);
    const announced: string[] = [];
    blobs.updated.subscribe(({ key }) => announced.push(key));
    const received = firstValueFrom(api.post('login', {}, { blobs: 'force', userSettings: 'check' }));
    // The request isn't out yet when post() returns; settle() lets the work before it finish.
    await settle();
    const request = http.expectOne(`${BASE}/login?blobs=&userSettings=`);
    request.flush({ idreg: 1, blobs: [{ idreg: 12, key: 'mapsSettings', version: 7, value: { zoom: 3 } }] });
    // The blobs are taken off the answer, so the caller sees only the user, and they are already
    // stored and announced by then.
    expect(await received).toEqual({ idreg: 1 });
    expect(announced).toEqual(['mapsSettings']);
    expect(await blobs.read('mapsSettings')).toEqual({ zoom: 3 });
    // Blob 12 was stored above with version 7, so it is asked for as 12:7. Nothing is known of
    // otro, which goes without a version.
    api.get('zonas?rel=x', { blobs: ['12', 'otro'] });
    await settle();
    http.expectOne(`${BASE}/zonas?rel=x&blobs=12:7,otro`);
  });

  describe('without an answer', () => {
    // Turns a rejection into a value to compare, and a success into null. Its handler is attached
    // at once, so an early failure isn't reported as unhandled.
    const failure = (request: Promise<unknown>) =>
      request.then(
        () => null,
        (error: unknown) => error,
      );

    // A POST to search/ only reads, so like a GET it ends without a value; the other three would
    // change something and fail with a message.
    it.each([
      ['GET', 'zonas', null],
      ['POST', 'search/zonas', null],
      ['POST', 'zona', 'api.notSent'],
      ['PUT', 'servicios.asignar?id=1', 'api.notSent'],
      ['DELETE', 'zona?id=1', 'api.notSent'],
    ] as const)('%s %s, offline, fails only if it would change something', async (method, url, message) => {
      await TestBed.inject(ApiUserStore).set({ idreg: 1 });
      window.dispatchEvent(new Event('offline'));
      const ended = firstValue(api.request(method, url));
      if (message) expect(await failure(ended)).toEqual(new NoAnswerError(message));
      else expect(await ended).toBe(NO_VALUE);
      expect(api.requests).toEqual([]);
    });

    // A login never gets the message for an unsent change, even with user 1 signed in. Only the
    // change to zona does.
    it.each([
      ['no-network', 'new', 'login', 'api.internetConnectionRequired'],
      ['no-server', 'new', 'login', 'api.noAnswer'],
      ['no-server', 1, 'login', 'api.noAnswer'],
      ['no-server', 1, 'zona', 'api.notSentAway'],
    ] as const)('says with %s to user %s why %s was not sent', async (presence, idreg, url, message) => {
      if (idreg !== 'new') await TestBed.inject(ApiUserStore).set({ idreg });
      vi.spyOn(TestBed.inject(ServerPresence), 'now', 'get').mockReturnValue(presence);
      expect(await failure(firstValue(api.post(url, {})))).toEqual(new NoAnswerError(message));
    });

    // The limit is 30 seconds unless timeLimit, in seconds, says otherwise. At 30 s the first
    // request is cancelled and the second still runs; at 60 s that one fails too and no request is
    // left in the list.
    it('takes a server that stays silent for a cut line', async () => {
      vi.useFakeTimers();
      try {
        const silent = failure(firstValue(api.get('a')));
        const patient = failure(firstValue(api.get('b', { timeLimit: 60 })));
        const [a, b] = ['a', 'b'].map((path) => http.expectOne(`${BASE}/${path}`));
        await vi.advanceTimersByTimeAsync(30_000);
        expect([a.cancelled, b.cancelled, await silent]).toEqual([true, false, new NoAnswerError()]);
        await vi.advanceTimersByTimeAsync(30_000);
        expect([await patient, api.requests]).toEqual([new NoAnswerError(), []]);
      } finally {
        vi.useRealTimers();
      }
    });

    it('gives a server its whole time, however long its question waited for the PIN', async () => {
      const turn = new Subject<void>();
      // beforeEach has already injected the service, so the module must be reset before
      // REQUEST_TURN can be replaced. http is fetched again, since the new service sends through
      // the new controller.
      TestBed.resetTestingModule().configureTestingModule({
        providers: [provideCore(), { provide: REQUEST_TURN, useValue: () => turn }],
      });
      http = TestBed.inject(HttpTestingController);
      vi.useFakeTimers();
      try {
        const answer = firstValue(TestBed.inject(ApiService).get('flotas'));
        await vi.advanceTimersByTimeAsync(60_000);
        http.expectNone(`${BASE}/flotas`);
        turn.next();
        // 80 seconds after the question but only 20 after its turn, so it is still within the
        // 30-second limit.
        await vi.advanceTimersByTimeAsync(20_000);
        http.expectOne(`${BASE}/flotas`).flush([1]);
        expect(await answer).toEqual([1]);
      } finally {
        vi.useRealTimers();
      }
    });

    describe('where the server knows a repeated change', () => {
      beforeEach(async () => {
        // Names the header that carries the key of a change. It is global, so it is deleted again
        // after each test.
        AppConfig.requests = { operationKey: 'Operation' };
        await TestBed.inject(ApiUserStore).set({ idreg: 1 });
      });
      afterEach(() => delete AppConfig.requests);

      /** Sends a change that gets an answer at the given attempt, if ever; answers how it ended, and its keys. */
      const send = async (url: string, answeredAt = 9, method: 'POST' | 'PUT' = 'PUT') => {
        const ended = firstValue(api.request(method, url, { body: { a: 1 } })).then(
          () => 'done',
          (error: Error) => error.message,
        );
        // A set keeps repeated keys once. A change that is sent three times under one key gives a
        // single entry after the outcome; a second entry would mean that the key changed on the
        // way.
        const keys = new Set<string | null>();
        // Three attempts are all that is expected. With the default of 9 none is answered, so all
        // three break and the change ends with an unknown outcome.
        for (let attempt = 1; attempt <= Math.min(answeredAt, 3); attempt++) {
          await settle();
          const sent = http.expectOne(`${BASE}/${url}`);
          keys.add(sent.request.headers.get('Operation'));
          if (attempt === answeredAt) sent.flush({});
          else sent.error(new ProgressEvent('error'));
        }
        return [await ended, ...keys];
      };
      const read = async (url: string, row: object) => {
        const answer = firstValue(api.get(url));
        http.expectOne(`${BASE}/${url}`).flush(row);
        await answer;
      };

      // The first change is answered at its third attempt, so the next one gets a new key. That
      // one is never answered, so the same wish sent again keeps its key, and the server can tell
      // that it is a repetition.
      it('asks what became of it until there is an answer', async () => {
        const [end, key, ...others] = await send('zona', 3, 'POST');
        expect([end, others]).toEqual(['done', []]);
        const [unknown, second] = await send('zona', 9, 'POST');
        expect([unknown, second === key]).toEqual(['api.unknownOutcome', false]);
        expect(await send('zona', 1, 'POST')).toEqual(['done', second]);
      });

      // Even with keys switched on and a user signed in, a login goes without one, and a single
      // broken attempt ends it.
      it('signs nobody in by a repeated request, nor keeps their password for it', async () => {
        const ended = failure(firstValue(api.post('login', { password: 'Clave123' })));
        const sent = http.expectOne(`${BASE}/login`);
        expect(sent.request.headers.has('Operation')).toBe(false);
        sent.error(new ProgressEvent('error'));
        expect(await ended).toEqual(new NoAnswerError());
      });

      // Reading row 5 with the same estado keeps the key, and so does reading row 55, which is
      // another row. Once estado goes from 1 to 9, or outdate() names row 5, the same cancellation
      // counts as a new wish with a new key.
      it('takes the same wish for a new one once the row has changed', async () => {
        const [record, cancel] = ['servicio?id=5&rel=x', 'servicios.cancelar?id=5'];
        await read(record, { estado: 1 });
        const [, lost] = await send(cancel);
        await read(record, { estado: 1 });
        await read('servicio?id=55', { estado: 9 });
        expect(await send(cancel)).toEqual(['api.unknownOutcome', lost]);
        await read(record, { estado: 9 });
        const [, again] = await send(cancel);
        expect(again).not.toBe(lost);
        api.outdate('servicios', [{ idreg: 5 }]);
        expect((await send(cancel, 1))[1]).not.toBe(again);
      });
    });

    it('says so when the server cannot be reached, and passes on what the server says', async () => {
      const lost = failure(firstValue(api.get('a')));
      http.expectOne(`${BASE}/a`).error(new ProgressEvent('error'));
      expect(await lost).toBeInstanceOf(NoAnswerError);
      const refused = failure(firstValue(api.get('a')));
      // A failure with an answer isn't turned into NoAnswerError; the body stays in its error
      // field, where apiErrorCode finds it.
      http.expectOne(`${BASE}/a`).flush({ api_code: 404 }, { status: 404, statusText: 'x' });
      expect(await refused).toMatchObject({ error: { api_code: 404 } });
    });
  });

  it('shows a loader while the answer takes its time, and fails only when it has gone', async () => {
    const loaders = TestBed.inject(LoadingController) as unknown as OverlayStage;
    const quick = firstValue(api.get('a', { showLoader: true }));
    // Answered at once, so no loader appears: the list at the end holds only that of the slow
    // request.
    http.expectOne(`${BASE}/a`).flush(1);
    expect(await quick).toBe(1);
    const slow = firstValue(api.get('a', { showLoader: true, loaderText: 'auth.login' }));
    await vi.waitFor(() => expect(loaders.open).toHaveLength(1));
    http.expectOne(`${BASE}/a`).error(new ProgressEvent('error'));
    await expect(slow).rejects.toBeInstanceOf(NoAnswerError);
    // Checked right after the rejection: the loader must already be closed when the caller hears
    // of the failure.
    expect(loaders.shown.map(({ options, closed }) => [options.message, closed])).toEqual([
      ['auth.login...', true],
    ]);
  });

  it('writes neither bodies nor queries to the console', () => {
    const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);
    api.post('login?pin=1234', { password: 'Clave123' }, { debug: true });
    http.expectOne(`${BASE}/login?pin=1234`);
    // The method and path may be logged, but neither the pin in the query nor the password in the
    // body.
    expect(JSON.stringify(log.mock.calls)).toContain('POST login');
    expect(JSON.stringify(log.mock.calls)).not.toMatch(/1234|Clave/);
  });

  it('leaves out what only developers understand', async () => {
    const failure = firstValue(api.get('x')).catch(apiErrorMessage);
    // With a null body only the HTTP client's own message is left, and apiErrorMessage gives
    // undefined rather than that.
    http.expectOne(`${BASE}/x`).flush(null, { status: 500, statusText: 'Internal' });
    expect(await failure).toBeUndefined();
  });

  // A leading slash isn't doubled, and complete addresses stay as they are.
  it.each([
    ['/login', `${BASE}/login`],
    ['blobs', `${BASE}/blobs`],
    ['https://other.test/x', 'https://other.test/x'],
    [`${BASE}/x`, `${BASE}/x`],
  ])('joins %s to the base address', (path, url) => expect(api.getUrl(path)).toBe(url));

  it('flattens records and reads forms', () => {
    // Fields of an inner record move up a level, while null stays a value. With true, the inner
    // record becomes JSON text under its own name instead.
    expect(api.unGroupData({ a: 1, b: { c: 2 }, d: null })).toEqual({ a: 1, c: 2, d: null });
    expect(api.unGroupData({ a: 1, b: { c: 2 } }, true)).toEqual({ a: 1, b: '{"c":2}' });
    expect(api.getFormParams({ a: 'x&y', b: { c: 2 } })).toBe('a=x%26y&c=2');
    expect(api.getFormValue(new FormGroup({ a: new FormControl(1) }))).toEqual({ a: 1 });
  });
});
