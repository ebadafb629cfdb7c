/*
 * Drives a list page of zones from its first request to its closing, with HTTP, user settings, row
 * messages and the change of day all held by hand. Before each test a fresh page is created and
 * rendered, which sends its first request; a test then answers requests, acts on the page and
 * compares the visible titles, the request URL or body and the page's state. The rows come from
 * four shared records, and a second page is opened over the first where two pages have to share or
 * keep apart their data. The teardown destroys the page and fails if a request was left
 * unanswered, so a test has to account for the requests it causes.
 */
import { HttpTestingController, type TestRequest } from '@angular/common/http/testing';
import { Component, inject, Injectable, signal } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { ActivatedRoute, Router } from '@angular/router';
import { UserSettingsService } from '@core/api/user-settings.service';
import { MinuteClock } from '@core/base/minute-clock';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntitySchema } from '@core/entity/entity-schema';
import { multiSelectNotify, pickRowNotify } from '@core/entity/row-picker';
import { RowActionChannel } from '@core/realtime/row-actions';
import { breakpointQuery } from '@core/util/breakpoint';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { AlertController, provideIonicAngular } from '@ionic/angular';
import { BehaviorSubject, Subject } from 'rxjs';
import type { ListSettings } from '../settings/list-settings';
import { AbstractListComponent } from './abstract-list.component';
import { Colorized } from './colorized.directive';
import { ListFrame } from './list-frame.component';
import { ListRow } from './list-slots';

interface Zona {
  idreg: number | 'new';
  nombre: string;
  area?: string;
}

/**
 * The page size decides many tests: an answer of three rows leaves the list open for more, while
 * one or two rows complete it. Three rows therefore lead to further questions to the server, and
 * two keep a search local. In the mode 'varias' Puerto can't be checked.
 */
const schema: EntitySchema<Zona> = {
  name: 'zonas',
  subscribeToRowAction: true,
  list: {
    itemsPerPage: 3,
    orderBy: 'nombre',
    groupBy: 'area',
    filter: { pipe: 'nombre' },
    multiSelectModes: [
      { name: 'varias', multi: true, checkable: (zona) => zona.nombre !== 'Puerto' },
      { name: 'una' },
    ],
  },
};

@Injectable({ providedIn: 'root' })
class ZonasService extends AppEntityService {
  override readonly schema = schema;
}

@Component({
  selector: 'app-zonas-list',
  imports: [Colorized, ListFrame, ListRow],
  template: `
    <list-frame [list]="this" noun="zonas.zonas" one="zonas.zona">
      <ng-template [listRow]="this" let-zona>
        <h3 [colorized]="filter">{{ zona.nombre }}</h3>
      </ng-template>
    </list-frame>
  `,
})
class ZonasListPage extends AbstractListComponent<Zona> {
  readonly service = inject(ZonasService);
}

/**
 * Shared by all tests, so answers hand out copies. Ana and Mar are 'norte', Bosque and Puerto
 * 'sur', which makes the grouped order differ from the plain alphabetical one.
 */
const [ana, bosc, mar, port] = [
  { idreg: 1, nombre: 'Ana', area: 'norte' },
  { idreg: 2, nombre: 'Bosque', area: 'sur' },
  { idreg: 3, nombre: 'Mar', area: 'norte' },
  { idreg: 4, nombre: 'Puerto', area: 'sur' },
];

