/*
 * Keeps the vehicles of a trip in step across the row, a form per vehicle and a small screen
 * record, the last two tied to the row by a key. What is typed flows from a form's valueChanges
 * into the row, while operations write row and form together through setPrestacion, which silences
 * the form so that the change doesn't come back. Choosing a passenger goes through travels, which
 * works out again who pays and what is asked; changing the client does the same for all kept
 * vehicles at once. Row and form have to exist before a vehicle is renumbered or changed, and
 * edits count as unsaved work only once the record is loaded.
 */
import { Directive } from '@angular/core';
import { FormArray, type FormGroup } from '@angular/forms';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import { isKept } from '@app/servicios/reglas/prices';
import { passengerPays } from '@app/servicios/reglas/payments';
import type { Prestacion, Servicio, TripCliente, TripPerson } from '@app/servicios/servicio.model';
import { createPrestacionForm } from '@app/servicios/servicios.schema';
import { NO_PAGADA } from '@core/constants/payments';
import {
  IMPORTE_PRESUPUESTO,
  IMPORTE_TAXIMETRO,
  PASAJERO_ANONIMO,
  PASAJERO_CLIENTE,
  PASAJERO_PERSONA,
} from '@core/constants/trips';
import type { Subscription } from 'rxjs';
import { ReservaRecord } from './reserva-record';
import {
  firstPasajero,
  hasPasajero,
  hasRequisitos,
  newPrestacion,
  pasajeroOf,
  personasFilter,
  requisitosFor,
  vehicleKey,
  withoutPasajeros,
  withoutPrestacion,
  withPersona,
} from './reglas/vehiculos';

type Persona = TripPerson & { cargoPasajero?: unknown };

/** What the screen keeps of a vehicle. */
interface PrestacionUI {
  /**
   * Computed once, when the form is made, and compared with a fresh vehicleKey at each lookup. A
   * change that alters the key of a vehicle cuts it off from its form.
   */
  key: string;
  form: FormGroup;
  /**
   * Has to be ended before the record is dropped, or the old form goes on writing to whichever
   * vehicle has its key.
   */
  subscriptor: Subscription;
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

/** Second layer: how many vehicles, who travels in each, and what is asked of them. */
@Directive()
export abstract class ReservaVehiculos extends ReservaRecord {
  /**
   * Angular templates reach only members of the class, so imported constants and functions need a
   * field to be used there.
   */
  readonly PASAJERO_CLIENTE = PASAJERO_CLIENTE;
  readonly PASAJERO_ANONIMO = PASAJERO_ANONIMO;
  readonly PASAJERO_PERSONA = PASAJERO_PERSONA;
  readonly hasRequisitosPrestacion = hasRequisitos;
  /** The forms of the vehicles that are not to be removed. */
  readonly prestacionesForm = new FormArray<FormGroup>([]);
  /**
   * One record for each control in prestacionesForm; both are filled and emptied together.
   */
  private prestacionesUI: PrestacionUI[] = [];

  /** The next thing to do has the focus. */
  abstract guide(isNewStep?: boolean): void;

  override ngOnDestroy(): void {
    for (const { subscriptor } of this.prestacionesUI) subscriptor.unsubscribe();
    super.ngOnDestroy();
  }

  /**
   * A new array on each read, but with the row's own objects: changing a vehicle changes the row,
   * while pushing to this array doesn't.
   */
  get availablePrestaciones(): Prestacion[] {
    return (this.row.prestaciones ?? []).filter(isKept);
  }
  /**
   * A missing, zero or non-numeric setting counts as 1: undefined gives NaN and then 1, while '4'
   * gives 4.
   */
  get maxVehiculos(): number {
    return Number(this.service.bookingSettings?.maxVehiculos) || 1;
  }
  get permitirPasajeroAnonimo(): boolean {
    return this.user.hasPermission('servicios.permitirPasajeroAnonimo');
  }
  /**
   * An empty FormArray is valid and every() is true for an empty list, so the length has to be
   * tested apart. Passengers are checked on the row, not in the forms.
   */
  get validPrestaciones(): boolean {
    const vehicles = this.availablePrestaciones;
    return (
      vehicles.length > 0 &&
      this.prestacionesForm.valid &&
      vehicles.every((vehicle) => hasPasajero(vehicle, this.cliente))
    );
  }
  /**
   * Looks at all the vehicles, also those no longer kept: one with invoice details or a payment
   * state other than NO_PAGADA is enough to fix the client. A missing state counts as not paid,
   * and a trip without vehicles can still change.
   */
  get clienteEsModificable(): boolean {
    return !this.row.prestaciones?.some(
      ({ detallesFactura, pagada }) => detallesFactura?.length || (pagada ?? NO_PAGADA) !== NO_PAGADA,
    );
  }

