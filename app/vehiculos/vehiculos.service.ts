import { inject, Injectable } from '@angular/core';
import { answered } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import { AuthService } from '@core/auth/auth.service';
import { ALERTA_TIPO_57 } from '@core/constants/notifications';
import { NotificationsService } from '@core/realtime/notifications.service';
import { rowActionsFor } from '@core/realtime/row-actions';
import { untilAnswered } from '@core/api/until-answered';
import { WebsocketService } from '@core/realtime/websocket.service';
import { catchError, defaultIfEmpty, firstValueFrom } from 'rxjs';
import { VehiculoDispositivos } from './vehiculo-dispositivos';
import type { Vehiculo, VehiculoDispositivo } from './vehiculo.model';
import { vehiculosSchema } from './vehiculos.schema';

const CALL_CENTER = '/call-center';
/** How long the application has to sleep before the telephone speaks for it. */
const ASLEEP_AFTER_MS = 2_000;

/** Vehicles, and the devices in the one that is driven. */
@Injectable({ providedIn: 'root' })
export class VehiculosService extends VehiculoDispositivos {
  override readonly schema = vehiculosSchema;
  private starting?: ReturnType<typeof setTimeout>;

  /** Somebody has pressed the red button: whoever looks after the fleet goes to the driver. */
  readonly notificaciones = inject(NotificationsService).own({
    types: [ALERTA_TIPO_57],
    options: { isAlarm: true, toastDuration: 30 },
    open: async ({ idProveedor }) => {
      const { isStaff, isCallCenter } = this.user;
      if (!isStaff) return false;
      const { SituacionFlotaService } = await import('@app/situacion-flota/situacion-flota.service');
      const path = isCallCenter ? CALL_CENTER : undefined;
      return this.injector.get(SituacionFlotaService).showOnMap(Number(idProveedor), path);
    },
    attend: true,
  });

  constructor() {
    super();
    const { admission } = inject(AuthService);
    const drivers = rowActionsFor(
      admission,
      () => this.user.esConductor,
      inject(WebsocketService),
      'proveedores',
    );
    const subscription = drivers.subscribe(({ data, isIncomplete }) => {
      if (isIncomplete) void untilAnswered(this, () => this.catchUp());
      const own = [data].flat().find(({ idreg }) => idreg === this.user.proveedor?.idreg);
      if (own) void this.takeRecord(own);
    });
    this.subscriptions.push(subscription);
  }

  /** After a gap of the line nobody tells again what the office has changed meanwhile. */
  private async catchUp(): Promise<void> {
    const stored = await this.user.catchUpWithConductor();
    if (stored) await this.driveOther(Number(stored.idVehiculo) || null);
  }

  /** What the office has changed of the driver: all of it goes back with the next choice of a taxi. */
  private async takeRecord({ idVehiculo, ...told }: Record<string, unknown>): Promise<void> {
    // The state has news of its own, which are there before these.
    for (const name of ['fueraServicio', 'fueraTurno', 'disponible']) delete told[name];
    await this.user.storeProveedor(told);
    if (idVehiculo !== undefined) await this.driveOther(Number(idVehiculo) || null);
    // Left out, it may be empty.
    else if (this.user.proveedor?.idVehiculo) await untilAnswered(this, () => this.catchUp());
  }

  /** The office has given the driver another taxi: the own screen shows it, and speaks with its devices. */
  private async driveOther(idVehiculo: number | null): Promise<void> {
    if (idVehiculo === (this.user.proveedor?.idVehiculo ?? null)) return;
    await this.user.storeProveedor({ idVehiculo, vehiculo: null });
    if (!idVehiculo) return;
    const isDriven = () => this.user.proveedor?.idVehiculo === idVehiculo;
    const address = `vehiculo?id=${idVehiculo}&rel=atributosVehiculo{idAtributosVehiculo}`;
    const vehiculo = await untilAnswered(this, () => answered(this.api.get<Vehiculo>(address)), isDriven);
    if (!vehiculo || !isDriven()) return;
    try {
      const dispositivos = await this.requestDispositivosVehiculo(idVehiculo);
      if (!isDriven()) return;
      await this.user.storeProveedor({ vehiculo: { ...vehiculo, dispositivos } });
      await this.emparejarDispositivos();
    } catch (error) {
      console.warn('VehiculosService: the new taxi is shown at the next sign-in =>', error);
    }
  }

  async requestDispositivosVehiculo(idVehiculo: number): Promise<VehiculoDispositivo[]> {
    const request = this.api.post<VehiculoDispositivo[] | null>('search/vehiculosDispositivos', [
      'idVehiculo',
      '=',
      idVehiculo,
    ]);
    const failed = (error: unknown) =>
      this.alertError({ error, message: 'vehiculos.dispositivosError', emitError: false });
    return (await firstValueFrom(request.pipe(catchError(failed), defaultIfEmpty(null)))) || [];
  }

  // The telephone tells where the taxi is while the application sleeps

  /** How often, in seconds: between trips, and during one. */
  async startBackgroundSicronization(every: { normal: number; servicioEnCurso: number }): Promise<void> {
    const user = await this.user.get();
    if (!user) return;
    const {
      blobs: _b,
      pins: _p,
      userSettings: _s,
      permissions: _r,
      ...own
    } = this.clone(user) as unknown as Record<string, unknown>;
    const { ws } = AppConfig;
    const normal = every.normal * 1_000;
    this.cab.websocket.configure({
      url: ws.local ? ws.urlLocal : ws.url,
      path: ws.local ? '/socket.io' : ws.path,
      query: `EIO=4&transport=polling&idreg=${user.idreg}&idAbstractRole=${own['idAbstractRole']}`,
      user: own,
      autoTracking: true,
      trackingOnLocationChanged: true,
      devices: this.buildCabStatusInfo(),
      trackingIntervalMs: normal,
      trackingAvailableIntervalMs: normal,
      trackingBusyIntervalMs: every.servicioEnCurso * 1_000,
      transports: ['polling'],
      startTrackingEvent: 'startTracking',
    });
    clearTimeout(this.starting);
    this.starting = setTimeout(() => {
      this.cab.websocket.start().catch((error: unknown) => this.debug && console.warn(error));
    }, ASLEEP_AFTER_MS);
  }

  async stopBackgroundSicronization(): Promise<void> {
    await this.endBackground();
    await this.syncActiveDevices(this.own);
  }

  private async endBackground() {
    clearTimeout(this.starting);
    await this.cab.websocket.stop();
  }

  /** Nobody is followed after they have signed out. */
  override async stopDispositivosNadius(): Promise<void> {
    await this.endBackground().catch((error: unknown) => this.debug && console.warn(error));
    await super.stopDispositivosNadius();
  }
}
