/*
 * Drives `AbstractDetailComponent` through a small page of its own, while the tests themselves
 * play the back-end, the user and the other users. `enter` builds the page and calls its Ionic
 * hooks; `open` also answers the first reading and waits until the page is loaded. `type` then
 * changes the form, and `answer`, `store` and `alert` serve the next request or dialogue, so the
 * order of the lines in a test is the order of events. Saving a stored row takes a GET and then a
 * PUT, while a new row goes out as a POST. After each test `verify` fails on a request that nobody
 * expected.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { Component, inject, Injectable } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { UntypedFormControl, UntypedFormGroup, Validators } from '@angular/forms';
import { ActivatedRoute, type Params } from '@angular/router';
import { ApiService } from '@core/api/api.service';
import { ApiUserStore } from '@core/api/api-user-store';
import { AuthService } from '@core/auth/auth.service';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { overlayRoute } from '@core/base/route-match';
import { AppConfig } from '@core/config/app-config';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntitySchema } from '@core/entity/entity-schema';
import { pickRowNotify } from '@core/entity/row-picker';
import { type RowAction, RowActionChannel } from '@core/realtime/row-actions';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { AlertController, NavController } from '@ionic/angular';
import { BehaviorSubject, Subject } from 'rxjs';
import { type EditingPage, UnsavedChangesGuard } from '../unsaved-changes.guard';
import { AbstractDetailComponent } from './abstract-detail.component';

/**
 * `idreg` is 'new' until the row is stored, and `activa` may be the form's boolean or the
 * back-end's 1 or 0. `flotas` has no control in the form, so tests change it in `page.row`.
 */
interface Zona {
  idreg?: number | 'new';
  nombre?: string;
  color?: string;
  activa?: boolean | number;
  flotas?: { idreg: number | 'new'; idFlota: number }[];
}

const schema: EntitySchema<Zona> = {
  name: 'zonas',
  subscribeToRowAction: true,
  list: { filter: 'nombre' },
  detail: {
    frm: new UntypedFormGroup({
      idreg: new UntypedFormControl(null),
      nombre: new UntypedFormControl('', Validators.required),
      color: new UntypedFormControl('red'),
      activa: new UntypedFormControl(false),
    }),
  },
};

@Injectable({ providedIn: 'root' })
class ZonasService extends AppEntityService {
  override readonly schema = schema;
}

/**
 * Must be set before the component is created, because the factory in its providers reads it at
 * that moment.
 */
let route: ActivatedRoute;
/**
 * The query parameters of the page that is open; a new value plays a navigation that keeps the
 * same page.
 */
let address: BehaviorSubject<Params>;

@Component({
  selector: 'app-zona-detail',
  template: '',
  providers: [{ provide: ActivatedRoute, useFactory: () => route }],
})
class ZonaDetailPage extends AbstractDetailComponent<Zona> {
  readonly service = inject(ZonasService);
  readonly painted: string[] = [];
  protected override readonly menuActions = { paint: (row: Zona) => this.painted.push(row.nombre!) };
}

/**
 * `rooms` gains a name with each subscription and loses one with each unsubscription, which lets a
 * test see whether a page has left what it joined.
 */
class Channel extends RowActionChannel {
  readonly rowActionSubject = new Subject<RowAction>();
  readonly rowActionsOutsideZone = this.rowActionSubject;
  readonly rooms: string[] = [];
  subscribeRowAction = (entity: string) => this.rooms.push(entity);
  unsubscribeRowAction = (entity: string) => this.rooms.splice(this.rooms.indexOf(entity), 1);
}

const API = 'https://api.test/pro/api';
/**
 * Answers that hand it over whole clone it first: a test that pushes into `page.row.flotas` could
 * otherwise change this constant for the tests after it.
 */
const stored = { idreg: 5, nombre: 'Centro', color: 'blue', activa: 1, flotas: [{ idreg: 1, idFlota: 7 }] };

