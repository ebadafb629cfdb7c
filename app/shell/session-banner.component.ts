/*
 * Lies over the top edge of the page, positioned absolutely so that it pushes nothing down. The
 * notifications card is there for everybody; developers also get a thin line while the websocket
 * is seeking its connection.
 */
import { Component, inject } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { IonProgressBar } from '@ionic/angular';
import { NotificationsCard } from './notifications-card.component';

/** What every page of a session has over it: a card of notifications, and for developers how the channel is. */
@Component({
  selector: 'session-banner',
  imports: [IonProgressBar, NotificationsCard],
  styles: `
    :host {
      inset: 0 0 auto;
      position: absolute;
      z-index: 1;
    }
    ion-progress-bar {
      height: 0;
    }
    .visible ion-progress-bar {
      height: 1px;
    }
  `,
  template: `
    <notifications-card />
    @if (user.isDeveloper) {
      <div id="notConnectedWebsocket" [class.visible]="wsDisconnected">
        <ion-progress-bar aria-hidden="true" type="indeterminate" color="warning" />
      </div>
    }
  `,
})
export class SessionBannerComponent {
  readonly user = inject(UserService);
  private readonly ws = inject(WebsocketService);

  /**
   * Just these two states draw the line; in any other the bar stays in the document with no
   * height.
   */
  get wsDisconnected(): boolean {
    return this.ws.status === 'connecting' || this.ws.status === 'reconnecting';
  }
}
