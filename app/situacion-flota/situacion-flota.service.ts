import { inject, Injectable } from '@angular/core';
import { applyTracking } from '@app/conductores/conductores.service';
import type { Zona } from '@app/zonas/zona.model';
import { ZonasService } from '@app/zonas/zonas.service';
import { isRefusal } from '@core/api/api-error';
import { ServerPresence } from '@core/api/server-presence';
import { ownDriver } from '@core/auth/driver-state';
import type { EstadoConductorChangedEvent } from '@core/auth/user-driver';
import { SessionScope } from '@core/base/session-scope';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { RedButtonPressedAlert, TrackingNotified } from '@core/realtime/channel-contract';
import { WebsocketService } from '@core/realtime/websocket.service';
import { onceMore } from '@core/util/once-more';
import { merge, Subject, type Subscription } from 'rxjs';
import {
  type EntradaZona,
  refreshDerived,
  resolveZonas,
  type SituacionFlotaRow,
} from './situacion-flota.model';
import { situacionFlotaSchema } from './situacion-flota.schema';

/** Milliseconds until a fleet that didn't come is asked for again. */
const RETRY_AFTER_MS = 8_000;

/**
 * The live picture of the fleet, for as long as some screen shows it: all drivers that the user may see, read once and
 * then kept true by the channel. After every interruption they are read again.
 */
@Injectable({ providedIn: 'root' })
export class SituacionFlotaService extends AppEntityService {
  override readonly schema = situacionFlotaSchema;
  readonly ws = inject(WebsocketService);
  private readonly zonas = inject(ZonasService);

  /** A load has ended, whatever came of it. */
  readonly situacionFlotaInitializedSubject = new Subject<void>();
  /** These rows changed in place; comes outside the zone, up to once a frame. */
  readonly situacionFlotaChangedSubject = new Subject<SituacionFlotaRow[]>();
  /** The list wants a driver to be shown on the map. */
  readonly locateOnMapSubject = new Subject<void>();
  /** The map hands a driver to the list beside it. */
  readonly locateOnListSubject = new Subject<SituacionFlotaRow>();

  /** The driver to be shown by a map that doesn't stand yet, or before the fleet has been read. */
  toLocate?: number;
  /** Where the map was left, and which default fleet there was. */
  lastView?: { idFlota: unknown; place: google.maps.MapOptions };
  loading = false;
  /** Why the last load brought nothing. */
  failure?: unknown;

  private readonly query = this.registerQuery(situacionFlotaSchema);
  /** Screens that show the fleet. */
  private viewers = 0;
  private tracking?: Subscription;
  private catalogue = new Map<number, Zona>();
  private retryTimer?: ReturnType<typeof setTimeout>;
  /** What came while the rows were being read, and may be newer than they are. */
  private heard: (() => void)[] = [];

  constructor() {
    super();
    const { ws, user } = this;
    this.subscriptions.push(
      ws.redButtonAlertChanged.subscribe((alert) => this.hear(() => this.onRedButtonAlertChanged(alert))),
      merge(ws.conductorConnectedSubject, ws.conductorDisconnectedSubject).subscribe((idUser) =>
        this.hear(() => this.onConductorConnectionChanged(idUser)),
      ),
      user.estadoConductorChangedSubject.subscribe((change) =>
        this.hear(() => this.updateSituacionProveedor(change)),
      ),
      merge(ws.roomsJoinedSubject, inject(ServerPresence).returned).subscribe(() => void this.load()),
      this.zonas.cacheCleared.subscribe(() => void this.load()),
      inject(SessionScope).ended.subscribe(() => this.forget()),
    );
  }

  get rows(): SituacionFlotaRow[] {
    return this.query.rows;
  }

  /** Leads to a page with the fleet's map, where this driver's window opens. */
  async showOnMap(idProveedor: number, path = '/situacion-flota/map'): Promise<boolean> {
    this.toLocate = idProveedor;
    const arrived = this.router.url.split('?')[0] === path || (await this.navigate([path]));
    this.locateOnMapSubject.next();
    return arrived;
  }

  /** A screen shows the fleet from now on, as it is now. */
  subscribeTracking(): void {
    this.viewers++;
    void this.load();
  }

  /** Live positions end with the last screen. */
  unsubscribeTracking(): void {
    this.viewers = Math.max(0, this.viewers - 1);
    if (!this.viewers) this.stop();
  }

  private stop() {
    clearTimeout(this.retryTimer);
    this.tracking?.unsubscribe();
    this.tracking = undefined;
  }

