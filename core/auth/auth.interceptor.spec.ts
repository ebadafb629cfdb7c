/*
 * Runs the interceptor and the session service together over Angular's HTTP test backend, where no
 * request leaves the process. A case starts requests, picks them off `wire`, answers them by hand
 * in the order it wants, and then checks the tokens sent, what the callers received, the pages
 * visited and the session events. Requests reach the wire asynchronously, because the interceptor
 * first waits for its turn and reads the token from the store. A request that nobody picked up
 * fails the case at the end, so a case that doesn't care about the closing `logout` still has to
 * take it.
 */
import {
  HTTP_INTERCEPTORS,
  HttpClient,
  provideHttpClient,
  withInterceptorsFromDi,
} from '@angular/common/http';
import {
  HttpTestingController,
  provideHttpClientTesting,
  type TestRequest,
} from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideCore, settle } from '@core/testing/core-testing';
import { NavController } from '@ionic/angular';
import { firstValueFrom } from 'rxjs';
import { AppConfig } from '@core/config/app-config';
import { ApiService } from '../api/api.service';
import { ApiUserStore } from '../api/api-user-store';
import { ASK_SERVER } from '../api/server-presence';
import { CredentialStorePlugin } from '../plugins/credential-store.plugin';
import { AuthInterceptor } from './auth.interceptor';
import { AuthService } from './auth.service';
import { SessionEndedError } from './session';

const BASE = 'https://api.test/pro/api';
/**
 * The body of a refusal. The interceptor judges this body and not the HTTP status: 490 starts a
 * renewal, while 498 under the same status 401 ends the session.
 */
const refusal = (http_code: number, api_code: number) => ({ http_code, api_code, message: 'no' });
const user = (token: string, idreg = 1) => ({ idreg, apiToken: token, device: { security: {} } });
/**
 * Gives null when the header is missing, which is how a request looks that the interceptor passed
 * on untouched.
 */
const tokenOf = ({ request }: TestRequest) => request.headers.get('Authorization');

