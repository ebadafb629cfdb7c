import { Component, inject, ViewChild } from '@angular/core';
import { MapComponent } from '@app/mapas/shared/map.component';
import { AbstractComponent } from '@core/base/abstract-component';
import {
  ALERTA_SERVICIO_LLEGANDO,
  ALERTA_TIPO_16,
  ALERTA_TIPO_17,
  ALERTA_TIPO_21,
} from '@core/constants/notifications';
import { SERVICIO_REALIZADO } from '@core/constants/trips';
import { PageHeader } from '@core/pages/header/page-header.component';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import type { TrackingNotified } from '@core/realtime/channel-contract';
import { NotificationsService } from '@core/realtime/notifications.service';
import { type CachedNotification, isAbout, typeOf } from '@core/realtime/notification-data';
import { rowActionsOf } from '@core/realtime/row-actions';
import { untilAnswered } from '@core/api/until-answered';
import { WebsocketService } from '@core/realtime/websocket.service';
import { fullName } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import { IonButton, IonContent, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { isAnnulled } from '../reglas/payments';
import type { Prestacion, Servicio } from '../servicio.model';
import { TripFeed } from '../reglas/trip-feed';
import { ServiciosService } from '../servicios.service';
import { Marcador } from './marker';

/** How long a driver may take to be heard of. */
const FIRST_SIGN_WITHIN_MS = 15_000;
const ZOOM = 16;
/** The question whether to go on waiting for one. */
const QUESTION = 'no-sign-of-driver';
/** What is said of a taxi to wait for. */
const WAITS = [ALERTA_SERVICIO_LLEGANDO, ALERTA_TIPO_16];
/** What ends the wait for a taxi. */
const ENDS = [ALERTA_TIPO_17, ALERTA_TIPO_21];

/** Follows the drivers of one trip while they come to the pickup. */
@Component({
  selector: 'app-servicio-tracking',
  imports: [IonButton, IonContent, IonIcon, IonSpinner, MapComponent, PageHeader, TranslatePipe],
  styleUrl: '../../mapas/shared/map-page.css',
  templateUrl: './servicio-tracking.page.html',
})
export class ServicioTrackingPage extends AbstractComponent {
  @ViewChild(MapComponent) map!: MapComponent;

  servicio?: Servicio;
  /** Nobody has been heard of yet. */
  isWaiting = false;
  /** By driver, in the order in which they were first heard of. */
  readonly conductores = new Map<number, Marcador>();
  usuario?: Marcador;

  private readonly servicios = inject(ServiciosService);
  private readonly ws = inject(WebsocketService);
  private readonly geolocation = inject(GeolocationPlugin);
  private readonly notifications = inject(NotificationsService);
  private timer?: ReturnType<typeof setTimeout>;
  private watch?: Promise<string | undefined>;
  /** Where everybody was last, which may be known before there is a map. */
  private readonly positions = new Map<number, google.maps.LatLngLiteral>();
  /** How to stop following each driver. */
  private readonly followed = new Map<number, () => void>();
  private currentPosition?: google.maps.LatLngLiteral;

  private get id(): number {
    return Number(this.route.snapshot.params['idServicio']);
  }
  /** Whoever was to drive a vehicle that was called off drives for others by now. */
  get prestaciones(): readonly Prestacion[] {
    return this.servicio?.prestaciones?.filter((one) => !isAnnulled(one)) ?? [];
  }
  /** Until the only taxi of the trip is there. */
  get timeLeft(): string | undefined {
    const [only, other] = this.prestaciones;
    return only && !other ? this.servicios.countdown(only) : undefined;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.notifications.notificationReceivedSubject, (one) => this.notificationReceived(one));
    this.follow(rowActionsOf(this.ws, 'servicios'), ({ data }) => {
      this.feed.hear([data].flat().filter(({ idreg }) => idreg === this.id) as unknown as Servicio[]);
    });
    this.follow(this.theme.changed, () => this.drawAll());
    this.notifications.settleMandatory(true, (one) => WAITS.includes(typeOf(one)) && this.isOurs(one));
    this.startInitialLoader();
    void this.load();
    this.watch = this.geolocation
      .watchPosition({ enableHighAccuracy: true }, (position) => {
        if (position) this.zone.run(() => this.moveUser(position.coords));
      })
      // Without a position of their own, users still see the taxi.
      .catch(goOnWith());
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.hasEntered = true;
    this.leaveWhenOver();
  }
  private hasEntered = false;

  /** Called off, or over, maybe before its news was read: the page below says what has become of it. */
  private leaveWhenOver(): boolean {
    const isOver = !!this.servicio && this.servicio.estado >= SERVICIO_REALIZADO;
    if (isOver && this.hasEntered) void this.close();
    return isOver;
  }

  override ngOnDestroy(): void {
    void this.watch?.then((id) => (id === undefined ? undefined : this.geolocation.clearWatch({ id })));
    for (const stop of this.followed.values()) stop();
    super.ngOnDestroy();
  }

  private get drivers(): Set<number> {
    return new Set(this.prestaciones.flatMap(({ idProveedor }) => idProveedor ?? []));
  }

  private async load(): Promise<void> {
    const { servicios, id } = this;
    const known = this.takeFrom(servicios, 'preloadedRow') as Servicio | null | undefined;
    if (known?.idreg === id) this.servicio ??= known;
    // Whoever opens the map as the line falls has the trip once it is back. The wait ends in its question.
    const read = () => servicios.getServicio(id);
    const servicio = await untilAnswered(this, read, () => !this.servicio);
    // What has been told in the meantime is newer.
    this.servicio ??= servicio;
    if (!this.servicio || this.destroyed || this.leaveWhenOver()) return;
    servicios.checkLlegandoRemainingTime(this.servicio);
    this.follow(this.ws.trackingNotifiedSubject, (sample) => this.onTrackingNotified(sample));
    this.followDrivers();
  }

  private readonly feed = new TripFeed({
    known: () => this.servicio,
    read: (id) => untilAnswered(this, () => this.servicios.getServicio(id)),
    take: ([changed]) => !this.destroyed && this.onTripChanged(changed),
  });

  /** Somebody else may come now: the client looks out for the taxi that is really on its way. */
  private onTripChanged(changed: Servicio): void {
    this.servicios.checkLlegandoRemainingTime(changed);
    this.servicio = changed;
    if (this.leaveWhenOver()) return;
    const now = this.drivers;
    for (const id of [...this.followed.keys()]) if (!now.has(id)) this.forget(id);
    this.followDrivers();
    if (now.size && !this.positions.size && !this.isWaiting && !this.isAsking) this.startInitialLoader();
  }

  private forget(id: number): void {
    this.followed.get(id)?.();
    this.followed.delete(id);
    this.positions.delete(id);
    this.conductores.get(id)?.remove();
    this.conductores.delete(id);
  }

  /** Whoever hasn't set out yet can't be followed: asked for again with each step of the trip. */
  private followDrivers() {
    for (const id of this.drivers) {
      if (this.positions.has(id)) continue;
      this.followed.get(id)?.();
      const stop = this.ws.subscribeTracking(id, (samples) =>
        samples.forEach((sample) => this.onTrackingNotified(sample)),
      );
      this.followed.set(id, stop);
    }
  }

  /** Comes outside the zone: a car that moves is no reason to check the page. */
  onTrackingNotified({ idProveedor, location }: TrackingNotified): void {
    if (!location || this.destroyed || !this.drivers.has(idProveedor)) return;
    if (this.isWaiting) this.zone.run(() => this.clearInitialLoader());
    // Whoever is being asked about it sees the taxi now.
    else if (!this.positions.size) this.alertCtrl.dismiss(undefined, 'seen', QUESTION).catch(() => false);
    const position = { lat: location.lat, lng: location.lng };
    this.positions.set(idProveedor, position);
    const marker = this.conductores.get(idProveedor);
    if (marker) marker.position = position;
    else this.zone.run(() => this.drawAll());
  }

  private moveUser({ latitude: lat, longitude: lng }: { latitude: number; longitude: number }) {
    this.currentPosition = { lat, lng };
    if (this.usuario) this.usuario.position = this.currentPosition;
    else this.drawAll();
  }

  /** Whoever has a position and no marker gets one, as soon as there is a map; all take the theme's pictures. */
  drawAll(): void {
    const { map, currentPosition, positions, conductores } = this;
    if (!map?.googleMap) return;
    for (const [id, position] of positions) {
      if (conductores.has(id)) continue;
      const { user, alias } = this.prestaciones.find((one) => one.idProveedor === id)?.proveedor ?? {};
      const marker = new Marcador(map, 'car-sport', position, { name: fullName(user), alias });
      // Who has no position of their own would look at an empty map.
      if (!conductores.size && !currentPosition) marker.center(ZOOM);
      conductores.set(id, marker);
    }
    if (currentPosition && !this.usuario) {
      this.usuario = new Marcador(map, 'recogida', currentPosition);
      this.usuario.center(ZOOM);
    }
    for (const marker of [...conductores.values(), this.usuario]) marker?.draw(this.theme.mode);
  }

  followConductor(): void {
    const [first] = this.conductores.values();
    first?.center(ZOOM, 2);
  }
  geoLocalizame(): void {
    this.usuario?.center(ZOOM);
  }

  /** Whether to wait any longer. */
  private isAsking = false;

  private startInitialLoader() {
    this.isWaiting = true;
    this.timer = this.later(FIRST_SIGN_WITHIN_MS, () => void this.askToWait());
  }
  private clearInitialLoader() {
    this.isWaiting = false;
    clearTimeout(this.timer);
  }
  private async askToWait() {
    this.clearInitialLoader();
    const message = 'servicio.trackingConductorNoDisponible';
    const isWanted = () => !this.destroyed && !this.positions.size;
    const question = { id: QUESTION, header: 'common.Atencion', message, YesNo: true, isWanted };
    this.isAsking = true;
    const goesOn = await this.showAlert(question);
    this.isAsking = false;
    if (!isWanted()) return;
    if (goesOn) this.startInitialLoader();
    else await this.close();
  }

  private isOurs(notification: CachedNotification): boolean {
    return isAbout(notification, 'idServicio', this.id);
  }

  private notificationReceived(notification: CachedNotification) {
    const isShown = this.router.url === `/servicio/${this.id}/tracking`;
    if (!isShown || !this.isOurs(notification)) return;
    const type = typeOf(notification);
    // Another taxi comes instead: one looks out for it already.
    if (WAITS.includes(type)) void this.notifications.markAsAttended(notification);
    if (ENDS.includes(type)) void this.close();
  }
}
