/*
 * Tells why the last reading of the fleet failed and offers another try. It keeps quiet while the
 * connection is down or a reading is under way, so pressing the button hides the strip once
 * loading begins.
 */
import { Component, inject, NgZone, type OnDestroy } from '@angular/core';
import { apiErrorMessage, NoAnswerError } from '@core/api/api-error';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { SituacionFlotaService } from './situacion-flota.service';

/** Why the fleet couldn't be read, and a way to ask again. */
@Component({
  selector: 'fleet-failure',
  imports: [RowIcon, TranslatePipe],
  host: { role: 'status' },
  template: `
    @if (service.ws.wsConnected && service.failure && !service.loading) {
      <p class="strip">
        <i rowIcon="alert-circle-outline"></i>
        <span>{{ reason | translate }}</span>
        <button type="button" (click)="service.load()">{{ 'buttons.reintentar' | translate }}</button>
      </p>
    }
  `,
})
export class FleetFailure implements OnDestroy {
  readonly service = inject(SituacionFlotaService);
  private readonly zone = inject(NgZone);
  /**
   * Running nothing inside the zone still makes Angular check the view, which then reads failure
   * and loading anew.
   */
  private readonly changes = this.service.loadingChanged.subscribe(() => this.zone.run(() => undefined));

  get reason(): string {
    const { failure } = this.service;
    if (failure instanceof NoAnswerError) return 'vehiculoDispositivo.noConectado';
    // An error that yields no message of its own gets the general one.
    return apiErrorMessage(failure) ?? 'common.unexpectedError';
  }

  ngOnDestroy(): void {
    this.changes.unsubscribe();
  }
}
