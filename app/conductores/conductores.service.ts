import { inject, Injectable } from '@angular/core';
import { failureText } from '@core/api/api-error';
import { ALERTA_TIPO_47, ALERTA_TIPO_48 } from '@core/constants/notifications';
import { AppEntityService } from '@core/entity/app-entity.service';
import { openRecord } from '@core/entity/open-record';
import type { TrackingNotified } from '@core/realtime/channel-contract';
import { NotificationsService } from '@core/realtime/notifications.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { merge, Subject } from 'rxjs';
import { type ConductorRow, refreshDerived, type TrackingCurrent } from './conductor.model';
import { conductoresSchema } from './conductores.schema';

/** Everybody who works for a fleet; the loaded rows follow what drivers do. */
@Injectable({ providedIn: 'root' })
export class ConductoresService extends AppEntityService {
  override readonly schema = conductoresSchema;
  private readonly ws = inject(WebsocketService);
  /** Rows that a live event has changed in place. */
  readonly conductoresChangedSubject = new Subject<ConductorRow[]>();

  /** Somebody new, or somebody changed on another console. */
  readonly notificaciones = inject(NotificationsService).own({
    types: [ALERTA_TIPO_47, ALERTA_TIPO_48],
    dataId: 'idProveedor',
    received: ({ idProveedor }, { notified: { notification } }) => {
      const isNew = notification.idNotificationType === ALERTA_TIPO_47;
      const row = { idreg: Number(idProveedor) };
      (isNew ? this.created : this.modified).next({ entity: conductoresSchema, row, isWhole: false });
    },
    open: ({ idProveedor }) => this.openDetail(Number(idProveedor)),
    attend: true,
  });

  constructor() {
    super();
    const { conductorConnectedSubject, conductorDisconnectedSubject } = this.ws;
    this.subscriptions.push(
      merge(conductorConnectedSubject, conductorDisconnectedSubject).subscribe((idUser) =>
        this.change(
          (row) => row.idUser === idUser,
          (row) => Object.assign(row, { missingCoords: true, background: false }),
        ),
      ),
    );
  }

  /** Follows all drivers for as long as somebody looks at them. */
  followTracking() {
    return this.ws.tracking(null).subscribe((samples) => {
      const known = new Map(samples.map((sample) => [sample.idProveedor, sample]));
      this.change(
        ({ idreg }) => known.has(Number(idreg)),
        (row) => applyTracking(row, known.get(Number(row.idreg))!),
      );
    });
  }

  /** Reads somebody's record and shows it; false when it can't be read, which has been told by then. */
  async navigateDetail({ idreg }: { idreg: number }): Promise<boolean> {
    try {
      await this.openDetail(idreg);
      return true;
    } catch (error) {
      await this.showAlert({ message: failureText(error) });
      return false;
    }
  }

  private openDetail(id: number) {
    const page = { path: `/conductor/${id}`, selector: 'app-conductor-detail' };
    return openRecord(this, { schema: conductoresSchema, id, ...page });
  }

  private change(isMeant: (row: ConductorRow) => boolean, alter: (row: ConductorRow) => void) {
    const rows = this.queries
      .filter(({ name }) => name.plural === 'conductores')
      .flatMap((query) => (query.rows as unknown as ConductorRow[]).filter(isMeant));
    for (const row of rows) {
      alter(row);
      refreshDerived(row);
    }
    if (rows.length) this.conductoresChangedSubject.next(rows);
  }
}

/** What a driver's device has told of itself; what it doesn't speak of stays. */
export function applyTracking(
  row: ConductorRow,
  { location, estado, background, dispositivo, occurredAt }: TrackingNotified,
): void {
  if (estado) Object.assign(row, estado);
  if (background !== undefined) row.background = background;
  if (dispositivo) Object.assign(row, dispositivo);
  const before = row.trackingCurrent as TrackingCurrent | null | undefined;
  if (location) {
    // What is known of the device goes along: whoever reads the position takes it from there.
    const { dispositivoConectado = false, luzEncendida = false } = row;
    const at = occurredAt ?? new Date().toISOString();
    row.trackingCurrent = { ...before, ...location, dispositivoConectado, luzEncendida, occurredAt: at };
  } else if (before && dispositivo) {
    row.trackingCurrent = { ...before, ...dispositivo };
  }
  row.missingCoords = !row.trackingCurrent;
}
