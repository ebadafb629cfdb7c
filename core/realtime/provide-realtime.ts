import {
  type EnvironmentProviders,
  inject,
  makeEnvironmentProviders,
  provideAppInitializer,
} from '@angular/core';
import { UserService } from '../auth/user.service';
import { NotificationsService } from './notifications.service';
import { AuditoriaService } from './offline-audit.service';
import { RowActionChannel } from './row-actions';
import { RowNotifications } from './row-notifications';
import { WebsocketService } from './websocket.service';

/** Brings the channel to the pages that follow it, and to life with the application. */
export function provideRealtime(): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: RowActionChannel, useExisting: WebsocketService },
    { provide: RowNotifications, useExisting: NotificationsService },
    provideAppInitializer(() => {
      const ws = inject(WebsocketService);
      const user = inject(UserService);
      inject(NotificationsService);
      inject(AuditoriaService);
      ws.conductorCambioEstadoSubject.subscribe(({ estado }) => user.receiveEstadoConductor(estado));
      ws.conductorCambioDeTurnoSubject.subscribe((change) => user.receiveEstadoConductor(change));
    }),
  ]);
}
