/*
 * Builds a BookedTrip on plain objects that stand in for its page, dialogs and services. One
 * shared record holds the row and its form: the page hands it to the trip, and load swaps both
 * inside it, as when a trip is read anew. Prices and addresses that are asked for stay pending in
 * their queues until a spec answers them, so a spec decides the order of answers.
 */
import { FormGroup } from '@angular/forms';
import { TestBed } from '@angular/core/testing';
import { ActivatedRoute } from '@angular/router';
import { AtributosService } from '@app/atributos/atributos.service';
import { CuponesService } from '@app/cupones/cupones.service';
import { MapsService } from '@app/mapas/maps.service';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { NOW, sampleTrip, sampleUser } from '@app/servicios/testing';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { provideCore } from '@core/testing/core-testing';
import { BookedTrip } from './booked-trip';
import { createReservaForm } from './reservas.schema';

interface Deferred {
  asked: unknown;
  answer(value: unknown): void;
}

/** What the back-end is asked, for a spec to answer when it likes. */
class Questions {
  readonly open: Deferred[] = [];
  /**
   * Nothing resolves by itself: the argument and the resolve function are queued. Promise<never>
   * fits whatever type the caller awaits.
   */
  readonly ask = (asked: unknown): Promise<never> =>
    new Promise((resolve) => this.open.push({ asked, answer: resolve }));
}

/** A booking without its page: each test holds what stands in for it. */
export function sampleBooking(more: Partial<Servicio> = {}, ...vehicles: Partial<Prestacion>[]) {
  const [prices, addresses] = [new Questions(), new Questions()];
  const service = {
    user: sampleUser('operador'),
    bookingSettings: { maxVehiculos: 4 },
    context: () => ({ user: sampleUser('operador'), settings: {}, now: NOW }),
    validateFecha: prices.ask,
    validateDireccion: ({ direccion }: { direccion: unknown }) => addresses.ask(direccion),
    pickRow: async (): Promise<unknown> => undefined,
  };
  // It is changed in place, never replaced, so page.record() keeps returning the current row. A
  // spec that needs a stored state sets pristine itself.
  const record = { row: {} as Servicio, frm: new FormGroup({}), pristine: undefined as Servicio | undefined };
  const load = (row: Servicio) => {
    const frm = createReservaForm();
    frm.patchValue(row);
    // Subscribed after patchValue, so filling the form does not write back. A form from an earlier
    // load still writes, but only into its own old row.
    frm.valueChanges.subscribe((value) => Object.assign(row, value));
    Object.assign(record, { row, frm });
  };
  load(sampleTrip(more, ...vehicles));
  const page = {
    record: () => record,
    noted: async () => undefined,
    edited: () => undefined,
    guide: () => undefined,
    isLeft: () => false,
  };
  const dialogs = { showAlert: async (_options: object) => true, dismissLoader: async () => undefined };
  const maps = { directionsService: async () => false, googleApiReady: async () => true };
  // Providers must be configured before within first uses the injector.
  TestBed.configureTestingModule({
    providers: [
      provideCore(),
      { provide: ServiciosService, useValue: service },
      { provide: AtributosService, useValue: {} },
      { provide: CuponesService, useValue: {} },
      { provide: MapsService, useValue: maps },
      { provide: GeolocationPlugin, useValue: {} },
      { provide: ActivatedRoute, useValue: { snapshot: { queryParams: {} } } },
    ],
  });
  const within = <T>(create: () => T): T => TestBed.runInInjectionContext(create);
  const trip = within(() => new BookedTrip(page, dialogs as never));
  return { addresses, dialogs, load, maps, page, prices, service, trip, within };
}