describe('a list page', () => {
  let http: HttpTestingController;
  let fixture: ComponentFixture<ZonasListPage>;
  let page: ZonasListPage;
  // Starts at undefined, a user with nothing stored; a later next() plays the arrival of settings
  // while the page is open.
  let live: BehaviorSubject<{ value: ListSettings } | undefined>;
  const saved: [string, ListSettings][] = [];
  // One signal serves the whole suite and isn't reset. A test announces a new day by changing its
  // value.
  const midnight = signal(0);
  // A test plays a message from other users with next() on the subject. Delivery is synchronous,
  // so page.rows can be checked in the very next statement.
  const channel = {
    rowActionSubject: new Subject(),
    subscribeRowAction: vi.fn(),
    unsubscribeRowAction: vi.fn(),
  };

  // Inputs are assigned before the first detectChanges, so that initialization already sees them.
  // The caller has to render the fixture itself, and may set more on the instance until then.
  const open = (inputs: Partial<ZonasListPage> = {}) => {
    const created = TestBed.createComponent(ZonasListPage);
    Object.assign(created.componentInstance, inputs);
    return created;
  };
  // Waits for pending work before rendering; the other way round the DOM would still show the
  // state before the answer.
  const redraw = async () => {
    await settle();
    fixture.detectChanges();
  };
  // Matches whatever request is open, and expectOne throws for none as well as for two. Each use
  // thus also proves that the page asked exactly once.
  const asked = async (): Promise<TestRequest> => {
    await settle();
    return http.expectOne(() => true);
  };
  // Flushes a deep copy, so that a page that changes its rows can't spoil the records for later
  // tests. It returns the request rather than the response, for checks on URL, method and body.
  const answer = async (rows: Zona[]) => {
    const request = await asked();
    request.flush(structuredClone(rows));
    await redraw();
    return request.request;
  };
  const shown = () =>
    [...fixture.nativeElement.querySelectorAll('.list-row h3')].map((title) => title.textContent.trim());

  // Splits the count from its noun: '2 zonas.zonas' gives ['2', 'zonas.zonas']. Without a match
  // the optional chain ends early and the result is undefined.
  const counted = () =>
    /\d+\s+zonas\.\w+/
      .exec(fixture.nativeElement.querySelector('results-line').textContent)?.[0]
      .split(/\s+/);

  beforeEach(() => {
    // A new subject for each test, since a BehaviorSubject would replay the settings of the test
    // before.
    live = new BehaviorSubject<{ value: ListSettings } | undefined>(undefined);
    saved.length = 0;
    TestBed.configureTestingModule({
      providers: [
        ...provideCore(),
        provideIonicAngular(),
        { provide: RowActionChannel, useValue: channel },
        { provide: MinuteClock, useValue: { today: midnight } },
        {
          provide: UserSettingsService,
          useValue: {
            // Hands out the subject itself, not its value, so that a later live.next() reaches a
            // page that is already open.
            get: async () => live,
            // Copies at the moment of saving, because the page goes on changing the same settings
            // object and the record would change with it.
            set: async (key: string, value: ListSettings) => saved.push([key, structuredClone(value)]),
            updated: new Subject(),
          },
        },
      ],
    });
    http = TestBed.inject(HttpTestingController);
    fixture = open();
    page = fixture.componentInstance;
    // The first rendering starts the page's initial request, which is why nearly all tests begin
    // by answering one.
    fixture.detectChanges();
  });
  afterEach(() => {
    // The page has to go before verify, which throws for requests that were never matched.
    fixture.destroy();
    http.verify();
  });

  it('loads page after page, in order, until there is no more', async () => {
    const first = await answer([mar, ana, bosc]);
    expect(first.urlWithParams).toMatch(/zonas\?orderBy=nombre&limit=3&offset=0$/);
    // The server's order Mar, Ana, Bosque is not what is shown: 'norte' comes before 'sur', and
    // names are sorted within each group.
    expect(shown()).toEqual(['Ana', 'Mar', 'Bosque']);

    const complete = vi.fn();
    // Not awaited, because it can't finish before the answer further down. It keeps a request in
    // flight for the next step.
    void page.request({ event: { target: { complete } } });
    const ignored = vi.fn();
    // A second call during a running request sends nothing: it resolves with the present rows and
    // still completes its own scroll event, which would otherwise stay in its loading state.
    expect(await page.request({ event: { target: { complete: ignored } } })).toBe(page.rows);
    expect(ignored).toHaveBeenCalled();
    // The offset is the number of rows already loaded. One row is less than the page size of
    // three, so the list counts as completed.
    expect((await answer([port])).urlWithParams).toMatch(/offset=3$/);
    expect(complete).toHaveBeenCalled();
    expect([shown().length, page.query!.completed]).toEqual([4, true]);
  });

  it('narrows the loaded rows while typing, asks the server on Enter, and finds its way back', async () => {
    await answer([ana, mar]);
    page.search.match = 'ar';
    await redraw();
    // Only Mar contains 'ar', yet the count stays at 2: it tells the loaded rows, not those left
    // by the local filter.
    expect([shown(), page.isLocalFiltered, counted()]).toEqual([['Mar'], true, ['2', 'zonas.zonas']]);
    expect(fixture.nativeElement.querySelector('h3 .filtered')?.textContent).toBe('ar');
    // The options of the filter follow the list's settings in both directions, without a new
    // search.
    page.list.filter!.ignoreCase = false;
    expect(page.filter.options.ignoreCase).toBe(false);
    page.list.filter!.ignoreCase = true;

    // The search bar is replaced by the two members needed here; the words for the server come
    // from its value.
    page.searchbar = { value: 'puerto', setFocus: async () => undefined };
    page.searchbarKeyUp(new KeyboardEvent('keyup', { key: 'Enter' }));
    const search = await answer([port]);
    expect(search.body).toEqual({ AND: [{ OR: [['zonas.nombre', 'like', '%puerto%']] }] });
    expect([shown(), page.preferences.searchMode, page.isLocalFiltered]).toEqual([
      ['Puerto'],
      'words',
      false,
    ]);
    expect(counted()).toEqual(['1', 'zonas.zona']);

    // Emptying the text and toggling the search leads back to the plain list, which is read with a
    // GET instead of a body with clauses.
    page.search.match = '';
    page.search.toggleCurrentSearch();
    expect((await answer([ana, bosc])).method).toBe('GET');
    expect([page.preferences.searchMode, page.search.matchSearch]).toEqual(['cache', undefined]);
  });

  // The list is a full page each time before something is typed, so the loaded rows can't settle
  // the search and the server is asked without Enter.
  it('adds what is typed to the search in force, shows what the server finds, and finds its way back', async () => {
    await answer([ana, bosc, mar]);
    const south = { name: 'sur', search: { clauses: ['area', '=', 'sur'], info: 'Del sur' } };
    page.letRun(page.search.findFromListSettings(south));
    await answer([bosc, port, mar]);
    page.search.match = 'proveedor';
    await redraw();
    // The rows hold the word where no column shows it.
    const search = await answer([port]);
    // The typed word joins the clause of the chosen search through AND; neither replaces the
    // other.
    expect(search.body).toEqual({
      AND: [['area', '=', 'sur'], { OR: [['zonas.nombre', 'like', '%proveedor%']] }],
    });
    expect([shown(), page.preferences.searchMode, page.searchInfo]).toEqual([['Puerto'], 'sur', 'del sur']);

    page.search.match = '';
    await redraw();
    expect((await answer([bosc, port])).body).toEqual(['area', '=', 'sur']);
    expect([shown(), page.preferences.searchMode]).toEqual([['Bosque', 'Puerto'], 'sur']);

    // Called directly, the word search takes the place of 'sur': its body has no area clause. The
    // first toggle then returns to 'sur' with the text emptied, the second to the plain list.
    page.search.filterToBackend('ana');
    expect((await answer([ana])).body).toEqual({ AND: [{ OR: [['zonas.nombre', 'like', '%ana%']] }] });
    page.search.toggleCurrentSearch();
    expect((await answer([bosc])).body).toEqual(['area', '=', 'sur']);
    expect([page.search.match, page.preferences.searchMode]).toEqual(['', 'sur']);
    page.search.toggleCurrentSearch();
    expect((await answer([ana])).method).toBe('GET');
  });

  it('asks the server by itself while there is more, also when it has found some', async () => {
    await answer([ana, bosc, mar]);
    page.search.match = 'ar';
    await redraw();
    // Mar is shown at once from the loaded rows, while the question to the server is already on
    // its way. Its answer replaces this provisional result and ends the local filtering.
    expect(shown()).toEqual(['Mar']);
    const parc = { idreg: 5, nombre: 'Parque', area: 'norte' };
    expect((await answer([mar, parc])).body).toEqual({ AND: [{ OR: [['zonas.nombre', 'like', '%ar%']] }] });
    expect([shown(), page.isLocalFiltered]).toEqual([['Mar', 'Parque'], false]);
  });

  it('reads the rest of a list that only its loaded rows can be searched for', async () => {
    await answer([ana, bosc, mar]);
    page.list.filter!.filterBehavior = 'local';
    page.search.match = 'puerto';
    await redraw();
    // No loaded row matches, but the rest hasn't been read. Saying that the list is empty would be
    // premature.
    expect(fixture.nativeElement.querySelector('.list-empty')).toBeNull();
    // The remaining rows come in one large read of up to 200 from offset 3, without the searched
    // word in the request.
    expect((await answer([port])).urlWithParams).toMatch(/limit=200&offset=3$/);
    expect(shown()).toEqual(['Puerto']);
  });

  // Two rows complete the list, so both changes of the text stay local. The user's folding is
  // suspended during the search, not lost.
  it('opens folded groups for what a search finds, and folds them again', async () => {
    await answer([ana, bosc]);
    const [group] = page.shown.groups;
    page.toggleCollapsed(group);
    page.search.match = 'a';
    await redraw();
    expect(page.isCollapsed(group)).toBe(false);
    page.search.match = '';
    await redraw();
    expect(page.isCollapsed(group)).toBe(true);
  });

  it('asks for this month anew when another one begins', async () => {
    await answer([ana, bosc]);
    Object.assign(page, { month: 12 });
    // The clause is an expression over the page's own month, so the same search gives 12 first and
    // 1 later.
    const search = { clauses: { expr: "['mes', '=', month]" } };
    page.letRun(page.search.findFromListSettings({ name: 'currentMonth', search }));
    expect((await answer([ana])).body).toEqual(['mes', '=', 12]);
    // The day changes but month is still 12. A request here would remain open and make the
    // single-request check at the end fail.
    midnight.set(1);
    await redraw();
    Object.assign(page, { month: 1 });
    midnight.set(2);
    await redraw();
    expect((await answer([bosc])).body).toEqual(['mes', '=', 1]);
  });

  it('lets no request hold up the next search, nor an older answer take its place', async () => {
    // Settling before each search lets the previous request go out first, so three are open at the
    // end: the initial one, 'ana' and 'mar'.
    for (const words of ['ana', 'mar']) {
      await settle();
      page.search.filterToBackend((page.search.match = words));
    }
    await settle();
    // match takes the requests out in the order they were sent, which allows answering the last
    // one first.
    const [plain, older, newest] = http.match(() => true);
    newest.flush([mar]);
    await redraw();
    expect([shown(), page.loading]).toEqual([['Mar'], false]);
    // Both latecomers are dropped, the successful one as well as the failed one: the rows stay at
    // Mar and no failure is reported.
    plain.flush([ana, bosc]);
    older.flush(null, { status: 500, statusText: 'x' });
    await redraw();
    expect([shown(), page.failure]).toEqual([['Mar'], undefined]);
  });

  // The message lacks flota, which the loaded row has. Taking it over would blank the relation, so
  // the row stays as it is until the page has read it again by its idreg.
  it('reads for itself what others tell without the relations that it shows', async () => {
    const whole = { ...ana, flota: { nombre: 'Vic' } };
    await answer([whole]);
    // Replaces just the timeout functions, so the 300 milliseconds before the page asks again can
    // be skipped.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    channel.rowActionSubject.next({ action: 'x', entity: 'zonas', data: [{ ...ana, nombre: 'Anna' }] });
    expect(page.rows).toEqual([whole]);
    await vi.advanceTimersByTimeAsync(300);
    vi.useRealTimers();
    const question = await answer([{ ...whole, nombre: 'Anna' }]);
    expect([question.body, page.rows[0].nombre]).toEqual([['idreg', 'in', [1]], 'Anna']);
  });

  // In the first case the loaded row of 10:00 meets a message of 09:00 and stays. In the second,
  // idreg -1 removes row 1 first, and the late message must not bring it back. Both times the
  // server is asked about row 1 to settle it.
  it.each([
    ['is older than what is there', []],
    ['tells of a row that has gone', [{ idreg: -1 }]],
  ])('reads for itself what comes late and %s', async (_what, before) => {
    const [older, newer] = ['09:00:00', '10:00:00'].map((at) => ({ ...ana, updated: `2027-01-03 ${at}` }));
    await answer([newer]);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    for (const data of [before, [{ ...older, nombre: 'Antes' }]])
      channel.rowActionSubject.next({ action: 'x', entity: 'zonas', data });
    expect(page.rows).toEqual(before.length ? [] : [newer]);
    await vi.advanceTimersByTimeAsync(300);
    vi.useRealTimers();
    expect((await answer(before.length ? [] : [newer])).body).toEqual(['idreg', 'in', [1]]);
    expect(page.rows).toEqual(before.length ? [] : [newer]);
  });

  it('looks again for what was stored when the answer about it got lost', async () => {
    await answer([ana]);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // Announces a stored row. The page first reads that single record; when this fails, it asks
    // through the list 300 milliseconds later, and Bosque still appears.
    page.service.created.next({ entity: page.query!, row: bosc });
    await vi.advanceTimersByTimeAsync(0);
    http.expectOne(({ url }) => url.includes('zona?id=2')).flush(null, { status: 500, statusText: 'x' });
    await vi.advanceTimersByTimeAsync(300);
    vi.useRealTimers();
    expect((await answer([bosc])).body).toEqual(['idreg', 'in', [2]]);
    expect(page.rows).toEqual([ana, bosc]);
  });

  it('asks which rows that others change belong to the search in force', async () => {
    await answer([ana, bosc]);
    page.search.match = 'a';
    page.search.filterToBackend('a');
    await answer([ana, mar]);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const change = (data: object[]) => channel.rowActionSubject.next({ action: 'x', entity: 'zonas', data });
    // Mar is loaded and takes its new name at once. Bosque and Puerto aren't, and whether they
    // match the search is for the server to say.
    change([{ ...mar, nombre: 'Costera' }, bosc]);
    change([port]);
    expect(page.rows.map(({ nombre }) => nombre)).toEqual(['Ana', 'Costera']);
    await vi.advanceTimersByTimeAsync(300);
    vi.useRealTimers();
    const question = await answer([{ ...port, nombre: 'Palamós' }]);
    // One question covers both messages, with the ids 3, 2 and 4 in the order they came. The
    // answer holds just 4, so Costera leaves, Bosque isn't added and Palamós comes in; Ana wasn't
    // asked about and stays.
    expect(question.body).toEqual({
      AND: [{ OR: [['zonas.nombre', 'like', '%a%']] }, ['idreg', 'in', [3, 2, 4]]],
    });
    expect(page.rows.map(({ nombre }) => nombre)).toEqual(['Ana', 'Palamós']);
  });

  it('applies the settings of its user and stores them without the search in force', async () => {
    await answer([ana, bosc, mar]);
    const settings: ListSettings = {
      search: {
        current: 'cache',
        values: { sur: { name: 'sur', search: { clauses: ['area', '=', 'sur'], info: 'Del sur' } } },
        filter: { itemsPerPage: 50, pipe: { area: { fields: 'area', value: true } } },
      },
      group: { current: 'area', values: { area: { name: 'area', fields: 'area' } } },
    };
    live.next({ value: settings });
    await redraw();
    // The stored field is appended to the schema's own pipe, 'nombre' plus 'area?', while the page
    // size of 50 replaces the 3.
    expect([page.list.filter!.pipe, page.list.itemsPerPage]).toEqual(['nombre,area?', 50]);
    const titles = [...fixture.nativeElement.querySelectorAll('.list-divider-title')];
    expect(titles.map((title) => title.textContent.trim())).toEqual(['norte', 'sur']);
    // Of groups so small the titles need no lines of their own.
    expect(fixture.nativeElement.querySelector('.list-aside')).not.toBeNull();
    // Clicking the title 'norte' folds Ana and Mar away.
    titles[0].click();
    await redraw();
    expect(shown()).toEqual(['Bosque']);

    // The page's own filter is combined with the chosen search through AND.
    page.initialFilter = ['idFlota', '=', 7];
    page.service.listSettingsAction.next({ name: 'find', data: settings.search!.values!['sur'] });
    expect((await answer([bosc])).body).toEqual({
      AND: [
        ['area', '=', 'sur'],
        ['idFlota', '=', 7],
      ],
    });
    expect([page.preferences.searchMode, page.searchInfo]).toEqual(['sur', 'del sur']);
    // As soon as they are chosen, and without the search in force, which goes on.
    settings.group!.current = '';
    live.next({ value: settings });
    // The stored copy says 'cache' although 'sur' is in force. The live object keeps 'sur', so
    // saving must not write its correction back into it.
    expect(saved.at(-1)).toMatchObject([
      'zonasListSettings',
      { search: { current: 'cache' }, group: { current: '' } },
    ]);
    expect(settings.search!.current).toBe('sur');
    page.preferences.restartSettings('zonasListSettings');
    expect(page.preferences.settings).toBe(settings);
  });

  it('shows items in a narrow window, and keeps the table that the user chose', async () => {
    await answer([ana]);
    // Nobody has a choice yet: a list that has columns shows them.
    expect(page.preferences.view).toBe('list-table');
    // Spies on the getter of the query object for this breakpoint, which works because the page
    // consults the same object.
    const narrow = vi.spyOn(breakpointQuery('md', 'down'), 'matches', 'get').mockReturnValue(true);
    const view = { current: 'list-table', values: {} };
    live.next({ value: { view } });
    // A narrow window overrides the view without touching the stored choice, so the table is back
    // as soon as there is room.
    expect(page.preferences.isListItemsView).toBe(true);
    narrow.mockReturnValue(false);
    expect([page.preferences.view, view.current]).toEqual(['list-table', 'list-table']);
    narrow.mockRestore();
  });

  it('follows what others do to its rows, and leaves their message as it was', async () => {
    await answer([ana, bosc, mar]);
    const message = {
      action: 'x',
      entity: 'zonas',
      data: [{ ...ana, idreg: -1 }, { ...mar, nombre: 'Costa' }, port],
    };
    const before = structuredClone(message);
    channel.rowActionSubject.next(message);
    channel.rowActionSubject.next({ action: 'x', entity: 'flotas', data: { idreg: 9 } });
    expect(page.rows.map(({ nombre }) => nombre)).toEqual(['Bosque', 'Costa', 'Puerto']);
    // A subject hands the same object to all its subscribers, so a page that altered it would
    // change what the others receive.
    expect(message).toEqual(before);
    fixture.destroy();
    expect(channel.unsubscribeRowAction).toHaveBeenCalledWith('zonas');
  });

  // With null the leave hook runs before the second page opens and once more afterwards; with the
  // component class it runs only afterwards. Either way the first page must not keep Puerto, and
  // reads its own rows again on return.
  it.each([
    ['before', null],
    ['after', ZonasListPage],
  ])('has its own rows again after a page above that came %s it left', async (_when, component) => {
    await answer([ana, bosc]);
    TestBed.inject(ActivatedRoute).snapshot.component = component;
    if (!component) page.ionViewWillLeave();
    const above = open();
    above.detectChanges();
    page.ionViewWillLeave();
    await answer([port]);
    expect(above.componentInstance.rows).toEqual([port]);
    page.ionViewWillEnter();
    above.destroy();
    expect((await answer([ana, bosc, mar])).method).toBe('GET');
    expect(shown()).toHaveLength(3);
  });

  it('orders by a column, backwards, and as it was', async () => {
    await answer([ana, bosc, mar]);
    // Three taps on one column go through ascending, descending and back to the initial order,
    // where the icon disappears.
    const taps = [1, 2, 3].map(() => {
      page.orderRows('nombre');
      fixture.detectChanges();
      return [page.orderByIcon, page.list.orderBy!.pipe, shown()[0]];
    });
    expect(taps).toEqual([
      ['caret-down', 'nombre', 'Ana'],
      ['caret-up', '-nombre', 'Mar'],
      ['', 'nombre', 'Ana'],
    ]);

    page.orderRows('-nombre');
    fixture.detectChanges();
    expect(shown()[0]).toBe('Mar');
    // The items view has no column order, so switching to it drops the '-nombre' set just before.
    page.preferences.settings = { view: { current: 'list-items' } };
    fixture.detectChanges();
    expect(shown()[0]).toBe('Ana');
  });

  it('leaves the order to the server while there is more, and reads on where that knows none', async () => {
    const ordered = async (rows = [ana, bosc, mar]) =>
      /orderBy=([^&]*)/.exec((await answer(rows)).urlWithParams)?.[1];
    expect(await ordered()).toBe('nombre');
    page.orderRows('area?.nombre');
    fixture.detectChanges();
    // For the server the question mark is dropped from the path, and the minus of the descending
    // order stands before the last part: 'area.-nombre'.
    expect(await ordered()).toBe('area.nombre');
    page.orderRows('area?.nombre');
    fixture.detectChanges();
    expect(await ordered()).toBe('area.-nombre');
    void page.request({ event: {} });
    const others = [5, 6, 7].map((idreg) => ({ idreg, nombre: `Zona ${idreg}`, area: 'sur' }));
    expect(await ordered(others)).toBe('area.-nombre');

    page.orderRows('-nombre', '');
    fixture.detectChanges();
    // Two pages of three rows are loaded, hence offset 6: the page reads the rest to sort it
    // itself.
    expect((await answer([port])).urlWithParams).toMatch(/limit=200&offset=6/);
    // Groups keep their order while names run backwards: Mar and Ana in 'norte', then Zona 7 at
    // the head of 'sur'.
    expect(shown().slice(0, 3)).toEqual(['Mar', 'Ana', 'Zona 7']);
  });

  it('asks nothing by itself over the rows of another page before somebody searches', async () => {
    await answer([mar, ana, bosc]);
    const above = open({ schema: { ...schema, list: { ...schema.list, requestOnInit: false } } });
    above.detectChanges();
    await settle();
    http.expectNone(() => true);
    above.destroy();
  });

  it('says why there are no rows, and asks again', async () => {
    const fail = async () => {
      const refusal = { http_code: 500, api_code: 1, message: 'Avería' };
      (await asked()).flush(refusal, { status: 500, statusText: 'x' });
      await redraw();
      return fixture.nativeElement.querySelector('list-failure').textContent;
    };
    expect(await fail()).toContain('Avería');
    fixture.nativeElement.querySelector('#retryButton').click();
    await answer([ana]);
    expect([shown(), fixture.nativeElement.querySelector('list-failure')]).toEqual([['Ana'], null]);
    // What was there before isn't what this search has found.
    page.letRun(page.search.find(['nombre', '=', 'Mar']));
    // After a failed new search the old rows are gone, since Ana would look like its result.
    expect([await fail(), shown()]).toEqual([expect.stringContaining('Avería'), []]);
  });

  it('waits for the network, and asks by itself when it is back', async () => {
    await answer([ana]);
    window.dispatchEvent(new Event('offline'));
    // Can be awaited without an answer because nothing is sent while offline. The loaded row stays
    // visible beside the failure.
    await page.request();
    await redraw();
    expect([shown(), !!fixture.nativeElement.querySelector('list-failure')]).toEqual([['Ana'], true]);
    window.dispatchEvent(new Event('online'));
    await answer([bosc]);
    expect([shown(), page.failure]).toEqual([['Bosque'], undefined]);
  });

  it('reads a row before it opens it, and takes further taps after a failure', async () => {
    await answer([ana, bosc]);
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    const [first, second] = fixture.nativeElement.querySelectorAll('.list-row');
    first.click();
    second.click();
    // Holds the idreg of the row being read. The second tap is ignored meanwhile, as the single
    // open request below confirms.
    expect(page.preloading).toBe(1);
    (await asked()).flush(null, { status: 500, statusText: 'x' });
    await settle();
    const alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
    // A failed read shows one alert, opens nothing and clears the mark, without which later taps
    // would be refused.
    expect([page.preloading, alerts.open.length, navigate.mock.calls.length]).toEqual([false, 1, 0]);

    second.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    (await asked()).flush(bosc);
    await settle();
    expect(page.service.preloadedRow).toEqual(bosc);
    expect(navigate).toHaveBeenCalledWith(['/zona/2'], expect.anything());
  });

  describe('as a picker', () => {
    const answers: unknown[] = [];
    let picker: ComponentFixture<ZonasListPage>;

    beforeEach(async () => {
      answers.length = 0;
      await answer([ana, bosc, mar]);
      // Created but not yet rendered, so each test can set the picker's inputs before it
      // initializes. The list underneath has already been answered.
      picker = open();
      // Closing destroys the picker, so the tests also cover what its destruction answers.
      picker.componentInstance.closeComponent = async () => picker.destroy();
    });

    it('answers the chosen row once and leaves the list under it alone', async () => {
      const subscription = pickRowNotify.subscribe(({ row, timestamp }) => answers.push([row, timestamp]));
      picker.componentInstance.initializePickRow = {
        timestamp: 't1',
        selected: 2,
        filter: ['idreg', 'not in', [1]],
        canCreate: false,
        isModal: true,
        initialize: { idFlota: 7 },
      };
      picker.detectChanges();
      expect((await answer([bosc, mar])).body).toEqual(['idreg', 'not in', [1]]);
      expect([picker.componentInstance.isSelected(bosc), 'idFlota' in picker.componentInstance]).toEqual([
        true,
        true,
      ]);
      picker.componentInstance.selectRow(picker.componentInstance.rows[1]);
      await settle();
      // Destroying a picker without a choice answers undefined, so a single entry also proves that
      // the choice isn't followed by an empty answer.
      expect(answers).toEqual([[mar, 't1']]);
      expect(page.rows).toHaveLength(3);
      subscription.unsubscribe();
    });

    it('answers nothing when it closes without a choice', async () => {
      const one = pickRowNotify.subscribe(({ row, timestamp }) => answers.push([row, timestamp]));
      const several = multiSelectNotify.subscribe(({ rows, timestamp }) => answers.push([rows, timestamp]));
      picker.componentInstance.initializePickRow = { timestamp: 't1' };
      picker.componentInstance.initializeMultiSelect = { name: 'varias', timestamp: 't2', isModal: true };
      picker.detectChanges();
      await answer([]);
      picker.destroy();
      // Each caller gets its own timestamp back: undefined for one row, an empty array for
      // several.
      expect(answers).toEqual([
        [undefined, 't1'],
        [[], 't2'],
      ]);
      one.unsubscribe();
      several.unsubscribe();
    });

    it('keeps checked rows whatever is searched, and answers them', async () => {
      const subscription = multiSelectNotify.subscribe(({ rows }) => answers.push(...rows));
      const list = picker.componentInstance;
      list.initializeMultiSelect = {
        name: 'varias',
        timestamp: 't',
        checkedRows: [3, { idreg: 2 }],
        isModal: true,
      };
      picker.detectChanges();
      await answer([ana, bosc, mar]);
      expect(list.checks.checkedRows.map(({ idreg }) => idreg)).toEqual([2, 3]);
      list.search.filterToBackend('puerto');
      await answer([port]);
      // Bosque and Mar don't match 'puerto' but stay behind the found row because they are
      // checked.
      expect(list.rows.map(({ idreg }) => idreg)).toEqual([4, 2, 3]);
      // Puerto isn't checkable in this mode, so neither a tap nor checking all raises the count
      // above 2.
      list.selectRow(list.rows[0]);
      expect([list.checks.countChecked(), list.checks.isChecked(port)]).toEqual([2, false]);
      list.checks.toggleCheckAll(true);
      expect(list.checks.checkedCountChanged.value).toBe(2);
      void list.dismissMultiSelect(list.checks.checkedRows);
      await settle();
      expect(answers).toEqual([bosc, mar]);
      subscription.unsubscribe();
    });
  });

  it('shows the rows of one fleet, and tells it to every record', async () => {
    await answer([ana]);
    const ofFleet = { ...schema, list: { ...schema.list, ofFleet: true } };
    // A query key of its own is given, since this page stands beside another list of the same
    // entity.
    const other = open({ schema: ofFleet, idFlota: 7, queryKey: 'other' });
    other.detectChanges();
    expect((await answer([bosc])).urlWithParams).toContain('&idFlota=7&');
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    other.componentInstance.createNewRow();
    await settle();
    expect(navigate.mock.lastCall).toEqual([['/zona/new'], { queryParams: { idFlota: 7 } }]);
    // Goes straight to the record, without the read that a tap on a row makes first.
    void other.componentInstance.navigateToDetail(bosc);
    await settle();
    expect(navigate.mock.lastCall).toEqual([[`/zona/${bosc.idreg}`], { queryParams: { idFlota: 7 } }]);
    other.destroy();
  });

  it('brings rows into another order by the keyboard, where the page lets it', async () => {
    await answer([ana, bosc, mar]);
    // Without groups the rows stand as Ana, Bosque, Mar, at the indexes 0 to 2 used below.
    page.list.groupBy!.property = undefined;
    const reorder = vi.spyOn(page, 'reorder');
    const press = (row: number, key: string) => {
      const keys = { key, altKey: true, bubbles: true };
      fixture.nativeElement
        .querySelectorAll('.list-row')
        [row].dispatchEvent(new KeyboardEvent('keydown', keys));
    };
    press(0, 'ArrowDown');
    expect(reorder).not.toHaveBeenCalled();
    page.canReorder = () => true;
    fixture.detectChanges();
    expect(fixture.nativeElement.querySelectorAll('.list-handle')).toHaveLength(3);
    press(0, 'ArrowUp');
    press(0, 'ArrowDown');
    press(2, 'ArrowUp');
    // Three presses give two calls: the first row can't go up. Each call carries the old and the
    // new index.
    expect(reorder.mock.calls.map(([, from, to]) => [from, to])).toEqual([
      [0, 1],
      [2, 1],
    ]);
  });

  it('lets one row be checked at a time where a mode says so', async () => {
    await answer([ana, bosc, mar]);
    page.service.multiSelectModeActivated.next({ name: 'una', active: true });
    page.selectRow(page.rows[0]);
    // The mode 'una' isn't multi, so the second row replaces the first instead of joining it.
    page.selectRow(page.rows[1]);
    expect([page.checks.checkedRows.length, page.checks.checkedCountChanged.value]).toEqual([1, 1]);
    page.closeMultiSelectMode();
    expect([page.checks.multiSelect, page.checks.checkedIds]).toEqual([undefined, []]);
  });
});