  // Each vehicle and its form

  prestacionUI(prestacion: Prestacion): PrestacionUI | undefined {
    const key = vehicleKey(prestacion);
    return this.prestacionesUI.find((ui) => ui.key === key);
  }
  prestacionForm(prestacion: Prestacion): FormGroup | undefined {
    return this.prestacionUI(prestacion)?.form;
  }

  /**
   * Old subscriptions end before the forms go, so a reload can't leave two forms writing to one
   * vehicle. Forms are built from the row passed in, but later edits are looked up in this.row, so
   * both must be the same trip by then.
   */
  loadPrestaciones(row: Servicio): void {
    for (const { subscriptor } of this.prestacionesUI) subscriptor.unsubscribe();
    this.prestacionesUI = [];
    this.prestacionesForm.clear();
    for (const vehicle of (row.prestaciones ?? []).filter(isKept)) this.prestacionCreated(vehicle);
  }

  private prestacionCreated(vehicle: Prestacion): void {
    const form = createPrestacionForm(vehicle);
    const key = vehicleKey(vehicle);
    // Holds the key and not the vehicle, so each edit finds the object that is in the row at that
    // moment.
    const subscriptor = form.valueChanges.subscribe((value) => this.updatePrestacionRow(key, value));
    this.prestacionesUI.push({ key, form, subscriptor, expand: { pasajero: false } });
    this.prestacionesForm.push(form);
  }

  updatePrestacionRow(key: string, value: Partial<Prestacion>): void {
    const vehicle = this.row.prestaciones?.find((one) => vehicleKey(one) === key);
    if (!vehicle) return;
    // Who pays decides on the price.
    this.validationRequired ||= value.cargoPasajero !== vehicle.cargoPasajero;
    // Comes after the comparison above, which needs the old cargoPasajero. Each name is written
    // even when the value lacks it, so the form needs an enabled control for all of them.
    for (const name of EDITED) Object.assign(vehicle, { [name]: value[name] });
    this.edited();
  }

  /** Changes a vehicle on the screen and in its form. */
  protected setPrestacion(vehicle: Prestacion, changes: Partial<Prestacion>): void {
    Object.assign(vehicle, changes);
    // Without emitEvent: false the patch would return through updatePrestacionRow. Validity still
    // reaches prestacionesForm, and changes without a control, which patchValue ignores, stay in
    // the row alone.
    this.prestacionForm(vehicle)?.patchValue(changes, { emitEvent: false });
    this.edited();
  }

  /** The user has done something that would be lost. */
  protected edited(): void {
    if (this.loaded) this.markAsDirty();
  }

  insertPrestacion(): Prestacion {
    // Nobody has been chosen yet, so who pays is worked out with a null passenger type;
    // setTipoPasajero or travels settles it later.
    const vehicle = newPrestacion(this.idregNew, {
      ...requisitosFor(this.definitions, this.cliente, this.usuario),
      cargoPasajero: this.passengerPays(null),
    });
    (this.row.prestaciones ??= []).push(vehicle);
    this.prestacionCreated(vehicle);
    // Needs the vehicle in the row, to be counted, and its form, to receive the number.
    this.renumerarVehiculos();
    return vehicle;
  }

  addPrestacion(): void {
    const isAnonymous = this.permitirPasajeroAnonimo || this.forcePasajeroAnonimo;
    // Read before the insertion: on an empty trip it is undefined and no quote is carried over,
    // whereas afterwards it would be the new vehicle itself.
    const [first] = this.availablePrestaciones;
    const vehicle = this.insertPrestacion();
    this.setTipoPasajero(vehicle, isAnonymous ? PASAJERO_ANONIMO : PASAJERO_PERSONA);
    // A quote that is still to be made is for the whole trip.
    if (first?.tipoImporte === IMPORTE_PRESUPUESTO && !first.idDetallePresupuesto)
      this.setPrestacion(vehicle, { tipoImporte: IMPORTE_PRESUPUESTO });
    this.validationRequired = true;
  }

