import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import type { ListColumns } from '@core/pages/list/list-columns';

/** Of lists whose rows come of trips: since when there is the row, and of which trip. */
export const tripColumns = {
  fecha: {
    title: 'colaboracionesListSettings.fechaCreacion',
    icon: 'calendar-clear-outline',
    field: 'created',
    width: '5rem',
  },
  servicio: { title: 'generic.servicio', field: 'prestacion.idServicio', width: '8rem' },
} as const satisfies ListColumns<OfTrip>;

interface OfTrip {
  created?: unknown;
  prestacion?: (Prestacion & { servicio?: Servicio | null }) | null;
}

/** The trip's number, with the vehicle's where there are several. */
export function tripOf({ prestacion }: OfTrip): string {
  const isOneOf = Number(prestacion?.servicio?.numVehiculos) > 1;
  return `${prestacion?.idServicio ?? ''}${isOneOf ? `-${prestacion?.numVehiculo}` : ''}`;
}
