import { Component, inject } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { AppConfig } from '@core/config/app-config';
import { clientStart } from '@core/plugins/client-start';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { SplashScreenPlugin } from '@core/plugins/splash-screen.plugin';
import { IonButton, IonContent, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { LogoFlotaComponent } from '../flotas/shared/logo-flota.component';
import { VersionControlService } from './version-control.service';

const LOOK_AGAIN_AFTER_MS = 60_000;

/** Nobody works in an application that is too old or being maintained: this screen says why, and for how long. */
@Component({
  selector: 'app-version-control',
  imports: [IonButton, IonContent, IonSpinner, LogoFlotaComponent, TranslatePipe],
  templateUrl: './version-control.page.html',
  styleUrl: './version-control.page.css',
})
export class VersionControlPage extends AbstractComponent {
  readonly service = inject(VersionControlService);
  readonly device = inject(DevicePlugin);
  private readonly splash = inject(SplashScreenPlugin);
  override readonly fillsWindow = true;
  /** The desktop window fetches newer versions by itself. */
  protected readonly isUpdated = !!(AppConfig.updateFeed && AppConfig.updateKey);
  /** Why the window has no newer one yet, in its own words. */
  protected update?: string;
  private isShown = false;

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.isShown = true;
    void this.lookAgain();
  }

  override ionViewDidEnter(): void {
    void this.splash.hide();
  }

  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.isShown = false;
  }

  /** Whoever waits here is let in when the maintenance is over, without having to open the console again. */
  private async lookAgain(): Promise<void> {
    const [isRecent] = await Promise.all([this.service.check(), this.service.checkAppMantinance()]);
    if (!this.isShown || this.destroyed) return;
    if (isRecent && !this.service.mantinance?.active) {
      await this.nav.navigateRoot('/home');
    } else {
      if (!isRecent && this.isUpdated) void this.fetchVersion();
      this.later(LOOK_AGAIN_AFTER_MS, () => void this.lookAgain());
    }
  }

  private async fetchVersion(): Promise<void> {
    this.update = await clientStart()?.lookForVersion?.();
  }
}
