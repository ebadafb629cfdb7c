/*
 * Turns moves of the device, heartbeats and changes of the app, driver or taxi into tracking
 * samples. Permission checks lead to start(), which sets trackingStarted, runs the native watcher
 * and the heartbeat and asks for a first position; stop() undoes this. Moves and heartbeats meet
 * in nextTracking(), which emits a sample while the channel is connected and otherwise flattens it
 * into the HTTP buffer. Samples are built from lastLocation and the current user, so none exists
 * before a valid position and a taxi are known. Red button presses travel apart, in a queue that
 * is emptied into the channel.
 */
import { inject, Injectable, NgZone } from '@angular/core';
import type { TrackingSettings } from '@app/configuracion/settings/settings.model';
import { VehiculosService } from '@app/vehiculos/vehiculos.service';
import { ApiUserStore } from '@core/api/api-user-store';
import { BlobService } from '@core/api/blob.service';
import { AuthService } from '@core/auth/auth.service';
import { changesState, ownDriver } from '@core/auth/driver-state';
import { UserService } from '@core/auth/user.service';
import { CONDUCTOR_DISPONIBLE } from '@core/constants/drivers';
import { CAB_DEVICE_AUTOCAB } from '@core/constants/vehicles';
import { AppPlugin } from '@core/plugins/app.plugin';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { GeolocationPlugin, type GeoPosition } from '@core/plugins/geolocation.plugin';
import type {
  ChannelDriverState,
  ChannelPosition,
  RedButtonPressedPayload,
  TrackingNotified,
  TrackingSample,
} from '@core/realtime/channel-contract';
import { TrackingBuffer, type TrackingBufferSample } from '@core/realtime/tracking-buffer';
import { WebsocketService } from '@core/realtime/websocket.service';
import { secondText } from '@core/util/timestamp';
import { uuid } from '@core/util/uuid';
import { filter, merge } from 'rxjs';

/** As the taxi's own device tells it. */
type RedButton = Pick<RedButtonPressedPayload, 'eventId' | 'occurredAt'> & { model: number };

/** Metres that a driver moves before it is told, unless the fleet says otherwise. */
const DISTANCE = 5;
const NAME = 'TrackingService';

/**
 * Tells the server where the signed-in driver is and what they do: at every move, and after a while without one. What
 * the channel can't take waits for the audit.
 */
@Injectable({ providedIn: 'root' })
export class TrackingService {
  private readonly user = inject(UserService);
  private readonly ws = inject(WebsocketService);
  private readonly geolocation = inject(GeolocationPlugin);
  private readonly app = inject(AppPlugin);
  private readonly device = inject(DevicePlugin);
  private readonly vehiculos = inject(VehiculosService);
  private readonly buffer = inject(TrackingBuffer);
  private readonly zone = inject(NgZone);

  /**
   * Awaiting steps such as startNativeWatcher() read this again afterwards, because stop() may
   * have cleared it meanwhile.
   */
  trackingStarted = false;
  lastLocation?: ChannelPosition;
  permissionsChecked = false;
  trackingSettings?: TrackingSettings;

  private heartbeat?: ReturnType<typeof setInterval>;
  /** The taxi that the driver is known to have; undefined until the device may be asked where it is. */
  private idVehiculo?: number | null;
  /** Nobody may miss these: they wait for the channel. */
  private presses: RedButtonPressedPayload[] = [];

