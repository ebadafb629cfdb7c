import { HttpClient, HttpErrorResponse, HttpParams, HttpRequest } from '@angular/common/http';
import { Injectable, InjectionToken } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import { deepClone } from '@core/util/deep';
import { serverClock } from '@core/util/server-clock';
import { firstValue } from '@core/util/streams';
import { goOnWith } from '@core/util/told';
import {
  defer,
  from,
  map,
  of,
  race,
  ReplaySubject,
  retry,
  switchMap,
  take,
  tap,
  throwError,
  throwIfEmpty,
  timeout,
  TimeoutError,
  timer,
  type Observable,
} from 'rxjs';
import { AbstractBaseClass } from '../base/abstract-base-class';
import { ConsoleService } from '../base/console.service';
import { nextMoment } from '../entity/row-store';
import {
  apiErrorCode,
  isUncertain,
  NoAnswerError,
  NOT_SENT,
  NOT_SENT_AWAY,
  UNKNOWN_OUTCOME,
} from './api-error';
import { ApiUserStore } from './api-user-store';
import { BlobService, type BlobDeletion, type BlobRecord } from './blob.service';
import { Operations } from './operations';
import { isGatewayFailure, ServerPresence } from './server-presence';
import { putRight } from './put-right';
import { joinUrl, unwrapAnswer } from './urls';
import { UserSettingsService, type UserSettingsRecord } from './user-settings.service';
import type { CacheQuestion } from './versioned-cache';

type ApiMethod = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

export interface ApiRequestOptions {
  headers?: Record<string, string | string[]>;
  body?: unknown;
  params?: HttpParams | Record<string, string | number | boolean>;
  responseType?: 'json' | 'text';
  withCredentials?: boolean;
  showLoader?: boolean;
  /** Translation key of the loader's text. */
  loaderText?: string;
  /** Share the answer of an identical request that is still pending. */
  useCache?: boolean;
  /** Seconds to wait for an answer, where an ordinary request's time is too short. */
  timeLimit?: number;
  debug?: boolean;
  /** Which blobs to ask for along with the answer. */
  blobs?: false | CacheQuestion;
  userSettings?: false | CacheQuestion;
}

interface PendingRequest {
  method: ApiMethod;
  url: string;
  /** What is sent, as it was when it was sent. */
  content: unknown;
  /** Who asked: the next user at this screen gets answers of their own. */
  idUser: number | 'new';
  /** How many changes had been heard of when it was sent. */
  changes: number;
  answer: ReplaySubject<unknown>;
  loader?: Promise<HTMLIonLoadingElement | undefined>;
}

/** When a request to an address may leave: the session holds back what is asked before its user is let in. */
export const REQUEST_TURN = new InjectionToken<(url: string) => Observable<unknown>>('REQUEST_TURN', {
  providedIn: 'root',
  factory: () => () => of(true),
});

/** An answer that comes at once needs no loader, which would only flash. */
const LOADER_AFTER_MS = 150;
/** How often the console asks what has become of a change, and how many milliseconds it waits for the server to do so. */
const REPETITIONS = 2;
const SERVER_BACK_WITHIN_MS = 20_000;
/** Rows of which is known when they changed. */
const MOST_NEWS = 1_000;
/** A server that accepts and stays silent is told like a cut line. */
const ANSWER_WITHIN_S = 30;

/**
 * The way to the back-end. A request is sent at once, with or without listeners, and answers once.
 *
 * Without network a question (a GET, a search) ends without a value: whoever asked keeps what there was. Anything
 * that would change something fails with a `NoAnswerError`, so that nobody takes it for done.
 */
@Injectable({ providedIn: 'root' })
export class ApiService extends AbstractBaseClass {
  private static base = '';

  /** The address of the back-end; a sign-in may move it to another environment. */
  static get url(): string {
    return ApiService.base || AppConfig.api;
  }
  static set url(url: string) {
    ApiService.base = url;
  }

