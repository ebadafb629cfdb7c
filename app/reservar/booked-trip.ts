import { inject } from '@angular/core';
import { FormControl, type FormGroup, Validators } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { AtributosService } from '@app/atributos/atributos.service';
import { withFleets } from '@app/clientes/clientes-selector.schema';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import type { Direccion } from '@app/mapas/direccion.model';
import { prefixDireccion } from '@app/mapas/shared/address-fields';
import type { MiDireccion } from '@app/mi-perfil/direcciones/direccion.model';
import { totalPrestacion } from '@app/servicios/reglas/prices';
import { arrivalAfter, roundMinutes } from '@app/servicios/reglas/times';
import type { Servicio, TripCliente, TripPerson } from '@app/servicios/servicio.model';
import { placeOf } from '@app/servicios/servicios.schema';
import { ServiciosService } from '@app/servicios/servicios.service';
import type { AbstractBaseClass } from '@core/base/abstract-base-class';
import { ATTR_ENTIDAD, REQUIRED_OF } from '@core/constants/attributes';
import { UBICACION_MI_DIRECCION } from '@core/constants/places';
import { IMPORTE_PRECIO_CERRADO, SERVICIO_EN_CURSO, TIPO_SERVICIO_RESERVA } from '@core/constants/trips';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { NEW } from '@core/entity/entity-schema';
import { deepClone } from '@core/util/deep';
import { readJson } from '@core/util/json';
import { pause } from '@core/util/pause';
import { normalizePhoneNumber } from '@core/util/phone';
import { serverClock } from '@core/util/server-clock';
import { minuteText, timeOf } from '@core/util/timestamp';
import { duplicarServicio, vueltaDeServicio } from './reglas/copy';
import { accepted, ENDS } from './reglas/ends';
import { isOrdered } from '@app/servicios/reglas/involvement';
import {
  metaFieldPrefix,
  readTrazabilidad,
  SEPARATOR,
  trazabilidadFields,
  writeTrazabilidad,
} from '@app/servicios/reglas/trazabilidad';
import {
  createRequisitos,
  ownPrestacion,
  REQUISITOS,
  type RequisitosDefinitions,
  requisitosFor,
} from './reglas/vehicle-rows';

/** What a console that shows the page in one of its panels knows already. */
export interface ReservarInitialization {
  callCenter?: boolean;
  tipo?: number;
  cliente?: TripCliente | null;
  persona?: (TripPerson & { cargoPasajero?: unknown }) | null;
  telefono?: string | null;
}

/** What the parts of a booking have of the page on which they stand. */
export interface BookingPage {
  /** Other ones after each loading: nobody keeps them. */
  record(): { row: Servicio; frm: FormGroup; pristine?: Servicio };
  /** Settles when the trip has been noted as it is stored: what is written into it from then on is a change. */
  noted(): Promise<void>;
  /** The user has done something that would be lost. */
  edited(): void;
  /** The next question has the focus, at once when it follows from an answer. */
  guide(goesOn?: boolean): void;
  /** Nobody looks at it any more. */
  isLeft(): boolean;
}

/** How it talks to whoever books. */
type Dialogs = Pick<
  AbstractBaseClass,
  'dismissLoader' | 'presentLoader' | 'showActionSheet' | 'showAlert' | 'showToast'
>;

/** What one reads of a pickup that can't be moved any more. */
export const PICKUP_FIXED = 'reservar.recogidaFija';

const NONE: readonly JsonFieldDefinition[] = [];

/** The trip that is being booked, with its form: new, stored or copied, and for whom. */
export class BookedTrip {
  readonly service = inject(ServiciosService);
  readonly user = this.service.user;
  private readonly route = inject(ActivatedRoute);
  private readonly atributos = inject(AtributosService);

  initial: ReservarInitialization = {};
  /** Date and price have to be asked for again: the trip is no longer what they were given for. */
  validationRequired = false;
  definitions: RequisitosDefinitions = { Cliente: NONE, Persona: NONE, Vehiculo: NONE, Conductor: NONE };
  trazabilidadFields: string[] = [];
  private vehiclesBegun = 0;
  /** The pickup with which a new booking began. */
  private present = '';
  private readonly questions = new Set<Promise<unknown>>();

  constructor(
    readonly page: BookingPage,
    readonly dialogs: Dialogs,
  ) {}