  constructor() {
    const { user, ws, vehiculos } = this;
    // A running interval keeps the period it was made with, so new settings take effect by
    // restarting it; while tracking is stopped this merely clears the timer.
    void inject(BlobService).follow<TrackingSettings>('trackingSettings', (settings) => {
      this.trackingSettings = settings;
      this.startHeartbeat();
    });
    user.devicePermissionsChecking
      .pipe(filter(({ name }) => name === 'geolocation'))
      .subscribe(({ callback }) => void this.checkPermissions(callback));
    // From here idVehiculo is a number or null, no longer undefined, which lets onUserUpdated()
    // react to a change of taxi.
    user.devicePermissionsChecked.subscribe(() => {
      this.idVehiculo = user.proveedor?.idVehiculo ?? null;
      void this.startIfAllowed();
    });
    inject(ApiUserStore).userUpdated.subscribe(() => this.onUserUpdated());
    // Both the right to track and the heartbeat period hang on the driver's state, so a change
    // restarts tracking; start() then refuses whoever is fueraServicio.
    merge(user.estadoConductorChangedSubject, ws.conductorCambioEstadoSubject).subscribe(() => {
      if (!this.permissionsChecked) return;
      this.stop();
      this.start();
    });
    inject(AuthService).authenticationChanged.subscribe(({ isAuthenticated }) => {
      if (!isAuthenticated) this.forget();
    });
    this.geolocation.backgroundGeolocationSubject.subscribe((position) => void this.onMoved(position));
    this.app.stateChangedSubject.subscribe(({ isActive }) => void this.onAppStateChanged(isActive));
    // Lights and connection are told with the last known position, in the foreground alone, and
    // straight to the channel without the buffer.
    vehiculos.CabStatusInfoChangedSubject.subscribe((devices) => {
      user.estadoDispositivo = vehiculos.resolveEstadoDispositivo(devices);
      void this.app.isActive.then((isActive) => isActive && this.emitTracking());
    });
    vehiculos.redButtonPressedSubject.subscribe((press) => void this.onRedButtonPressed(press));
    ws.roomsJoinedSubject.subscribe(() => {
      this.sendPresses();
      // Who begins before there is a channel isn't seen a minute later.
      if (this.trackingStarted) void this.nextTracking();
    });
    ws.trackingNotifiedSubject.subscribe((sample) => this.onTrackingNotified(sample));
  }

  get isWsConnected(): boolean {
    return this.ws.status === 'connected';
  }

  /** Seconds between two samples of somebody who doesn't move. */
  get heartbeatPeriod(): number | undefined {
    // With normal 60 and servicioEnCurso 20, an available driver gives 60 and anyone else 20;
    // before the settings arrive it is undefined and no heartbeat runs.
    const { normal, servicioEnCurso } = this.trackingSettings?.intervalo ?? {};
    return this.user.proveedor?.disponible === CONDUCTOR_DISPONIBLE ? normal : servicioEnCurso;
  }

  async checkPermissions(callback: () => void): Promise<void> {
    await this.user.checkLocationPermissions();
    callback();
    this.permissionsChecked = true;
  }

  private async startIfAllowed() {
    if (!this.user.trackingAllowed || !(await this.user.checkLocationPermissions())) return;
    this.permissionsChecked = true;
    this.start();
  }

  /** Whoever gets a taxi, from whomever, is seen in it at once. */
  private onUserUpdated() {
    const idVehiculo = this.user.proveedor?.idVehiculo ?? null;
    // From null to 12 or from 12 to 15 tracking restarts; 12 to 12 changes nothing, and undefined
    // means that the permissions of the device are still open.
    if (this.idVehiculo === undefined || this.idVehiculo === idVehiculo) return;
    this.idVehiculo = idVehiculo;
    this.stop();
    void this.startIfAllowed();
  }

  start(): void {
    this.stopHeartbeat();
    const { user } = this;
    // Returning here leaves trackingStarted as it was, so a restart has to call stop() first for a
    // driver who went off duty.
    if (!user.trackingAllowed || user.proveedor?.fueraServicio) return;
    this.trackingStarted = true;
    void this.startNativeWatcher();
    this.startHeartbeat();
    void this.nextTracking({ forceLocation: true });
  }

  stop(): void {
    // Read before it is cleared, so that the plugin is told to stop just when something had been
    // started.
    const wasStarted = this.trackingStarted;
    this.trackingStarted = false;
    this.stopHeartbeat();
    if (wasStarted) void this.geolocation.stopBackgroundGeolocation();
  }

