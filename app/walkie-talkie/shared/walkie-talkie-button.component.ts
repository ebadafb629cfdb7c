/*
 * Shows a button while the walkie-talkie is connected and the user has its permission, and opens
 * the list in a modal. The template reads the service's state directly, so a clip that starts
 * playing changes the colour without any code here.
 */
import { Component, inject, Input } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { iconOf } from '@core/util/icon-file';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { WalkieTalkieService } from '../walkie-talkie.service';

/** Opens the walkie-talkie over the page; red while somebody speaks. */
@Component({
  selector: 'walkie-talkie-button',
  imports: [IonButton, IonIcon, TranslatePipe],
  host: { style: 'display: flex' },
  template: `
    @if (walkie.readyToTransmit && user.hasPermission('features.walkie')) {
      <ion-button
        fill="clear"
        [attr.aria-label]="'deviceSettings.walkie' | translate"
        [color]="walkie.isTransmitting ? 'danger' : color"
        (click)="openUserListModal()"
      >
        <ion-icon slot="icon-only" aria-hidden="true" [icon]="iconOf(icon)" />
      </ion-button>
    }
  `,
})
export class WalkieTalkieButtonComponent {
  protected readonly walkie = inject(WalkieTalkieService);
  protected readonly user = inject(UserService);
  /**
   * A template sees only members of its class, so the imported function is made one.
   */
  protected readonly iconOf = iconOf;

  @Input() icon = 'mic';
  /**
   * Gives way to 'danger' while a clip plays.
   */
  @Input() color?: string;

  openUserListModal(): void {
    void this.walkie.openUserListModal();
  }
}
