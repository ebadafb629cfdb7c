import type { FormGroup } from '@angular/forms';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import { forOtherCliente, newPrestacion, type Persona, travelsIn } from '@app/servicios/reglas/vehicles';
import { passengerPays } from '@app/servicios/reglas/payments';
import { isQuoted } from '@app/servicios/reglas/prices';
import { isKept } from '@core/util/rows';
import type { Prestacion, Servicio, TripCliente, TripPerson } from '@app/servicios/servicio.model';
import { createPrestacionForm } from '@app/servicios/servicios.schema';
import { bookingMayChangeCliente } from '@app/servicios/reglas/billing';
import { pickPersona } from '@app/servicios/shared/pick-persona';
import {
  IMPORTE_PRESUPUESTO,
  PASAJERO_ANONIMO,
  PASAJERO_CLIENTE,
  PASAJERO_PERSONA,
} from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { deepClone } from '@core/util/deep';
import { fullName } from '@core/util/text';
import { goOnWith } from '@core/util/told';
import type { BookedTrip } from './booked-trip';
import {
  firstPasajero,
  hasPasajero,
  type REQUISITOS,
  requisitosFor,
  tickedRequisitos,
  type RequisitosDefinitions,
  travellerOf,
  type VehicleNeeds,
  vehicleKey,
  withoutPrestacion,
} from './reglas/vehicle-rows';

/** What the screen keeps of a vehicle. */
interface PrestacionUI {
  key: string;
  form: FormGroup;
  expand: { pasajero: boolean };
}

/** What is written in place; everything else of a vehicle is changed by operations. */
const EDITED = [
  'cargoPasajero',
  'importe',
  'requisitosPersona',
  'requisitosVehiculo',
  'requisitosConductor',
] as const;

/** How many vehicles a booking has, who travels in each, and what is asked of them. */
export class Vehicles {
  /** Of those that are not to be removed. */
  private prestacionesUI: PrestacionUI[] = [];
  /** By vehicle. Of a stored one nobody can tell what its passenger and client need: all was ticked by hand. */
  private readonly needs = new Map<string, VehicleNeeds>();

  constructor(readonly trip: BookedTrip) {}

  get availablePrestaciones(): Prestacion[] {
    return (this.trip.row.prestaciones ?? []).filter(isKept);
  }
  get maxVehiculos(): number {
    return Number(this.trip.service.bookingSettings?.maxVehiculos) || 1;
  }
  get permitirPasajeroAnonimo(): boolean {
    return this.trip.user.hasPermission('servicios.permitirPasajeroAnonimo');
  }
  get validPrestaciones(): boolean {
    const vehicles = this.availablePrestaciones;
    const isValid = (one: Prestacion) =>
      this.prestacionForm(one)?.valid && hasPasajero(one, this.trip.cliente);
    return vehicles.length > 0 && vehicles.every(isValid);
  }

  // Each vehicle and its form

  prestacionUI(prestacion: Prestacion): PrestacionUI | undefined {
    const key = vehicleKey(prestacion);
    return this.prestacionesUI.find((ui) => ui.key === key);
  }
  prestacionForm(prestacion: Prestacion): FormGroup | undefined {
    return this.prestacionUI(prestacion)?.form;
  }

  loadPrestaciones(): void {
    this.prestacionesUI = [];
    for (const vehicle of this.availablePrestaciones) this.prestacionCreated(vehicle);
  }

  private prestacionCreated(vehicle: Prestacion): void {
    const form = createPrestacionForm(vehicle);
    const ui = { key: vehicleKey(vehicle), form, expand: { pasajero: false } };
    this.prestacionesUI.push(ui);
    form.valueChanges.subscribe((value) => this.updatePrestacionRow(ui, value));
  }

  private updatePrestacionRow(ui: PrestacionUI, value: Partial<Prestacion>): void {
    const { trip } = this;
    const vehicle = trip.row.prestaciones?.find((one) => this.prestacionUI(one) === ui);
    // A form that has been replaced has nothing more to say.
    if (!vehicle) return;
    // Who pays decides on the price.
    trip.validationRequired ||= value.cargoPasajero !== vehicle.cargoPasajero;
    for (const name of EDITED) Object.assign(vehicle, { [name]: value[name] });
    trip.page.edited();
  }

  /** Changes a vehicle on the screen and in its form. */
  setPrestacion(vehicle: Prestacion, changes: Partial<Prestacion>): void {
    Object.assign(vehicle, changes);
    this.prestacionForm(vehicle)?.patchValue(changes, { emitEvent: false });
    this.trip.page.edited();
  }

  insertPrestacion(): Prestacion {
    const { trip } = this;
    const vehicle = newPrestacion(trip.idregNew, {
      idServicio: Number(trip.row.idreg) || NEW,
      cargoPasajero: this.passengerPays(null),
    });
    Object.assign(vehicle, this.needsOf(vehicle, trip.usuario));
    (trip.row.prestaciones ??= []).push(vehicle);
    this.prestacionCreated(vehicle);
    this.renumerarVehiculos();
    return vehicle;
  }

