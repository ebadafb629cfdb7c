/*
 * Loads, prepares and saves the trip behind the booking page, be it new, stored, a duplicate or a
 * way back. It does so by overriding hooks of the detail page: `adding` fills a new row, `mapping`
 * and `opening` complete a row for display, and `saving` shapes what is sent. `definitions` is
 * shared by these steps and has to be resolved for the trip's client before requirements are
 * created or hydrated from it. `whileLoading` counts open questions, so that the page stays busy
 * until the last one ends. A notice that the trip was changed elsewhere leads either to reading it
 * again or to closing the page.
 */
import { Directive, inject, Input } from '@angular/core';
import { FormControl, Validators } from '@angular/forms';
import { AtributosService } from '@app/atributos/atributos.service';
import type { Direccion } from '@app/mapas/direccion.model';
import { prefixDireccion } from '@app/mapas/shared/address-fields';
import type { MiDireccion } from '@app/mi-perfil/direcciones/direccion.model';
import { clientesSelectorSchema, withFleets } from '@app/clientes/clientes-selector.schema';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import { totalPrestacion } from '@app/servicios/reglas/prices';
import { arrivalAfter, isCancelled, roundMinutes } from '@app/servicios/reglas/times';
import type { Servicio, TripCliente, TripPerson } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { RowGoneError } from '@core/api/api-error';
import type { UserService } from '@core/auth/user.service';
import { ATTR_ENTIDAD, REQUIRED_OF } from '@core/constants/attributes';
import { UBICACION_MI_DIRECCION } from '@core/constants/places';
import { IMPORTE_PRECIO_CERRADO, TIPO_SERVICIO_RESERVA } from '@core/constants/trips';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { WebsocketService } from '@core/realtime/websocket.service';
import { rowActionsOf } from '@core/realtime/row-actions';
import { deepClone } from '@core/util/deep';
import { normalizePhoneNumber } from '@core/util/phone';
import { readJson } from '@core/util/json';
import { serverClock } from '@core/util/server-clock';
import { firstValue } from '@core/util/streams';
import { minuteText } from '@core/util/timestamp';
import { firstValueFrom, Subject } from 'rxjs';
import { duplicarServicio, vueltaDeServicio } from './reglas/copia';
import { accepted, ENDS } from './reglas/direcciones';
import {
  metaFieldPrefix,
  readTrazabilidad,
  SEPARATOR,
  trazabilidadFields,
  writeTrazabilidad,
} from './reglas/trazabilidad';
import {
  createRequisitos,
  isOrdered,
  ownPrestacion,
  type RequisitosDefinitions,
  requisitosFor,
} from './reglas/vehiculos';
import { reservasSchema } from './reservas.schema';

/** What a console that shows the page in one of its panels knows already. */
export interface ReservarInitialization {
  callCenter?: boolean;
  /**
   * Goes before the `tipo` of the address.
   */
  tipo?: number;
  /**
   * Goes before the client that the service holds and the one named in the route.
   */
  cliente?: TripCliente | null;
  persona?: (TripPerson & { cargoPasajero?: unknown }) | null;
  telefono?: string | null;
}

/**
 * One empty list for all kinds of requirement, so `definitions` can be read before anything has
 * been loaded.
 */
const NONE: readonly JsonFieldDefinition[] = [];

