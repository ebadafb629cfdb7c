/*
 * Requests a new authenticator code at the click of a button and shows it as a picture, with its
 * key beside it to copy. This class requests nothing on opening: until initialize has a url, only
 * the button and the help are on screen. While a request runs, isLoading keeps the button
 * disabled. The help offers the app itself where AppConfig has addresses for it.
 */
import { Component, inject } from '@angular/core';
import { AuthService, type GoogleAuthCode } from '@core/auth/auth.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { AppConfig } from '@core/config/app-config';
import { PageHeader } from '@core/pages/header/page-header.component';
import { writeClipboard } from '@core/plugins/clipboard';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { InAppBrowserPlugin } from '@core/plugins/in-app-browser.plugin';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { goOnWith } from '@core/util/told';
import { IonButton, IonContent, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** The code with which an authenticator begins: as a picture, and to type. */
@Component({
  selector: 'app-google-auth',
  imports: [IonButton, IonContent, IonIcon, PageHeader, RowIcon, TranslatePipe],
  styles: `
    .code {
      display: grid;
      gap: var(--space-3);
      justify-items: center;
      padding: var(--space-5) var(--space-4);
    }
    img.picture {
      background: var(--map-light);
      border-radius: var(--radius);
      height: 14rem;
      image-rendering: pixelated;
      width: 14rem;
    }
    .key {
      align-items: center;
      display: flex;
      font-size: var(--text-large);
      gap: var(--space-2);
      overflow-wrap: anywhere;
    }
    .help {
      border-top: 1px solid var(--line);
      line-height: 1.5;
      padding: var(--space-4);
    }
    .download {
      align-items: center;
      background: var(--hover);
      border-radius: var(--radius);
      color: inherit;
      display: flex;
      gap: var(--space-3);
      line-height: 1.35;
      padding: var(--space-2) var(--space-4) var(--space-2) var(--space-2);
      text-align: start;
    }
    .download img {
      height: 2.5rem;
    }
    h2 {
      font-size: var(--text-body);
      margin: 0;
    }
  `,
  template: `
    <page-header [page]="this" [title]="'validation.googleAuthenticator' | translate" />
    <ion-content>
      <div class="code">
        @if (initialize?.url) {
          <img class="picture" [alt]="'validation.googleAuthenticator' | translate" [src]="initialize?.url" />
          <p class="key">
            <code>{{ initialize?.secretKey }}</code>
            <ion-button
              fill="clear"
              id="copyKey"
              [attr.aria-label]="'buttons.copy' | translate"
              (click)="copyKey()"
            >
              <i rowIcon="copy-outline"></i>
            </ion-button>
          </p>
        }
        <ion-button fill="outline" id="generateNewCode" [disabled]="isLoading" (click)="generateNewCode()">
          <ion-icon slot="start" name="reload" aria-hidden="true" />
          {{ 'validation.generateNewCode' | translate }}
        </ion-button>
      </div>
      <div class="help">
        <h2>{{ 'common.help' | translate }}</h2>
        <p>{{ 'validation.instalarGoogleAuth' | translate }}</p>
        @if (hasDownload) {
          <p>{{ 'validation.dowlonadGoogleAuth' | translate }}</p>
          <button type="button" class="download" (click)="openGoogleApp()">
            <img alt="" src="assets/image/googleAuthentificator.png" />
            <span><b>Google Authenticator</b><br />Google LLC</span>
          </button>
        }
      </div>
    </ion-content>
  `,
})
export class GoogleAuthComponent extends AbstractComponent {
  private readonly auth = inject(AuthService);
  initialize?: GoogleAuthCode;
  isLoading = false;
  /**
   * Hides only the download button. openGoogleApp checks the addresses again for itself and
   * doesn't rely on the template.
   */
  protected readonly hasDownload = !!AppConfig.authenticator;

  /** The former code ends with it: whoever scanned that one couldn't sign in. */
  async generateNewCode(): Promise<void> {
    // Kept for the comparison below, as initialize is overwritten even when the first request
    // fails.
    const former = this.initialize;
    this.isLoading = true;
    try {
      this.initialize = await this.auth.requestGoogleAuthCode({ generate: true });
    } catch {
      // There may be a new one all the same.
      this.initialize = await this.auth.requestGoogleAuthCode().catch(goOnWith());
      // A failed request may still have made a new code, so the keys decide whether the user hears
      // of an error. If the key was A and A comes back, or nothing does, the alert shows; if B
      // comes back, it is simply displayed. Without a former code, whatever key arrives counts as
      // new. When the second request brings nothing either, initialize is empty and the former
      // picture disappears.
      if (!this.initialize || this.initialize.secretKey === former?.secretKey)
        await this.showAlert({ header: 'common.error', message: 'common.unexpectedError' });
    } finally {
      // Runs on every way out, even if the alert itself fails; otherwise the button would stay
      // disabled.
      this.isLoading = false;
    }
  }

  copyKey(): void {
    // Without a code the clipboard keeps what it had.
    if (this.initialize) writeClipboard(this.initialize.secretKey);
  }

  async openGoogleApp(): Promise<void> {
    const { authenticator } = AppConfig;
    if (!authenticator) return;
    const { isIos, isAndroid } = this.injector.get(DevicePlugin).instant;
    // iOS is checked first, then Android; whatever is neither, such as a desktop browser, gets the
    // web address.
    const url = authenticator[isIos ? 'ios' : isAndroid ? 'android' : 'web'];
    await this.injector.get(InAppBrowserPlugin).openWindow({ url });
  }
}