  readonly requests: PendingRequest[] = [];
  /** Changes of rows that this console has heard of, whoever made them. */
  private changes = 0;
  /** When it was last heard of each row; the newest stand last. */
  private readonly news = new Map<string, number>();
  private readonly operations = new Operations();

  private readonly turnOf = this.injector.get(REQUEST_TURN);
  private readonly server = this.injector.get(ServerPresence);
  private readonly http = this.injector.get(HttpClient);
  private readonly console = this.injector.get(ConsoleService);
  private readonly user = this.injector.get(ApiUserStore);
  private readonly blobs = this.injector.get(BlobService);
  private readonly userSettings = this.injector.get(UserSettingsService);

  constructor() {
    super();
    this.user.userUpdated.subscribe(({ idreg }) => void this.welcome(idreg));
    this.user.userRemoved.subscribe(() => this.operations.forget());
  }

  /** Rows have changed: whoever asks from now on doesn't get what was read before. */
  outdate(entity = '', rows: readonly { idreg: number }[] = []): void {
    this.changes++;
    for (const { idreg } of rows) {
      const key = Math.abs(idreg);
      this.operations.changed(entity, key);
      this.news.delete(`${entity} ${key}`);
      this.news.set(`${entity} ${key}`, nextMoment());
      if (this.news.size > MOST_NEWS) this.news.delete(this.news.keys().next().value!);
    }
  }

  /** Whether this console has heard that the row has changed since that moment. */
  hasChanged(entity: string, key: unknown, since: number): boolean {
    return (this.news.get(`${entity} ${String(key)}`) ?? 0) > since;
  }

  get isConnected(): boolean {
    return this.server.isThere;
  }

  /** The text that says why nothing can be asked now. */
  get absence(): string {
    return this.server.absence;
  }

  get<T = unknown>(url: string, options?: ApiRequestOptions): Observable<T> {
    return this.request('GET', url, options);
  }

  post<T = unknown>(url: string, body?: unknown, options?: ApiRequestOptions): Observable<T> {
    return this.request('POST', url, { body, ...options });
  }

  put<T = unknown>(url: string, body?: unknown, options?: ApiRequestOptions): Observable<T> {
    return this.request('PUT', url, { body, ...options });
  }

  patch<T = unknown>(url: string, body?: unknown, options?: ApiRequestOptions): Observable<T> {
    return this.request('PATCH', url, { body, ...options });
  }

  delete<T = unknown>(url: string, options?: ApiRequestOptions): Observable<T> {
    return this.request('DELETE', url, options);
  }

  request<T = unknown>(method: ApiMethod, url: string, options: ApiRequestOptions = {}): Observable<T> {
    const body = this.getFormValue(options.body ?? null);
    const content = new HttpRequest('POST', url, body).serializeBody();
    const idUser = this.user.idreg;
    const same =
      options.useCache !== false &&
      this.requests.find(
        (other) =>
          other.method === method &&
          other.url === url &&
          other.content === content &&
          other.idUser === idUser &&
          (other.changes === this.changes || !isQuestion(other)),
      );
    // Its own copy: what one caller does to the answer is no business of the other.
    if (same) return same.answer.pipe(map((answer) => structuredClone(answer) as T));

    const { changes } = this;
    const request: PendingRequest = { method, url, content, idUser, changes, answer: new ReplaySubject(1) };
    this.requests.push(request);
    if (options.showLoader) {
      setTimeout(() => {
        if (!this.requests.includes(request)) return;
        request.loader = this.presentLoader(options.loaderText).catch(goOnWith());
      }, LOADER_AFTER_MS);
    }
    this.run(request, { ...options, body });
    return request.answer.asObservable() as Observable<T>;
  }

  getUrl(url: string): string {
    return joinUrl(ApiService.url, url);
  }

  /** The value of a form group, or the body as it is. */
  getFormValue(body: unknown): unknown {
    return body instanceof AbstractControl ? deepClone(body.value) : body;
  }

