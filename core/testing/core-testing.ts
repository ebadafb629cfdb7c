/*
 * Gives specs the providers that core code injects and a record of the overlays this code opens.
 * `provideCore` fills `AppConfig` and puts an `OverlayStage` in place of four Ionic controllers,
 * each also reachable through its token, so both lead to one stage. Code under test calls `create`
 * there and waits on the `ShownOverlay` it gets; the spec finds it in `shown` or `open` and ends
 * it with `press` or `dismiss`, which lets the waiting code go on.
 */
import { provideHttpClient } from '@angular/common/http';
import { provideHttpClientTesting } from '@angular/common/http/testing';
import { Component, type EnvironmentProviders, type Provider } from '@angular/core';
import { provideRouter } from '@angular/router';
import { ASK_SERVER } from '@core/api/server-presence';
import { AppConfig } from '@core/config/app-config';
import { ACTION_SHEETS, ALERTS, LOADERS, MODALS, POPOVERS, TOASTS } from '@core/base/overlays';
import { WINDOWS } from '@core/base/windows';
import { RowActionChannel } from '@core/realtime/row-actions';
import { pause } from '@core/util/pause';
import {
  ActionSheetController,
  AlertController,
  LoadingController,
  ModalController,
  PopoverController,
  ToastController,
} from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { NEVER } from 'rxjs';

interface Button {
  id?: string;
  role?: string;
  text?: string;
  /**
   * A result of false, even through a promise, keeps the overlay open.
   */
  handler?: (value?: unknown) => unknown;
}

/** An alert, toast, sheet or loader as the screen kit would show it, for a spec to look at and to close. */
export class ShownOverlay {
  closed = false;
  /**
   * Set while `closing` below is initialized, so it must stay above: a bare field declared later
   * could reset it to undefined.
   */
  private close!: (answer: { role?: string; data?: unknown }) => void;
  private readonly closing = new Promise<{ role?: string; data?: unknown }>(
    (resolve) => (this.close = resolve),
  );

  constructor(
    readonly options: { id?: string; header?: string; message?: string; buttons?: (Button | string)[] },
  ) {}

  present = () => Promise.resolve();
  addEventListener = () => undefined;
  querySelector = () => null;
  readonly classList = new Set<string>();
  /**
   * Both share one promise, so they settle together, and asking after the close still gets the
   * answer.
   */
  onWillDismiss = () => this.closing;
  onDidDismiss = () => this.closing;

  /**
   * The first answer stands, since a promise settles once; a repeated call still returns true.
   * `closed` is set first, so that code woken by the answer no longer finds this overlay in
   * `open`.
   */
  async dismiss(data?: unknown, role?: string): Promise<boolean> {
    this.closed = true;
    this.close({ data, role });
    await this.closing;
    return true;
  }

  /** What a click on the button does, found by its id or text. */
  async press(name: string): Promise<void> {
    const button = this.options.buttons?.find((item) =>
      typeof item === 'string' ? item === name : item.id === name || item.text === name,
    );
    if (!button) throw new Error(`No button '${name}'`);
    // The handler gets no value, and only false stops the close. A button { text: 'OK', role:
    // 'confirm' } without handler answers { data: undefined, role: 'confirm' }.
    if (typeof button === 'object' && (await button.handler?.()) === false) return;
    await this.dismiss(undefined, typeof button === 'object' ? button.role : undefined);
  }
}

/** Keeps every overlay that was created, the newest last. */
export class OverlayStage {
  readonly shown: ShownOverlay[] = [];
  /**
   * While this is set, `create` rejects with it and adds nothing to `shown`.
   */
  failure?: Error;

  create = async (options: ShownOverlay['options']): Promise<ShownOverlay> => {
    if (this.failure) throw this.failure;
    const overlay = new ShownOverlay(options);
    this.shown.push(overlay);
    return overlay;
  };

  /**
   * Closes the oldest open overlay with this id; without an id, the oldest that has none. False
   * when nothing matches.
   */
  dismiss = async (data?: unknown, role?: string, id?: string): Promise<boolean> =>
    !!(await this.open.find(({ options }) => options.id === id)?.dismiss(data, role));

  get open(): ShownOverlay[] {
    return this.shown.filter(({ closed }) => !closed);
  }
}

const LANGUAGES = [
  { idreg: 1, isoName: 'Spanish', nativeName: 'Español', isoCode: 'es', langCode: 'es-ES' },
  { idreg: 2, isoName: 'Catalan', nativeName: 'Català', isoCode: 'ca', langCode: 'ca-ES' },
  { idreg: 3, isoName: 'English', nativeName: 'English', isoCode: 'en', langCode: 'en-EN' },
];

/** A channel on which nobody ever changes anything. */
const silence: RowActionChannel = {
  rowActionSubject: NEVER,
  rowActionsOutsideZone: NEVER,
  subscribeRowAction: () => undefined,
  unsubscribeRowAction: () => undefined,
};

/** A window with room for everything. */
const wideWindow = (query: string) =>
  Object.assign(new EventTarget(), { matches: query.includes('min-width') }) as unknown as MediaQueryList;

/**
 * Each pair gets a stage of its own, so a toast never turns up among the alerts.
 */
const overlays = [
  [ALERTS, AlertController],
  [TOASTS, ToastController],
  [ACTION_SHEETS, ActionSheetController],
  [LOADERS, LoadingController],
] as const;

@Component({ template: '' })
class AnyWindow {}

/** Whatever a service brings up is one and the same. */
const windows = new Proxy({}, { get: () => () => Promise.resolve(AnyWindow) });

/** What services and pages of the core ask for, without network, router outlet or screen kit. */
export function provideCore(): (Provider | EnvironmentProviders)[] {
  // Writes into the shared `AppConfig`, so the values outlast the spec. Each key listed is
  // replaced whole, the others stay.
  Object.assign(AppConfig, {
    ws: { url: 'https://ws.test', path: '/ws', urlLocal: 'http://localhost', local: false },
    api: 'https://api.test/pro/api',
    app: { title: 'Quendra', name: 'Quendra', package: 'com.quendra.test', version: '1' },
    debugEnabled: false,
    language: { default: LANGUAGES[0], available: LANGUAGES },
    currency: { code: 'EUR', display: 'symbol', digitsInfo: '1.2-2' },
  });
  // Takes effect only where no `matchMedia` exists yet. Then '(min-width: 768px)' matches and
  // '(max-width: 768px)' does not.
  window.matchMedia ??= wideWindow;
  // The testing backend has to follow `provideHttpClient`, because the later provider of a token
  // wins.
  return [
    provideHttpClient(),
    provideHttpClientTesting(),
    provideRouter([]),
    provideTranslateService(),
    { provide: RowActionChannel, useValue: silence },
    { provide: ASK_SERVER, useValue: async () => true },
    { provide: WINDOWS, useValue: windows },
    { provide: MODALS, useExisting: ModalController },
    { provide: POPOVERS, useExisting: PopoverController },
    ...overlays.flatMap(([token, controller]) => [
      { provide: controller, useClass: OverlayStage },
      { provide: token, useExisting: controller },
    ]),
  ];
}

/** Lets everything run that waits for nothing but its turn. */
export const settle = () => pause();
