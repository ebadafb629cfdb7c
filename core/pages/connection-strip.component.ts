/*
 * Shows a strip while the websocket is down and takes it away when it is back. `look` runs at the
 * start and at each change of status; it sets one timer for a loss and clears it when the
 * connection returns. The strip therefore appears only when the loss has outlasted the delay, and
 * `isLost` is what the template follows.
 */
import { Component, inject, NgZone, type OnDestroy, type OnInit, signal } from '@angular/core';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { WebsocketService } from '@core/realtime/websocket.service';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { serverClock } from '@core/util/server-clock';
import { timeOf } from '@core/util/timestamp';

/** A short loss is made good before anybody has read of it. In milliseconds. */
const TOLD_AFTER_MS = 5000;

/** Says that what one sees stands still, and since when. */
@Component({
  selector: 'connection-strip',
  imports: [LocalizePipe, RowIcon, TranslatePipe],
  host: { role: 'status' },
  template: `
    @if (isLost()) {
      <p class="strip">
        <i rowIcon="cloud-offline-outline"></i>
        <span>
          <b>{{ 'vehiculoDispositivo.noConectado' | translate }}</b>
          @if (ws.disconnectedAt; as since) {
            · {{ 'device.last_connection' | translate }}: {{ since | localize: 'mediumDateHour' }}
          }
        </span>
      </p>
    }
  `,
})
export class ConnectionStrip implements OnInit, OnDestroy {
  readonly ws = inject(WebsocketService);
  readonly isLost = signal(false);
  private readonly zone = inject(NgZone);
  private readonly changes = this.ws.statusChanged.subscribe(() => this.look());
  private timer?: ReturnType<typeof setTimeout>;

  ngOnInit(): void {
    this.look();
  }

  ngOnDestroy(): void {
    this.changes.unsubscribe();
    clearTimeout(this.timer);
  }

  private look() {
    const { wsConnected, disconnectedAt } = this.ws;
    if (wsConnected) {
      clearTimeout(this.timer);
      this.timer = undefined;
      if (this.isLost()) this.zone.run(() => this.isLost.set(false));
      return;
    }
    if (this.timer || this.isLost()) return;
    // Time already lost counts: 3000 ms gone leave 2000 to wait, and after 8000 nothing is left to
    // wait.
    const gone = disconnectedAt ? serverClock.now().getTime() - timeOf(disconnectedAt) : 0;
    // The waiting stays outside Angular's zone, so that the pending timer does not keep the
    // application from being stable; `tell` goes back in to change the signal.
    this.zone.runOutsideAngular(() => {
      const tell = () => this.zone.run(() => this.isLost.set(!this.ws.wsConnected));
      this.timer = setTimeout(tell, Math.max(TOLD_AFTER_MS - gone, 0));
    });
  }
}
