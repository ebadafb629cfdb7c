import { inject, Injectable } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import { clientesSelectorSchema, withFleets } from '@app/clientes/clientes-selector.schema';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import { summarizeRoute } from '@app/mapas/shared/route-converters';
import { reservasSchema } from '@app/reservar/reservas.schema';
import { isUncertain } from '@core/api/api-error';
import { attrEntidadName, REQUIRED_OF } from '@core/constants/attributes';
import { expectKeys, forgetKeys } from '@core/base/type-ahead';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import type { ApiSearchClause } from '@core/entity/clauses';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import { LocalizeService } from '@core/localization/localize.service';
import { mayCreateAgain } from '@core/entity/lost-creation';
import { isSameContent } from '@core/entity/same-content';
import { deepAssign } from '@core/util/deep';
import { pause } from '@core/util/pause';
import { serverClock } from '@core/util/server-clock';
import { MINUTE_MS, timeOf } from '@core/util/timestamp';
import { goOnWith } from '@core/util/told';
import { firstValueFrom } from 'rxjs';
import { arrivalAfter, isCancelled } from './reglas/times';
import { prestacionesSchema } from './prestaciones.schema';
import type { Servicio, TripCliente, TripPerson } from './servicio.model';
import { prepareServicio } from './servicio/saving';
import {
  createSolicitud,
  isSameRequest,
  type SolicitudDireccion,
  type SolicitudOptions,
} from './servicio/solicitud';
import { tripRoute } from './shared/trip-route';
import { TripLiveService } from './servicio/trip-live.service';

/** Who pays, who travels, and where they are called. */
export interface BookedFor {
  cliente?: TripCliente | null;
  persona?: TripPerson | null;
  telefono?: string | null;
}

export interface ReservarOptions {
  /** The screen that asks: its `preloading` says so while the client is looked up. */
  host?: { preloading?: unknown };
  idCliente?: number | null;
  /** Who calls, when no client is known. */
  telefono?: string | null;
  /** Finds out for whom it is, where that takes more than a number; nobody when it was given up. */
  findOut?: () => Promise<BookedFor | undefined>;
  recogidaEnDireccionUsuario?: boolean;
  forcePasajeroAnonimo?: boolean;
  forceCargoPasajero?: boolean;
}

type Requisitos = Pick<
  SolicitudOptions,
  'requisitosCliente' | 'requisitosPersona' | 'requisitosVehiculo' | 'requisitosConductor'
>;

/** Milliseconds that a taxi waits for the maps library. */
const MAPS_WITHIN_MS = 3_000;
/** Milliseconds after its pickup during which somebody who sends for a taxi may mean the same one. */
const STILL_AWAITED_MS = 15 * MINUTE_MS;

/**
 * Everything about trips that outlives a screen. In layers, each on the one before: the rules
 * (`TripRulesService`), what is asked of the back-end (`TripRequestsService`), the pages (`TripPagesService`), what
 * happens by itself (`TripLiveService`), and here how a trip begins.
 */
@Injectable({ providedIn: 'root' })
export class ServiciosService extends TripLiveService {
  private readonly atributos = inject(AtributosService);

  /** For whom the booking page opens; the page takes it. */
  cliente?: TripCliente;
  /** Shown until the booking page is ready, which closes it and clears this. */
  reservarLoader?: HTMLIonLoadingElement;
  /** Taxis that were sent for, and nobody has said whether they are on their way. */
  private readonly unanswered = new Set<Servicio>();

  override clearCache(): Promise<true> {
    this.cliente = undefined;
    this.unanswered.clear();
    return super.clearCache();
  }

  /** Opens the booking page for a client, or sends a request at once where that needs no more questions. */
  async reservar(tipo: number, options: ReservarOptions = {}): Promise<void> {
    const { host, telefono } = options;
    if (this.isCalendarioRequired) return void this.calendars?.alertCalendarioObligatorio();
    if (host) host.preloading = tipo === TIPO_SERVICIO_RESERVA ? 'reservar' : 'solicitar';
    expectKeys();
    try {
      if (options.findOut) {
        const found = await options.findOut();
        if (!found) return forgetKeys();
        const { cliente, persona, telefono: number } = found;
        return await this.openReserva(tipo, { telefono: number }, cliente ?? undefined, persona);
      }
      if (telefono && !options.idCliente) return await this.openReserva(tipo, options);
      const cliente = options.idCliente
        ? await this.getCliente(options.idCliente, host)
        : await selectUserCliente(this, { origin: 'select-cliente-servicio' });
      if (!cliente) return forgetKeys();
      const isInstant =
        tipo === TIPO_SERVICIO_SOLICITUD &&
        !options.idCliente &&
        this.user.isCliente &&
        this.user.hasPermission('servicios.solicitudesSinDestino');
      if (isInstant) await this.solicitar(cliente, options);
      else await this.openReserva(tipo, options, cliente);
    } catch (error) {
      await this.tellFailure(error);
    } finally {
      if (host) host.preloading = false;
    }
  }