  /** The last one, unless one is named. */
  removePrestacion(vehicle = this.availablePrestaciones.at(-1)): void {
    // Without vehicles the default is undefined, and nothing is changed or marked.
    const ui = vehicle && this.prestacionUI(vehicle);
    if (!vehicle || !ui) return;
    ui.subscriptor.unsubscribe();
    this.prestacionesUI = this.prestacionesUI.filter((one) => one !== ui);
    // Found by the form itself, as numVehiculo may be about to change.
    this.prestacionesForm.removeAt(this.prestacionesForm.controls.indexOf(ui.form));
    this.row.prestaciones = withoutPrestacion(this.row.prestaciones ?? [], vehicle);
    // Closes the gap: removing the second of three leaves 1 and 3, which become 1 and 2.
    this.renumerarVehiculos();
    this.validationRequired = true;
    this.edited();
  }

  renumerarVehiculos(): void {
    const vehicles = this.availablePrestaciones;
    vehicles.forEach((vehicle, at) => this.setPrestacion(vehicle, { numVehiculo: at + 1 }));
    // Unlike setPrestacion, this patch does emit, so whoever listens to frm hears of the new
    // count.
    this.frm.patchValue({ numVehiculos: vehicles.length });
  }

  atributosChanged(): void {
    this.validationRequired = true;
  }

  // Who travels

  pasajero(vehicle: Prestacion, index: number): TripPerson | undefined {
    return pasajeroOf(vehicle, this.cliente, index);
  }

  /** The first passenger of a new trip. */
  fillPasajero(): void {
    const [vehicle] = this.availablePrestaciones;
    // Trips already saved keep their passengers, so takeCliente can call this for any trip.
    if (!this.isNew || !vehicle) return;
    const { permitirPasajeroAnonimo: permitirAnonimo, forcePasajeroAnonimo: forceAnonimo } = this;
    const first = firstPasajero(this.row, { isCliente: this.user.isCliente, permitirAnonimo, forceAnonimo });
    if (first === 'cliente') return this.paraMi(vehicle);
    if (first === 'anonimo' && !forceAnonimo) return this.pasajeroAnonimo(vehicle);
    // Here only the type is set, with nobody named: 'nadie' is anonymous in any case, the rest
    // only if the user may leave the passenger anonymous.
    const isAnonymous = first === 'nadie' || permitirAnonimo;
    this.setTipoPasajero(vehicle, isAnonymous ? PASAJERO_ANONIMO : PASAJERO_PERSONA);
    // Not awaited: the type is already set, so the vehicle is consistent while the list is open
    // and if it is closed without a choice.
    if (first === 'persona') void this.selectPasajero(vehicle);
  }

  /** From a console that knows already who is calling. */
  initializePersona(persona: Persona): void {
    const [vehicle] = this.availablePrestaciones;
    if (vehicle) this.travels(vehicle, PASAJERO_PERSONA, persona);
  }

  paraMi(vehicle: Prestacion): void {
    // The user is passed for the payment and the requirements only; with this type travels empties
    // the list of passengers.
    this.travels(vehicle, PASAJERO_CLIENTE, this.usuario);
  }

  pasajeroAnonimo(vehicle: Prestacion): void {
    this.travels(vehicle, PASAJERO_ANONIMO);
  }

  private passengerPays(tipoPasajero: number | null, persona?: Persona | null): boolean {
    // The bare name is the imported rule, not a call to this method; forceCargoPasajero wins over
    // it.
    return this.forceCargoPasajero || passengerPays(this.cliente, tipoPasajero, persona);
  }

  /** What kind of passenger it is, before anybody is chosen. */
  private setTipoPasajero(vehicle: Prestacion, tipoPasajero: number): void {
    this.setPrestacion(vehicle, { tipoPasajero, cargoPasajero: this.passengerPays(tipoPasajero) });
  }

  get usaTarifas(): boolean {
    return !!this.empresa?.atributosCliente?.['usaTarifas'];
  }