  /** One flat record: the fields of nested records move up, or with `stringify` stay as JSON text. */
  unGroupData(data: object, stringify = false): Record<string, unknown> {
    const flat: Record<string, unknown> = {};
    for (const [name, value] of Object.entries(data)) {
      if (!value || typeof value !== 'object') flat[name] = value;
      else if (stringify) flat[name] = JSON.stringify(value);
      else Object.assign(flat, this.unGroupData(value));
    }
    return flat;
  }

  private run(request: PendingRequest, options: ApiRequestOptions): void {
    const { method, url, answer } = request;
    const isChange = !signsIn(request) && !isQuestion(request);
    const key = isChange ? this.operations.headerOf(request) : {};
    // Addresses may carry what people typed, bodies passwords and tokens: neither is written.
    if (options.debug ?? this.debug)
      this.console.log(`ApiService.request() => ${method} ${url.split('?')[0]}`);
    (options.blobs || options.userSettings ? from(this.addVersions(options)) : of(options.params))
      .pipe(
        // However long somebody looks for a PIN: the server's time begins afterwards.
        switchMap((params) => this.turnOf(this.getUrl(url)).pipe(map(() => params))),
        switchMap((params) => {
          const ask = this.send(request, { ...options, params }, key);
          return Object.keys(key).length ? this.untilKnown(ask) : ask;
        }),
        map((body) => putRight(unwrapAnswer(body))),
        switchMap((received) => (hasRiders(received) ? from(this.takeRiders(received)) : of(received))),
      )
      .subscribe({
        next: (received) => {
          this.operations.answered(request);
          if (method === 'GET') this.operations.read(url, received);
          void this.finish(request);
          answer.next(received);
          answer.complete();
        },
        error: (failure: unknown) => void this.fail(request, failure),
      });
  }

