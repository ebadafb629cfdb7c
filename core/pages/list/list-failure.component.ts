/*
 * Shows why a request for rows failed, beside a button that asks again. It keeps no state: icon,
 * text and button are read from the `list` it is given, whose `retry()` repeats the request.
 */
import { Component, Input } from '@angular/core';
import { apiErrorMessage, NoAnswerError } from '@core/api/api-error';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircleOutline, cloudOfflineOutline } from 'ionicons/icons';

// Registered in camel case, found by the template under their kebab-case names, such as
// `cloud-offline-outline`.
addIcons({ alertCircleOutline, cloudOfflineOutline });

/** A list, or whatever else asks for rows. */
interface Asking {
  readonly failure?: unknown;
  /**
   * Disables the button: while a request of `ListCore` runs, a repeated one sends nothing and just
   * returns the rows at hand.
   */
  readonly loading: boolean;
  retry(): void;
}

/** Why the rows that were asked for didn't come, and a way to ask again. */
@Component({
  selector: 'list-failure',
  imports: [IonButton, IonIcon, TranslatePipe],
  host: { role: 'alert' },
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 0.5rem;
      padding: 0.35rem 1rem;
      background: color-mix(in srgb, var(--ion-color-danger) 12%, var(--ion-background-color));
      font-size: 0.9rem;
    }
    ion-icon {
      flex: none;
      font-size: 1.25rem;
    }
    span {
      flex: 1;
    }
    ion-button {
      margin: 0;
    }
  `,
  template: `
    <ion-icon aria-hidden="true" [name]="isSilence ? 'cloud-offline-outline' : 'alert-circle-outline'" />
    <span>{{ reason | translate }}</span>
    <ion-button
      id="retryButton"
      color="dark"
      fill="outline"
      size="small"
      [disabled]="list.loading"
      (click)="list.retry()"
    >
      {{ 'buttons.reintentar' | translate }}
    </ion-button>
  `,
})
export class ListFailure {
  @Input({ required: true }) list!: Asking;

  get isSilence(): boolean {
    return this.list.failure instanceof NoAnswerError;
  }
  /**
   * Goes through the `translate` pipe, which gives back a text it has no translation for, so a key
   * and a plain message both work here.
   */
  get reason(): string {
    return apiErrorMessage(this.list.failure) ?? 'common.unexpectedError';
  }
}
