import { Component, inject } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** Says who is signed in. */
@Component({
  selector: 'app-home',
  imports: [IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>Quendra</ion-title>
        <ion-buttons slot="end">
          <ion-button id="logout" (click)="auth.logout()">{{ 'menu.logout' | translate }}</ion-button>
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
  readonly auth = inject(AuthService);
  readonly user = inject(UserService);
}
