/*
 * Shows the one switch for the panels of drivers and map inside the shared menu frame. The switch
 * draws the inherited mostrarTitulos and emits its opposite, so it changes for good when the
 * parent binds the new value.
 */
import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { IonToggle } from '@ionic/angular';
import { PanelsMenu } from '@core/pages/panels/panels-menu';
import { PanelsMenuFrame } from '@core/pages/panels/panels-menu-frame.component';
import { CallCenterService } from '../call-center.service';

/** Arranges drivers and map. */
@Component({
  selector: 'app-call-center-situacion-flota-menu',
  imports: [IonToggle, PanelsMenuFrame],
  host: { style: 'display: contents' },
  template: `
    <panels-menu-frame [isFixed]="isLine" [menu]="this">
      <ion-toggle
        class="switch"
        [checked]="mostrarTitulos"
        (ionChange)="mostrarTitulosChange.emit(!mostrarTitulos)"
      >
        Mostrar títols dels panells
      </ion-toggle>
    </panels-menu-frame>
  `,
})
export class CallCenterSituacionFlotaMenuComponent extends PanelsMenu {
  /**
   * Takes the place of the base class's member, so that inherited code works on the console's
   * service.
   */
  protected override readonly service = inject(CallCenterService);
  /** Both stand in one line, whatever is chosen. */
  @Input() isLine = false;
  @Output() readonly mostrarTitulosChange = new EventEmitter<boolean>();
}