  /** A client with the person, the company and what both require. */
  async getCliente(id: number, host: object = this): Promise<TripCliente> {
    const query = this.registerQuery(clientesSelectorSchema);
    return withFleets(await firstValueFrom(this.getRow(query, id, { host })));
  }

  private async openReserva(
    tipo: number,
    options: ReservarOptions,
    cliente?: TripCliente,
    persona?: TripPerson | null,
  ): Promise<void> {
    const queryParams = {
      tipo,
      recogidaEnDireccionUsuario: !!options.recogidaEnDireccionUsuario,
      forcePasajeroAnonimo: !!options.forcePasajeroAnonimo,
      forceCargoPasajero: !!options.forceCargoPasajero,
      telefono: options.telefono || undefined,
    };
    expectKeys({ hasEnter: true, selector: 'app-reservar' });
    const path = cliente ? ['/reservar/new', cliente.idreg ?? 'null'] : ['/reservar/new'];
    const inputs = persona ? { initialization: { persona } } : undefined;
    const reservarLoader = await this.presentLoader('common.loading');
    // Whoever was chosen for a booking that never opened has nothing to do with this one.
    const letter = { cliente: cliente?.idreg ? cliente : undefined, reservarLoader };
    const open = () => this.navigate(path, { queryParams, inputs }).catch(goOnWith(false));
    if (await this.openWith(this as ServiciosService, letter, open)) return;
    forgetKeys();
    // No page has come that would close it.
    await this.dismissLoader(reservarLoader);
  }

  /** Sends for a taxi now, to the address of whoever is signed in. Settles when it is on its way, or given up. */
  async solicitar(cliente: TripCliente, options: SolicitudOptions = {}): Promise<void> {
    const { user } = this.user;
    const recogida = user?.['direccion'] as SolicitudDireccion | null | undefined;
    if (!user?.idDireccion || !recogida) {
      await this.showAlert({ header: 'common.Atencion', message: 'reservar.errorDireccionUsuario' });
      return;
    }
    try {
      const idCreador = this.user.isCliente ? null : this.user.proveedor?.idreg;
      const asked = { ...(await this.defaultRequisitos(flotasOf(cliente))), ...given(options) };
      const requester = { idCreador, recogida: this.clone(recogida) };
      const servicio = createSolicitud(cliente, requester, asked, serverClock.now());
      if (options.destino && !(await this.completeSolicitud(servicio))) return;
      const saved = await this.sendSolicitud(this.savingReserva(servicio));
      if (!saved) return;
      if (typeof saved === 'object') this.calendars?.createReserva(saved);
      const booked = typeof saved === 'object' && this.booked(saved);
      void this.showToast({ header: 'reserva.solicitudRealizada', duration: 6000, ...booked });
    } catch (error) {
      await this.tellFailure(error);
    }
  }

  /** What was booked, for when and where: whoever has asked for it wants to hear it. */
  booked(trip: Servicio, place?: string): { message: string; interpolateMessage: object } {
    const { idreg, recogida, recogidaDireccion, recogidaUbicacion, tipo } = trip;
    const kind = tipo === TIPO_SERVICIO_RESERVA ? 'reservar.reserva' : 'reservar.solicitud';
    const interpolateMessage = {
      kind: this.translate.instant(kind),
      idreg,
      when: this.injector.get(LocalizeService).localizedDateTime(recogida, 'ddd D MMM HH:mm'),
      place: place || recogidaDireccion || recogidaUbicacion?.direccion || '',
    };
    return { message: 'reservar.reservado', interpolateMessage };
  }

