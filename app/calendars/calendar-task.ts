/*
 * Turns a booking into the task that the calendar queue works through: a title, a place, notes and
 * the span of one hour from the pickup. The texts come from a function that is handed in, so
 * nothing here needs a service. The title holds just the company and the booking's number, so it
 * stays the same when time, place or state change.
 */
import { pasajeroOf } from '@app/servicios/reglas/display';
import type { Servicio } from '@app/servicios/servicio.model';
import { fullName } from '@core/util/text';
import { timeOf } from '@core/util/timestamp';
import dayjs from 'dayjs';
import type { CalendarTask } from './calendar.model';

type Texts = (key: string, values?: object) => string;

/** A booking as the calendar shows it; nothing when it came without its places or vehicles. */
export function buildTask(
  action: CalendarTask['action'],
  servicio: Servicio,
  empresa: string,
  text: Texts,
): CalendarTask | undefined {
  const { idreg, estado, recogidaUbicacion: from, destinoUbicacion, prestaciones } = servicio;
  if (!from || !destinoUbicacion || !prestaciones) return undefined;
  // The end is simply one hour on, whatever the trip: a pickup at 10:30 gives an event from 10:30
  // to 11:30.
  const startDate = dayjs(timeOf(servicio.recogida));
  const title = text('calendars.reserva_title_calendar', { empresa, id: idreg });
  return {
    action,
    title,
    location: { name: from.direccion ?? '', lat: Number(from.lat), lon: Number(from.lng) },
    notes: notesOf(servicio, title, text),
    startDate: startDate.toDate(),
    endDate: startDate.add(1, 'hour').toDate(),
    data: { idServicio: Number(idreg), estado },
  };
}

function notesOf(servicio: Servicio, title: string, text: Texts): string {
  const { prestaciones = [], numVehiculos } = servicio;
  const isGroup = prestaciones.length > 1;
  // Gives an array with one line or with none, so that it can be spread: undefined, an empty text
  // and 0 leave no line behind.
  const line = (key: string, value: unknown) => (value ? [`${text(key)}: ${String(value)}`] : []);
  // Built once, since these lines are the same for each vehicle and are repeated under its
  // passenger.
  const trip = [
    ...line('reservar.recogida', servicio.recogidaUbicacion?.direccion),
    ...line('reservar.num_vuelo', servicio.recogidaTrackingNum),
    ...line('reservar.facturar_equipaje', servicio.recogidaEquipajeFacturado && text('buttons.yes')),
    ...line('generic.destino', servicio.destinoUbicacion?.direccion),
    ...line('reservar.num_vuelo', servicio.destinoTrackingNum),
    ...line('reservar.recogidaObservaciones', servicio.recogidaObservaciones),
    ...line('reservar.destinoObservaciones', servicio.destinoObservaciones),
  ];
  // Each vehicle's block ends in an empty text, which the join turns into a blank line between
  // passengers. Without any prestaciones the notes are the title alone.
  return [
    title,
    ...(isGroup ? line('reservar.numVehiculos', numVehiculos) : []),
    ...prestaciones.flatMap((prestacion) => {
      // The word for an unknown passenger isn't a person with fields. As undefined it leaves out
      // telephone and email, and the name falls back to the text for anonymous ones.
      const known = pasajeroOf(prestacion, servicio);
      const passenger = known === 'anonymous' ? undefined : known;
      return [
        ...(isGroup ? line('generic.vehiculo', prestacion.numVehiculo) : []),
        ...line('common.nombre', fullName(passenger) || text('servicios.pasajero_anonimo')),
        ...line('generic.telefono', passenger?.telefono),
        ...line('common.email', passenger?.email),
        ...trip,
        ...line('conductor.conductor', prestacion.proveedor?.alias),
        '',
      ];
    }),
  ].join('\n');
}
