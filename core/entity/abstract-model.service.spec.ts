/*
 * Exercises the model service through a bare subclass, with its HTTP requests caught and answered
 * by hand. A new service and one shared query, paged by three rows, are set up before the tests
 * run their steps: start some work, pick up the request it sends, answer it, then compare the
 * query's rows and state or the events heard. The order matters, since awaiting the work before
 * its request is answered would wait for ever. Several tests hold an answer back on purpose, to
 * let other changes overtake it.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { AlertController } from '@ionic/angular';
import { firstValueFrom } from 'rxjs';
import { NoAnswerError } from '../api/api-error';
import { ApiUserStore } from '../api/api-user-store';
import { ApiService } from '../api/api.service';
import { AbstractModelService, type EntityRowEvent } from './abstract-model.service';
import type { EntityQuery } from './entity-query';
import type { EntitySchema } from './entity-schema';

interface Zona {
  /**
   * Is `new` until the server has given a key; `saveRow` takes that value for a row to create.
   */
  idreg: number | 'new';
  nombre?: string;
}

@Injectable({ providedIn: 'root' })
class ZonasService extends AbstractModelService<Zona> {}

/**
 * With pages of three, a paged answer of two rows or fewer marks the end of the list.
 */
const schema: EntitySchema<Zona> = { name: 'zonas', list: { itemsPerPage: 3 } };
const zonas = (...keys: number[]) => keys.map((idreg): Zona => ({ idreg }));

