/*
 * Runs the calendar service against a fake phone whose calendar plugin writes into a plain array,
 * so that each test can look at the events that remain. The start helper sends the permission
 * step, as the app does on a phone, and waits until calendars are matched. The tests cover
 * replacing and cancelling events, time zones and clock differences, tasks that wait while no
 * calendar is matched, and devices that aren't phones.
 */
import { TestBed } from '@angular/core/testing';
import type { Servicio } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { ApiService } from '@core/api/api.service';
import { BlobService } from '@core/api/blob.service';
import { UserService } from '@core/auth/user.service';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { provideCore, settle } from '@core/testing/core-testing';
import { serverClock } from '@core/util/server-clock';
import { keepTimeOf, secondText } from '@core/util/timestamp';
import { of, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CalendarsService } from './calendars.service';

type Event = { uniqueId: string; title: string; calendar: string; notes: string; start: Date; end: Date };

describe('the calendars of a phone', () => {
  let events: Event[];
  // The stream of permission steps that the service listens to from its constructor on.
  let steps: Subject<{ name: string; callback: () => void }>;
  // Stands for the trips service. On a phone the calendar service puts itself in here, which is
  // how the desktop test can tell that it didn't.
  const servicios: { calendars?: CalendarsService } = {};
  // A complete booking that can be entered; a test names just the fields in which its own differs.
  const booking = (more: Partial<Servicio> = {}) =>
    ({
      idreg: 12,
      tipo: 1,
      estado: 2,
      recogida: '2027-01-05 10:30:00',
      recogidaUbicacion: { direccion: 'Plaza Mayor 1', lat: 41, lng: 2 },
      destinoUbicacion: { direccion: 'Estación' },
      cliente: { user: { nombre: 'Ana', apellidos: 'Roca', telefono: '600' } },
      prestaciones: [{ idreg: 1, tipoPasajero: 0, proveedor: { alias: 'T-1' } }],
      ...more,
    }) as unknown as Servicio;

  /** The service as it is once the phone has given access to its two calendars. */
  async function start(isPhone = true): Promise<CalendarsService> {
    const user = {
      idreg: 1,
      isCliente: true,
      devicePermissionsChecking: steps,
      // So a calendar isn't compulsory, and no test is led to the profile page or gets its alert.
      hasPermission: () => false,
      device: {
        isRealPhone: Promise.resolve(isPhone),
        isAndroid: Promise.resolve(false),
        instant: { isRealPhone: isPhone },
      },
    };
    TestBed.configureTestingModule({
      providers: [
        ...provideCore(),
        { provide: UserService, useValue: user },
        { provide: BlobService, useValue: {} },
        { provide: ServiciosService, useValue: servicios },
        { provide: StoragePlugin, useValue: { get: async () => undefined, set: async () => true } },
        {
          provide: ApiService,
          useValue: { get: () => of([{ calendario: 'Trabajo' }, { calendario: 'Trabajo' }]) },
        },
      ],
    });
    // The service has to exist before the step is sent: a plain subject doesn't repeat anything
    // for late subscribers.
    const service = TestBed.inject(CalendarsService);
    const callback = vi.fn();
    steps.next({ name: 'calendar', callback });
    await settle();
    // Also holds for the desktop, where nothing is asked but the caller must still be released.
    expect(callback).toHaveBeenCalledOnce();
    return service;
  }

  beforeEach(() => {
    events = [];
    steps = new Subject();
    // The object is shared by all the tests, so what an earlier one left in it has to go.
    servicios.calendars = undefined;
    const granted = async () => ({ status: 'granted' });
    const results = [
      { id: 'a', name: 'Casa' },
      { id: 'b', name: 'Trabajo' },
    ];
    const OrvalenCalendar = {
      checkPermission: granted,
      requestPermissions: granted,
      // Two calendars, of which the server's rows name just the second, and name it twice.
      listCalendars: async () => ({ results }),
      createEvent: async (event: Event) => events.push({ ...event, uniqueId: String(events.length) }),
      // Ignores calendar and dates, so here it is the title alone that decides which event is
      // deleted.
      listEvents: async () => ({ results: [...events] }),
      deleteEvent: async ({ event }: { event: string }) =>
        (events = events.filter(({ uniqueId }) => uniqueId !== event)),
    };
    // Platform and plugins are found through this global. As it isn't Android, the app's own
    // question is skipped and the system's answer counts.
    globalThis.phonePlatform = { name: 'ios', plugins: { OrvalenCalendar } };
  });
  afterEach(() => (globalThis.phonePlatform = undefined));

  it('hold each booking once, as it is now, until it is called off', async () => {
    const service = await start();
    // One entry although the name came twice: otherwise each booking would be entered double.
    expect(service.matchedCalendars).toEqual([{ id: 'b', name: 'Trabajo' }]);
    service.createReserva(booking());
    await settle();
    // No office zone is set here, so 10:30 is meant in the phone's own time.
    expect(events).toMatchObject([{ calendar: 'b', start: new Date(2027, 0, 5, 10, 30) }]);
    expect(events[0].notes).toContain('Ana Roca');

    service.updateReserva(booking({ recogida: '2027-01-05 12:00:00' }));
    await settle();
    // Still a single event, and it ends an hour after the new pickup at 12:00: the old one was
    // found by its title and replaced.
    expect(events).toMatchObject([{ end: new Date(2027, 0, 5, 13, 0) }]);
    // Sent as an update and not as a deletion: the state alone has to take the event away.
    service.updateReserva(booking({ estado: 9 }));
    await settle();
    expect(events).toEqual([]);
  });

  it('have a booking at its moment, wherever the phone is and however its clock goes', async () => {
    // The office is five hours ahead; the phone is three minutes slow.
    vi.stubEnv('TZ', 'UTC');
    // From here on times without a zone are the office's, while the phone itself runs on UTC.
    keepTimeOf('Asia/Karachi');
    serverClock.told(secondText(new Date(Date.now() + 3 * 60_000)));
    const service = await start();
    service.createReserva(booking());
    await settle();
    // Clock and zone outlast the test, so they are put back before the expectation, which may
    // throw.
    serverClock.told(secondText(new Date()));
    keepTimeOf(undefined);
    vi.unstubAllEnvs();
    // 10:30 at the office less five hours is 05:30 UTC. The three minutes by which the phone is
    // slow must not show up in it.
    expect(events).toMatchObject([{ start: new Date('2027-01-05T05:30:00Z') }]);
  });

  it('get what happened while they were closed, with the last word on each booking', async () => {
    const service = await start();
    // Empties the service's own array, so that tasks pile up as if no calendar had been matched
    // yet.
    const [calendar] = service.matchedCalendars.splice(0);
    service.createReserva(booking());
    service.updateReserva(booking({ estado: 10 }));
    service.createReserva(booking({ idreg: 13 }));
    service.createReserva(booking({ idreg: 14, tipo: 2 }));
    // Four calls leave two tasks: the update took the place of booking 12's create, and booking 14
    // is of a type that isn't copied.
    expect(service.queue).toHaveLength(2);
    expect(calendar.name).toBe('Trabajo');
    await service.load();
    await settle();
    // Booking 12 was cancelled while it waited and never gets in, so just booking 13 is there.
    expect(events).toHaveLength(1);
  });

  it("are nobody's business on a desktop", async () => {
    const service = await start(false);
    service.createReserva(booking());
    // Nothing queued, nothing demanded, and the trips service was never handed the calendars.
    expect([service.queue, service.calendarioRequired, servicios.calendars]).toEqual([[], false, undefined]);
  });
});
