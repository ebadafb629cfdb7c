/*
 * Draws a button with the driver's current vehicle and replaces that vehicle on a click. The card
 * keeps no copy: it reads the vehicle from the user's `proveedor` each time, so a new record shows
 * up by itself. A choice runs through picking a row, fetching its devices, putting both on the
 * record, saving, and pairing the devices. The record can be exchanged during these waits, which
 * is why it is looked up again after them.
 */
import { Component, inject } from '@angular/core';
import type { Vehiculo, VehiculoDispositivo } from '@app/vehiculos/vehiculo.model';
import { VehiculosService } from '@app/vehiculos/vehiculos.service';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/**
 * `dispositivos` may be absent. Its length just decides whether devices are shown or the licence
 * instead; their live state comes from `vehiculos.dispositivos`.
 */
type DrivenVehiculo = Vehiculo & { dispositivos?: VehiculoDispositivo[] };

/** The vehicle that the signed-in driver works with, and what its devices say; a click chooses another one. */
@Component({
  selector: 'vehicle-card',
  imports: [IonIcon, TranslatePipe],
  styles: `
    button {
      align-items: center;
      background: var(--ion-card-background);
      border: 1px solid var(--ion-border-color);
      border-radius: var(--radius-card);
      color: inherit;
      cursor: pointer;
      display: flex;
      flex-wrap: wrap;
      font: inherit;
      gap: 0.5rem 1.5rem;
      height: 100%;
      padding: var(--space-3) var(--inset);
      text-align: start;
      width: 100%;
    }
    button:hover {
      background-image: linear-gradient(var(--hover) 0 0);
    }
    span {
      align-items: center;
      display: inline-flex;
      gap: 0.5rem;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    ion-icon {
      color: var(--muted);
      flex: none;
      font-size: var(--icon);
    }
    .on {
      color: var(--green);
    }
    /* On a telephone all of it is one line. */
    @container page (max-width: 480px) {
      button {
        font-size: var(--text-label);
        gap: 0.25rem var(--space-3);
      }
      span {
        gap: 6px;
      }
      ion-icon {
        height: 20px;
        width: 20px;
      }
    }
    .missing {
      color: var(--muted);
      text-transform: uppercase;
    }
  `,
  template: `
    <button type="button" aria-haspopup="dialog" (click)="selectVehiculo()">
      @if (vehicle; as vehicle) {
        <span><ion-icon icon="car-sport" aria-hidden="true" />{{ vehicle.descripcion }}</span>
        <span><ion-icon icon="assets/icon/matricula.svg" aria-hidden="true" />{{ vehicle.matricula }}</span>
        @if (vehicle.dispositivos?.length) {
          @for (device of vehiculos.dispositivos; track device.model) {
            <span>
              @if (device.connected) {
                <ion-icon
                  icon="assets/icon/light.svg"
                  aria-hidden="true"
                  [class.on]="device.light === 'green'"
                />
              }
              <ion-icon icon="bluetooth" aria-hidden="true" [class.on]="device.connected" />
            </span>
          }
        } @else if (vehicle.licencia) {
          <span>
            <ion-icon icon="assets/icon/almohadilla.svg" aria-hidden="true" />{{ vehicle.licencia }}
          </span>
        }
      } @else {
        <span class="missing">{{ 'dashboard.no_vehiculo' | translate }}</span>
      }
    </button>
  `,
})
export class VehicleCard {
  readonly vehiculos = inject(VehiculosService);

  /**
   * Undefined without a `proveedor`, and null is possible with one. The template treats both alike
   * and shows the `missing` text.
   */
  get vehicle(): DrivenVehiculo | null | undefined {
    return this.vehiculos.user.proveedor?.['vehiculo'] as DrivenVehiculo | null | undefined;
  }

  /** One of the driver's own company; its devices are spoken with from then on. */
  async selectVehiculo(): Promise<void> {
    const { vehiculos } = this;
    // `user` may be held across the waits, but `user.proveedor` may not: a reference taken here
    // could be to a record that has been replaced by then.
    const { user } = vehiculos;
    if (!user.proveedor) return;
    // The list is limited to vehicles of the driver's company that aren't deleted, with the
    // current one passed as selected, or null if there is none.
    const chosen = await vehiculos.pickRow<Vehiculo>({
      route: 'vehiculos',
      selected: user.proveedor.idVehiculo ?? null,
      filter: {
        AND: [
          ['deleted', 'is', null],
          ['idEmpresa', '=', user.proveedor['idEmpresa']],
        ],
      },
    });
    if (!chosen) return;
    // Fetched before the record is touched, so a failure here leaves the driver with the former
    // vehicle.
    const dispositivos = await vehiculos.requestDispositivosVehiculo(Number(chosen.idreg));
    // A session that was renewed meanwhile has brought a new record; one that is over has none.
    const { idVehiculo, vehiculo } = user.proveedor ?? {};
    // The comparison is with the record as it is now. Choosing the vehicle that is already driven
    // ends here, without saving or pairing.
    if (!user.proveedor || chosen.idreg === idVehiculo) return;
    // `saveConductor` takes no argument, so the choice has to be on the record before the call. Id
    // and vehicle change together, and the former pair taken above is what a refusal restores:
    // with 8 driven and 9 chosen, the record says 9 during the save and 8 again if it fails.
    Object.assign(user.proveedor, { idVehiculo: chosen.idreg, vehiculo: { ...chosen, dispositivos } });
    // Who isn't known to drive it drives the one of before.
    if (!(await user.saveConductor())) Object.assign(user.proveedor ?? {}, { idVehiculo, vehiculo });
    // Reached after a refusal too, when the former vehicle is already back on the record.
    await vehiculos.emparejarDispositivos();
  }
}
