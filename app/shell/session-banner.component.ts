import { Component, inject } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { IonProgressBar } from '@ionic/angular';

/** Shows developers that the channel is looking for its connection. */
@Component({
  selector: 'session-banner',
  imports: [IonProgressBar],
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

  get wsDisconnected(): boolean {
    return this.ws.status === 'connecting' || this.ws.status === 'reconnecting';
  }
}