/** First layer of the booking page: the trip, new, stored or copied, and what is sent of it. */
@Directive()
export abstract class ReservaRecord extends AbstractDetailComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  override readonly schema = reservasSchema;
  protected readonly atributos = inject(AtributosService);

  @Input() set initialization(initialization: ReservarInitialization | null | undefined) {
    // Null becomes an empty object, which lets the other methods read its fields without a check.
    this.initial = initialization ?? {};
    this.callCenter = this.initial.callCenter === true;
  }
  protected initial: ReservarInitialization = {};

  /** Date and price have to be asked for again: the trip is no longer what they were given for. */
  validationRequired = false;
  definitions: RequisitosDefinitions = { Cliente: NONE, Persona: NONE, Vehiculo: NONE, Conductor: NONE };
  private vehiclesBegun = 0;
  /**
   * How many calls of `whileLoading` are still open.
   */
  private questions = 0;

  constructor() {
    super();
    const ws = inject(WebsocketService);
    // Only in the trips' room one hears what others do.
    this.follow(rowActionsOf(ws, 'servicios'), () => undefined);
    this.follow(ws.serviciosSubject, (trip) => void this.onServicioNotifiedByWebsocket(trip));
  }

  get user(): UserService {
    return this.service.user;
  }
  get cliente(): TripCliente | null | undefined {
    return this.row.cliente;
  }
  get usuario(): TripPerson | null | undefined {
    return this.cliente?.user;
  }
  get empresa() {
    return this.cliente?.empresa;
  }
  get isReserva(): boolean {
    return this.row.tipo === TIPO_SERVICIO_RESERVA;
  }
  /** Asked for by a client, not begun by a driver. */
  get isOrdered(): boolean {
    return isOrdered(this.row);
  }
  /** The next key of a vehicle that isn't stored. */
  get idregNew(): number {
    // Reading it has an effect: every read counts on, giving 1, 2, 3. Keep the value instead of
    // reading it twice for the same vehicle.
    return ++this.vehiclesBegun;
  }

  // What the address says

  private get params() {
    return this.route.snapshot.queryParams;
  }
  protected isAsked(flag: string): boolean {
    // Just the text "true" counts; "1" or a missing parameter is false.
    return this.params[flag] === 'true';
  }
  get isDuplicada(): boolean {
    return this.isAsked('duplicar');
  }
  get isVuelta(): boolean {
    return this.isAsked('programarVuelta');
  }
  get editDestino(): boolean {
    return this.isAsked('editDestino');
  }
  get recogidaEnDireccionUsuario(): boolean {
    return this.isAsked('recogidaEnDireccionUsuario');
  }
  get forcePasajeroAnonimo(): boolean {
    return this.isAsked('forcePasajeroAnonimo');
  }
  get forceCargoPasajero(): boolean {
    return this.isAsked('forceCargoPasajero');
  }
  get telefono(): string | undefined {
    // The console's number goes before the one in the address, and a number that normalizes to
    // nothing is undefined.
    return normalizePhoneNumber(this.initial.telefono || this.params['telefono']) || undefined;
  }

  /** The page is busy until the last of its questions has an answer. */
  protected async whileLoading<T>(answer: Promise<T>): Promise<T> {
    this.questions++;
    this.loading = true;
    try {
      // The `await` is needed here: returning the bare promise would run `finally` at once and end
      // the busy state too early.
      return await answer;
    } finally {
      // With two questions open the first to finish leaves 1, so the page stays busy; the second
      // leaves 0 and wakes those waiting in `allAnswered`.
      this.loading = --this.questions > 0;
      if (!this.loading) this.answered.next();
    }
  }
  private readonly answered = new Subject<void>();

  /** Settles when no question is under way. */
  protected async allAnswered(): Promise<void> {
    // A loop, because another question may have begun by the time the waiting code goes on.
    while (this.loading && !this.destroyed) await firstValue(this.answered);
  }

  // Loading

  override async requestRow(options: LoadRowOptions = {}): Promise<Servicio> {
    // The screen that handed it over goes on showing its own.
    return deepClone(await super.requestRow(options));
  }

  override async resolveRow(options: LoadRowOptions = {}): Promise<Servicio> {
    const row = await super.resolveRow(options);
    // Only a stored trip can be copied, so a new one is returned as it is even if the address asks
    // for a copy.
    if (this.isNew || row.idreg === NEW) return row;
    // If the address carries both flags, duplicating wins over the way back.
    if (this.isDuplicada) return this.duplicar(row);
    return this.isVuelta ? this.programarVuelta(row) : row;
  }

  /** The same trip for another day. */
  duplicar(source: Servicio): Servicio {
    return duplicarServicio(source, this.copyTerms);
  }
  /** The way back of a trip. */
  programarVuelta(source: Servicio): Servicio {
    return vueltaDeServicio(source, this.copyTerms);
  }
  private get copyTerms() {
    // `idregNew` is passed as a function so that the copy can draw a fresh key per vehicle; the
    // plain getter value would be one key for all of them.
    return { now: serverClock.now(), idCreador: this.idCreador, idregNew: () => this.idregNew };
  }

  protected get idCreador(): number | null {
    // Null for a client, and also for any other user without a provider.
    return this.user.isCliente ? null : (this.user.proveedor?.idreg ?? null);
  }

  override async adding(row: Servicio): Promise<Servicio> {
    const { initial, user, service } = this;
    // Set first, because `isOrdered` below depends on the row. A `tipo` in the address that is
    // missing, 0 or not a number falls back to a reservation.
    row.tipo = initial.tipo ?? (Number(this.params['tipo']) || TIPO_SERVICIO_RESERVA);
    if (isOrdered(row)) {
      // The first client found counts: the console's, then the one left in the service, then the
      // one named in the route.
      row.cliente = initial.cliente ?? service.cliente ?? (await this.debugRetrieveCliente());
      // The user is asked only if none of these gave a client, as `??=` doesn't evaluate its right
      // side otherwise.
      if (user.isCliente) row.cliente ??= await selectUserCliente(service);
      // The client handed over through the service is used up here, so the next booking doesn't
      // start with it.
      service.cliente = undefined;
    }
    row.idCliente = row.cliente?.idreg ?? null;
    row.idCreador = this.idCreador;
    // Both times start out equal; the arrival moves once a route's duration is known.
    row.recogida = row.llegada = minuteText(roundMinutes(serverClock.now()));
    row.prestaciones = [];
    // Has to follow the choice of client, whose fleets decide the definitions, and to precede the
    // requirements created below.
    await this.resolveAtributosDefinitions(row);
    if (!isOrdered(row)) {
      const { proveedor } = user;
      // A trip that nobody ordered starts with the user's own provider and vehicle as its single
      // entry.
      const own = ownPrestacion(this.idregNew, proveedor?.idreg, proveedor?.idVehiculo);
      row.prestaciones = [{ ...own, ...requisitosFor(this.definitions) }];
    }
    const home = user.user?.['direccion'] as MiDireccion | undefined;
    if (this.recogidaEnDireccionUsuario && home) Object.assign(row, pickupAt(home));
    if (row.cliente) Object.assign(row, this.requisitosCliente(row.cliente));
    return row;
  }

  /** A booking that was opened for somebody still knows for whom after the window was loaded anew. */
  async debugRetrieveCliente(): Promise<TripCliente | undefined> {
    const idCliente = Number(this.route.snapshot.paramMap.get('idCliente'));
    // A missing parameter reads as 0 and one that isn't a number as NaN; neither is above 0, so
    // nothing is requested.
    if (!(idCliente > 0)) return undefined;
    const query = this.service.registerQuery(clientesSelectorSchema);
    return withFleets(await firstValueFrom(this.service.getRow(query, idCliente)));
  }

  protected requisitosCliente({ empresa }: TripCliente) {
    // Reads `definitions` as they are now, so they must already be those of this client.
    return createRequisitos('Cliente', this.definitions, [empresa?.atributosCliente]);
  }

  override opening(row: Servicio): Servicio {
    for (const end of ENDS) {
      const place = row[`${end}Ubicacion`];
      // Fills in only what is blank, an empty text included; words the trip already has are kept.
      row[`${end}Descripcion`] ||= place?.descripcion;
      row[`${end}Direccion`] ||= place?.direccion;
    }
    const { duration } = row.route ?? {};
    // A stored arrival stays. Otherwise it is pickup plus duration, or the pickup itself when
    // there is no route duration.
    row.llegada ||= duration ? arrivalAfter(row.recogida, duration) : row.recogida;
    if (!this.user.isCliente) return row;
    // From here on for clients only: their stored trip has to be validated again before its price
    // counts.
    this.validationRequired = true;
    for (const one of row.prestaciones ?? []) {
      // The closed price is rebuilt from the stored amount, and is 0 for the other kinds, whose
      // amount is no fixed offer.
      one.precioCerrado = one.tipoImporte === IMPORTE_PRECIO_CERRADO ? one.importe : 0;
    }
    return row;
  }

  override async mapping(row: Servicio): Promise<Servicio> {
    // Anything but an array becomes an empty list, so the coupon code can filter it without a
    // check.
    if (!Array.isArray(row.cuponesUsers)) row.cuponesUsers = [];
    if (row.route) row.route.data = readJson(row.route.data);
    row.precioCerradoData = readJson(row.precioCerradoData);
    for (const one of row.prestaciones ?? []) {
      one.total = totalPrestacion(one);
      one.externalApi = readJson(one.externalApi);
      one.idregNew ??= null;
    }
    // Hydrating reads the definitions, so they have to be there first.
    await this.resolveAtributosDefinitions(row);
    this.hydrateAtributosRow(row);
    return row;
  }

  /** What can be asked for: what the fleets of the client have, or the user's own. */
  async resolveAtributosDefinitions(row: Servicio): Promise<void> {
    this.definitions = await this.definitionsFor(row.cliente);
  }

  protected async definitionsFor(cliente?: TripCliente | null): Promise<RequisitosDefinitions> {
    // A client's fleets decide what can be asked for; without a client it is the user's own fleet,
    // which may be an empty list.
    const flotas = cliente ? (withFleets(cliente as never).flotasIds as number[]) : this.ownFlota;
    // Awaited before the cache is read below. Both calls need the same fleets and the same mode,
    // or the lookup would be for something else than what was requested.
    await this.atributos.requestAtributosJsonFields(REQUIRED_OF, flotas, 'union');
    const of = (entidad: ATTR_ENTIDAD) =>
      this.atributos.getCachedAtributosJsonFields(entidad, flotas, 'union') ?? NONE;
    const { Cliente, Persona, Vehiculo, Conductor } = ATTR_ENTIDAD;
    return { Cliente: of(Cliente), Persona: of(Persona), Vehiculo: of(Vehiculo), Conductor: of(Conductor) };
  }

  private get ownFlota(): number[] {
    const { user } = this;
    // A client user has no provider to take the fleet from, so it is resolved from the user's
    // clients instead.
    const flota = user.isCliente ? user.resolveFlotaReferida(user.clientes) : user.proveedor?.empresa?.flota;
    return flota?.idreg ? [flota.idreg] : [];
  }

  hydrateAtributosRow(row: Servicio): void {
    const { definitions: of } = this;
    // Taken off its class and called without a `this`, so it has to remain a static method that
    // doesn't use one.
    const hydrate = AtributosService.hydrateAtributosEntidad;
    // The client's requirements belong to the trip as a whole; those for person, vehicle and
    // driver are kept together in the `requisitos` of each vehicle.
    hydrate(row, 'requisitos', ATTR_ENTIDAD.Cliente, of.Cliente);
    for (const one of row.prestaciones ?? []) {
      hydrate(one, 'requisitos', ATTR_ENTIDAD.Persona, of.Persona);
      hydrate(one, 'requisitos', ATTR_ENTIDAD.Vehiculo, of.Vehiculo);
      hydrate(one, 'requisitos', ATTR_ENTIDAD.Conductor, of.Conductor);
    }
  }

  // What the client's company wants to know

  trazabilidadFields: string[] = [];

  /**
   * Splits the one stored text into a form control per field. Values and fields are matched by
   * position, so the order of the fields has to be the one the text was written in.
   */
  initTrazabilidad(): void {
    this.trazabilidadFields = trazabilidadFields(this.empresa);
    const values = readTrazabilidad(this.trazabilidadFields, this.row.trazabilidad);
    this.trazabilidadFields.forEach((name, at) => {
      // The mark that joins the values can't be in one of them.
      const control = new FormControl(values[at], Validators.pattern(`[^${SEPARATOR}]*`));
      // No event is emitted, so building the controls doesn't pass for typing.
      this.frm.setControl(metaFieldPrefix + name, control, { emitEvent: false });
      // The row gets the same value under the same name, so that form and row start out equal.
      (this.row as unknown as Record<string, unknown>)[metaFieldPrefix + name] = values[at];
    });
  }

  removeTrazabilidad(): void {
    for (const name of this.trazabilidadFields) {
      this.frm.removeControl(metaFieldPrefix + name, { emitEvent: false });
      delete (this.row as unknown as Record<string, unknown>)[metaFieldPrefix + name];
    }
    // Emptied after the loop, which still needs the names to find the controls.
    this.trazabilidadFields = [];
    this.frm.patchValue({ trazabilidad: null }, { emitEvent: false });
    this.row.trazabilidad = null;
  }

  savingTrazabilidad(sent: Servicio): Servicio {
    const record = sent as unknown as Record<string, unknown>;
    const names = this.trazabilidadFields.map((name) => metaFieldPrefix + name);
    // Joined before the single fields are deleted, and in the order of `trazabilidadFields`, which
    // is how `initTrazabilidad` takes them apart again.
    sent.trazabilidad = writeTrazabilidad(names.map((name) => record[name]));
    for (const name of names) delete record[name];
    return sent;
  }

  // Saving

  override saving(row: Servicio): Servicio {
    // It was no cancelled trip that somebody began to change.
    if (!this.isNew && isCancelled(this.row)) throw new RowGoneError('servicio.canceladoMientras');
    // The single fields are read from what `savingReserva` returns, so they have to survive that
    // step.
    return this.savingTrazabilidad(this.service.savingReserva(row));
  }

  /**
   * Somebody else has changed the trip. What was begun here stays, on top of what the other one has stored; otherwise
   * there is nothing to stay for.
   */
  async onServicioNotifiedByWebsocket({ idreg }: { idreg: unknown }): Promise<void> {
    // Notices about other trips are ignored, and so are those that arrive while this page is
    // saving.
    if (idreg !== this.row.idreg || this.isSaving) return;
    void this.showAlert({ header: 'common.Atencion', message: 'servicio.externalModified' });
    if (this.isBegun) {
      await this.readAgain();
      // Reading again may show that the trip is gone, and then there are no kept changes to
      // announce.
      if (!this.isGone) void this.showToast({ message: 'reservar.cambiosConservados', duration: 5000 });
      return;
    }
    // Nothing here needs keeping, so the marks of change are cleared before the page closes.
    this.frm.markAsPristine();
    this.setPristineRow(null);
    await this.close();
  }

  /** Something is typed, or being chosen, that would go with the page. */
  protected get isBegun(): boolean {
    // A page that isn't in front counts as begun too, since a choice may be open above it.
    return this.hasUnsavedChanges() || !this.isInFront;
  }
}

function pickupAt(home: MiDireccion): Partial<Servicio> {
  // Cloned, so that editing the pickup can't alter the address in the user's profile.
  const { descripcion, direccion, idUbicacion, observaciones, ubicacion } = deepClone(home);
  // Takes over these five fields by name and leaves the rest of the saved address behind.
  const address: Direccion = { descripcion, direccion, idUbicacion, observaciones, ubicacion };
  const at = accepted({ ...address, idDireccion: Number(home.idreg) }, UBICACION_MI_DIRECCION);
  // Set after `accepted` has built the address: without a description of its own it takes that of
  // its place.
  at.descripcion = descripcion || ubicacion?.descripcion;
  return { ...prefixDireccion(at, 'recogida'), recogidaEquipajeFacturado: false } as Partial<Servicio>;
}
