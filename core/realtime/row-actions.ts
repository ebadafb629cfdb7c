import { inject, Injectable } from '@angular/core';
import { distinctUntilChanged, EMPTY, filter, map, Observable, switchMap } from 'rxjs';
import type { RowAction } from './channel-contract';
import { WebsocketService } from './websocket.service';

export type { RowAction };

/** What list and record pages ask of the real-time channel. */
@Injectable({ providedIn: 'root', useFactory: () => inject(WebsocketService) })
export abstract class RowActionChannel {
  /** Every row action of every entity followed by some page. */
  abstract readonly rowActionSubject: Observable<RowAction>;
  /** The same outside Angular's zone, for pages that draw by themselves what has changed. */
  abstract readonly rowActionsOutsideZone: Observable<RowAction>;
  /** Counted: the room of an entity is left when its last follower has gone. */
  abstract subscribeRowAction(entity: string): void;
  abstract unsubscribeRowAction(entity: string): void;
}

/** The changes of one entity's rows; joins the entity's room when subscribed to and leaves it at the end. */
export function rowActionsOf(
  ws: RowActionChannel,
  entity: string,
  all = ws.rowActionSubject,
): Observable<RowAction> {
  return new Observable((subscriber) => {
    ws.subscribeRowAction(entity);
    const actions = all.pipe(filter((action) => action.entity === entity));
    subscriber.add(actions.subscribe(subscriber));
    subscriber.add(() => ws.unsubscribeRowAction(entity));
  });
}

/** The same through all sessions of those whom it concerns. */
export const rowActionsFor = (
  admission: Observable<boolean>,
  concerns: () => unknown,
  ws: RowActionChannel,
  entity: string,
): Observable<RowAction> =>
  admission.pipe(
    map((isAdmitted) => isAdmitted && !!concerns()),
    distinctUntilChanged(),
    switchMap((isFollowed) => (isFollowed ? rowActionsOf(ws, entity) : EMPTY)),
  );