  private forget() {
    this.viewers = 0;
    this.stop();
    this.query.clear();
    this.catalogue.clear();
    this.toLocate = undefined;
    this.lastView = undefined;
    this.failure = undefined;
  }

  /** Reads the fleet and follows it; the rows of before stay until the new ones are here. */
  readonly load = onceMore(async () => {
    if (!this.viewers) return;
    clearTimeout(this.retryTimer);
    this.loading = true;
    this.heard = [];
    this.loadingChanged.next(true);
    const alarms = new Map(this.rows.map(({ idreg, redButtonPressed }) => [idreg, redButtonPressed]));
    try {
      const [, zonas] = await Promise.all([this.renewRows(this.query), this.requestZonas()]);
      // The fleet shows without its zones; they are still asked for.
      if (zonas) this.catalogue = new Map(zonas.map((zona) => [Number(zona.idreg), zona]));
      else this.loadLater();
      for (const row of this.rows) {
        row.zonas = this.resolveZonasConductor(row.zonas);
        // An alarm stands until its end is told, also where a back-end doesn't send it with the rows.
        if (row.redButtonPressed === undefined) row.redButtonPressed = alarms.get(row.idreg);
        refreshDerived(row);
      }
      this.failure = undefined;
      if (this.viewers) this.followTracking();
    } catch (error) {
      this.failure = error;
      if (!isRefusal(error)) this.loadLater();
    } finally {
      this.loading = false;
      for (const replay of this.heard.splice(0)) replay();
      this.loadingChanged.next(false);
      this.situacionFlotaInitializedSubject.next();
    }
  });

  private loadLater() {
    clearTimeout(this.retryTimer);
    if (this.viewers) this.retryTimer = setTimeout(() => void this.load(), RETRY_AFTER_MS);
  }

  /** Nothing where the answer is still to come; whoever may not see zones has none. */
  private requestZonas(): Promise<Zona[] | undefined> {
    return this.zonas.requestZonas().catch((error: unknown) => {
      console.warn("No s'ha pogut carregar el catàleg de zones de situació flota.", error);
      return isRefusal(error) ? [] : undefined;
    });
  }

  /** Whoever joins hears at once where everybody is. */
  private followTracking() {
    const before = this.tracking;
    this.tracking = this.ws.tracking(null).subscribe((samples) => this.onTrackingNotified(samples));
    before?.unsubscribe();
  }

  // What happens on the road

  private hear(change: () => void) {
    if (this.loading) this.heard.push(change);
    change();
  }

  private rowOf(idProveedor: number): SituacionFlotaRow | undefined {
    return this.rows[this.query.indexOf(idProveedor)];
  }

  onTrackingNotified(samples: readonly TrackingNotified[]): void {
    const changed: SituacionFlotaRow[] = [];
    for (const sample of samples) {
      const row = this.rowOf(sample.idProveedor);
      if (!row) continue;
      applyTracking(row, sample);
      if (Array.isArray(sample.zonas)) row.zonas = this.resolveZonasConductor(sample.zonas);
      changed.push(row);
    }
    this.tell(changed);
  }

  resolveZonasConductor(entries: readonly EntradaZona[]): EntradaZona[] {
    return resolveZonas(entries, (id) => this.catalogue.get(Number(id)));
  }

  onRedButtonAlertChanged(alert: RedButtonPressedAlert): void {
    const row = this.rowOf(alert.idProveedor);
    if (row) {
      row.redButtonPressed = alert.active ? { ...alert } : undefined;
      this.tell([row]);
    } else if (this.viewers && !this.loading) {
      const { idProveedor } = alert;
      console.warn(`No s'ha trobat la fila de situació de flota per l'idProveedor ${idProveedor}`);
    }
  }

  /** Whoever has come or gone tells a position anew. */
  onConductorConnectionChanged(idUser: number): void {
    const rows = this.rows.filter((row) => row.idUser === idUser);
    for (const row of rows) Object.assign(row, { missingCoords: true, background: false });
    this.tell(rows);
  }

  /** The signed-in driver's own choice. */
  updateSituacionProveedor({ idProveedor, estado }: EstadoConductorChangedEvent): void {
    const row = this.rowOf(idProveedor);
    if (!row) return;
    Object.assign(row, estado);
    if (idProveedor === this.user.proveedor?.idreg) row.missingCoords = ownDriver.missingCoords;
    this.tell([row]);
  }

  private tell(rows: SituacionFlotaRow[]) {
    for (const row of rows) refreshDerived(row);
    if (rows.length) this.situacionFlotaChangedSubject.next(rows);
  }
}
