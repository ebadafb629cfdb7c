/*
 * Shows one strip at a time above the fleet's picture. A lost connection comes first, with the
 * time since when; a failed reading shows while connected and not loading, with a button that
 * loads again. Both are read straight from the shared service at each check, and the subscription
 * merely sees to it that a check takes place.
 */
import { Component, inject, NgZone, type OnDestroy } from '@angular/core';
import { apiErrorMessage, NoAnswerError } from '@core/api/api-error';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { merge } from 'rxjs';
import { SituacionFlotaService } from './situacion-flota.service';

/** Says that the picture stands still, and since when. */
@Component({
  selector: 'fleet-connection',
  imports: [LocalizePipe, RowIcon, TranslatePipe],
  host: { role: 'status' },
  styles: `
    p {
      align-items: center;
      background: var(--card);
      border-block: 1px solid var(--line);
      box-sizing: border-box;
      display: flex;
      font-size: var(--text-label);
      gap: var(--space-2);
      margin: 0;
      min-height: var(--tool);
      padding: 0 var(--space-4);
    }
    i {
      color: var(--red);
      flex: none;
      font-size: var(--icon);
    }
    button {
      background: none;
      border: 0;
      color: var(--accent);
      cursor: pointer;
      font: inherit;
      font-weight: 600;
    }
  `,
  template: `
    @if (!service.ws.wsConnected) {
      <p>
        <i rowIcon="cloud-offline-outline"></i>
        <span>
          <b>{{ 'vehiculoDispositivo.noConectado' | translate }}</b>
          @if (service.ws.disconnectedAt; as since) {
            · {{ 'device.last_connection' | translate }}: {{ since | localize: 'mediumDateHour' }}
          }
        </span>
      </p>
    } @else if (service.failure && !service.loading) {
      <p>
        <i rowIcon="alert-circle-outline"></i>
        <span>{{ reason | translate }}</span>
        <button type="button" (click)="service.load()">{{ 'buttons.reintentar' | translate }}</button>
      </p>
    }
  `,
})
export class FleetConnection implements OnDestroy {
  readonly service = inject(SituacionFlotaService);
  private readonly zone = inject(NgZone);
  /**
   * The empty run is there for its side effect: on leaving the zone Angular checks the views. An
   * event that arrives outside the zone would otherwise leave the old strip standing.
   */
  private readonly changes = merge(this.service.ws.statusChanged, this.service.loadingChanged).subscribe(() =>
    this.zone.run(() => undefined),
  );

  get reason(): string {
    const { failure } = this.service;
    // Tested before the general case, so that a server that didn't answer reads the same as a lost
    // connection. The result is a key, or a message, that the template puts through translate.
    if (failure instanceof NoAnswerError) return 'vehiculoDispositivo.noConectado';
    return apiErrorMessage(failure) ?? 'common.unexpectedError';
  }

  ngOnDestroy(): void {
    // The service's events would otherwise go on calling a component that has been taken away.
    this.changes.unsubscribe();
  }
}
