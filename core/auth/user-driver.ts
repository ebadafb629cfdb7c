import { CONDUCTOR_OCUPADO } from '@core/constants/drivers';
import { PRESTACION_ACEPTADA, PRESTACION_REALIZADA } from '@core/constants/trips';
import { goOnWith } from '@core/util/told';
import { firstValueFrom, Subject } from 'rxjs';
import { answered } from '../api/api-error';
import { showOverlay } from '../base/show-overlay';
import { windowOf } from '../base/windows';
import { deepAssign } from '../util/deep';
import { fullName } from '../util/text';
import { serverClock } from '../util/server-clock';
import {
  changesState,
  estadoDisponibilidadColor,
  estadoIcon,
  ownDriver,
  type EstadoConductor,
  type EstadoDispositivo,
} from './driver-state';
import { inShift, type ShiftTimes } from './shifts';
import type { UserProveedor } from './signed-in-user';
import { UserAdmission } from './user-admission';

export interface EstadoConductorChangedEvent {
  idProveedor: number;
  /** Only what was sent. */
  estado: Partial<EstadoConductor>;
}

interface AcceptedTrip {
  servicio: { recogida: string; cliente?: AcceptedFor | null };
}
interface AcceptedFor {
  user?: { nombre?: string; apellidos?: string } | null;
  empresa?: { razonSocial?: string } | null;
}

const HOUR_MS = 3_600_000;
/** Trips that a driver has accepted for later than this can still be given to another one. */
const SOON_MS = 3 * HOUR_MS;
const ACCEPTED =
  'servicio(recogida),[cliente{idCliente}(idUser,idEmpresa),[user{cliente.idUser}(nombre,apellidos),empresa{cliente.idEmpresa}(razonSocial)]]';
const clientOf = (cliente: AcceptedFor | null | undefined) =>
  cliente?.empresa?.razonSocial || fullName(cliente?.user);

const STATE_FIELDS = ['fueraServicio', 'fueraTurno', 'disponible'] as const;

function stateOf(values: Partial<UserProveedor>): Partial<EstadoConductor> {
  return Object.fromEntries(
    STATE_FIELDS.flatMap((name) => (values[name] === undefined ? [] : [[name, values[name]]])),
  );
}

/** The working state of the signed-in driver: the back-end keeps it, the user record mirrors it. */
export abstract class UserDriver extends UserAdmission {
  readonly estadoConductorChangedSubject = new Subject<EstadoConductorChangedEvent>();
  /** The taxi's own device, as last heard of. */
  estadoDispositivo?: EstadoDispositivo;

  get conductorIcon(): string {
    return estadoIcon(this.proveedor, ownDriver.missingCoords);
  }
  get conductorDisponibilidadColor(): string {
    return estadoDisponibilidadColor(this.proveedor, this.estadoDispositivo);
  }
  get trackingAllowed(): boolean {
    return this.isAuthenticated && !!this.esConductor && !!this.proveedor?.idVehiculo;
  }

  estaEnTurno(turnos: readonly ShiftTimes[] = []): boolean {
    return inShift(turnos, serverClock.now());
  }

  /** A driver with a trip in progress is taken to it; any other one chooses a state. */
  async selectUserEstadoConductor(event: Event): Promise<void> {
    const driver = this.proveedor;
    if (!driver) return;
    const running = await this.requestServiciosEnCurso();
    // Whoever may carry a passenger isn't offered to go home.
    if (!running) return;
    if (running.length) {
      await this.navigate(['servicio', running[0].idServicio]);
      return;
    }
    const former = stateOf(driver) as EstadoConductor;
    const chosen = await this.selectEstadoConductor(event, former).catch(goOnWith());
    if (chosen && (await this.mayGoOut(driver.idreg, former, chosen)))
      await this.updateProveedor({ ...chosen });
  }

  /** Fails without a value when the popover closes without a choice. */
  async selectEstadoConductor(event: Event, initializeEstado: EstadoConductor): Promise<EstadoConductor> {
    const chosen = await showOverlay<EstadoConductor>(this, 'estado-conductor', async () => {
      return this.popoverCtrl.create({
        component: await windowOf(this, 'driver-state'),
        componentProps: { initializeEstado },
        cssClass: 'estados-conductor-popover',
        translucent: false,
        event,
      });
    });
    return chosen ?? Promise.reject(undefined);
  }

  /** Whoever goes out of service is asked about the trips that wait for this driver soon. */
  async mayGoOut(idProveedor: number, former: EstadoConductor, chosen: EstadoConductor): Promise<boolean> {
    if (!chosen.fueraServicio || former.fueraServicio) return true;
    try {
      const waiting = await this.requestAceptados(idProveedor);
      if (!waiting.length) return true;
      const trips = waiting.map(
        ({ servicio }) => `${servicio.recogida.slice(11, 16)} ${clientOf(servicio.cliente)}`,
      );
      return await this.showAlert({
        header: 'estadoConductor.hasTrips',
        message: 'estadoConductor.goOutAnyway',
        interpolateMessage: { trips: trips.join(', ') },
        YesNo: true,
        isRisky: true,
      });
    } catch {
      await this.showStateFailure();
      return false;
    }
  }

