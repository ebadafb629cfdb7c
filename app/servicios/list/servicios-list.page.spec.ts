/*
 * Checks how the trips list keeps its rows: live from the channel, from a search, after a time in
 * the background, and inside another screen. The page runs with an empty template, so the tests
 * read its rows and call its methods themselves. Server answers are flushed by hand through
 * HttpTestingController, and channel messages are played by hear. The order matters: a page is
 * opened, its first search is answered, and the promises settle before its rows are looked at.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AtributosService } from '@app/atributos/atributos.service';
import { MapsService } from '@app/mapas/maps.service';
import { UserSettingsService } from '@core/api/user-settings.service';
import { UserService } from '@core/auth/user.service';
import { NotificationsService } from '@core/realtime/notifications.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { secondText } from '@core/util/timestamp';
import { Subject } from 'rxjs';
import type { PrestacionRow, Servicio } from '../servicio.model';
import { sampleTrip, sampleUser } from '../testing';
import { parseServicioDetailToPrestacionesList } from './rows';
import { ServiciosListPage } from './servicios-list.page';

/**
 * States pass through unreduced, so the numbers given to trips are those the rows carry.
 */
const user = Object.assign(sampleUser('super'), { reduceEstadoConfirmado: (estado: number) => estado });
/**
 * Taken from the clock and not written down as a date, because the list under test is that of
 * today.
 */
const soon = secondText(new Date(Date.now() + 1000));
/**
 * The vehicle's idreg is ten times the trip's, so that the two can't be mixed up: trip 4 shows as
 * row 40.
 */
const trip = (idreg: number, more: Partial<Servicio> = {}) =>
  sampleTrip({ idreg, recogida: soon, ...more }, { idreg: idreg * 10 });
const rowsOf = (...trips: Servicio[]): PrestacionRow[] =>
  trips.flatMap((one) => parseServicioDetailToPrestacionesList(one, user));

describe('the trips list', () => {
  let http: HttpTestingController;
  const ids = ({ rows }: ServiciosListPage) => rows.map(({ idreg }) => idreg);
  // match takes what it returns off the open requests, so a second call brings just those asked
  // since.
  const searches = () => http.match(({ url }) => url.includes('search/pasajeros'));
  const hear = (page: ServiciosListPage, ...data: Servicio[]) => {
    // The action and the redrawing of the rows are two steps, and the tests need both before they
    // read rows.
    page.onWsRowAction({ entity: 'servicios', data } as never);
    page.rowsChanged();
  };

  beforeEach(() => {
    const atributos = {
      requestDefinidos: async () => [],
      requestForChips: async () => undefined,
      keepChips: () => undefined,
    };
    const channel = {
      rowActionSubject: new Subject(),
      subscribeRowAction: vi.fn(),
      unsubscribeRowAction: vi.fn(),
    };
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: UserService, useValue: user },
        { provide: AtributosService, useValue: atributos },
        { provide: MapsService, useValue: {} },
        { provide: WebsocketService, useValue: channel },
        {
          provide: NotificationsService,
          useValue: { own: (rule: unknown) => rule, notificationReceivedSubject: new Subject() },
        },
        {
          provide: UserSettingsService,
          useValue: { get: async () => new Subject(), set: async () => undefined },
        },
      ],
    });
    // Without template and imports no row is rendered, and no child component has to be provided
    // for.
    TestBed.overrideComponent(ServiciosListPage, { set: { template: '', imports: [] } });
    http = TestBed.inject(HttpTestingController);
  });

  async function open(inputs: Partial<ServiciosListPage> = {}): Promise<ServiciosListPage> {
    const fixture = TestBed.createComponent(ServiciosListPage);
    // Inputs go in before the first detectChanges, which runs ngOnInit: embeded and source have to
    // be there by then.
    Object.assign(fixture.componentInstance, inputs);
    fixture.detectChanges();
    await settle();
    return fixture.componentInstance;
  }

  async function openFilled(): Promise<ServiciosListPage> {
    const page = await open();
    const [asked] = searches();
    asked.flush(rowsOf(trip(1), trip(2), trip(3, { estado: 9 })));
    await settle();
    return page;
  }

  it('follows what happens to the trips of today, also while it shows something else', async () => {
    const page = await openFilled();
    const { rows } = page;
    // Trip 3 was in the answer, too, but in state 9 it doesn't show.
    expect(ids(page)).toEqual([10, 20]);
    // Trip 1 leaves with state 9 and trip 4 comes in, so 10 and 20 become 20 and 40.
    hear(page, trip(1, { estado: 9 }), trip(4));
    expect(ids(page)).toEqual([20, 40]);
    // The same list: what is being read stays in its place.
    expect(page.rows).toBe(rows);

    void page.search.findFromListSettings({
      name: 'realizados',
      search: { clauses: ['servicio.estado', '=', 8] },
    });
    await settle();
    searches()[0].flush(rowsOf(trip(7, { estado: 8 })));
    await settle();
    // The found rows take the news of 70, which stays in spite of its state 9, but not the new 50.
    // That one waits in the cache and shows once useCache goes back to it.
    hear(page, trip(5), trip(7, { estado: 9 }));
    expect(page.rows.map(({ idreg, servicio }) => [idreg, servicio.estado])).toEqual([[70, 9]]);
    page.useCache();
    expect(ids(page)).toEqual([20, 40, 50]);
  });

  // The limit is fifteen minutes: 898 seconds still ask by updated, 900 ask by the day of pickup.
  it.each([
    [14 * 60 + 58, 'updated'],
    [15 * 60, 'DATE(servicio.recogida)'],
  ])('after %i seconds in the background it asks by %s', async (seconds, field) => {
    const page = await openFilled();
    page.lastBackgroundTime = secondText(new Date(Date.now() - seconds * 1000));
    page.onAppStateChanged({ isActive: true });
    // Polled for up to four seconds, since nothing here tells when the request goes out.
    await vi.waitFor(
      () => expect(JSON.stringify(searches().map(({ request }) => request.body))).toContain(field),
      4_000,
    );
  });

  it('inside another screen it shows what it is given and asks nobody', async () => {
    const given = rowsOf(trip(1));
    const page = await open({ embeded: true, source: given });
    // The very array that was given, not a copy of it.
    expect(page.rows).toBe(given);
    // Here state 9 doesn't take trip 1 away, and trip 2 isn't added.
    hear(page, trip(1, { estado: 9 }), trip(2));
    expect(ids(page)).toEqual([10]);
    expect(searches()).toEqual([]);
  });
});
