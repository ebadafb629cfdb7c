/*
 * Shows the switches for the panels of operators and calls inside the shared menu frame. The
 * switches keep no state: each is drawn from a value the parent hands in and emits the opposite of
 * that value, so the parent has to store it and bind it again. The value for the titles is
 * inherited from PanelsMenu, while its output is declared here.
 */
import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { IonToggle } from '@ionic/angular';
import { PanelsMenu } from '@core/pages/panels/panels-menu';
import { PanelsMenuFrame } from '@core/pages/panels/panels-menu-frame.component';
import { CallCenterService } from '../call-center.service';

/** Arranges operators, calls and chats. */
@Component({
  selector: 'app-call-center-interactions-menu',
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
      <ion-toggle
        class="switch"
        [checked]="mostrarMetricas"
        (ionChange)="mostrarMetricasChange.emit(!mostrarMetricas)"
      >
        Mostrar mètriques globals
      </ion-toggle>
      <ion-toggle
        class="switch"
        [checked]="mostrarOperadoresAusentes"
        (ionChange)="mostrarOperadoresAusentesChange.emit(!mostrarOperadoresAusentes)"
      >
        Mostrar operadors absents
      </ion-toggle>
    </panels-menu-frame>
  `,
})
export class CallCenterInteractionsMenuComponent extends PanelsMenu {
  protected override readonly service = inject(CallCenterService);
  /** Both stand in one line, whatever is chosen. */
  @Input() isLine = false;
  /**
   * These two defaults agree with createPreferences: metrics shown, absent operators hidden.
   */
  @Input() mostrarMetricas = true;
  @Input() mostrarOperadoresAusentes = false;
  /**
   * Carries the negated input, not the toggle's own state; as long as the parent doesn't bind the
   * new value, a further click emits the same one again.
   */
  @Output() readonly mostrarTitulosChange = new EventEmitter<boolean>();
  @Output() readonly mostrarMetricasChange = new EventEmitter<boolean>();
  @Output() readonly mostrarOperadoresAusentesChange = new EventEmitter<boolean>();
}
