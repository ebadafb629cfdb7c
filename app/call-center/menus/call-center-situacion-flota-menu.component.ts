import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonToggle } from '@ionic/angular';
import { PanelsMenu } from './panels-menu';
import { PanelsMenuFrame } from './panels-menu-frame.component';

/** Arranges drivers and map. */
@Component({
  selector: 'app-call-center-situacion-flota-menu',
  imports: [IonToggle, PanelsMenuFrame],
  host: { style: 'display: contents' },
  template: `
    <panels-menu-frame [menu]="this">
      <ion-toggle class="switch" [checked]="titulos" (ionChange)="mostrarTitulosChange.emit(!titulos)">
        Mostrar títols dels panells
      </ion-toggle>
    </panels-menu-frame>
  `,
})
export class CallCenterSituacionFlotaMenuComponent extends PanelsMenu {
  @Input() titulos = false;
  @Output() readonly mostrarTitulosChange = new EventEmitter<boolean>();
}
