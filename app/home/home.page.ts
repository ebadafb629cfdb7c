import { Component, inject } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { IonButtons, IonContent, IonHeader, IonMenuButton, IonTitle, IonToolbar } from '@ionic/angular';

/** Says who is signed in. */
@Component({
  selector: 'app-home',
  imports: [IonButtons, IonContent, IonHeader, IonMenuButton, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>Quendra</ion-title>
        <ion-buttons slot="start">
          <ion-menu-button id="menuButton" menu="main" />
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content class="ion-padding">
      @if (user.instant; as person) {
        <h1>{{ person.nombre }} {{ person.apellidos }}</h1>
        <p>{{ person.email }}</p>
      }
    </ion-content>
  `,
})
export class HomePage {
  readonly user = inject(UserService);
}