  private travels(vehicle: Prestacion, tipoPasajero: number, persona?: Persona | null): void {
    // Only a named person goes into pasajeros. Any other type clears the list, so nobody from an
    // earlier choice stays behind.
    const isNamed = tipoPasajero === PASAJERO_PERSONA && persona;
    this.setPrestacion(vehicle, {
      tipoPasajero,
      pasajeros: isNamed ? withPersona(vehicle, persona) : withoutPasajeros(vehicle),
      cargoPasajero: this.passengerPays(tipoPasajero, persona),
      ...requisitosFor(this.definitions, this.cliente, persona),
    });
    this.validationRequired = true;
    this.collapse(vehicle);
  }

  private collapse(vehicle: Prestacion): void {
    const ui = this.prestacionUI(vehicle);
    if (ui) ui.expand.pasajero = false;
    // Runs after the panel is closed, and also when the vehicle has no screen record.
    this.guide();
  }

  /** Somebody of the client's people, or a new one. Whoever closes the list leaves the passenger as it was. */
  async selectPasajero(vehicle: Prestacion): Promise<void> {
    const { telefono, usaTarifas, row } = this;
    const idCliente = row.idCliente ?? null;
    const persona = await this.service.pickRow<Persona>({
      route: 'mi-perfil/personas',
      selected: vehicle.pasajeros?.find(isKept)?.idPersona,
      canCreate: true,
      filter: personasFilter(row.prestaciones ?? [], telefono),
      initialize: { idCliente, telefono },
      queryParamsForDetail: { idCliente, usaTarifas, telefono },
    });
    if (persona?.idreg) this.travels(vehicle, PASAJERO_PERSONA, persona);
    // For the list closed without a choice, where travels, which collapses by itself, hasn't run.
    this.collapse(vehicle);
  }

  // For whom

  async changeCliente(): Promise<void> {
    if (!this.clienteEsModificable) return this.refuseCliente();
    // Nothing chosen ends here. A choice without idreg means no client and is passed on as null.
    const cliente = await selectUserCliente(this.service);
    if (!cliente) return;
    try {
      // All that can fail comes first: a change that can't be made leaves the trip as it was.
      const definitions = await this.whileLoading(this.definitionsFor(cliente.idreg ? cliente : null));
      this.takeCliente(cliente.idreg ? cliente : null, definitions);
    } catch (error) {
      console.warn(`${this.selector}: the client stays =>`, error);
      await this.refuseCliente();
    }
  }

  private async refuseCliente(): Promise<void> {
    await this.showAlert({ message: 'servicio.noPuedeCambiarCliente' });
  }

  private takeCliente(cliente: TripCliente | null, definitions: ReservaRecord['definitions']): void {
    // Runs while the row still has the former client; initTrazabilidad follows once the new one
    // and the vehicles are in place.
    this.removeTrazabilidad();
    this.definitions = definitions;
    this.row.cliente = cliente;
    const { idCreador } = this;
    const changes = {
      idCliente: cliente?.idreg ?? null,
      idCreador,
      ...this.requisitosCliente(cliente ?? {}),
    };
    Object.assign(this.row, changes);
    this.frm.patchValue(changes, { emitEvent: false });
    const other = this.permitirPasajeroAnonimo ? PASAJERO_ANONIMO : PASAJERO_PERSONA;
    this.availablePrestaciones.forEach((vehicle, at) => {
      // Only the first vehicle can carry the client's own user: with three vehicles and such a
      // user, the first gets PASAJERO_CLIENTE and the other two get the fallback type.
      const tipoPasajero = !at && cliente?.user ? PASAJERO_CLIENTE : other;
      // Passengers and amounts belonged to the former client, so each vehicle goes back to the
      // taximeter with 0.
      this.setPrestacion(vehicle, {
        ...requisitosFor(definitions, cliente, cliente?.user),
        ...{ pasajeros: withoutPasajeros(vehicle), tipoPasajero },
        cargoPasajero: this.passengerPays(tipoPasajero),
        ...{ tipoImporte: IMPORTE_TAXIMETRO, importe: 0 },
      });
    });
    // After the loop, which would otherwise overwrite the passenger chosen here for the first
    // vehicle of a new trip.
    this.fillPasajero();
    this.initTrazabilidad();
    this.validationRequired = true;
    this.edited();
  }
}