  addPrestacion(): void {
    const { trip } = this;
    const isAnonymous = this.permitirPasajeroAnonimo || trip.isAsked('forcePasajeroAnonimo');
    const [first] = this.availablePrestaciones;
    const vehicle = this.insertPrestacion();
    this.setTipoPasajero(vehicle, isAnonymous ? PASAJERO_ANONIMO : PASAJERO_PERSONA);
    // A quote that is still to be made is for the whole trip.
    if (first?.tipoImporte === IMPORTE_PRESUPUESTO && !isQuoted(first))
      this.setPrestacion(vehicle, { tipoImporte: IMPORTE_PRESUPUESTO });
    trip.validationRequired = true;
  }

  /** The last one, unless one is named. */
  removePrestacion(vehicle = this.availablePrestaciones.at(-1)): void {
    const ui = vehicle && this.prestacionUI(vehicle);
    if (!vehicle || !ui) return;
    this.prestacionesUI = this.prestacionesUI.filter((one) => one !== ui);
    this.trip.set({ prestaciones: withoutPrestacion(this.trip.row.prestaciones ?? [], vehicle) });
    this.renumerarVehiculos();
  }

  renumerarVehiculos(): void {
    const vehicles = this.availablePrestaciones;
    vehicles.forEach((vehicle, at) => this.setPrestacion(vehicle, { numVehiculo: at + 1 }));
    this.trip.frm.patchValue({ numVehiculos: vehicles.length });
  }

  /** What its client and this passenger need, added to what was ticked for it. */
  private needsOf(vehicle: Prestacion, persona?: Persona | null): Partial<Prestacion> {
    const { cliente, definitions } = this.trip;
    const key = vehicleKey(vehicle);
    const ticked = tickedRequisitos(vehicle, definitions, this.needs.get(key));
    const all = requisitosFor(definitions, cliente, persona, ticked);
    this.needs.set(key, { ticked, all: deepClone(all) });
    return all;
  }

  /** What a vehicle has to bring decides on its price. */
  atributosChanged(name: (typeof REQUISITOS)[number]): void {
    this.trip.validationRequired ||= name === 'Vehiculo';
  }

  /** What a newer state of the trip no longer has, by number and passenger. */
  goneFrom({ prestaciones = [] }: Servicio): string {
    const { service } = this.trip;
    const left = new Set(prestaciones.filter(isKept).map(vehicleKey));
    return this.availablePrestaciones
      .flatMap((vehicle, at) => {
        if (vehicle.idreg === NEW || left.has(vehicleKey(vehicle))) return [];
        const number = `${service.translate.instant('generic.vehiculo') as string} ${vehicle.numVehiculo}`;
        const name = fullName(this.pasajero(vehicle, at));
        return name ? `${number} (${name})` : number;
      })
      .join(', ');
  }

  // Who travels

  pasajero(vehicle: Prestacion, index: number): TripPerson | undefined {
    return travellerOf(vehicle, this.trip.cliente, index);
  }

  /** The first passenger of a new trip. */
  fillPasajero(): void {
    const { trip, permitirPasajeroAnonimo: permitirAnonimo } = this;
    const [vehicle] = this.availablePrestaciones;
    if (!trip.isNew || !vehicle) return;
    const forceAnonimo = trip.isAsked('forcePasajeroAnonimo');
    const first = firstPasajero(trip.row, {
      isCliente: trip.user.isCliente,
      permitirAnonimo,
      forceAnonimo,
    });
    if (first === 'cliente') return this.paraMi(vehicle);
    if (first === 'anonimo' && !forceAnonimo) return this.pasajeroAnonimo(vehicle);
    const { telefono } = trip;
    if (first === 'persona' && telefono && !trip.cliente) {
      // Nobody has this number: there is no one to choose from, and it says who travels.
      const nombre = trip.service.translate.instant('reservar.pasajero') as string;
      return this.initializePersona({ nombre, apellidos: telefono, telefono });
    }
    const isAnonymous = first === 'nadie' || permitirAnonimo;
    this.setTipoPasajero(vehicle, isAnonymous ? PASAJERO_ANONIMO : PASAJERO_PERSONA);
    if (first === 'persona') void this.selectPasajero(vehicle);
  }

  /** From a console that knows already who is calling. */
  initializePersona(persona: Persona): void {
    const [vehicle] = this.availablePrestaciones;
    this.isUnknown = !persona.idreg;
    if (vehicle) this.travels(vehicle, PASAJERO_PERSONA, persona);
  }
  /** No passenger has the caller's number yet. */
  private isUnknown = false;