  /** The next driver at this device is somewhere else, and presses their own button. */
  private forget() {
    this.stop();
    this.permissionsChecked = false;
    // With undefined, updates of the user are ignored until the device permissions have been
    // checked for the next driver.
    this.idVehiculo = this.lastLocation = undefined;
    this.presses = [];
  }

  /**
   * A move restarts the interval, so it counts from the last move: with a period of 60, a move at
   * second 50 puts the next beat at 110. A period of 0 or undefined gives no heartbeat.
   */
  startHeartbeat(): void {
    this.stopHeartbeat();
    const { heartbeatPeriod } = this;
    if (!this.trackingStarted || !heartbeatPeriod) return;
    // Inside the Angular zone each beat would set off change detection.
    this.zone.runOutsideAngular(() => {
      this.heartbeat = setInterval(() => void this.nextTracking(), heartbeatPeriod * 1000);
    });
  }
  stopHeartbeat(): void {
    clearInterval(this.heartbeat);
  }

  async startNativeWatcher(background?: boolean): Promise<void> {
    if (!this.trackingStarted) return;
    const isAsleep = background ?? !(await this.app.isActive);
    const config = this.user.proveedor?.empresa?.flota?.['config'] as Record<string, unknown> | undefined;
    const own = config?.['metrosDistanciaGeolocalizacion'];
    // A fleet's 0 counts as a distance; -1, NaN or the text '10' fall back to DISTANCE, 5.
    const distance = typeof own === 'number' && own >= 0 && Number.isFinite(own) ? own : DISTANCE;
    if (this.trackingStarted) await this.geolocation.startBackgroundGeolocation(distance, isAsleep);
  }

  private async onMoved(position?: GeoPosition) {
    // The position is kept before the Android check below, so lastLocation stays current even when
    // this method sends nothing.
    if (!this.trackingStarted || !this.keepLocation(position)) return;
    // There the device's own service publishes meanwhile.
    if ((await this.device.isAndroid) && !(await this.app.isActive)) return;
    this.startHeartbeat();
    await this.nextTracking();
  }

  private keepLocation(position?: GeoPosition): boolean {
    const { latitude: lat, longitude: lng } = position?.coords ?? {};
    // Latitude 90 passes and 91 doesn't; a missing position has undefined coordinates and fails as
    // well, leaving the earlier location in place.
    if (!isWithin(lat, 90) || !isWithin(lng, 180)) return false;
    this.lastLocation = { lat, lng };
    ownDriver.missingCoords = false;
    return true;
  }

  /** Tells one position, a fresh one if asked to; without channel it is kept for later. */
  async nextTracking({ forceLocation = false } = {}): Promise<void> {
    const { user } = this;
    if (!user.trackingAllowed || !user.proveedor) return;
    if (forceLocation) {
      try {
        const options = { enableHighAccuracy: true, maximumAge: 0 };
        // Without a valid fresh position nothing is told, rather than the old one.
        if (!this.keepLocation(await this.geolocation.getCurrentPosition(options, NAME))) return;
      } catch {
        console.warn(`${NAME}: no s'ha pogut obtenir la ubicació per publicar el tracking immediat.`);
        return;
      }
    }
    // Signing out doesn't wait for a position.
    if (!user.trackingAllowed) return;
    if (this.isWsConnected) return this.emitTracking();
    const sample = this.buildTrackingData();
    if (sample) this.bufferFallbackTracking(flat(sample));
  }

  emitTracking(): void {
    const sample = this.buildTrackingData();
    if (sample) this.ws.emitTrackingData(sample);
  }

  buildTrackingData(): TrackingSample | undefined {
    // Each call makes a new sampleId and stamps the present time, so a sample describes the moment
    // it is built, even when its location is older.
    const { lastLocation: location, user } = this;
    const { proveedor, estadoDispositivo } = user;
    if (!location || !proveedor?.idVehiculo) return undefined;
    const { idreg, idVehiculo, fueraServicio, fueraTurno, disponible } = proveedor;
    return {
      sampleId: uuid(),
      occurredAt: new Date().toISOString(),
      idProveedor: idreg,
      idVehiculo,
      estado: { fueraServicio, fueraTurno, disponible } as ChannelDriverState,
      dispositivo: {
        dispositivoConectado: !!estadoDispositivo?.dispositivoConectado,
        luzEncendida: !!estadoDispositivo?.luzEncendida,
      },
      location,
      background: this.isAsleep,
    };
  }

