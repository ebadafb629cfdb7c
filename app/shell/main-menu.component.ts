/*
 * Draws the main menu and takes the user to what is chosen in it. The ways to a page, open and
 * goToMiPerfilDetail, run through the overridden navigate, which closes the menu, folds it and
 * asks the unsaved-changes guard before the router moves. Logging out and quitting pass the guard
 * too, by its leaveForGood. The template asks isOffered, isCurrent and iconOf about each entry,
 * from the shared list in main-menu.entries.
 */
import { Component, ElementRef, inject, ViewEncapsulation } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { AppConfig } from '@core/config/app-config';
import { environment } from '@core/config/build';
import { HelpItemComponent } from '@core/help/help-item.component';
import { closeMainMenu } from '@core/pages/menu/side-menu';
import { UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { NotificationsService } from '@core/realtime/notifications.service';
import {
  IonBadge,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonItemDivider,
  IonLabel,
  IonList,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { VersionControlService } from '../version-control/version-control.service';
import { VoiceIpService } from '../voice-ip/voice-ip.service';
import { type Entry, isOffered } from './entry.model';
import { mainMenuEntries } from './main-menu.entries';

const HOME = '/home';

/** The way to every part of the console that the user may enter. */
@Component({
  selector: 'main-menu',
  imports: [
    HelpItemComponent,
    IonBadge,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './main-menu.component.html',
  styleUrl: './main-menu.component.css',
  // The help entry looks like the others.
  encapsulation: ViewEncapsulation.None,
})
export class MainMenuComponent extends AbstractBaseClass {
  private readonly auth = inject(AuthService);
  private readonly components = inject(ActiveComponentsService);
  private readonly unsaved = inject(UnsavedChangesGuard);
  private readonly versions = inject(VersionControlService);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly device = inject(DevicePlugin);
  readonly notifications = inject(NotificationsService);
  readonly user = inject(UserService);
  readonly voiceIp = inject(VoiceIpService);

  readonly entries = mainMenuEntries;
  readonly appVersion = AppConfig.app.version ? `v. ${AppConfig.app.version}` : '';
  /**
   * Names the environment outside production; in production the text is empty.
   */
  readonly environmentMenu = environment.production ? '' : AppConfig.env;
  readonly showsOwnRecord = AppConfig.env === 'dev';
  /** The help text is on its way. */
  loading: string | false = false;

  /**
   * A template reaches members of its class, not imported functions, hence this wrapper.
   */
  isOffered(entry: Entry): boolean {
    return isOffered(entry, this.user);
  }

  /** Asked once for all entries: the router writes its address anew each time. */
  get path(): string {
    // '/legal?a=1#b' gives '/legal', so that neither query nor fragment hinders the comparison in
    // isCurrent.
    return this.router.url.split(/[?#]/)[0];
  }

  isCurrent({ route }: Entry, path: string): boolean {
    // The slash keeps apart routes that begin alike: '/config/x' belongs to '/config',
    // '/configuracion' does not.
    return path === route || path.startsWith(`${route}/`);
  }

  iconOf({ icon }: Entry, isCurrent: boolean): string {
    // A picture's path has no outlined twin, so it stays as it is. A named icon is filled for the
    // current entry and outlined otherwise: 'home' or 'home-outline'.
    return icon.includes('/') || isCurrent ? icon : `${icon}-outline`;
  }

  /** Every page opened from here stands right above the home screen. */
  override async navigate(
    ...[commands, extras]: Parameters<AbstractBaseClass['navigate']>
  ): Promise<boolean> {
    await this.close();
    this.fold();
    // The moves stand inside the callback, so that the guard decides on them before the first one
    // is made.
    return this.unsaved.leave(async () => {
      // Home becomes the root first, without animation, so that it doesn't flash by as a page of
      // its own; the wanted page then goes on top.
      if (this.router.url !== HOME) await this.nav.navigateRoot(HOME, { animated: false });
      return super.navigate(commands, extras);
    });
  }

  /** A rail that has been used is out of the way at once, though the pointer still lies on it. */
  private fold() {
    const menu = this.host.closest('ion-menu');
    const unfold = () => menu?.classList.remove('folded');
    menu?.classList.add('folded');
    // Leaving with the pointer, or focus coming in by keyboard, brings the rail back. Each
    // listener removes itself after its first event.
    for (const way of ['pointerleave', 'focusin']) menu?.addEventListener(way, unfold, { once: true });
  }

  async open(entry: Entry): Promise<void> {
    // The whole address is compared, query included: at '/legal' the entry for '/legal' opens
    // nothing anew, but closes the menu and hands over to the page by takeHands, where it has one.
    // At '/legal?a=1' it navigates.
    if (this.router.url === entry.route) {
      await this.close();
      this.components.activeRoutedComponent?.takeHands?.();
    } else await this.navigate([entry.route], { queryParams: entry.queryParams });
  }

  async callAdmins(): Promise<void> {
    // Not awaited, so the menu closes without waiting for the call.
    void this.voiceIp.makeCallAdmins();
    await this.close();
  }

  async goToMiPerfilDetail(): Promise<void> {
    await this.navigate(['/mi-perfil/detail', this.user.idreg], { queryParams: { miPerfil: true } });
  }

  async logout(): Promise<void> {
    await this.close();
    await this.unsaved.leaveForGood(() => this.auth.logout());
  }

  async appQuit(): Promise<void> {
    await this.unsaved.leaveForGood(() => this.versions.appQuit());
  }

  async close(): Promise<void> {
    await closeMainMenu(this.injector);
  }
}
