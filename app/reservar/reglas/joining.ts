/*
 * Sets out how the changes of two people at one booking are joined. `joiningOfReservas` widens the
 * general rules for trips with the fields to ask about, each with its label and a way to show its
 * value, and hands the vehicles to `joiningOfVehicles`. Both take the booking's client, who
 * decides which fields his company adds and who counts as the traveller.
 */
import { clienteName } from '@app/servicios/reglas/display';
import { withoutPasajeros } from '@app/servicios/reglas/vehicles';
import { availablePasajeros } from '@app/servicios/reglas/prices';
import type { Pasajero, Prestacion, Servicio } from '@app/servicios/servicio.model';
import { joiningOfTrips } from '@app/servicios/servicios.schema';
import { PASAJERO_PERSONA } from '@core/constants/trips';
import type { FieldText, Joining } from '@core/pages/detail/rebase';
import { fullName } from '@core/util/text';
import type { End } from './ends';
import { metaFieldPrefix, trazabilidadFields } from '@app/servicios/reglas/trazabilidad';
import { travellerOf } from './vehicle-rows';

const REMARKS: FieldText = { label: 'common.observaciones' };
/**
 * The address on the trip goes first; an empty one falls through to that of the chosen location.
 */
const place = (end: End): FieldText => ({
  label: `generic.${end}`,
  as: (trip: Servicio) => trip[`${end}Direccion`] || trip[`${end}Ubicacion`]?.direccion,
});

/** What two people may say of one booking at once: whoever saves over the other's word is asked first. */
export const joiningOfReservas = ({ cliente }: Servicio): Joining<Servicio> => ({
  ...joiningOfTrips,
  within: { prestaciones: joiningOfVehicles },
  written: {
    fields: {
      idCliente: { label: 'role.cliente', as: (trip: Servicio) => clienteName(trip.cliente) },
      recogida: { label: 'reservar.fecha', as: 'mediumDateHour' },
      recogidaIdUbicacion: place('recogida'),
      recogidaTrackingNum: { label: 'reservar.num_vuelo' },
      recogidaObservaciones: REMARKS,
      destinoIdUbicacion: place('destino'),
      destinoObservaciones: REMARKS,
      ...Object.fromEntries(
        trazabilidadFields(cliente?.empresa).map((label) => [metaFieldPrefix + label, { label }]),
      ),
    },
  },
});

function joiningOfVehicles({ cliente }: Servicio): Joining<Prestacion> {
  const passenger: FieldText = {
    label: 'reservar.pasajero',
    // Index 0 lets the client himself be shown as the traveller; an empty name is put as the
    // anonymous passenger.
    as: (vehicle: Prestacion, say) =>
      fullName(travellerOf(vehicle, cliente, 0)) || say('servicios.pasajero_anonimo'),
  };
  return { follows: withOnePasajero, written: { fields: { tipoPasajero: passenger, pasajeros: passenger } } };
}

/** Whoever was chosen here takes the place of whom somebody else has chosen meanwhile. */
function withOnePasajero({ pasajeros = [], tipoPasajero }: Prestacion): Partial<Prestacion> {
  // The first available link wins, so the order of the joined list decides. With another
  // `tipoPasajero` this is false and no link is spared.
  const travels = tipoPasajero === PASAJERO_PERSONA && availablePasajeros({ pasajeros })[0];
  // The link to keep is told by identity: `availablePasajeros` has to hand back the objects it was
  // given, since a copy would have every link removed.
  const only = (link: Pasajero) => (link === travels ? link : withoutPasajeros({ pasajeros: [link] }));
  return { pasajeros: pasajeros.flatMap(only) };
}