  /** The body of the answer; a server that is just coming back is waited for. */
  private send(request: PendingRequest, options: ApiRequestOptions, key: object): Observable<unknown> {
    const { method, url } = request;
    const { timeLimit = AppConfig.requests?.timeLimit ?? ANSWER_WITHIN_S } = options;
    const send = () =>
      this.isConnected
        ? this.http.request(method, this.getUrl(url), {
            headers: { ...(options.headers ?? { 'Content-type': 'application/json' }), ...key },
            responseType: options.responseType ?? 'json',
            withCredentials: options.withCredentials ?? true,
            body: options.body,
            params: options.params,
            observe: 'response',
          })
        : throwError(() => this.notSent(request));
    return defer(() => {
      const { returning } = this.server;
      return returning ? from(returning).pipe(switchMap(send)) : send();
    }).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      take(1),
      // What is only read may come from the browser's own store, with the date of then.
      tap(({ headers }) => method !== 'GET' && serverClock.answered(headers.get('date'))),
      map(({ body }): unknown => body),
      timeout(timeLimit * 1_000),
    );
  }

  /**
   * A change without an answer may have been done. Under its key it is asked for once more as soon as the server is
   * there: one that was done answers what came of it, and is not done twice.
   */
  private untilKnown<T>(ask: Observable<T>): Observable<T> {
    let lost: unknown;
    const giveUp = (failure: unknown) => throwError(() => failure);
    return ask.pipe(
      retry({
        count: REPETITIONS,
        delay: (failure: unknown) => {
          // That it wasn't sent again says nothing about the first time.
          if (!isNoAnswer(failure)) return giveUp(isUncertain(failure) ? failure : (lost ?? failure));
          lost = failure;
          return race(
            from(this.server.doubt()),
            timer(SERVER_BACK_WITHIN_MS).pipe(switchMap(() => giveUp(failure))),
          );
        },
      }),
    );
  }

  /** Whoever signs in has changed nothing that could be lost. */
  private notSent(request: PendingRequest): NoAnswerError {
    const isOffline = this.server.now === 'no-network';
    if (signsIn(request)) return new NoAnswerError(isOffline ? this.absence : undefined);
    return new NoAnswerError(isOffline ? NOT_SENT : NOT_SENT_AWAY);
  }

  private async fail(request: PendingRequest, failure: unknown): Promise<void> {
    if (this.isConnected && isNoAnswer(failure)) void this.server.doubt();
    if (apiErrorCode(failure)) this.operations.answered(request);
    await this.finish(request);
    if (!this.isConnected && isQuestion(request)) request.answer.complete();
    else request.answer.error(isNoAnswer(failure) ? noAnswerTo(request) : failure);
  }

  /** Settles when the loader has gone. */
  private async finish(request: PendingRequest): Promise<void> {
    this.requests.splice(this.requests.indexOf(request), 1);
    if (!isQuestion(request)) this.outdate();
    const loader = await request.loader;
    await loader?.dismiss().catch(() => undefined);
  }

  /** Tells the back-end which versions are held here; a report that can't be made is left out. */
  private async addVersions({ blobs, userSettings, params }: ApiRequestOptions): Promise<HttpParams> {
    let all = params instanceof HttpParams ? params : new HttpParams({ fromObject: params });
    const add = async (
      name: string,
      cache: BlobService | UserSettingsService,
      question?: false | CacheQuestion,
    ) => {
      if (!question || all.has(name)) return;
      try {
        const report = cache.param(await cache.resume(question));
        all = all.set(name, report);
      } catch (error) {
        this.console.error(`ApiService.addVersions() => ${name}`, error);
      }
    };
    await add('blobs', this.blobs, blobs);
    await add('userSettings', this.userSettings, userSettings);
    return all;
  }

  /** Stores and announces the blobs and user settings that ride on an answer, and takes them off it. */
  private async takeRiders(answer: Riders): Promise<Riders> {
    try {
      if (Array.isArray(answer.blobs)) {
        await this.blobs.store(answer.blobs);
        for (const blob of answer.blobs) if (!('deleted' in blob)) this.blobs.updated.next(blob);
        delete answer.blobs;
      }
      if (Array.isArray(answer.userSettings)) {
        await this.userSettings.store(answer.userSettings);
        for (const setting of answer.userSettings) this.userSettings.updated.next(setting);
        delete answer.userSettings;
      }
    } catch (error) {
      this.console.error('ApiService.takeRiders() =>', error);
    }
    return answer;
  }

  /** A user who comes after another one starts from settings of their own. */
  private async welcome(idUser: number): Promise<void> {
    try {
      if (await this.userSettings.keepOnly(idUser)) {
        await firstValue(this.get('blobs', { userSettings: 'force' }));
      }
    } catch (error) {
      this.console.error('ApiService.welcome() =>', error);
    }
  }

  // Nothing uses these at present.

  forceRequestBlobs(): Observable<unknown> {
    return this.get('blobs');
  }

  /** The flat record as the text of a form: "a=1&b=2". */
  getFormParams(data: object, stringify = false): string {
    const fields = Object.entries(this.unGroupData(data, stringify));
    return fields.map((field) => field.map((text) => encodeURIComponent(String(text))).join('=')).join('&');
  }
}

interface Riders {
  blobs?: (BlobRecord | BlobDeletion)[];
  userSettings?: UserSettingsRecord[];
}

const hasRiders = (answer: unknown): answer is Riders =>
  !!answer &&
  typeof answer === 'object' &&
  (Object.hasOwn(answer, 'blobs') || Object.hasOwn(answer, 'userSettings'));

/** Searches only ask, whatever their method. */
const isQuestion = ({ method, url }: PendingRequest) => method === 'GET' || /^\/?search[(/]/.test(url);

/**
 * Signing in changes nothing that could be there twice, and passwords are kept nowhere, also where this browser still has
 * somebody else's session.
 */
const signsIn = ({ idUser, url }: PendingRequest) => idUser === 'new' || /^\/?login(\?|$)/.test(url);

/** Nobody is invited to repeat what may have been done. */
const noAnswerTo = (request: PendingRequest) =>
  new NoAnswerError(isQuestion(request) || signsIn(request) ? undefined : UNKNOWN_OUTCOME);

const isNoAnswer = (failure: unknown) =>
  failure instanceof TimeoutError ||
  failure instanceof ProgressEvent ||
  (failure instanceof HttpErrorResponse && (failure.status === 0 || isGatewayFailure(failure.status)));
