/*
 * Starts what a session needs, in a bundle that is imported separately from the first screen.
 * startServices registers the icons, starts the realtime side, creates the services that work by
 * themselves, and then connects those that don't know of each other: calls with bookings,
 * maintenance messages with the version check, alarms with their toasts. The class at the top
 * decides whether a proven user may go on. All of it draws on the injector passed in, so the
 * instances are the ones the rest of the application uses.
 */
import { inject, Injectable, Injector, type Type } from '@angular/core';
import { BlobService } from '@core/api/blob.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { prepareOverlays } from '@core/base/overlays';
import { AppConfig, type CurrencyRecord } from '@core/config/app-config';
import { ALERTA_TIPO_57 } from '@core/constants/notifications';
import { LocalizeService } from '@core/localization/localize.service';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { NotificationsService } from '@core/realtime/notifications.service';
import { startRealtime } from '@core/realtime/start-realtime';
import { WebsocketService } from '@core/realtime/websocket.service';
import { ThemeService } from '@core/themes/theme.service';
import { goOnWith } from '@core/util/told';
import { IN_LINES } from '@core/util/icon-file';
import { addIcons } from 'ionicons';
import { CalendarsService } from './calendars/calendars.service';
import { CallCenterService } from './call-center/call-center.service';
import { lookUpsOf } from './call-center/look-ups';
import { resolveReservarInitialization } from './call-center/reglas/for-whom';
import { ConductoresService } from './conductores/conductores.service';
import { DerivadosService } from './derivados/derivados.service';
import { EmpresasService } from './empresas/empresas.service';
import { FacturasService } from './facturas/facturas.service';
import { FlotasService } from './flotas/flotas.service';
import * as icons from './icons';
import { QuickStart } from './home/quick-start';
import { InteractionsService } from './interactions/interactions.service';
import { KeyboardShortcutsService } from './keyboard-shortcuts/keyboard-shortcuts.service';
import { LegalService } from './legal/legal.service';
import { MiPerfilService } from './mi-perfil/mi-perfil.service';
import { PresupuestosService } from './presupuestos/presupuestos.service';
import { ServiciosService } from './servicios/servicios.service';
import { TrackingService } from './tracking/tracking.service';
import { lostPassword } from './usuarios/shared/lost-password';
import { VehiculosService } from './vehiculos/vehiculos.service';
import { VersionControlService } from './version-control/version-control.service';
import { VoiceIpService } from './voice-ip/voice-ip.service';
import { WalkieTalkieService } from './walkie-talkie/walkie-talkie.service';

// What the root screen shows of a session comes along, so that it is there however soon the network goes.
export { CallFooterComponent } from './shell/call-footer.component';
export { MainMenuComponent } from './shell/main-menu.component';
export { SessionBannerComponent } from './shell/session-banner.component';

/** Notifications that nobody may overlook. */
const ALARMS = [21, 11];

/** What stands between a proven user and the console. */
@Injectable({ providedIn: 'root' })
class SessionStart {
  private readonly versions = inject(VersionControlService);
  private readonly legal = inject(LegalService);

  /**
   * Creating the instance is enough: it sets the threshold and subscribes, and nobody calls it
   * afterwards.
   */
  constructor() {
    const user = inject(UserService);
    // The checks run in order and the first refusal ends them. For 'login' the version check is
    // skipped and the policy alone decides; for another reason a failed version check means that
    // the policy is never asked about.
    user.threshold = async (reason) =>
      // The login screen has already looked at the version.
      (reason === 'login' || (await this.versions.check())) && this.legal.checkAcceptPolicy();
    const injector = inject(Injector);
    // The users' service is imported only when a lost password has to be replaced. It comes from
    // the kept injector, because inject no longer works after an await.
    const replaceLostPassword = async () => {
      const { UsuariosService } = await import('./usuarios/usuarios.service');
      await injector.get(UsuariosService).replaceLostPassword();
    };
    inject(AuthService).validated.subscribe(() => {
      user.checkDevicePermissions();
      // The id is read when the validation arrives, so it belongs to the user who has just been
      // let in.
      if (lostPassword.isOf(user.idreg)) void replaceLostPassword();
    });
  }
}

/**
 * Services that work by themselves from the first session on. They are loaded with it, so that the login screen
 * doesn't wait for them; a feature whose service listens to session, channel or notifications adds it here.
 */
const services: Type<unknown>[] = [
  SessionStart,
  KeyboardShortcutsService,
  FlotasService,
  ServiciosService,
  FacturasService,
  PresupuestosService,
  MiPerfilService,
  VehiculosService,
  EmpresasService,
  ConductoresService,
  DerivadosService,
  TrackingService,
  VoiceIpService,
  WalkieTalkieService,
  InteractionsService,
  CalendarsService,
  QuickStart,
];

/** The same pictures for whoever asks for them by the thing's name. */
const inLines = (pictures: Readonly<Record<string, string>>) =>
  Object.fromEntries(
    IN_LINES.map((name) => {
      // A name such as 'lock-closed' becomes 'lockClosed' and looks for the picture
      // 'lockClosedOutline'. Names without such a picture are dropped by the filter, so no icon is
      // registered with an undefined source.
      const camelCased = name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
      return [name, pictures[`${camelCased}Outline`]];
    }).filter(([, picture]) => !!picture),
  );

/**
 * Expects an injector that reaches the root services.
 */
export function startServices(injector: Injector): void {
  addIcons(icons);
  addIcons(inLines(icons));
  startRealtime(injector);
  // Asking for a service creates it, and its constructor does the rest, so the result isn't kept.
  // SessionStart is first in the list, which puts the threshold in place before the others are
  // created.
  for (const service of services) injector.get(service);

  const servicios = injector.get(ServiciosService);
  const callCenter = injector.get(CallCenterService);
  callCenter.voiceIp.reservar.subscribe((request) => {
    // A call centre that has its trips takes the request itself; otherwise the booking is opened
    // through the services feature.
    if (callCenter.trips) callCenter.reservaRequested.next(request);
    else {
      // Passed on as a function, so nothing is looked up until the receiver calls it.
      const findOut = () => resolveReservarInitialization(request, lookUpsOf(servicios));
      void servicios.reservar(request.tipo, { host: request.host, findOut });
    }
  });

  const versions = injector.get(VersionControlService);
  injector
    .get(WebsocketService)
    .checkAppMantinanceSubject.subscribe(() => void versions.checkAppMantinance());

  const alarm = { cssClass: 'toast-alert-custom-class' };
  // Keyed by notification type: 21 and 11 share one options object, so changing it for one would
  // change it for both. The last entry adds a second class to the same alarm style.
  injector.get(NotificationsService).toastOptions = {
    ...Object.fromEntries(ALARMS.map((type) => [type, alarm])),
    [ALERTA_TIPO_57]: { cssClass: [alarm.cssClass, 'toast-red-button'] },
  };

  if (injector.get(ThemeService).mode === 'dark')
    void injector.get(KeyboardPlugin).setStyle({ style: 'DARK' });
  followCurrency(injector);
  // Should it fail, the first one shown tries again.
  prepareOverlays().catch(goOnWith());
}

/** Amounts are written in the currency of the platform's payment settings. */
function followCurrency(injector: Injector): void {
  const localize = injector.get(LocalizeService);
  void injector.get(BlobService).follow<{ currency?: CurrencyRecord }>('paymentsSettings', (value) => {
    // A missing record and a record without a currency both fall back to the configured one, so
    // amounts always have a currency to be written in.
    localize.currencySettings = value?.currency ?? AppConfig.currency;
  });
}
