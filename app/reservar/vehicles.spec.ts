/*
 * Drives Vehicles on the booking that sampleBooking builds and checks the outcome mostly in the
 * trip's row, where forms and operations both end up. The specs cover editing in place, removal,
 * the needs of changing passengers, and a change of client. Where a trip has stored vehicles,
 * loadPrestaciones has to run first, because it creates the forms that later calls look up.
 */
import { sampleTrip } from '@app/servicios/testing';
import { NEW } from '@core/entity/entity-schema';
import { settle } from '@core/testing/core-testing';
import { sampleBooking } from './testing';
import { Vehicles } from './vehicles';

describe('The vehicles of a booking', () => {
  it('have forms that write into the row, until they are replaced', () => {
    // Who pays is the same in form and row, so editing only the price must not ask for validation.
    const { trip, within } = sampleBooking({}, { cargoPasajero: false });
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    const [vehicle] = vehicles.availablePrestaciones;
    const { form } = vehicles.prestacionUI(vehicle)!;
    form.patchValue({ importe: 12 });
    expect([vehicle.importe, trip.validationRequired]).toEqual([12, false]);
    // The first form is still subscribed, but no vehicle has its UI entry any more, so
    // updatePrestacionRow returns early and 99 never reaches the row.
    vehicles.loadPrestaciones();
    form.patchValue({ importe: 99 });
    expect(vehicle.importe).toBe(12);
  });

  it('are numbered anew when one goes; a stored one is only marked', () => {
    const { trip, within } = sampleBooking({}, {}, {}, {});
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    // Vehicles 7, 8 and 9 are stored. Removing the second turns 8 into -8 and keeps it in the row,
    // while availablePrestaciones skips it: 7 stays number 1 and 9 moves from 3 to 2.
    vehicles.removePrestacion(vehicles.availablePrestaciones[1]);
    expect(trip.row.prestaciones?.map(({ idreg }) => idreg)).toEqual([7, -8, 9]);
    expect(vehicles.availablePrestaciones.map(({ numVehiculo }) => numVehiculo)).toEqual([1, 2]);
    expect(trip.row.numVehiculos).toBe(2);
  });

  const need = (key: string) => ({ id: 1, key, label: '', type: 'boolean' as const, order: 1 });
  const definitions = {
    Cliente: [],
    Persona: [],
    Conductor: [],
    Vehiculo: [need('rampa'), need('silla'), need('aire')],
  };
  const tick = (vehicles: Vehicles, key: string) => {
    const [vehicle] = vehicles.availablePrestaciones;
    // The spread keeps what is ticked already. The patch emits, so the tick reaches the row as if
    // made on the screen.
    const requisitosVehiculo = { ...vehicle.requisitosVehiculo, idreg: NEW, [key]: true } as const;
    vehicles.prestacionForm(vehicle)!.patchValue({ requisitosVehiculo });
  };
  const travels = (id: number, ...keys: string[]) => ({
    idreg: id,
    nombre: `${id}`,
    requisitosVehiculo: Object.fromEntries(keys.map((key) => [key, true])),
  });
  const [eva, hugo] = [travels(1, 'aire'), travels(2, 'rampa')];
  // Ticks by hand outlast a change of passenger, while needs a passenger brought leave with them.
  // In the third case eva brings aire, rampa is ticked, and passenger 3 needs nothing: only rampa
  // is left. In the fifth rampa was ticked before hugo brought it too, so it stays when eva
  // follows. In the last nobody ticked it, so it goes.
  it.each<[string, (vehicles: Vehicles) => void, string]>([
    ['first', (all) => [tick(all, 'rampa'), all.initializePersona(eva)], 'rampa,aire'],
    ['afterwards', (all) => [all.initializePersona(eva), tick(all, 'rampa')], 'rampa,aire'],
    [
      'between two passengers',
      (all) => [all.initializePersona(eva), tick(all, 'rampa'), all.initializePersona(travels(3))],
      'rampa',
    ],
    [
      'for a passenger who needs it',
      (all) => [tick(all, 'silla'), all.initializePersona(hugo)],
      'rampa,silla',
    ],
    [
      'for a passenger who needs it, and another who does not',
      (all) => [tick(all, 'rampa'), all.initializePersona(hugo), all.initializePersona(eva)],
      'rampa,aire',
    ],
    ['by nobody', (all) => [all.initializePersona(hugo), all.initializePersona(eva)], 'aire'],
  ])('bring what was ticked for them %s', (_, book, expected) => {
    const { trip, within } = sampleBooking({ idreg: NEW, prestaciones: [] });
    // Set before insertPrestacion, which already works out needs from the definitions.
    trip.definitions = definitions;
    const vehicles = within(() => new Vehicles(trip));
    const { idServicio } = vehicles.insertPrestacion();
    book(vehicles);
    const { requisitosVehiculo = {} } = vehicles.availablePrestaciones[0];
    // Filtering the definitions gives their order, not the order of ticking: silla ticked before
    // rampa still reads "rampa,silla".
    const needs = definitions.Vehiculo.filter(({ key }) => requisitosVehiculo![key]).map(({ key }) => key);
    expect([needs.join(), idServicio]).toEqual([expected, NEW]);
  });

  it('take the passenger who was chosen while the trip was read anew', async () => {
    const { load, service, trip, within } = sampleBooking({}, {});
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    const [vehicle] = vehicles.availablePrestaciones;
    // The trip is replaced while the list is open, so the vehicle passed to selectPasajero is no
    // longer in the row. It is found again by its key, and the passenger joins the newly read
    // idProveedor 9.
    vi.spyOn(service, 'pickRow').mockImplementation(async () => {
      load(sampleTrip({}, { idProveedor: 9 }));
      vehicles.loadPrestaciones();
      return eva;
    });
    await vehicles.selectPasajero(vehicle);
    expect(vehicles.availablePrestaciones[0]).toMatchObject({
      idProveedor: 9,
      pasajeros: [{ idPersona: 1 }],
    });
    // A vehicle added to a stored trip takes that trip's id instead of NEW.
    expect(vehicles.insertPrestacion().idServicio).toBe(70);
  });

  it('cost nothing for another client, and what was agreed once the former one has them again', async () => {
    const agreed = { tipoImporte: 4, importe: 12.62, idDetallePresupuesto: 3 };
    const { page, service, trip, within } = sampleBooking({ cliente: { idreg: 8 }, idCliente: 8 }, agreed);
    // A clone, because changing the client overwrites the prices in the row, and the agreed ones
    // are read back from here.
    Object.assign(page.record(), { pristine: structuredClone(trip.row) });
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    vi.spyOn(trip, 'definitionsFor').mockResolvedValue(trip.definitions);
    const chosen = async (idreg: number) => {
      vi.spyOn(service, 'pickRow').mockResolvedValue({ idreg });
      await vehicles.changeCliente();
      return vehicles.availablePrestaciones[0];
    };
    // Client 9 is not the stored one, so the price is reset. Going back to 8 matches pristine and
    // restores 12.62, although the row held 0 by then.
    expect(await chosen(9)).toMatchObject({ tipoImporte: 1, importe: 0, idDetallePresupuesto: null });
    expect(await chosen(8)).toMatchObject(agreed);
  });

  it('keep their client when another one can not be read', async () => {
    const { dialogs, service, trip, within } = sampleBooking({ cliente: { idreg: 8 }, idCliente: 8 });
    const vehicles = within(() => new Vehicles(trip));
    vehicles.loadPrestaciones();
    vi.spyOn(service, 'pickRow').mockResolvedValue({ idreg: 9 });
    const said = vi.spyOn(dialogs, 'showAlert');
    vi.spyOn(console, 'warn').mockReturnValue();
    // The definitions are fetched before anything is changed, so this failure ends in the refusal
    // with client 8 still in place.
    vi.spyOn(trip, 'definitionsFor').mockRejectedValue(new Error('500'));
    await vehicles.changeCliente();
    await settle();
    expect([trip.row.idCliente, trip.cliente?.idreg, trip.loading]).toEqual([8, 8, false]);
    expect(said).toHaveBeenCalledWith({ message: 'servicio.noPuedeCambiarCliente' });
  });
});