describe('AbstractModelService', () => {
  let service: ZonasService;
  let http: HttpTestingController;
  let query: EntityQuery<Zona>;
  const keys = () => query.rows.map(({ idreg }) => idreg);

  /** The one request on its way, by what follows the base address. */
  const asked = async (url: string) => {
    // Work reaches the network only after some asynchronous steps, so they have to run first:
    // `expectOne` doesn't wait, and throws unless exactly one open request matches.
    await settle();
    return http.expectOne(`https://api.test/pro/api/${url}`);
  };
  // Starts the request, answers it, and hands over the promise last. The offset is what the test
  // expects the service to ask for, not something it passes in: a wrong one fails in `asked`.
  const load = async (offset: number, rows: Zona[], options = {}) => {
    const done = service.request(query, options);
    (await asked(`zonas?limit=3&offset=${offset}`)).flush(rows);
    return done;
  };
  // Just being there is enough: `request` starts over without an `event` and goes on to the next
  // page with one.
  const event = {};

  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    service = TestBed.inject(ZonasService);
    http = TestBed.inject(HttpTestingController);
    query = service.registerQuery(schema);
  });
  afterEach(() => {
    // Some tests tell the window that the network is gone, and the window outlives them, so the
    // next test has to find it online again.
    window.dispatchEvent(new Event('online'));
    http.verify();
  });

  it('shares the query of an entity unless a key asks for another', () => {
    expect(service.registerQuery(schema)).toBe(query);
    const own = service.registerQuery(schema, 'own');
    expect(own).not.toBe(query);
    expect(service.findQueries('own')).toEqual([own]);
    expect(() => service.findQueries('x')).toThrow(/para la entitdad 'x' en el servicio '_?ZonasService'/);
  });

  it('loads page by page until one comes short', async () => {
    await load(0, zonas(1, 2, 3));
    await load(3, zonas(4, 5, 6), { event });
    expect([query.page, query.completed]).toEqual([2, false]);
    await load(6, [], { event });
    expect([query.page, query.completed, keys()]).toEqual([3, true, [1, 2, 3, 4, 5, 6]]);
    // A completed list answers with the rows it has. No request is answered here, so if one were
    // sent this line would never get its result.
    expect(await service.request(query, { event })).toBe(query.rows);
    await load(0, zonas(7));
    expect(keys()).toEqual([7]);
  });

  it('shows a live row once, also when a later page brings it', async () => {
    await load(0, zonas(1, 2, 3));
    query.rows.push({ idreg: 5, nombre: 'live' });
    // The offset is 3 although the list holds four rows: the one pushed by hand doesn't count as
    // loaded. Row 5 then takes the page's values where it stands, and 4 goes to the end.
    await load(3, [{ idreg: 4 }, { idreg: 5, nombre: 'page' }], { event });
    expect(query.rows).toEqual([...zonas(1, 2, 3), { idreg: 5, nombre: 'page' }, { idreg: 4 }]);
  });

  it('skips nothing after rows have left or moved, and goes on to what is new', async () => {
    const first = service.request(query, { orderBy: 'nombre' });
    (await asked('zonas?orderBy=nombre&limit=3&offset=0')).flush(zonas(1, 2, 3));
    await first;
    query.remove(1);
    query.take([{ idreg: 2, nombre: 'z' }]);
    const more = service.request(query, { event, orderBy: 'nombre' });
    // Three rows were loaded, but 1 has left and 2 may have moved in the order by `nombre`. That
    // leaves one row to count on, so the offset is 1, not 3.
    (await asked('zonas?orderBy=nombre&limit=3&offset=1')).flush(zonas(4, 5, 6));
    await more;
    expect(keys()).toEqual([2, 3, 4, 5, 6]);

    // One leaves while the next page is on its way: that page is asked for once more.
    const next = service.request(query, { event, orderBy: 'nombre' });
    const page = await asked('zonas?orderBy=nombre&limit=3&offset=4');
    query.remove(4);
    page.flush(zonas(8, 9, 10));
    await next;
    const rest = service.request(query, { event, orderBy: 'nombre' });
    // Rows 8, 9 and 10 are already in the list, so this page brings nothing new and the same call
    // goes on to offset 6. The single row there is a short page, which completes the list.
    (await asked('zonas?orderBy=nombre&limit=3&offset=3')).flush(zonas(8, 9, 10));
    (await asked('zonas?orderBy=nombre&limit=3&offset=6')).flush(zonas(2));
    await rest;
    expect([keys(), query.completed]).toEqual([[2, 3, 5, 6, 8, 9, 10], true]);
  });

  it('keeps what was heard of rows while they were read', async () => {
    await load(0, zonas(1, 2, 3));
    const again = service.request(query);
    const page = await asked('zonas?limit=3&offset=0');
    // These changes fall between question and answer, so the answer is older than they are: it may
    // not overwrite row 2, drop row 7 or bring row 3 back.
    query.take([{ idreg: 2, nombre: 'heard' }, { idreg: 7 }]);
    query.remove(3);
    page.flush(zonas(1, 2, 3));
    await again;
    expect(query.rows).toEqual([{ idreg: 1 }, { idreg: 2, nombre: 'heard' }, { idreg: 7 }]);
  });

  it('drops the answer to an older question', async () => {
    const old = service.request(query, { search: ['nombre', 'a'] });
    // Both searches have the same address, as the clause travels in the body. The first request
    // must be picked up before the second is sent, or `expectOne` would find two.
    const [late] = [await asked('search/zonas?limit=3&offset=0')];
    const newer = service.request(query, { search: ['nombre', 'b'] });
    (await asked('search/zonas?limit=3&offset=0')).flush(zonas(2));
    await newer;
    late.flush(zonas(1));
    await old;
    expect([keys(), query.search]).toEqual([[2], ['nombre', 'b']]);
  });

  it('keeps the loaded rows when no answer comes or the request fails', async () => {
    await load(0, zonas(1, 2, 3));
    const failing = service.request(query);
    (await asked('zonas?limit=3&offset=0')).flush({}, { status: 500, statusText: 'x' });
    await expect(failing).rejects.toMatchObject({ status: 500 });
    window.dispatchEvent(new Event('offline'));
    await expect(service.request(query, { search: ['a', 1] })).rejects.toBeInstanceOf(NoAnswerError);
    // The failed search leaves no trace: neither its clause nor a new page count is kept, so the
    // query still describes the rows it shows.
    expect([keys(), query.page, query.search]).toEqual([[1, 2, 3], 1, undefined]);
  });

  it('asks for everything at once, and each time anew, when the list does not page', async () => {
    const rows = firstValueFrom(service.getRows(query, { paginate: false, extraParams: 'idFlota=1' }));
    (await asked('zonas?idFlota=1')).flush(zonas(1, 2, 3, 4));
    expect(await rows).toHaveLength(4);
    const again = firstValueFrom(service.getRows(query, { paginate: false }));
    (await asked('zonas')).flush(zonas(9));
    await again;
    // The second answer replaces the four rows of the first. `completed` stays false even so,
    // because a completed list would answer from its rows instead of asking again.
    expect([keys(), query.completed]).toEqual([[9], false]);
  });

  describe('one row', () => {
    const events: string[] = [];
    beforeEach(() => {
      // The service is new for each test but this array is not, so it is emptied before the new
      // subscriptions write to it.
      events.length = 0;
      for (const name of ['created', 'modified', 'deleted'] as const) {
        service[name].subscribe(({ row }: EntityRowEvent) => events.push(`${name} ${row.idreg}`));
      }
    });

    it('is read, created and changed', async () => {
      expect(await firstValueFrom(service.getRow(query, 'new'))).toEqual({ idreg: 'new' });
      const row: Zona = { idreg: 'new', nombre: 'a' };
      const created = firstValueFrom(service.saveRow(query, row));
      const post = await asked('zona');
      // The key is left out of the body, and the caller's row is not touched: it still says `new`,
      // which is why saving it again below creates another one.
      expect([post.request.method, post.request.body, row.idreg]).toEqual(['POST', { nombre: 'a' }, 'new']);
      post.flush({ idreg: 12 });
      expect(await created).toEqual({ idreg: 12 });
      void firstValueFrom(service.saveRow(query, { idreg: 12 }, { action: 'zonas.mover', params: 'x=1' }));
      (await asked('zonas.mover?id=12&x=1')).flush({ idreg: 12 });
      void firstValueFrom(service.saveRow(query, row));
      // An answer may be the bare key. The event then carries the row as it was sent, with 13 as
      // its key.
      (await asked('zona')).flush(13);
      expect(events).toEqual(['created 12', 'modified 12', 'created 13']);
    });

    it('is neither read nor saved nor deleted in silence without network', async () => {
      window.dispatchEvent(new Event('offline'));
      const host = { loading: false, preloading: false };
      // Building these observables sends nothing and marks nothing; the work begins when
      // `firstValueFrom` subscribes to one.
      for (const work of [
        service.getRow(query, 1),
        service.saveRow(query, { idreg: 1 }),
        service.removeRow(query, { idreg: 1 }, { host }),
      ]) {
        await expect(firstValueFrom<unknown>(work)).rejects.toBeInstanceOf(NoAnswerError);
      }
      // `removeRow` marks the host as busy before it asks, and clears the marks on failure too. A
      // missing answer isn't taken for a deletion, so `deleted` stays silent.
      expect([events, host]).toEqual([[], { loading: false, preloading: false }]);
    });

    it('is deleted once the user agrees', async () => {
      const host = { loading: false, preloading: false as unknown };
      const alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
      const remove = () =>
        firstValueFrom(service.deleteRow(query, { idreg: 7 }, { host, params: { idFlota: 3 } }));
      const declined = remove();
      await settle();
      await alerts.open[0].press('AlertButtonNo');
      // Declining is an ordinary answer, not an error, and neither sends a request nor marks the
      // host.
      expect(await declined).toBe(false);
      const agreed = remove();
      await settle();
      await alerts.open[0].press('AlertButtonYes');
      const request = await asked('zona?id=7&idFlota=3');
      // While the request is on its way, `preloading` holds the key of the row, 7, so the page can
      // tell which one is being deleted.
      expect([request.request.method, host]).toEqual(['DELETE', { loading: true, preloading: 7 }]);
      request.flush(null);
      expect(await agreed).toBe(true);
      expect([events, host]).toEqual([['deleted 7'], { loading: false, preloading: false }]);
    });
  });

  describe('keeps loaded lists in step', () => {
    it('by reading a changed row as the list sees it', async () => {
      await load(0, zonas(1, 2));
      query.search = ['nombre', 'a'];
      const changed = service.updateCacheRow(query, { idreg: 2 });
      const request = await asked('search/zona?id=2');
      expect(request.request.body).toEqual(['nombre', 'a']);
      request.flush([{ idreg: 2, nombre: 'a' }]);
      expect([await changed, query.rows[1]]).toEqual([true, { idreg: 2, nombre: 'a' }]);

      const gone = service.updateCacheRow(query, { idreg: 2 });
      // An empty answer means that the row no longer meets the search, so it leaves the list.
      (await asked('search/zona?id=2')).flush([]);
      expect([await gone, keys()]).toEqual([false, [1]]);

      const added = service.updateCacheRow(query, { idreg: 3 });
      (await asked('search/zona?id=3')).flush({ idreg: 3 });
      expect([await added, keys()]).toEqual([true, [1, 3]]);

      const failed = service.updateCacheRow(query, { idreg: 1 });
      (await asked('search/zona?id=1')).flush({}, { status: 500, statusText: 'x' });
      // False doesn't tell that the row has gone: after a failed request nothing is known, so row
      // 1 stays in the list.
      expect([await failed, keys()]).toEqual([false, [1, 3]]);
      await service.deleteCacheRow(query, { idreg: 1 });
      expect(keys()).toEqual([3]);
    });

    it('by taking in a new row at once, also while there is more to load', async () => {
      await load(0, zonas(1, 2, 3));
      const inserted = service.insertCacheRow(query, { idreg: 9 });
      (await asked('zona?id=9')).flush({ idreg: 9 });
      expect([await inserted, keys()]).toEqual([true, [1, 2, 3, 9]]);
      // The inserted row 9 doesn't move the offset, which remains 3; counting it would skip row 4.
      await load(3, zonas(4, 5), { event });
      expect(keys()).toEqual([1, 2, 3, 9, 4, 5]);
    });

    it('whatever the order in which the answers come', async () => {
      await load(0, zonas(1, 2));
      const [first, second] = [1, 2].map(() => service.updateCacheRow(query, { idreg: 2 }));
      await settle();
      // The first two calls share one request. After `outdate` the third may not join it and sends
      // its own, so three calls make the two requests matched below.
      TestBed.inject(ApiService).outdate();
      const third = service.updateCacheRow(query, { idreg: 2 });
      await settle();
      const [old, newest] = http.match('https://api.test/pro/api/zona?id=2');
      newest.flush({ idreg: 2, nombre: 'newest' });
      await third;
      old.flush({ idreg: 2, nombre: 'old' });
      await Promise.all([first, second]);
      expect(query.rows[1].nombre).toBe('newest');
    });

    it('by asking which of the changed rows still belong to it, all at once', async () => {
      const first = service.request(query, { search: ['nombre', 'a'] });
      (await asked('search/zonas?limit=3&offset=0')).flush(zonas(1, 2));
      await first;
      expect(query.isNarrowed).toBe(true);
      // One question covers the three keys, joined to the present search. The answer holds just 8:
      // row 2 leaves, 7 is not taken in, and 1, which wasn't asked about, stays.
      const checked = service.recheckRows(query, [2, 7, 8]);
      const question = await asked('search/zonas');
      expect(question.request.body).toEqual({
        AND: [
          ['nombre', 'a'],
          ['idreg', 'in', [2, 7, 8]],
        ],
      });
      question.flush(zonas(8));
      await checked;
      expect(keys()).toEqual([1, 8]);
    });

    it('and puts no late answer into a list that has begun anew: its present search decides', async () => {
      const search = async (word: string, ...found: number[]) => {
        const searched = service.request(query, { search: ['nombre', word] });
        (await asked('search/zonas?limit=3&offset=0')).flush(zonas(...found));
        await searched;
      };
      await search('a', 1, 2);
      const one = service.updateCacheRow(query, { idreg: 2 });
      const several = service.recheckRows(query, [1, 2]);
      const late = [await asked('search/zona?id=2'), await asked('search/zonas')];
      await search('b', 5);
      // Both answers belong to search `a`, but the list now shows `b`. They are dropped, and each
      // call asks once more with the present clause.
      for (const request of late) request.flush(zonas(2));
      for (const url of ['search/zona?id=2', 'search/zonas']) {
        const question = await asked(url);
        expect(JSON.stringify(question.request.body)).toContain('["nombre","b"]');
        question.flush([]);
      }
      expect([await one, await several, keys()]).toEqual([false, undefined, [5]]);
    });

    it('by reading all that is loaded once more, when nobody can say what has changed', async () => {
      await load(0, zonas(1, 2, 3));
      await load(3, zonas(4, 5, 6), { event });
      const { rows } = query;
      const renewed = service.renewRows(query);
      // A server answers no more than a page, whatever it is asked for.
      (await asked('zonas?limit=3&offset=0')).flush(zonas(7, 1, 3));
      (await asked('zonas?limit=3&offset=3')).flush(zonas(4, 5, 8));
      // The two new ones may have pushed the others out of the answer.
      const question = await asked('search/zonas');
      // Rows 1 to 6 were loaded and the two pages brought 7, 1, 3, 4, 5 and 8, so 2 and 6 are
      // unaccounted for. Asking by key settles it: 6 stays and 2 goes.
      expect(question.request.body).toEqual(['idreg', 'in', [2, 6]]);
      question.flush(zonas(6));
      await renewed;
      expect(keys()).toEqual([1, 3, 4, 5, 6, 7, 8]);
      // The array is changed in place, so whoever holds on to it sees the renewed rows.
      expect(query.rows).toBe(rows);
    });

    it('takes a row that the server no longer knows for none', async () => {
      const row = firstValueFrom(service.requestCacheRow('zona?id=1'));
      (await asked('zona?id=1')).flush({ api_code: 404 }, { status: 404, statusText: 'x' });
      expect(await row).toBeUndefined();
    });
  });

  it('forgets the rows of a user who leaves', async () => {
    await load(0, zonas(1));
    // Removing the user makes the service clear its queries. `completed` has to go back to false
    // as well, or the next user's list would never ask for more rows.
    await TestBed.inject(ApiUserStore).remove();
    expect([query.rows, query.completed]).toEqual([[], false]);
  });
});