describe('AbstractDetailComponent', () => {
  const nav = { pop: vi.fn(() => Promise.resolve()) };
  let http: HttpTestingController;
  let alerts: OverlayStage;
  let channel: Channel;
  let fixture: ComponentFixture<ZonaDetailPage>;

  // Lets pending work run before it looks, because a page may send its request some promise turns
  // after the call that causes it. `expectOne` fails on no request as well as on two.
  const request = async (method: string, url: string) => {
    await settle();
    return http.expectOne({ method, url: `${API}/${url}` });
  };
  const answer = async (method: string, url: string, body: object | number | null, status = 200) =>
    (await request(method, url)).flush(body, { status, statusText: String(status) });
  /** Before the form is sent, the row is read once more. */
  const store = async (body: object, status = 200) => {
    await answer('GET', 'zona?id=5', structuredClone(stored));
    await answer('PUT', 'zona?id=5', body, status);
  };
  const alert = async () => {
    await settle();
    return alerts.open.at(-1)!;
  };

  function enter(id: number | 'new', queryParams = {}): ZonaDetailPage {
    route = overlayRoute({ component: ZonaDetailPage, params: { id: `${id}` }, data: {} }, queryParams);
    route.queryParams = address = new BehaviorSubject<Params>(queryParams);
    fixture = TestBed.createComponent(ZonaDetailPage);
    fixture.detectChanges();
    const page = fixture.componentInstance;
    // No Ionic outlet is there to call these two, so the test does it.
    page.ionViewWillEnter();
    page.ionViewDidEnter();
    return page;
  }
  async function open(id: number | 'new', queryParams = {}): Promise<ZonaDetailPage> {
    const page = enter(id, queryParams);
    // A new row has nothing to read, so it is loaded without a request.
    if (id !== 'new') await answer('GET', `zona?id=${id}`, structuredClone(stored));
    await vi.waitFor(() => expect(page.loaded).toBe(true));
    return page;
  }
  // `setValue` alone leaves a control pristine; marking it dirty is what a user's input adds. The
  // tests need the difference between what was typed and what the page filled in by `patchValue`.
  const type = (page: ZonaDetailPage, values: Zona) => {
    for (const [name, value] of Object.entries(values)) {
      page.frm.controls[name].setValue(value);
      page.frm.controls[name].markAsDirty();
    }
  };

  beforeEach(() => {
    nav.pop.mockClear();
    vi.spyOn(console, 'warn').mockReturnValue(undefined);
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: NavController, useValue: nav },
        {
          provide: AuthService,
          useValue: { isAuthenticated: true, validated: new Subject(), authenticationChanged: new Subject() },
        },
        { provide: RowActionChannel, useValue: (channel = new Channel()) },
      ],
    });
    http = TestBed.inject(HttpTestingController);
    alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
  });
  afterEach(() => http.verify());

  it('knows what the user has changed, and that a ticked box is the stored 1', async () => {
    const page = await open(5);
    expect([page.loaded, page.hasChanges, page.frm.value.nombre]).toEqual([true, false, 'Centro']);
    // The control is dirty now, but true and the stored 1 count as the same value, so there is
    // nothing to save.
    type(page, { activa: true });
    expect(page.hasChanges).toBe(false);
    type(page, { nombre: 'Norte' });
    expect([page.hasChanges, page.row.nombre]).toEqual([true, 'Norte']);
    // Typing the stored text back undoes the change: values are compared, not whether a control
    // was touched.
    type(page, { nombre: 'Centro' });
    expect(page.hasUnsavedChanges()).toBe(false);
  });

  it('begins anew when somebody else gets the new row', async () => {
    const page = await open('new', { idCliente: 3 });
    type(page, { color: 'blue' });
    // Another `tab` does not change whose row this is, so the typed colour stays. Another
    // `idCliente` below does, and the page starts again from the default 'red'.
    address.next({ idCliente: 3, tab: 2 });
    expect(page.row.color).toBe('blue');
    // Still open, it is asked for somebody else's.
    address.next({ idCliente: 4 });
    await vi.waitFor(() => expect(page.loaded).toBe(true));
    expect(page.row).toMatchObject({ idreg: 'new', color: 'red' });
  });

  it('creates a row whose answer is its bare key', async () => {
    const page = await open('new');
    expect(page.row).toMatchObject({ idreg: 'new', color: 'red' });
    page.markAsDirty();
    page.frm.markAsPristine();
    expect(page.hasUnsavedChanges()).toBe(false);
    type(page, { nombre: 'Sur' });
    expect(page.hasUnsavedChanges()).toBe(true);

    const saved = page.saveRow();
    const post = await request('POST', 'zona');
    // The key 'new' is left out of the body; the number comes with the answer.
    expect(post.request.body).toEqual({ nombre: 'Sur', color: 'red', activa: false });
    post.flush(42);
    expect(await saved).toBe(42);
    expect([page.row.idreg, page.frm.value.idreg, page.hasUnsavedChanges()]).toEqual([42, 42, false]);
    expect(nav.pop).toHaveBeenCalledOnce();
  });

  it('takes the stored row after a save and goes back', async () => {
    const page = await open(5);
    // Typed in lower case and answered with a capital: the page must end up with the server's
    // spelling and not take the difference for an unsaved change.
    type(page, { nombre: 'norte' });
    const saved = page.saveRow();
    expect(page.isSaving).toBe(true);
    await store({ ...stored, nombre: 'Norte' });
    expect(await saved).toMatchObject({ nombre: 'Norte' });
    expect([page.isSaving, page.hasUnsavedChanges()]).toEqual([false, false]);
    expect(nav.pop).toHaveBeenCalledOnce();
  });

  it.each([
    ['refused', { api_code: 4000, message: 'Ya existe' }, 'Ya existe'],
    ['broken', { trace: 'at line 12' }, 'common.unexpectedError'],
  ])('keeps everything when the save is %s', async (_case, body, message) => {
    const page = await open(5);
    type(page, { nombre: 'Norte' });
    const saved = page.saveRow().catch(() => 'failed');
    // Both cases answer 500 and differ only in the body: with an `api_code` the server's own
    // message is shown, without one a general text.
    await store(body, 500);
    const shown = await alert();
    expect([shown.options.message, page.isSaving]).toEqual([message, false]);
    await shown.dismiss();
    expect(await saved).toBe('failed');
    expect([page.frm.value.nombre, page.frm.dirty, page.hasUnsavedChanges()]).toEqual(['Norte', true, true]);
    expect(nav.pop).not.toHaveBeenCalled();
    // Where nobody knows what the server has done, the page looks.
    expect(http.match(`${API}/zona?id=5`)).toHaveLength('api_code' in body ? 0 : 1);
  });

  it('takes a stored row for stored, also when it cannot be shown', async () => {
    vi.spyOn(console, 'error').mockReturnValueOnce(undefined);
    const page = await open('new');
    // The back-end has stored the row by the time this fails. Were the save reported as failed,
    // the user would try again and create the row twice.
    page.mapping = () => Promise.reject(new Error('no definitions'));
    type(page, { nombre: 'Sur' });
    const saved = page.saveRow();
    await answer('POST', 'zona', { idreg: 9, nombre: 'Sur' });
    expect(await saved).toMatchObject({ idreg: 9, nombre: 'Sur' });
    expect([page.hasUnsavedChanges(), nav.pop.mock.calls.length]).toEqual([false, 1]);
  });

  it('sends the whole form on what others have stored meanwhile', async () => {
    const page = await open(5);
    type(page, { nombre: 'Mine' });
    page.row.flotas!.push({ idreg: 'new', idFlota: 8 });
    page.saving = (form) => ({ ...form, flotas: page.row.flotas });
    void page.saveRow();
    const flotas = [...stored.flotas, { idreg: 2, idFlota: 9 }];
    await answer('GET', 'zona?id=5', { ...stored, nombre: 'Theirs', color: 'green', flotas });
    const { body } = (await request('PUT', 'zona?id=5')).request;
    // Three versions meet here: the row as opened, what was typed, and the row read just before
    // the PUT. `nombre` was typed and stays 'Mine'; `color` was not, so their 'green' is sent. The
    // list keeps the common entry 1, the user's new 8 and the entry 2 that others have added.
    expect(body).toEqual({
      ...{ idreg: 5, nombre: 'Mine', color: 'green', activa: 1 },
      flotas: [{ idreg: 1, idFlota: 7 }, { idreg: 'new', idFlota: 8 }, flotas[1]],
    });
  });

  it('says that its row has been deleted, and does not pretend to save it', async () => {
    const page = await open(5);
    type(page, { nombre: 'Norte' });
    const gone = { api_code: 404, message: 'No existe' };
    const saved = page.saveRow().catch(() => 'refused');
    // This is the reading that precedes a PUT. Its 404 ends the save, so no PUT follows, and the
    // form keeps what was typed although it can no longer be saved.
    await answer('GET', 'zona?id=5', gone, 404);
    const shown = await alert();
    expect(shown.options.message).toBe('common.registroEliminado');
    await shown.dismiss();
    expect([await saved, page.isGone, page.canSaveChanges(), page.frm.value.nombre]).toEqual([
      ...['refused', true, false, 'Norte'],
    ]);
  });

  describe('a creation without an answer', () => {
    // `AppConfig` is shared between tests, so a key set by one must not reach the next.
    afterEach(() => delete AppConfig.requests);
    const KEY = 'Operation';
    const LOOK = 'search/zonas?orderBy=-idreg&limit=10';

    /** Saves, and loses the answer; tells the key that was sent. */
    const lose = async (page: ZonaDetailPage) => {
      const saved = page.saveRow().catch(() => 'lost');
      const post = await request('POST', 'zona');
      post.error(new ProgressEvent('error'));
      for (let again = 0; again < 2 && AppConfig.requests?.operationKey; again++)
        (await request('POST', 'zona')).error(new ProgressEvent('error'));
      (await request('POST', LOOK)).error(new ProgressEvent('error'));
      const told = await alert();
      expect(told.options.message).toBe('api.unknownOutcome');
      await told.dismiss();
      expect(await saved).toBe('lost');
      return post.request.headers.get(KEY);
    };

    it('is repeated under its key, and what was typed since is a change of the row', async () => {
      AppConfig.requests = { operationKey: KEY };
      await TestBed.inject(ApiUserStore).set({ idreg: 1 });
      http.match(() => true);
      const page = await open('new');
      type(page, { nombre: 'Sur' });
      const key = await lose(page);
      expect(key).toBeTruthy();
      type(page, { nombre: 'Sur 2' });
      void page.saveRow();
      const again = await request('POST', 'zona');
      // The second save first repeats the lost POST unchanged, with its old key and 'Sur',
      // although the form already says 'Sur 2'. Once that is answered with row 9, the newer text
      // follows as a PUT that does not carry the same key.
      expect([again.request.headers.get(KEY), again.request.body.nombre]).toEqual([key, 'Sur']);
      again.flush({ idreg: 9, nombre: 'Sur' });
      await answer('GET', 'zona?id=9', { idreg: 9, nombre: 'Sur' });
      const change = await request('PUT', 'zona?id=9');
      expect([change.request.headers.get(KEY) === key, change.request.body.nombre]).toEqual([false, 'Sur 2']);
    });

    it('is looked for where the back-end knows no keys', async () => {
      const page = await open('new');
      type(page, { nombre: 'Sur' });
      const saved = page.saveRow();
      (await request('POST', 'zona')).error(new ProgressEvent('error'));
      const look = await request('POST', LOOK);
      expect(look.request.body).toEqual(['nombre', '=', 'Sur']);
      // The row found agrees with what was sent, with 0 standing for the unticked box, so it is
      // taken for the saved one and no second POST goes out.
      look.flush([{ idreg: 9, nombre: 'Sur', color: 'red', activa: 0 }]);
      expect(await saved).toMatchObject({ idreg: 9 });
    });

    it('is looked for again before it is repeated, and when it was given up', async () => {
      const page = await open('new');
      type(page, { nombre: 'Sur' });
      expect(await lose(page)).toBeNull();
      // With the outcome still open, a new save begins with the search, not with a POST. That
      // search fails as well, so the question is still open when the page is destroyed; the page
      // then looks once more and tells the user that the row was stored after all.
      void page.saveRow().catch(() => undefined);
      (await request('POST', LOOK)).error(new ProgressEvent('error'));
      await (await alert()).dismiss();
      page.ngOnDestroy();
      await answer('POST', LOOK, [{ idreg: 9, nombre: 'Sur', color: 'red', activa: 0 }]);
      expect((await alert()).options.message).toBe('common.guardadoSinRespuesta');
    });

    it('is repeated only if the user says so when nobody can tell', async () => {
      const page = await open('new');
      type(page, { nombre: 'Sur' });
      await lose(page);
      void page.saveRow().catch(() => undefined);
      // The name agrees but the colour sent was 'red', so this may be the lost row or another one.
      // The page cannot decide it and asks; only a yes sends the POST again.
      await answer('POST', LOOK, [{ idreg: 9, nombre: 'Sur', color: 'blue' }]);
      const question = await alert();
      expect(question.options.message).toBe('common.quizasGuardado');
      await question.press('AlertButtonYes');
      await request('POST', 'zona');
    });
  });

  describe('leaving with unsaved changes', () => {
    const leave = (page: Partial<EditingPage>) => TestBed.inject(UnsavedChangesGuard).canDeactivate(page);

    it('asks about a record that stands inside the screen that is left', async () => {
      const page = await open(5);
      const around = document.createElement('div');
      around.append(page.elementRef.nativeElement);
      // The screen has no form of its own. The guard has to find the open record by its element,
      // which lies inside the one that is left.
      const screen = { elementRef: { nativeElement: around } };
      expect(await leave(screen)).toBe(true);

      type(page, { nombre: 'Norte' });
      const left = leave(screen);
      await (await alert()).press('buttons.cancel');
      expect(await left).toBe(false);
    });

    it('waits for the save, and stays with what was typed when it fails or there is no network', async () => {
      const page = await open(5);
      type(page, { nombre: 'Norte' });

      let left = leave(page);
      await (await alert()).press('buttons.yes');
      // The read before the PUT succeeds here and the PUT is refused; in the next round the read
      // itself finds no network. Both must keep the user on the page with the form as it was.
      await store({ api_code: 1, message: 'Ya existe' }, 500);
      await (await alert()).dismiss();
      expect(await left).toBe(false);

      left = leave(page);
      await (await alert()).press('buttons.yes');
      (await request('GET', 'zona?id=5')).error(new ProgressEvent('error'));
      await (await alert()).dismiss();
      expect(await left).toBe(false);
      expect([page.frm.value.nombre, page.isSaving]).toEqual(['Norte', false]);

      left = leave(page);
      await (await alert()).press('buttons.yes');
      await store({ ...stored, nombre: 'Norte' });
      expect(await left).toBe(true);
      // The user is already on the way out, so a save made for leaving must not go back by itself:
      // that would be one screen too many.
      expect(nav.pop).not.toHaveBeenCalled();
    });

    it('asks nothing of those who save and leave at once, unless the save fails', async () => {
      const page = await open(5);
      type(page, { nombre: 'Norte' });
      const refused = page.saveRow().catch(() => 'refused');
      // Called while the save is still running, so there is no question yet. It comes after the
      // failure has been told, when the changes turn out to be still unsaved.
      let left = leave(page);
      await store({ api_code: 1, message: 'Ya existe' }, 500);
      await (await alert()).dismiss();
      expect(await refused).toBe('refused');
      await (await alert()).press('buttons.cancel');
      expect(await left).toBe(false);

      void page.saveRow();
      left = leave(page);
      // Counted while the save runs: the same number afterwards proves that a successful save
      // brought up no dialogue.
      const shown = alerts.shown.length;
      await store({ ...stored, nombre: 'Norte' });
      expect([await left, alerts.shown.length]).toEqual([true, shown]);
    });

    // "No" gives up the changes and leaves. Closing the dialogue without a button counts as
    // "Cancel", so nothing is lost by accident.
    it.each([
      ['No', true, (shown: { press(name: string): unknown }) => shown.press('buttons.no')],
      ['Cancel', false, (shown: { press(name: string): unknown }) => shown.press('buttons.cancel')],
      ['Escape', false, (shown: { dismiss(): unknown }) => shown.dismiss()],
    ])('%s answers %s without a request', async (_button, leaves, close) => {
      const page = await open(5);
      type(page, { nombre: 'Norte' });
      const left = leave(page);
      await close(await alert());
      expect(await left).toBe(leaves);
    });

    it('offers only to discard what cannot be saved, and asks once however often one tries', async () => {
      const page = await open(5);
      // An empty `nombre` breaks the required rule, so saving is not offered. The question is now
      // whether to discard, and "no" therefore means staying, the opposite of "no" in the question
      // about saving. Both tries wait for the same dialogue and get the same answer.
      type(page, { nombre: '' });
      const tries = [leave(page), leave(page)];
      const shown = await alert();
      expect([shown.options.header, alerts.open.length]).toEqual(['common.descartarCambios', 1]);
      await shown.press('buttons.no');
      expect(await Promise.all(tries)).toEqual([false, false]);
    });
  });

  describe('a change by someone else', () => {
    const change = (...data: object[]) =>
      channel.rowActionSubject.next({ action: 'update', entity: 'zonas', data } as never);

    it('comes in around what the user has typed and listed', async () => {
      const page = await open(5);
      type(page, { nombre: 'Mine' });
      page.row.flotas!.push({ idreg: 'new', idFlota: 8 });
      // Changes the control without marking it dirty, as a page does when it fills in a value; it
      // has to survive like typed text.
      page.frm.patchValue({ color: 'filled in by the page' });
      page.markAsDirty();

      // Several rows may come in one message; the page has to find its own among them.
      change({ idreg: 4 }, { idreg: 5 });
      await answer('GET', 'zona?id=5', { idreg: 5, nombre: 'Theirs', color: 'green', activa: 0, flotas: [] });
      await settle();
      // Their name gives way to the typed one and their 'green' to the value the page filled in,
      // while `activa`, which nobody here touched, takes their 0. In the list the stored entry
      // goes, as they have removed it, and the user's new one stays.
      expect(page.frm.value).toMatchObject({ nombre: 'Mine', color: 'filled in by the page', activa: 0 });
      expect(page.row).toMatchObject({
        nombre: 'Mine',
        activa: 0,
        flotas: [{ idFlota: 8 }],
      });
      expect(page.hasUnsavedChanges()).toBe(true);
    });

    it('is asked for until it is known: nobody tells it again', async () => {
      const page = await open(5);
      change({ idreg: 5 });
      const failing = await request('GET', 'zona?id=5');
      // The clock is replaced when the request is already there but has not failed, so that the
      // timer for the next try is set on the fake clock. Five seconds are enough for it to fire.
      vi.useFakeTimers();
      failing.flush(null, { status: 502, statusText: 'Away' });
      await vi.advanceTimersByTimeAsync(5_000);
      vi.useRealTimers();
      await answer('GET', 'zona?id=5', { ...stored, nombre: 'Theirs' });
      await vi.waitFor(() => expect(page.row.nombre).toBe('Theirs'));
    });

    it('empties what comes without its column', async () => {
      const page = await open(5);
      change({ idreg: 5 });
      // The answer has no `color`. The old 'blue' must not stay behind in the form, nor may the
      // resulting null count as the user's change.
      await answer('GET', 'zona?id=5', { idreg: 5, nombre: 'Theirs', activa: 1, flotas: [] });
      await settle();
      expect(page.frm.value).toMatchObject({ nombre: 'Theirs', color: null });
      expect(page.hasUnsavedChanges()).toBe(false);
    });

    it('is no change of the user, and rows of others are none of the page', async () => {
      const page = await open(5);
      // Row 6 must cause no request; a GET for it would make `verify` fail.
      change({ idreg: 6 });
      change({ idreg: 5 });
      await answer('GET', 'zona?id=5', { ...stored, nombre: 'Theirs' });
      await settle();
      expect([page.frm.value.nombre, page.frm.pristine]).toEqual(['Theirs', true]);
      page.frm.updateValueAndValidity();
      expect(page.hasUnsavedChanges()).toBe(false);
    });

    it('is there before anybody goes on who has asked for the newest', async () => {
      const page = await open(5);
      const seen: (string | undefined)[] = [];
      change({ idreg: 5 });
      // The reading for the change is already under way at this point and may be older than what
      // the caller asks for. The promise must wait for the second reading, so 'Newer' is seen and
      // 'Older' is not.
      void page['readAgain']().then(() => seen.push(page.row.nombre));
      for (const nombre of ['Older', 'Newer']) await answer('GET', 'zona?id=5', { ...stored, nombre });
      await vi.waitFor(() => expect(seen).toEqual(['Newer']));
    });

    it('is saved along when an action brings it while the save still reads what was before', async () => {
      const page = await open(5);
      type(page, { nombre: 'Mine' });
      void page.saveRow();
      const reading = await request('GET', 'zona?id=5');
      const row = { ...structuredClone(stored), color: 'green' };
      page.service.modified.next({ entity: page.model, row, isWhole: true });
      // This reading began before the action brought the green row, so it cannot be the base of
      // the save. The page reads once more, and the PUT carries the typed name together with the
      // new colour.
      reading.flush(structuredClone(stored));
      await answer('GET', 'zona?id=5', row);
      const { body } = (await request('PUT', 'zona?id=5')).request;
      expect(body).toMatchObject({ nombre: 'Mine', color: 'green' });
    });

    it.each(['a list has', 'the page itself has'])(
      'is shown also when %s read the row before',
      async (who) => {
        const service = TestBed.inject(ZonasService);
        const page = who === 'a list has' ? undefined : enter(5);
        const reading = page ? undefined : service.preloadRow(service.registerQuery(schema), 5);
        const older = await request('GET', 'zona?id=5');
        // The page's own reading is outdated while it is still under way, the list's only after it
        // has been answered. In both cases the old answer must not be shown as the last word, and
        // a second GET has to bring 'Theirs'.
        if (page) TestBed.inject(ApiService).outdate('zonas', [{ idreg: 5 }]);
        older.flush(structuredClone(stored));
        await reading;
        if (!page) TestBed.inject(ApiService).outdate('zonas', [{ idreg: 5 }]);
        const shown = page ?? enter(5);
        await answer('GET', 'zona?id=5', { ...stored, nombre: 'Theirs' });
        await vi.waitFor(() => expect([shown.loaded, shown.row.nombre]).toEqual([true, 'Theirs']));
        expect(shown.hasUnsavedChanges()).toBe(false);
      },
    );

    it('stays when a reading from before comes late', async () => {
      const page = await open(5);
      change({ idreg: 5 });
      const older = await request('GET', 'zona?id=5');
      TestBed.inject(ApiService).outdate();
      type(page, { nombre: 'Mine' });
      void page.saveRow();
      const newer = { ...structuredClone(stored), color: 'green' };
      await answer('GET', 'zona?id=5', newer);
      const put = await request('PUT', 'zona?id=5');
      // The reading from before the change arrives after the newer one, while the PUT is still
      // open. It must not put the old 'blue' back; the page reads again, and both the typed name
      // and the green colour remain.
      older.flush(structuredClone(stored));
      await answer('GET', 'zona?id=5', newer);
      await settle();
      expect(page.row).toMatchObject({ nombre: 'Mine', color: 'green' });
      put.flush({ ...newer, nombre: 'Mine' });
      await settle();
    });

    it('is shown after the answer to an action that comes at the same time', async () => {
      const page = await open(5);
      const row = { ...structuredClone(stored), nombre: 'Acted' };
      const opened = new Subject<Zona>();
      // Holds back the row of the action while it is being opened, until `opened` emits. The
      // reading caused by the change can thus be answered in between, and 'Theirs' must still be
      // what is shown in the end, not the older 'Acted'.
      vi.spyOn(page, 'opening').mockReturnValueOnce(opened);
      const answerWhatIsAsked = async () => {
        await settle();
        for (const asked of http.match(() => true)) asked.flush({ ...stored, nombre: 'Theirs' });
        await settle();
      };
      page.service.modified.next({ entity: page.model, row, isWhole: true });
      change({ idreg: 5 });
      await answerWhatIsAsked();
      opened.next(row);
      await answerWhatIsAsked();
      expect(page.row.nombre).toBe('Theirs');
    });
  });

  it('hears that somebody else has deleted its row', async () => {
    const page = await open(5);
    // The message names the row as -5, and the page of row 5 has to recognise it. It asks the
    // server, and the 404 confirms the loss without an alert.
    channel.rowActionSubject.next({ action: 'deleted', entity: 'zonas', data: [{ idreg: -5 }] });
    await answer('GET', 'zona?id=5', { api_code: 404 }, 404);
    await settle();
    expect([page.isGone, alerts.open.length]).toEqual([true, 0]);
  });

  it('asks before it deletes, and stays when the answer is no or the delete is refused', async () => {
    const page = await open(5);
    const declined = page.deleteRow();
    await (await alert()).press('AlertButtonNo');
    expect(await declined).toBe(false);

    const refused = page.deleteRow().catch(() => 'failed');
    await (await alert()).press('AlertButtonYes');
    await answer('DELETE', 'zona?id=5', { api_code: 1 }, 500);
    // A refused delete leaves the page loaded and no longer deleting, so that the user can try
    // again, as happens next.
    expect([await refused, page.isDeleting, page.loaded]).toEqual(['failed', false, true]);
    expect(nav.pop).not.toHaveBeenCalled();

    const deleted = page.deleteRow();
    await (await alert()).press('AlertButtonYes');
    await answer('DELETE', 'zona?id=5', null);
    expect(await deleted).toBe(true);
    expect(nav.pop).toHaveBeenCalledOnce();
  });

  it('leaves a row that was never stored without a question', async () => {
    const page = await open('new');
    type(page, { nombre: 'Sur' });
    // There is nothing on the server to delete, so neither a question nor a DELETE is needed.
    expect(await page.deleteRow()).toBe(true);
    expect([alerts.shown.length, page.hasUnsavedChanges()]).toEqual([0, false]);
    expect(nav.pop).toHaveBeenCalledOnce();
  });

  it('says why a row cannot be shown, and goes; but not from a page that the user has left', async () => {
    const failure = { api_code: 404, message: 'No existe' };
    enter(5);
    await answer('GET', 'zona?id=5', failure, 404);
    const shown = await alert();
    expect(shown.options.message).toBe('No existe');
    await shown.dismiss();
    await settle();
    expect(nav.pop).toHaveBeenCalledOnce();

    enter(5);
    const reading = await request('GET', 'zona?id=5');
    // The page goes before its reading fails. Its error must then open no alert and must not go
    // back from the screen the user is on now; the single pop counted is that of the first half.
    fixture.destroy();
    reading.flush(failure, { status: 404, statusText: 'Not Found' });
    await settle();
    expect([alerts.open.length, nav.pop.mock.calls.length]).toEqual([0, 1]);
  });

  it('does what the side menu asks only in front and for its own record', async () => {
    const page = await open(5);
    const busy: boolean[] = [];
    page.service.loadingChanged.subscribe((loading) => busy.push(loading));
    const ask = (data: object) => page.service.executeAction.next({ name: 'paint', data });
    ask({ idreg: 6, nombre: 'other' });
    ask({ idreg: 5, nombre: 'mine' });
    // Another component is in front from here on, so the third request is ignored although it
    // names the right row. Row 6 was ignored for its number, which leaves one action and one end
    // of loading.
    TestBed.inject(ActiveComponentsService).activeRoutedComponent = {};
    ask({ idreg: 5, nombre: 'covered' });
    await settle();
    expect([page.painted, busy]).toEqual([['mine'], [false]]);
  });

  it('answers the picker that opened it once: with the saved row, or with none', async () => {
    const answers: unknown[] = [];
    const listening = pickRowNotify.subscribe(({ row, timestamp }) => answers.push([row, timestamp]));
    const asked = { pickRowNotify: 'true', pickRowTimestamp: 't1' };
    const page = await open('new', asked);
    const saved = page.saveRow();
    await answer('POST', 'zona', 42);
    await saved;
    // The picker has its answer from the save; destroying the page must not send a second one
    // without a row.
    fixture.destroy();
    expect(answers).toEqual([[expect.objectContaining({ idreg: 42 }), 't1']]);
    listening.unsubscribe();
  });

  it('leaves nothing behind', async () => {
    const page = await open(5);
    const { service } = page;
    const screens = TestBed.inject(ActiveComponentsService);
    expect([channel.rooms, screens.find(page.selector, 5) === page]).toEqual([['zonas'], true]);
    const late = vi.fn();
    // Due at once, but the page is destroyed before the timer can run, which has to cancel it.
    page.later(0, late);
    fixture.destroy();
    await settle();
    expect(late).not.toHaveBeenCalled();
    expect([channel.rooms, screens.stack]).toEqual([[], {}]);
    // These streams outlive the page. A subscription left on one would keep the destroyed page in
    // memory and let it go on reacting.
    const subjects = [service.refreshDetail, service.executeAction, channel.rowActionSubject];
    expect(subjects.some(({ observed }) => observed)).toBe(false);
  });
});