  /** Trips can be looked for by their vehicles alone. */
  override async findCreated<Row extends object>(
    model: EntityModel<Row>,
    sent: Row,
    host: object = this,
  ): Promise<Row | undefined> {
    if (model.backend.singular !== 'servicio') return super.findCreated(model, sent, host);
    const trip = sent as Partial<Servicio>;
    const clauses = (['recogida', 'idCliente', 'recogidaIdUbicacion'] as const).map(
      (name): ApiSearchClause => [`servicio.${name}`, trip[name] == null ? 'is' : '=', trip[name] ?? null],
    );
    const query = new EntityQuery(new EntityModel(prestacionesSchema, this.translate));
    const asked = { host, search: { AND: clauses }, paginate: false, showLoader: false };
    const vehicles = await firstValueFrom(this.getRows(query, asked));
    const ids = new Set(
      vehicles.filter(({ servicio }) => !isCancelled(servicio)).map((one) => one.servicio.idreg),
    );
    for (const id of ids) {
      const found = await this.getServicio(Number(id));
      if (isSameContent(sent, found)) return found as unknown as Row;
    }
    if (ids.size) throw new Error(`There are ${ids.size} like the lost one`);
    return undefined;
  }

  /** Two touches for one taxi are one taxi, also when the first had no answer. */
  private async sendSolicitud(servicio: Servicio): Promise<Servicio | number | false> {
    const { unanswered } = this;
    const query = this.registerQuery(reservasSchema);
    const awaitedSince = serverClock.now().getTime() - STILL_AWAITED_MS;
    for (const lost of unanswered) {
      if (timeOf(lost.recogida) <= awaitedSince) unanswered.delete(lost);
      else if (isSameRequest(lost, servicio)) {
        const before = await mayCreateAgain(this, query.model, lost);
        unanswered.delete(lost);
        if (before !== true) return before;
      }
    }
    try {
      return await firstValueFrom(this.saveRow(query, servicio, { showLoader: true }));
    } catch (error) {
      if (isUncertain(error)) unanswered.add(servicio);
      throw error;
    }
  }

  /** What is asked of a vehicle, its driver and its passengers when nobody says otherwise; by every fleet, or these. */
  async defaultRequisitos(flotas?: readonly number[]): Promise<Requisitos> {
    await this.atributos.requestAtributosJsonFields(REQUIRED_OF, flotas, 'union');
    const defaults = REQUIRED_OF.map((entidad) => [
      `requisitos${attrEntidadName(entidad)}`,
      this.atributos.getDefaultAtributos(entidad, flotas, 'union'),
    ]);
    return Object.fromEntries(defaults) as Requisitos;
  }

  /** With a destination there are a price and a route. */
  private async completeSolicitud(servicio: Servicio): Promise<boolean> {
    const [answer, { llegada, route }] = await Promise.all([
      this.validateFecha<Pick<Servicio, 'prestaciones'>>(servicio),
      this.calculateRoute({ ...servicio }),
    ]);
    if (!answer) return false;
    deepAssign(servicio.prestaciones![0], answer.prestaciones?.[0] ?? {});
    Object.assign(servicio, { llegada, route });
    return true;
  }

  /** Finds the way and the time of arrival; without a way the trip stays as it is. */
  async calculateRoute(servicio: Servicio): Promise<Servicio> {
    const origin = servicio.recogidaDireccion || servicio.recogidaUbicacion?.direccion;
    const destination = servicio.destinoDireccion || servicio.destinoUbicacion?.direccion;
    if (!origin || !destination) return servicio;
    // Where no map has been opened yet its library comes first, and the taxi doesn't wait for it long.
    if (!(await Promise.race([this.maps.googleApiReady(), pause(MAPS_WITHIN_MS)]))) return servicio;
    const request = { origin, destination } as google.maps.DirectionsRequest;
    const found = await this.maps.directionsService(request).catch(goOnWith(false));
    const [best] = found ? found.routes : [];
    if (!best) return servicio;
    servicio.llegada = arrivalAfter(servicio.recogida, best.duration ?? 0);
    servicio.route = tripRoute(best);
    return servicio;
  }

  /** Turns a trip, in place, into what the back-end stores. */
  savingReserva(servicio: Servicio): Servicio {
    return prepareServicio(servicio, Number(this.user.idreg), summarizeRoute);
  }
}

const given = <T extends object>(options: T): T =>
  Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined)) as T;

/** The fleets that serve a client: those of the list, or those that its referral code works for. */
function flotasOf({ flotasIds, referido }: TripCliente): number[] {
  if (Array.isArray(flotasIds)) return flotasIds.map(Number);
  const links = referido?.referidosFlotas ?? [];
  return links.map(({ idFlota, flota }) => Number(idFlota ?? flota?.idreg)).filter((id) => id > 0);
}