  /** As the device last said; elsewhere than on telephones nobody says it. */
  private isAsleep = false;

  bufferFallbackTracking(sample: TrackingBufferSample): void {
    const { buffer } = this;
    // With maxLength 3 and a, b, c waiting, d pushes a out and leaves b, c, d: the latest samples
    // survive a long time without channel.
    if (buffer.data.length >= buffer.maxLength) {
      buffer.data.shift();
      console.warn(`${NAME}: s'ha descartat la mostra de tracking més antiga perquè el buffer HTTP és ple.`);
    }
    buffer.data.push(sample);
  }

  private async onAppStateChanged(isActive: boolean) {
    // Set ahead of the guard, so that samples built later carry the right background flag even if
    // tracking isn't allowed yet.
    this.isAsleep = !isActive;
    const { user, vehiculos } = this;
    if (!user.isAuthenticated || !user.isFlota || !this.permissionsChecked || !user.trackingAllowed) return;
    const isAndroid = await this.device.isAndroid;
    if (isAndroid && isActive) await vehiculos.stopBackgroundSicronization();
    if (isAndroid && !isActive) {
      this.stopHeartbeat();
      const { normal = 0, servicioEnCurso = 0 } = this.trackingSettings?.intervalo ?? {};
      await vehiculos.startBackgroundSicronization({ normal, servicioEnCurso });
    }
    // The watcher is started anew in both directions, because it takes the sleeping state as an
    // argument.
    await this.startNativeWatcher(!isActive);
    // An Android device that falls asleep ends here with its heartbeat stopped; other devices go
    // on with theirs.
    if (isAndroid && !isActive) return;
    this.startHeartbeat();
    await this.nextTracking();
  }

  /** The server may know better what the driver does. */
  private onTrackingNotified({ idProveedor, estado }: TrackingNotified) {
    const { user } = this;
    const { proveedor } = user;
    if (!estado || !user.esConductor || proveedor?.idreg !== idProveedor) return;
    if (changesState(proveedor, estado)) {
      this.zone.run(() => void user.storeProveedor({ ...estado }));
    }
  }

  // The red button

  private async onRedButtonPressed({ eventId, occurredAt, model }: RedButton) {
    const { idreg, idVehiculo } = this.user.proveedor ?? {};
    if (!idreg || !idVehiculo || !(await this.app.isActive)) return;
    this.presses.push({
      eventId,
      occurredAt,
      idProveedor: idreg,
      idVehiculo,
      ...(this.lastLocation && { location: this.lastLocation }),
      background: false,
      ...(model === CAB_DEVICE_AUTOCAB && { source: 'autocab' }),
    });
    this.sendPresses();
    // Where one was seen last may be far away, above all from whoever has gone off duty there.
    await this.nextTracking({ forceLocation: true });
  }

  private sendPresses() {
    // Without channel the queue stays whole; splice(0) empties it before emitting, so a second
    // call finds nothing to send twice.
    if (!this.ws.wsConnected) return;
    for (const press of this.presses.splice(0)) this.ws.emitRedButtonPressed(press);
  }
}

const isWithin = (value: unknown, most: number): value is number =>
  typeof value === 'number' && Math.abs(value) <= most;

/** As the audit delivers it. */
function flat({
  location,
  estado,
  dispositivo,
  background: _,
  ...sample
}: TrackingSample): TrackingBufferSample {
  // background is left out of the flat form, and the parts of location, estado and dispositivo
  // become fields beside sampleId.
  const time = secondText(new Date(sample.occurredAt));
  return { ...sample, ...location, time, ...estado, ...dispositivo };
}
