/*
 * Creates the services that live on the real-time channel and passes the driver's state and shift
 * changes from the channel on to the user service.
 */
import type { Injector } from '@angular/core';
import { UserService } from '../auth/user.service';
import { NotificationsService } from './notifications.service';
import { AuditoriaService } from './offline-audit.service';
import { WebsocketService } from './websocket.service';

/** Creates the services that work by themselves from then on. */
export function startRealtime(injector: Injector): void {
  const ws = injector.get(WebsocketService);
  const user = injector.get(UserService);
  injector.get(NotificationsService);
  // Getting it is enough: its constructor subscribes to the channel and the session.
  injector.get(AuditoriaService);
  ws.conductorCambioEstadoSubject.subscribe(({ estado }) => user.receiveEstadoConductor(estado));
  ws.conductorCambioDeTurnoSubject.subscribe((change) => user.receiveEstadoConductor(change));
}