  private requestAceptados(idProveedor: number): Promise<AcceptedTrip[]> {
    const request = this.api.post<AcceptedTrip[]>(
      `search/prestaciones?fields=idServicio&rel=${ACCEPTED}&orderBy=servicio.recogida`,
      {
        AND: [
          ['idProveedor', '=', idProveedor],
          ['estado', '=', PRESTACION_ACEPTADA],
          ['servicio.recogida', '>', serverClock.at(Date.now() - HOUR_MS)],
          ['servicio.recogida', '<', serverClock.at(Date.now() + SOON_MS)],
        ],
      },
    );
    return answered(request);
  }

  /** The driver's trips between setting out and being finished; nothing when nobody could say so. */
  async requestServiciosEnCurso(): Promise<{ idServicio: number }[] | undefined> {
    try {
      return await answered(
        this.api.post<{ idServicio: number }[]>('search/prestaciones?fields=idServicio', {
          AND: [
            ['idProveedor', '=', this.proveedor?.idreg ?? null],
            ['estado', '>', PRESTACION_ACEPTADA],
            ['estado', '<', PRESTACION_REALIZADA],
          ],
        }),
      );
    } catch {
      void this.showStateFailure();
      return undefined;
    }
  }

  /** Whoever carries a passenger is busy, whatever was chosen before. */
  async resolveServicioEnCurso(): Promise<void> {
    // Without a network nothing can be sent, either.
    if (!this.proveedor || !this.api.isConnected) return;
    if (!(await this.requestServiciosEnCurso())?.length) return;
    const { turnos } = this.proveedor;
    await this.updateProveedor({
      fueraServicio: false,
      disponible: CONDUCTOR_OCUPADO,
      // Who has no shifts says by hand whether he is on duty.
      ...(turnos?.length !== 0 && { fueraTurno: !this.estaEnTurno(turnos) }),
    });
  }

  /** Keeps the values and sends a change of state; after a failure it is what the back-end says. */
  async updateProveedor(values: Partial<UserProveedor>): Promise<void> {
    const driver = this.proveedor;
    if (!driver) return;
    const former = stateOf(driver);
    const estado = stateOf(values);
    const changed = changesState(driver, estado);
    await this.storeProveedor(values);
    if (!changed) return;
    try {
      await firstValueFrom(this.api.put(`estadoConductor?id=${driver.idreg}`, estado));
      this.estadoConductorChangedSubject.next({ idProveedor: driver.idreg, estado });
    } catch {
      if (this.proveedor?.idreg !== driver.idreg) return;
      // Only the answer may have got lost.
      const present = await this.requestConductor().catch(goOnWith());
      if (this.proveedor?.idreg !== driver.idreg) return;
      if (present && !changesState(present, estado)) {
        return this.estadoConductorChangedSubject.next({ idProveedor: driver.idreg, estado });
      }
      // What was chosen or heard of since then stays.
      const refused = STATE_FIELDS.filter(
        (name) => name in estado && this.proveedor?.[name] === estado[name],
      );
      const says = present ?? former;
      await this.storeProveedor(Object.fromEntries(refused.map((name) => [name, says[name]])));
      await this.showStateFailure();
    }
  }

  /** The driver's state and taxi as the back-end has them. */
  private async requestConductor(): Promise<Partial<UserProveedor> | undefined> {
    const request = this.api.post<Partial<UserProveedor>[]>(
      `search/proveedores?fields=idreg,idVehiculo,${STATE_FIELDS.join()}`,
      ['idreg', '=', this.proveedor?.idreg ?? null],
    );
    return (await answered(request))[0];
  }

  /** Takes over what may have been told while nobody heard it. */
  async catchUpWithConductor(): Promise<Partial<UserProveedor> | undefined> {
    const present = this.proveedor && (await this.requestConductor());
    if (!present || this.proveedor?.idreg !== present.idreg) return undefined;
    this.receiveEstadoConductor(present);
    return present;
  }

  /** Merges values into the driver record of the signed-in user; users without one have nothing to keep. */
  async storeProveedor(values: Partial<UserProveedor>): Promise<void> {
    const { user } = this;
    if (!user?.proveedor) return;
    deepAssign(user.proveedor, values);
    await this.set(user);
  }

  /** Sends the whole driver record, as after a change of vehicle. */
  async saveConductor(): Promise<boolean> {
    const { user } = this;
    if (!user?.proveedor) return false;
    const { turnos: _turnos, flotasOperadas: _flotas, ...record } = user.proveedor;
    try {
      await firstValueFrom(this.api.put(`proveedores?id=${record.idreg}`, record));
    } catch {
      await this.showStateFailure();
      return false;
    }
    // A renewed session brings a new record, and by now somebody else may be signed in.
    if (this.user === user) await this.set(user);
    else if (this.proveedor?.idreg === record.idreg) await this.storeProveedor(record);
    return true;
  }

  /** What the back-end says of the driver's state over the channel. */
  receiveEstadoConductor(estado: Partial<EstadoConductor>): void {
    if (!this.isAuthenticated) return;
    // Whoever chooses his old state again after this means it.
    if (this.proveedor) this.api.outdate('estadoConductor', [this.proveedor]);
    void this.storeProveedor(stateOf(estado));
  }

  private showStateFailure(): Promise<boolean> {
    return this.showAlert({ header: 'common.error', message: 'estadoConductor.genericError' });
  }
}