  get row(): Servicio {
    return this.page.record().row;
  }
  get frm(): FormGroup {
    return this.page.record().frm;
  }
  get isNew(): boolean {
    return this.row.idreg === NEW;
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
  /** Somebody is in the taxi, or was: nobody refuses such a ride any more. */
  get hasBegun(): boolean {
    const { pristine } = this.page.record();
    return !!pristine && pristine.idreg !== NEW && Number(pristine.estado) >= SERVICIO_EN_CURSO;
  }
  /** Once a taxi has been given to it one says where it goes, but no longer where and when it comes. */
  get isPickupFixed(): boolean {
    const { pristine } = this.page.record();
    return !!pristine && this.fixesPickup(pristine);
  }
  private fixesPickup(stored: Servicio): boolean {
    return stored.idreg !== NEW && !this.service.servicioCanAction(stored, 'servicios.modificar');
  }

  /** Whether the pickup that was chosen here comes too late for what the trip has become: it is as stored again. */
  takesPickupBack(newest: Servicio): boolean {
    const { pristine, row } = this.page.record();
    if (!pristine || !this.fixesPickup(newest)) return false;
    const isMoved = timeOf(row.recogida) !== timeOf(pristine.recogida);
    const isElsewhere = row.recogidaIdUbicacion !== pristine.recogidaIdUbicacion;
    const names: (keyof Servicio)[] = [
      ...(isMoved ? (['recogida', 'llegada'] as const) : []),
      ...(isElsewhere ? placeOf('recogida') : []),
    ];
    this.write(deepClone(Object.fromEntries(names.map((name) => [name, pristine[name]]))));
    return !!names.length;
  }

  /** The next key of a vehicle that isn't stored. */
  get idregNew(): number {
    return ++this.vehiclesBegun;
  }

  /** Writes row and form: what stands in the row alone, the next key in the form takes back. */
  write(changes: Partial<Servicio>): void {
    Object.assign(this.row, changes);
    this.frm.patchValue(changes, { emitEvent: false });
  }

  /** Makes another trip of it, which may cost something else. */
  set(changes: Partial<Servicio>): void {
    this.write(changes);
    this.validationRequired = true;
    this.page.edited();
  }

  /** The clock has been put right: a pickup that nobody has chosen yet begins anew. */
  renewPresent(): void {
    const { row, pristine } = this.page.record();
    if (!this.present || row?.recogida !== this.present) return;
    const recogida = (this.present = minuteText(roundMinutes(serverClock.now())));
    this.write({ recogida, llegada: recogida });
    if (pristine) Object.assign(pristine, { recogida, llegada: recogida });
    this.setLlegadaEstimada();
  }

  setLlegadaEstimada(): void {
    const { recogida, route } = this.row;
    this.frm.patchValue({ llegada: arrivalAfter(recogida, route?.duration) });
  }

  // What is still being found out

  get loading(): boolean {
    return this.questions.size > 0;
  }

  /** The booking is busy until the last of its questions has an answer. */
  async whileLoading<T>(answer: Promise<T>): Promise<T> {
    this.questions.add(answer);
    try {
      return await answer;
    } finally {
      this.questions.delete(answer);
    }
  }

  /** Settles when no question is under way, and every answer has been taken. */
  async allAnswered(): Promise<void> {
    while (this.loading && !this.page.isLeft()) await Promise.allSettled(this.questions).then(() => pause());
  }

  // What it was opened for

  /** By the address. */
  isAsked(wish: string): boolean {
    return this.route.snapshot.queryParams[wish] === 'true';
  }
  get isDuplicada(): boolean {
    return this.isAsked('duplicar');
  }
  get isVuelta(): boolean {
    return this.isAsked('programarVuelta');
  }
  get telefono(): string | undefined {
    const { telefono } = this.route.snapshot.queryParams;
    return normalizePhoneNumber(this.initial.telefono || telefono) || undefined;
  }
  get idCreador(): number | null {
    return this.user.isCliente ? null : (this.user.proveedor?.idreg ?? null);
  }

  /** What is booked where a stored trip was opened: itself, the same for another day, or the way back. */
  resolved(stored: Servicio): Servicio {
    const terms = { now: serverClock.now(), idCreador: this.idCreador, idregNew: () => this.idregNew };
    if (this.isDuplicada) return duplicarServicio(stored, terms);
    return this.isVuelta ? vueltaDeServicio(stored, terms) : stored;
  }

  async adding(row: Servicio): Promise<Servicio> {
    const { initial, user, service } = this;
    row.tipo = initial.tipo ?? (Number(this.route.snapshot.queryParams['tipo']) || TIPO_SERVICIO_RESERVA);
    if (isOrdered(row)) {
      row.cliente = initial.cliente ?? (await this.debugRetrieveCliente());
      if (user.isCliente) row.cliente ??= await selectUserCliente(service);
    }
    row.idCliente = row.cliente?.idreg ?? null;
    row.idCreador = this.idCreador;
    row.recogida = row.llegada = this.present = minuteText(roundMinutes(serverClock.now()));
    row.prestaciones = [];
    await this.resolveAtributosDefinitions(row);
    if (!isOrdered(row)) {
      const { proveedor } = user;
      const own = ownPrestacion(this.idregNew, proveedor?.idreg, proveedor?.idVehiculo);
      row.prestaciones = [{ ...own, ...requisitosFor(this.definitions) }];
    }
    const home = user.user?.['direccion'] as MiDireccion | undefined;
    if (this.isAsked('recogidaEnDireccionUsuario') && home) Object.assign(row, pickupAt(home));
    if (row.cliente) Object.assign(row, this.requisitosCliente(row.cliente));
    return row;
  }

  /** A booking that was opened for somebody still knows for whom after the window was loaded anew. */
  private async debugRetrieveCliente(): Promise<TripCliente | undefined> {
    const idCliente = Number(this.route.snapshot.paramMap.get('idCliente'));
    return idCliente > 0 ? this.service.getCliente(idCliente) : undefined;
  }

  opening(row: Servicio): Servicio {
    for (const end of ENDS) {
      const place = row[`${end}Ubicacion`];
      row[`${end}Descripcion`] ||= place?.descripcion;
      row[`${end}Direccion`] ||= place?.direccion;
    }
    row.llegada ||= arrivalAfter(row.recogida, row.route?.duration);
    if (!this.user.isCliente) return row;
    this.validationRequired = true;
    for (const one of row.prestaciones ?? []) {
      one.precioCerrado = one.tipoImporte === IMPORTE_PRECIO_CERRADO ? one.importe : 0;
    }
    return row;
  }

  async mapping(row: Servicio): Promise<Servicio> {
    if (!Array.isArray(row.cuponesUsers)) row.cuponesUsers = [];
    if (row.route) row.route.data = readJson(row.route.data);
    row.precioCerradoData = readJson(row.precioCerradoData);
    await this.resolveAtributosDefinitions(row);
    const hydrate = (of: object, name: keyof RequisitosDefinitions) =>
      AtributosService.hydrateAtributosEntidad(of, 'requisitos', ATTR_ENTIDAD[name], this.definitions[name]);
    hydrate(row, 'Cliente');
    for (const one of row.prestaciones ?? []) {
      one.total = totalPrestacion(one);
      one.externalApi = readJson(one.externalApi);
      one.idregNew ??= null;
      for (const name of REQUISITOS) hydrate(one, name);
    }
    return row;
  }

  // What can be asked for: what the fleets of the client have, or the user's own

  async resolveAtributosDefinitions(row: Servicio): Promise<void> {
    this.definitions = await this.definitionsFor(row.cliente);
  }

  async definitionsFor(cliente?: TripCliente | null): Promise<RequisitosDefinitions> {
    const flotas = cliente ? (withFleets(cliente).flotasIds as number[]) : this.ownFlota;
    await this.atributos.requestAtributosJsonFields(REQUIRED_OF, flotas, 'union');
    const of = (name: keyof RequisitosDefinitions) =>
      this.atributos.getCachedAtributosJsonFields(ATTR_ENTIDAD[name], flotas, 'union') ?? NONE;
    return {
      Cliente: of('Cliente'),
      Persona: of('Persona'),
      Vehiculo: of('Vehiculo'),
      Conductor: of('Conductor'),
    };
  }

  private get ownFlota(): number[] {
    const { user } = this;
    const flota = user.isCliente ? user.resolveFlotaReferida(user.clientes) : user.proveedor?.empresa?.flota;
    return flota?.idreg ? [flota.idreg] : [];
  }

  requisitosCliente({ empresa }: TripCliente) {
    return createRequisitos('Cliente', this.definitions, [empresa?.atributosCliente]);
  }

  // What the client's company wants to know

  initTrazabilidad(): void {
    this.trazabilidadFields = trazabilidadFields(this.empresa);
    const values = readTrazabilidad(this.trazabilidadFields, this.row.trazabilidad);
    Object.assign(this.row, values);
    for (const name in values) {
      // The mark that joins the values can't be in one of them.
      const control = new FormControl(values[name], Validators.pattern(`[^${SEPARATOR}]*`));
      this.frm.setControl(name, control, { emitEvent: false });
    }
  }

  removeTrazabilidad(): void {
    for (const name of this.trazabilidadFields) {
      this.frm.removeControl(metaFieldPrefix + name, { emitEvent: false });
      delete this.row[(metaFieldPrefix + name) as keyof Servicio];
    }
    this.trazabilidadFields = [];
    this.write({ trazabilidad: null });
  }

  savingTrazabilidad(sent: Servicio): Servicio {
    sent.trazabilidad = writeTrazabilidad(this.trazabilidadFields, sent);
    for (const name of this.trazabilidadFields) delete sent[(metaFieldPrefix + name) as keyof Servicio];
    return sent;
  }
}

function pickupAt(home: MiDireccion): Partial<Servicio> {
  const { descripcion, direccion, idUbicacion, observaciones, ubicacion } = deepClone(home);
  const address: Direccion = { descripcion, direccion, idUbicacion, observaciones, ubicacion };
  const at = accepted({ ...address, idDireccion: Number(home.idreg) }, UBICACION_MI_DIRECCION);
  at.descripcion = descripcion || ubicacion?.descripcion;
  return { ...prefixDireccion(at, 'recogida'), recogidaEquipajeFacturado: false };
}
