import { Component, type DoCheck, inject, ViewChild } from '@angular/core';
import { estadoLabel } from '@core/auth/driver-state';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { expectKeys } from '@core/base/type-ahead';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SplashScreenPlugin } from '@core/plugins/splash-screen.plugin';
import { painted } from '@core/util/pause';
import { IonButton, IonContent, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { EntryKeys } from '@core/widgets/entry-keys.directive';
import { LogoFlotaComponent } from '../flotas/shared/logo-flota.component';
import { NotificationsButton } from '../notificaciones/shared/notifications-button.component';
import { isOffered } from '../shell/entry.model';
import { ToggleIncomingCallsButtonComponent } from '../voice-ip/shared/toggle-incoming-calls-button.component';
import { VoiceIpService } from '../voice-ip/voice-ip.service';
import { WalkieTalkieService } from '../walkie-talkie/walkie-talkie.service';
import { type Tile, tileLines } from './home.tiles';
import { QuickStart } from './quick-start';
import { VehicleCard } from './vehicle-card.component';

const QUICK_REQUESTS = '/solicitudesRapidas';
const WALKIE = '/walkie-talkie';
const QR = '/referido-qr';

/** The first screen of the day: what this user works with, one step away. */
@Component({
  selector: 'app-home',
  imports: [
    EntryKeys,
    IonButton,
    IonContent,
    IonIcon,
    IonSpinner,
    LogoFlotaComponent,
    NotificationsButton,
    PageHeader,
    ToggleIncomingCallsButtonComponent,
    TranslatePipe,
    VehicleCard,
  ],
  templateUrl: './home.page.html',
  styleUrl: './home.page.css',
})
export class HomePage extends AbstractComponent implements DoCheck {
  readonly user = inject(UserService);
  private readonly splash = inject(SplashScreenPlugin);
  private readonly voiceIp = inject(VoiceIpService);
  private readonly walkie = inject(WalkieTalkieService);
  private readonly quickStart = inject(QuickStart);
  private hasEntered = false;

  @ViewChild(EntryKeys) private readonly keys?: EntryKeys;

  /** The tile whose booking is being prepared; the trips service sets it. */
  preloading: false | 'reservar' | 'solicitar' = false;

  /** Whoever begins elsewhere goes on from here, once the page has come to rest and nothing lies over it. */
  ngDoCheck(): void {
    const isAtRest = this.hasEntered && this.isInFront && !this.router.currentNavigation();
    if (isAtRest && this.quickStart.take()) void this.navigate([QUICK_REQUESTS]);
  }

  override focusToDo(): boolean {
    return !!this.keys?.focus();
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.keys?.release();
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.hasEntered = true;
    void this.splash.hide();
    this.voiceIp.toggleFooterVisibility(true);
    this.later(500, () => void this.theme.checkStatusBar(this));
  }

  /** On other pages the calls make room for the work, but for one that still waits for an answer. */
  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.hasEntered = false;
    if (!this.voiceIp.ringing.length) this.voiceIp.toggleFooterVisibility(false);
  }

  /** Answered anew at every check: role, permissions and the driver's state change while the page shows. */
  get lines(): { isWork: boolean; tiles: Tile[] }[] {
    return tileLines(this.user)
      .map((tiles, at) => {
        const offered = tiles.filter(
          (tile) => isOffered(tile, this.user) && (tile.route !== WALKIE || this.walkie.readyToTransmit),
        );
        return { isWork: !at, tiles: offered };
      })
      .filter(({ tiles }) => tiles.length);
  }

  /** Whether the driver is on duty, and free: what he can begin depends on it. */
  protected get estado(): string {
    const { proveedor, estadoDispositivo } = this.user;
    return estadoLabel(proveedor, estadoDispositivo, (key) => this.translate.instant(key) as string);
  }

  isEnabled(tile: Tile): boolean {
    return !tile.enabled || tile.enabled(this.user);
  }

  async open({ route, queryParams, tipo }: Tile): Promise<unknown> {
    if (route === QR) {
      const { ReferidosService } = await import('../referidos/referidos.service');
      return this.injector.get(ReferidosService).qrSelector();
    }
    if (!tipo) {
      await painted();
      return this.navigate([route], { queryParams });
    }
    expectKeys();
    const { ServiciosService } = await import('../servicios/servicios.service');
    return this.injector.get(ServiciosService).reservar(tipo, { host: this });
  }
}
