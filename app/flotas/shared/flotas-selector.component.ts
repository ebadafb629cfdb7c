import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { IonIcon, IonLabel, IonSegment, IonSegmentButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { globeOutline } from 'ionicons/icons';
import type { Flota } from '../flota.model';
import { FlotasService } from '../flotas.service';

addIcons({ globeOutline });

const ALL = 'all';

/** Sets the default fleet; absent where there is nothing to choose. */
@Component({
  selector: 'app-flotas-selector',
  imports: [IonIcon, IonLabel, IonSegment, IonSegmentButton, TranslatePipe],
  template: `
    @if (service.allFlotas.length > 1) {
      <ion-segment scrollable [value]="selected" (ionChange)="change($event.detail.value)">
        @for (flota of service.allFlotas; track flota.idreg) {
          <ion-segment-button [value]="flota.idreg!">
            <ion-label>{{ flota.nombre }}</ion-label>
          </ion-segment-button>
        }
        @if (showAll) {
          <ion-segment-button value="all" [attr.aria-label]="'common.todas' | translate">
            <ion-icon name="globe-outline" size="small" />
          </ion-segment-button>
        }
      </ion-segment>
    }
  `,
})
export class FlotasSelectorComponent {
  @Input() showAll = true;
  @Output() readonly flotaChange = new EventEmitter<Flota | null>();
  readonly service = inject(FlotasService);

  get selected(): string | number | undefined {
    return this.service.flotaPredeterminada?.idreg ?? (this.showAll ? ALL : undefined);
  }

  change(value: unknown): void {
    const { allFlotas, flotaPredeterminada } = this.service;
    const flota = allFlotas.find(({ idreg }) => idreg === Number(value)) ?? null;
    if (flota === flotaPredeterminada) return;
    this.service.setFlotaPredeterminada(flota);
    this.flotaChange.emit(flota);
  }
}
