import { Component, Input } from '@angular/core';
import type { UserProveedor } from '@core/auth/signed-in-user';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

interface Vehicle {
  descripcion?: string;
  matricula?: string;
  licencia?: string;
}

/** The vehicle that the signed-in driver works with. */
@Component({
  selector: 'vehicle-card',
  imports: [IonIcon, TranslatePipe],
  styles: `
    :host {
      align-items: center;
      background: var(--ion-card-background);
      border: 1px solid var(--ion-border-color);
      border-radius: var(--radius-card);
      display: flex;
      flex-wrap: wrap;
      gap: 0.5rem 1.5rem;
      padding: 0.9rem 1.1rem;
    }
    span {
      align-items: center;
      display: inline-flex;
      gap: 0.5rem;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    ion-icon {
      color: var(--color-step-600);
      flex: none;
      font-size: var(--icon);
    }
    .missing {
      color: var(--color-step-600);
      text-transform: uppercase;
    }
  `,
  template: `
    @if (vehicle; as vehicle) {
      <span><ion-icon icon="car-sport" aria-hidden="true" />{{ vehicle.descripcion }}</span>
      <span><ion-icon icon="assets/icon/matricula.svg" aria-hidden="true" />{{ vehicle.matricula }}</span>
      @if (vehicle.licencia) {
        <span><ion-icon icon="assets/icon/almohadilla.svg" aria-hidden="true" />{{ vehicle.licencia }}</span>
      }
    } @else {
      <span class="missing">{{ 'dashboard.no_vehiculo' | translate }}</span>
    }
  `,
})
export class VehicleCard {
  @Input({ required: true }) driver?: UserProveedor;

  get vehicle(): Vehicle | null | undefined {
    return this.driver?.['vehiculo'] as Vehicle | null | undefined;
  }
}
