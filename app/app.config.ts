/*
 * Puts together the configuration the application starts with. Its initializers dress the first
 * screen in theme and language and attach document-wide helpers, while the providers wire routing,
 * requests, error handling and the windows. Code for a session stays behind SESSION_LISTENERS: the
 * function found there imports the services on its first call and hands later callers the same
 * promise.
 */
import { HTTP_INTERCEPTORS, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import {
  ApplicationConfig,
  ErrorHandler,
  inject,
  Injector,
  NgZone,
  provideAppInitializer,
  provideZoneChangeDetection,
} from '@angular/core';
import { EventManager } from '@angular/platform-browser';
import {
  provideRouter,
  RouteReuseStrategy,
  withNavigationErrorHandler,
  withPreloading,
  withRouterConfig,
} from '@angular/router';
import { NoAnswerError } from '@core/api/api-error';
import { REQUEST_TURN } from '@core/api/api.service';
import { AuthInterceptor } from '@core/auth/auth.interceptor';
import { AuthService } from '@core/auth/auth.service';
import { SESSION_LISTENERS } from '@core/auth/session-listeners';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { openBeside } from '@core/base/beside';
import { uncoverPage } from '@core/base/covered-page';
import { tellCutTexts } from '@core/base/cut-texts';
import { guardDoubleClicks } from '@core/base/double-clicks';
import { arrangeToasts } from '@core/base/toasts';
import { PanelEvents, type PanelWindow } from '@core/base/panel-window';
import { APP_CONFIG, AppConfig } from '@core/config/app-config';
import { provideDictionaries } from '@core/localization/dictionary.loader';
import { LocalizeService } from '@core/localization/localize.service';
import { PageReuse } from '@core/pages/page-owner';
import { themes } from '@core/themes/theme-records';
import { ThemeService } from '@core/themes/theme.service';
import { TranslateService } from '@ngx-translate/core';
import { setAssetPath } from 'ionicons/components';
import { firstValueFrom } from 'rxjs';
import { appRoutes } from './app.routes';
import { CalmPreloading } from './calm-preloading';
import { FailedNavigation, UncaughtErrors } from './failed-navigation';
import { pageTransition } from './page-transition';
import { provideScreenKit } from './screen-kit';
import { provideWindows } from './windows';

/** The first screen appears in its colours and in words, not in keys. */
async function dress(): Promise<void> {
  // Records of the server name icons too: those that no page brought along are files.
  setAssetPath(document.baseURI);
  // Both services are injected before the await further down, because inject works only while the
  // initializer runs synchronously.
  const theme = inject(ThemeService);
  const localize = inject(LocalizeService);
  localize.start();
  // Read after start, and handed below to the translations as the language to load.
  const { isoCode } = localize.language;
  void theme.initialize(themes);
  // Start-up waits here for the dictionary. If it can't be loaded the error is only logged, so the
  // application still opens.
  await firstValueFrom(inject(TranslateService).use(isoCode)).catch((error) => console.error(error));
}

/**
 * The factory runs once and keeps its promise in the closure. Two calls close together, say one
 * after the first screen and one at sign-in, share a single import and start the services once.
 */
function sessionListeners() {
  const injector = inject(Injector);
  let services: Promise<void> | undefined;
  return () =>
    (services ??= import('./app.services').then(
      ({ startServices }) => startServices(injector),
      (error) => {
        // Without this reset the rejected promise would stay in place, and every later sign-in
        // would fail without asking for the code again.
        services = undefined;
        console.error(error);
        // To whoever signs in, code that doesn't come is a server that doesn't answer.
        throw new NoAnswerError();
      },
    ));
}

export const appConfig: ApplicationConfig = {
  providers: [
    provideZoneChangeDetection({ eventCoalescing: true }),
    { provide: EventManager, useClass: PanelEvents },
    { provide: RouteReuseStrategy, useClass: PageReuse },
    provideScreenKit({
      mode: 'ios',
      // At a desk a window is there at once: what moves can't be pressed, or takes the wrong press.
      animated: !matchMedia('(pointer: fine)').matches,
      innerHTMLTemplatesEnabled: true,
      navAnimation: pageTransition,
      swipeBackEnabled: false,
    }),
    provideRouter(
      appRoutes,
      withNavigationErrorHandler((failure) => inject(FailedNavigation).answer(failure)),
      withPreloading(CalmPreloading),
      withRouterConfig({ paramsInheritanceStrategy: 'always', canceledNavigationResolution: 'computed' }),
    ),
    provideHttpClient(withInterceptorsFromDi()),
    { provide: ErrorHandler, useClass: UncaughtErrors },
    { provide: HTTP_INTERCEPTORS, useClass: AuthInterceptor, multi: true },
    {
      provide: REQUEST_TURN,
      // AuthService is looked up when a request asks for its turn and not when this function is
      // made, so that providing the token doesn't create the service.
      useFactory: (injector: Injector) => (url: string) => injector.get(AuthService).turnOf(url),
      deps: [Injector],
    },
    provideDictionaries(),
    provideWindows(),
    provideAppInitializer(dress),
    provideAppInitializer(() => guardDoubleClicks(document)),
    provideAppInitializer(() => openBeside(document)),
    provideAppInitializer(() => arrangeToasts(document)),
    provideAppInitializer(() => tellCutTexts(document)),
    provideAppInitializer(() => {
      // Injected now, since goOn is called later, when there is no injection context any more.
      const components = inject(ActiveComponentsService);
      // With a panel window given, its page takes over, otherwise the one in the main outlet.
      // Without a page, or with one that has no takeHands, nothing happens.
      const goOn = (around?: PanelWindow) => (around ?? components).activeRoutedComponent?.takeHands?.();
      // Listeners registered outside the zone don't set off change detection with each event they
      // hear.
      inject(NgZone).runOutsideAngular(() => uncoverPage(document, goOn));
    }),
    { provide: SESSION_LISTENERS, useFactory: sessionListeners },
    { provide: APP_CONFIG, useFactory: () => AppConfig },
  ],
};