describe('AuthInterceptor', () => {
  let http: HttpClient;
  let wire: HttpTestingController;
  let auth: AuthService;
  let visited: string[];
  let events: string[];

  // Resolves with the failure too, so a case can leave the promise alone for a while without an
  // unhandled rejection and compare either outcome later.
  const ask = (path: string) =>
    firstValueFrom(http.get(`${BASE}/${path}`)).then(
      (answer) => answer,
      (failure) => failure,
    );
  // Tries again until the request arrives. A match takes the request off the open list, so the
  // same path can be awaited once more for its repetition.
  const one = (path: string) => vi.waitFor(() => wire.expectOne(`${BASE}/${path}`));
  // `doLogin` sets `admission` back to false, so it has to be raised afterwards. Without that,
  // ordinary requests would wait in `turnOf` and never reach the wire.
  const signIn = async (token: string, idreg = 1) => {
    await firstValueFrom(auth.doLogin(user(token, idreg), 'login'));
    await settle();
    auth.admission.next(true);
  };

  beforeEach(async () => {
    visited = [];
    events = [];
    // Records the address and reports success. The router itself doesn't move, so its `url` stays
    // what it was.
    const go = (url: string) => {
      visited.push(url);
      return Promise.resolve(true);
    };
    // `withInterceptorsFromDi` makes the client use the class registered under HTTP_INTERCEPTORS.
    // The testing provider has to follow `provideHttpClient`, whose backend it replaces.
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        provideHttpClient(withInterceptorsFromDi()),
        provideHttpClientTesting(),
        { provide: HTTP_INTERCEPTORS, useClass: AuthInterceptor, multi: true },
        { provide: ASK_SERVER, useValue: () => Promise.resolve(true) },
        { provide: NavController, useValue: { navigateRoot: go, navigateForward: go } },
      ],
    });
    http = TestBed.inject(HttpClient);
    wire = TestBed.inject(HttpTestingController);
    auth = TestBed.inject(AuthService);
    await TestBed.inject(ApiUserStore).remove();
    auth.authenticationChanged.subscribe(({ action }) => events.push(action));
  });
  afterEach(() => wire.verify());

  it('gives the token to the back-end and to nobody else', async () => {
    await signIn('A');
    // The second address begins with the same characters as BASE, "/pro/api" against "/pro/apis",
    // so a plain comparison of prefixes would hand it the token.
    const looks = [`${BASE}/users`, 'https://api.test/pro/apis/users', 'https://maps.test/js'];
    for (const url of looks) void firstValueFrom(http.get(url));
    await settle();
    const sent = looks.map((url) => wire.expectOne(url));
    expect(sent.map(tokenOf)).toEqual(['A', null, null]);
    sent.forEach((request) => request.flush([]));
  });

  it('asks for nothing but the way in until the user has been let in', async () => {
    // Signed in but not admitted: `users` waits for `admission`, while `validate` counts as one of
    // the door's own calls and passes.
    await firstValueFrom(auth.doLogin(user('A'), 'login'));
    const answers = Promise.all([ask('users'), ask('validate')]);
    (await one('validate')).flush({ mask: 1 });
    // `users` was asked first, so with `validate` already on the wire its absence means that it is
    // being held back.
    wire.expectNone(`${BASE}/users`);
    auth.admission.next(true);
    (await one('users')).flush({ rows: 1 });
    expect(await answers).toEqual([{ rows: 1 }, { mask: 1 }]);
  });

  it('renews an expired token once and repeats each request once', async () => {
    await signIn('A');
    // All three leave with token A. Two are refused before the renewal, the third only after it.
    const answers = Promise.all([ask('users'), ask('zonas'), ask('late')]);
    for (const path of ['users', 'zonas'])
      (await one(path)).flush(refusal(401, 490), { status: 401, statusText: '' });
    const late = await one('late');
    // Both refusals share this renewal. A second one would find nobody to answer it and fail the
    // case.
    (await one('refreshToken?blobs=&userSettings=')).flush(user('B'));
    for (const path of ['users', 'zonas']) {
      const repeated = await one(path);
      expect(tokenOf(repeated)).toBe('B');
      repeated.flush({ path });
    }
    // This refusal concerns A, which B has already replaced. `exchangeToken` has to hand out B
    // without asking the server again, so the next request is the repetition itself.
    late.flush(refusal(401, 490), { status: 401, statusText: '' });
    (await one('late')).flush({ path: 'late' });
    expect(await answers).toEqual([{ path: 'users' }, { path: 'zonas' }, { path: 'late' }]);
    expect(visited).toEqual([]);
  });

  it('works elsewhere for whoever was sent there, and for nobody after them', async () => {
    const away = 'https://dev.test/api';
    // The order travels as JSON text inside the answer, since `checkForceRedirect` parses it.
    const order = JSON.stringify({ env: 'dev', api: away, websockUrl: 'https://dev.test' });
    const sent = async () => {
      const login = auth.login({ email: 'ana@quendra.test', password: 'Clave123' }, { navigate: false });
      (await one('login')).flush({ ...user('A'), forceRedirectEnvironment: order });
      // The login promise is wrapped in an object on purpose. Returned bare from an async function
      // it would be awaited, and it can't settle before the second login, returned beside it, is
      // answered.
      return { login, there: await vi.waitFor(() => wire.expectOne(`${away}/login`)) };
    };
    const refused = await sent();
    refused.there.flush(refusal(409, 12), { status: 409, statusText: '' });
    await expect(refused.login).rejects.toBeTruthy();
    // The redirect had been applied before the second login was refused, so the former addresses
    // must be put back.
    expect(ApiService.url).toBe(BASE);

    const { login, there } = await sent();
    there.flush(user('B'));
    await login;
    expect([ApiService.url, AppConfig.ws.url]).toEqual([away, 'https://dev.test']);
    await auth.logout();
    const farewell = await vi.waitFor(() => wire.expectOne(`${away}/logout`));
    // `leave` works out the logout address before `doLogout` restores the configured ones. The
    // farewell therefore goes to the server that issued B, while new requests already go to BASE.
    expect([tokenOf(farewell), ApiService.url]).toEqual(['B', BASE]);
    expect(AppConfig.ws.url).not.toBe('https://dev.test');
  });

  // The columns are name, path, body, whether the session ends, and what the caller receives. The
  // status is 401 in each row, so the differences come from path and body. In the first row the
  // renewal itself is refused, which must end the session and not start another renewal.
  it.each([
    ['an expired renewal', 'refreshToken', refusal(401, 490), true, 'body'],
    ['an invalid token', 'users', refusal(401, 498), true, 'whole'],
    ['a forbidden request', 'users', refusal(403, 0), true, 'whole'],
    ['another refusal', 'users', refusal(401, 491), false, 'whole'],
    ['an ordinary failure', 'users', refusal(409, 12), false, 'body'],
    ['a status without code', 'users', { message: 'x' }, false, 'body'],
  ])('%s', async (_name, path, body, leaves, received) => {
    await signIn('A');
    const failure = ask(path);
    (await one(path)).flush(body, { status: 401, statusText: '' });
    // "whole" means that the caller gets the HttpErrorResponse, with the body under `error`;
    // "body" means the body alone.
    expect(received === 'whole' ? (await failure).error : await failure).toEqual(body);
    await settle();
    expect(visited).toEqual(leaves ? ['/login'] : []);
    expect(auth.isAuthenticated).toBe(!leaves);
    // `match` accepts an empty result, which suits the rows where nobody is signed out.
    wire.match(`${BASE}/logout`);
  });

  it('keeps people in whose repeated request fails for reasons of its own', async () => {
    await signIn('A');
    const failure = ask('users');
    (await one('users')).flush(refusal(401, 490), { status: 401, statusText: '' });
    (await one('refreshToken?blobs=&userSettings=')).flush(user('B'));
    // The repetition goes through `refuse`, which judges it afresh: 409 with code 12 is an
    // ordinary failure, so the caller gets its body and the session stays.
    (await one('users')).flush(refusal(409, 12), { status: 409, statusText: '' });
    expect(await failure).toEqual(refusal(409, 12));
    expect(auth.isAuthenticated).toBe(true);
  });

  it('ends a session only where the back-end refuses it', async () => {
    await signIn('A');
    const answer = ask('users');
    (await one('users')).flush(refusal(401, 490), { status: 401, statusText: '' });
    // A renewal that fails without being a refusal proves nothing about the session. The caller of
    // `users` gets this failure in place of its own 401.
    (await one('refreshToken?blobs=&userSettings=')).flush(refusal(500, 1), { status: 500, statusText: '' });
    expect(await answer).toEqual(refusal(500, 1));
    // What somebody mistypes in another window isn't the session's.
    const typed = ask('login');
    // For `login` the interceptor passes an empty token to `refuse`, and `leave` signs nobody out
    // without a token.
    (await one('login')).flush(refusal(401, 489), { status: 401, statusText: '' });
    await typed;
    expect(visited).toEqual([]);
  });

  it('ends every request with its session: no answer reaches the next user', async () => {
    await signIn('A');
    const asked = ask('users');
    const late = await one('users');
    // Resolves while the farewell is still unanswered, because `leave` doesn't wait for `revoke`.
    await auth.logout();
    (await one('logout')).flush({});
    expect(await asked).toBeInstanceOf(SessionEndedError);
    // Nor is anything asked that its code had still in mind.
    expect(await ask('users')).toBeInstanceOf(SessionEndedError);
    // The session scope unsubscribed from the request, so its answer has nowhere to go.
    expect(late.cancelled).toBe(true);
    await signIn('B', 2);
    wire.match((request) => request.url.endsWith('/blobs'));
    expect(events).toEqual(['login', 'logout', 'login']);
  });

  it('leaves without network, and has the token forgotten once there is one', async () => {
    await signIn('A');
    auth.password = 'Clave123';
    window.dispatchEvent(new Event('offline'));
    // Not awaited yet, so that the next check runs while the store is still busy.
    const leaving = auth.logout();
    // The stored record is still being erased.
    expect(await TestBed.inject(ApiUserStore).get()).toBeFalsy();
    await leaving;
    expect([auth.password, TestBed.inject(ApiUserStore).instant]).toEqual(['', undefined]);
    expect(await TestBed.inject(ApiUserStore).get()).toBeFalsy();
    expect(events).toEqual(['login', 'logout']);
    wire.expectNone(`${BASE}/logout`);
    window.dispatchEvent(new Event('online'));
    // The token was read before the user was forgotten, and `revoke` held it until the server
    // returned.
    const farewell = await one('logout');
    expect(tokenOf(farewell)).toBe('A');
    // A refused farewell changes nothing: the interceptor lets `logout` pass unjudged and `revoke`
    // ignores the error.
    farewell.flush(refusal(403, 0), { status: 403, statusText: '' });
  });

  it('waits at the door without network and keeps the stored session', async () => {
    await TestBed.inject(ApiUserStore).set(user('A'));
    window.dispatchEvent(new Event('offline'));
    expect(await auth.canNavigate()).toBe(false);
    expect(visited).toEqual(['/login']);
    window.dispatchEvent(new Event('online'));
    const open = auth.canNavigate();
    (await one('refreshToken?blobs=&userSettings=')).flush(user('B'));
    expect(await open).toBe(true);
    await settle();
    // Waiting offline raised no `logout` event; the first thing listeners hear is the restored
    // session.
    expect(events).toEqual(['refresh']);
  });

  it('keeps the stored session when a gateway answers for a server that is away', async () => {
    await TestBed.inject(ApiUserStore).set(user('A'));
    const open = auth.canNavigate();
    const renewal = await one('refreshToken?blobs=&userSettings=');
    // The page carries no code of the back-end, so it doesn't count as a refusal and the stored
    // user survives.
    renewal.flush('<h1>Bad gateway</h1>', { status: 502, statusText: '' });
    expect([await open, auth.farewell]).toEqual([false, 'auth.waiting']);
    expect(await TestBed.inject(ApiUserStore).get()).toBeTruthy();
  });

  it('says so when the server returns and refuses the session that waited for it', async () => {
    await TestBed.inject(ApiUserStore).set(user('A'));
    window.dispatchEvent(new Event('offline'));
    await auth.canNavigate();
    expect(auth.farewell).toBe('auth.waiting');
    // `logout` returns early on the login page when the session is over. The farewell
    // "auth.waiting" exempts this one, so it goes on and replaces the message with
    // "auth.sessionEnded".
    vi.spyOn(TestBed.inject(Router), 'url', 'get').mockReturnValue('/login');
    window.dispatchEvent(new Event('online'));
    const open = auth.canNavigate();
    (await one('refreshToken?blobs=&userSettings=')).flush(refusal(401, 0), { status: 401, statusText: '' });
    expect(await open).toBe(false);
    expect(auth.farewell).toBe('auth.sessionEnded');
    expect(await TestBed.inject(ApiUserStore).get()).toBeFalsy();
    wire.match(`${BASE}/logout`);
  });

  it('signs out nobody who has come in through another window since', async () => {
    const store = TestBed.inject(ApiUserStore);
    const vault = TestBed.inject(CredentialStorePlugin);
    const renewal = () => one('refreshToken?blobs=&userSettings=');
    const gone = { status: 401, statusText: '' };
    await store.set(user('A'));
    // This window waits at the door and remembers whom it has read there.
    await vault.set('api_user', user('B', 2));
    const open = auth.canNavigate();
    const late = await renewal();
    expect(late.request.body).toEqual({ token: 'B' });
    // Written beneath the store, as another window would do it. `canNavigate` asked with B and now
    // finds C, so the refusal of B says nothing about the stored session.
    await vault.set('api_user', user('C', 3));
    late.flush(refusal(401, 498), gone);
    expect([await open, auth.farewell]).toEqual([false, 'auth.waiting']);
    expect(await store.get()).toMatchObject({ idreg: 3 });
    const farewells = wire.match(({ url }) => url.endsWith('/logout'));
    // B is revoked, but C is not: its owner is at work in the other window.
    expect(farewells.map(tokenOf)).toEqual(['B']);
  });

  it('lets in who signs in while the stored session is still being asked for', async () => {
    await TestBed.inject(ApiUserStore).set(user('A'));
    const open = auth.canNavigate();
    const late = await one('refreshToken?blobs=&userSettings=');
    await signIn('B', 2);
    // The failure arrives when B is already signed in, so `canNavigate` answers true without
    // touching the farewell or the page.
    late.flush(refusal(500, 1), { status: 500, statusText: '' });
    expect([await open, auth.isAuthenticated, visited]).toEqual([true, true, []]);
    wire.match(`${BASE}/logout`);
  });
});