  paraMi(vehicle: Prestacion): void {
    this.travels(vehicle, PASAJERO_CLIENTE, this.trip.usuario);
  }

  pasajeroAnonimo(vehicle: Prestacion): void {
    this.travels(vehicle, PASAJERO_ANONIMO);
  }

  private passengerPays(tipoPasajero: number | null, persona?: Persona | null): boolean {
    const isForced = this.trip.isAsked('forceCargoPasajero');
    return isForced || passengerPays(this.trip.cliente, tipoPasajero, persona);
  }

  /** What kind of passenger it is, before anybody is chosen. */
  private setTipoPasajero(vehicle: Prestacion, tipoPasajero: number): void {
    this.setPrestacion(vehicle, { tipoPasajero, cargoPasajero: this.passengerPays(tipoPasajero) });
  }

  private travels(vehicle: Prestacion, tipoPasajero: number, persona?: Persona | null): void {
    const { trip } = this;
    this.setPrestacion(vehicle, {
      ...travelsIn(vehicle, trip.cliente, tipoPasajero, persona),
      cargoPasajero: this.passengerPays(tipoPasajero, persona),
      ...this.needsOf(vehicle, persona),
    });
    trip.validationRequired = true;
    this.collapse(vehicle);
  }

  /** Each passenger is a line again. */
  fold(): void {
    for (const { expand } of this.prestacionesUI) expand.pasajero = false;
  }

  private collapse(vehicle: Prestacion): void {
    const ui = this.prestacionUI(vehicle);
    if (ui) ui.expand.pasajero = false;
    this.trip.page.guide();
  }

  /** The list of passengers is open, or on its way: focus and keys are for it. */
  isPicking = false;

  /** Somebody of the client's people, or a new one. Whoever closes the list leaves the passenger as it was. */
  async selectPasajero(vehicle: Prestacion): Promise<void> {
    const { row, service, telefono } = this.trip;
    const { isUnknown } = this;
    this.isPicking = true;
    const picked = pickPersona(service, row, vehicle, { telefono, isUnknown });
    const persona = await picked.finally(() => (this.isPicking = false));
    // The trip may have been read anew meanwhile, and the vehicle with it.
    const key = vehicleKey(vehicle);
    const current = this.availablePrestaciones.find((one) => vehicleKey(one) === key);
    if (persona && current) this.travels(current, PASAJERO_PERSONA, persona);
    else this.collapse(vehicle);
  }

  // For whom

  get clienteEsModificable(): boolean {
    return bookingMayChangeCliente(this.trip.row);
  }

  async changeCliente(): Promise<void> {
    const { trip } = this;
    const refuse = () => trip.dialogs.showAlert({ message: 'servicio.noPuedeCambiarCliente' });
    if (!this.clienteEsModificable) return void (await refuse());
    const cliente = await selectUserCliente(trip.service);
    if (!cliente) return;
    const chosen = cliente.idreg ? cliente : null;
    // All that can fail comes first: a change that can't be made leaves the trip as it was.
    const definitions = await trip.whileLoading(trip.definitionsFor(chosen)).catch(goOnWith());
    if (definitions && this.clienteEsModificable) this.takeCliente(chosen, definitions);
    else await refuse();
  }

  /** Nothing yet, unless the trip was stored for this client: whoever has chosen another one by mistake comes back. */
  private agreedWith(idCliente: unknown, vehicle: Prestacion): Partial<Prestacion> {
    const { pristine } = this.trip.page.record();
    const key = vehicleKey(vehicle);
    const stored =
      pristine?.idCliente === idCliente && pristine?.prestaciones?.find((one) => vehicleKey(one) === key);
    if (!stored) return forOtherCliente;
    const names = Object.keys(forOtherCliente) as (keyof Prestacion)[];
    return deepClone(Object.fromEntries(names.map((name) => [name, stored[name]])));
  }

  private takeCliente(cliente: TripCliente | null, definitions: RequisitosDefinitions): void {
    const { trip } = this;
    trip.removeTrazabilidad();
    trip.definitions = definitions;
    const [idCliente, idCreador] = [cliente?.idreg ?? null, trip.idCreador];
    trip.set({ cliente, idCliente, idCreador, ...trip.requisitosCliente(cliente ?? {}) });
    const other = this.permitirPasajeroAnonimo ? PASAJERO_ANONIMO : PASAJERO_PERSONA;
    this.availablePrestaciones.forEach((vehicle, at) => {
      const tipoPasajero = !at && cliente?.user ? PASAJERO_CLIENTE : other;
      this.setPrestacion(vehicle, {
        ...this.needsOf(vehicle, cliente?.user),
        ...travelsIn(vehicle, cliente, tipoPasajero),
        cargoPasajero: this.passengerPays(tipoPasajero),
        ...this.agreedWith(idCliente, vehicle),
      });
    });
    this.fillPasajero();
    trip.initTrazabilidad();
  }
}
