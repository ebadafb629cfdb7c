import { inject, Injectable } from '@angular/core';
import { answered } from '../api/api-error';
import { ApiService } from '../api/api.service';
import { UserService } from '../auth/user.service';
import { AuthService } from '../auth/auth.service';
import { type ActiveComponent, ActiveComponentsService } from '../base/active-components.service';
import { AppPlugin } from '../plugins/app.plugin';
import type { AuditAnswer, AuditRequest, ChannelRow } from './channel-contract';
import { retryDelay } from './connection-rules';
import { serverClock } from '../util/server-clock';
import { TrackingBuffer } from './tracking-buffer';
import { WebsocketService } from './websocket.service';

const TRIPS = 'servicios';
const TRIP_LISTS = ['app-servicios-list', 'app-solicitudes-rapidas'];
const TRIP_RECORDS = ['app-servicio-detail', 'app-reservar', 'app-servicio-tracking', 'app-pagar-servicio'];
/** The map of arriving taxis keeps its trip elsewhere than records do. */
interface TripScreen extends ActiveComponent {
  row?: Partial<ChannelRow>;
  servicio?: Partial<ChannelRow>;
}
const UNSENT =
  "AuditoriaService: no s'ha pogut enviar la consulta d'auditoria; el tracking continua al buffer.";
/** What the server told with its last sign of life may have happened a little earlier. */
const AUDIT_MARGIN_MS = 5_000;

/** A line that opens within this time after the sign-in finds what the first screens have asked for meanwhile. */
const ASKED_JUST_NOW_MS = 5_000;

const keyOf = (entity: string, { idreg }: ChannelRow) => `${entity} ${Math.abs(idreg)}`;

/**
 * Closes the gaps of the channel over plain HTTP: asks what has changed since the last moment at which nothing was
 * missing, and hands the answer on as if the channel had brought it.
 */
@Injectable({ providedIn: 'root' })
export class AuditoriaService {
  private readonly ws = inject(WebsocketService);
  private readonly api = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly user = inject(UserService);
  private readonly buffer = inject(TrackingBuffer);
  private readonly activeComponents = inject(ActiveComponentsService);

  requestInFlight = false;

  /** The last moment, by this device's clock, at which nothing was missing. */
  private complete = Date.now();

  /** Interruptions of the channel, and how many of them an audit has made good. */
  private gaps = 0;
  private closedGaps = 0;
  /** The first line of a session is on its way, and has not failed. */
  private isOpening = false;
  private failures = 0;
  private retryTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    const { ws } = this;
    ws.statusChanged.subscribe((status) => {
      if (status === 'reconnecting' || status === 'closing') this.openGap();
    });
    ws.socketErrorSubject.subscribe(() => void this.requestAuditoria());
    ws.roomsJoinedSubject.subscribe(() => this.catchUp());
    // A phone may have slept through everything without noticing that the connection was lost.
    inject(AppPlugin).stateChangedSubject.subscribe(({ isActive }) => {
      if (!isActive) return;
      this.openGap();
      this.catchUp();
    });
    this.auth.authenticationChanged.subscribe(() => this.startAfresh());
  }

  /** Start of the period that the next audit covers, by the server's clock. */
  get lastAuditTime(): string {
    return serverClock.at(this.complete);
  }

  /** Runs one audit, unless one is under way; what fails is asked for again, from the same moment on. */
  async requestAuditoria(): Promise<void> {
    if (this.requestInFlight || !this.auth.isAuthenticated) return;
    clearTimeout(this.retryTimer);
    this.requestInFlight = true;
    const { ws, user, buffer, gaps, lastAuditTime } = this;
    const { idreg } = user;
    const { isListening } = ws;
    const now = Date.now();
    const isOpening = this.isOpening && now - this.complete < ASKED_JUST_NOW_MS;
    // Those of another driver at this device wait for them.
    const own = buffer.data.filter(({ idProveedor }) => idProveedor === user.proveedor?.idreg);
    const tracking = user.trackingAllowed ? own : [];
    // What the channel brings in the meantime is newer than the answer.
    const heard = new Set<string>();
    const listening = ws.rowActionHeard.subscribe(({ entity, data }) => {
      for (const row of [data].flat()) heard.add(keyOf(entity, row));
    });
    try {
      const answer = await this.ask({ lastAuditTime, tracking, auditServicios: this.openTrips() });
      if (idreg !== user.idreg) return;
      buffer.data = buffer.data.filter((sample) => !tracking.includes(sample));
      this.complete = now;
      if (isListening) {
        this.closedGaps = gaps;
        this.isOpening = false;
      }
      this.failures = 0;
      this.replay(answer, heard);
      // What was asked for a moment ago isn't asked for twice at each start.
      if (isListening && !isOpening) this.tellUnknown();
    } catch {
      console.warn(UNSENT);
      this.failures++;
    } finally {
      listening.unsubscribe();
      this.requestInFlight = false;
      this.retryTimer = setTimeout(() => this.catchUp(), this.failures && retryDelay(this.failures));
    }
  }

  /** Once the channel brings everything again, one audit brings what it has missed. */
  private catchUp() {
    if (this.closedGaps < this.gaps && this.ws.isListening) void this.requestAuditoria();
  }

  private openGap() {
    // An earlier gap that is still open counts from its own beginning.
    if (this.closedGaps === this.gaps)
      this.complete = Math.max(this.complete, this.ws.heardAt - AUDIT_MARGIN_MS);
    this.isOpening = false;
    this.gaps++;
  }

  /** Whoever signs in loads everything anew. What happens between that and the line's opening nobody has told yet. */
  private startAfresh() {
    clearTimeout(this.retryTimer);
    this.closedGaps = this.gaps++;
    this.isOpening = true;
    this.failures = 0;
    this.complete = Date.now();
  }

  private ask(question: AuditRequest): Promise<AuditAnswer> {
    return answered(this.api.post<AuditAnswer>('auditoria', question));
  }

  /** Which trips the open screens show: all, some or none. */
  private openTrips(): boolean | number[] {
    if (TRIP_LISTS.some((selector) => this.activeComponents.find(selector))) return true;
    const ids = TRIP_RECORDS.flatMap((selector) => this.activeComponents.filter<TripScreen>(selector))
      .map(({ row, servicio }) => (row ?? servicio)?.idreg)
      .filter((idreg): idreg is number => typeof idreg === 'number');
    return ids.length ? [...new Set(ids)] : false;
  }

  private replay(answer: AuditAnswer, heard: ReadonlySet<string>) {
    const { servicios = [], notifiedUsers: notifications = [] } = answer;
    const data = servicios.filter((row) => !heard.has(keyOf(TRIPS, row)));
    this.ws.onRowAction({ action: 'auditoria', entity: TRIPS, data, notifications });
  }

  /** Of everything but trips the server can't say what has happened in the gap that has just been closed. */
  private tellUnknown() {
    for (const entity of this.ws.rowActionEntities) {
      if (entity !== TRIPS)
        this.ws.onRowAction({ action: 'auditoria', entity, data: [], isIncomplete: true });
    }
  }
}
