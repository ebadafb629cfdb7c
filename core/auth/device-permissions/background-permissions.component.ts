/*
 * Shows an explanation of location use and turns the person's choice into the value with which the
 * modal closes. Cancelling closes it with no value. Turning on first requests the permission
 * through the geolocation plugin, then passes the plugin's answer to the inherited `close`, so
 * whoever opened the modal has to read the result there.
 */
import { Component, inject } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { UpperCasePipe } from '@angular/common';
import { goOnWith } from '@core/util/told';
import { AbstractComponent } from '../../base/abstract-component';
import { GeolocationPlugin } from '../../plugins/geolocation.plugin';

/** Says what the location is used for before the device itself asks. */
@Component({
  selector: 'app-background-permissions',
  imports: [IonButton, IonContent, TranslatePipe, UpperCasePipe],
  template: `
    <ion-content class="ion-padding">
      <h2>{{ 'backgroundPermissions.useYourLocation' | translate }}</h2>
      <p>{{ 'backgroundPermissions.text' | translate }}</p>
      <p>{{ 'backgroundPermissions.text2' | translate }}</p>
      <h2>{{ 'backgroundPermissions.useYourCoarse' | translate }}</h2>
      <p>{{ 'backgroundPermissions.text3' | translate }}</p>
      <img src="assets/image/background-permissions.png" alt="" />
      <div class="buttons">
        <ion-button fill="clear" color="danger" (click)="close()">
          {{ 'buttons.cancel' | translate | uppercase }}
        </ion-button>
        <ion-button color="success" [disabled]="asking" (click)="turnOn()">
          {{ 'buttons.turnOn' | translate | uppercase }}
        </ion-button>
      </div>
    </ion-content>
  `,
  styles: `
    h2 {
      font-size: 1.15rem;
      margin-block: 1rem 0.25rem;
    }
    img {
      display: block;
      margin: 1rem auto;
      max-width: min(100%, 18rem);
    }
    .buttons {
      display: flex;
      gap: 0.5rem;
      justify-content: end;
    }
  `,
})
export class BackgroundPermissionsComponent extends AbstractComponent {
  private readonly geolocation = inject(GeolocationPlugin);
  /**
   * Disables the turn-on button while the request runs, so a second tap can't start another. It is
   * not set back, because `turnOn` ends by closing the modal.
   */
  asking = false;

  async turnOn(): Promise<void> {
    // Set before the first await, so the button is already locked when the device's own question
    // appears.
    this.asking = true;
    // A device that can't ask has given no permission: the modal closes without an answer.
    const answer = await this.geolocation.requestPermissions().catch(goOnWith());
    await this.close(answer);
  }
}
