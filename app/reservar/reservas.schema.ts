import type { Servicio } from '@app/servicios/servicio.model';
import { createServicioForm, servicioDetailRelations } from '@app/servicios/servicios.schema';
import type { EntitySchema } from '@core/entity/entity-schema';
import { joiningOfReservas } from './reglas/joining';

/** The vehicles have forms of their own, which the page keeps beside this one: vehicles come and go. */
export function createReservaForm() {
  const frm = createServicioForm();
  frm.removeControl('prestaciones');
  return frm;
}

/**
 * Trips as the booking page edits them. Under a name of their own, so that page and trip screen keep their rows
 * apart; lists hear of a booking from the channel, like everybody else.
 */
export const reservasSchema: EntitySchema<Servicio> = {
  name: { singular: 'reserva', plural: 'reservas' },
  backend: { singular: 'servicio', plural: 'servicios' },
  preload: true,
  detail: {
    headerTitle: 'reservar.reserva',
    confirmDelete: false,
    relations: servicioDetailRelations,
    frm: createReservaForm(),
    joining: joiningOfReservas,
    navigateBackOnSave: false,
    updateCacheRow: false,
  },
  list: {
    headerTitle: 'menu.listadoServicios',
    addNewText: 'home.programar_reserva',
    loadingText: 'common.loading',
  },
};
