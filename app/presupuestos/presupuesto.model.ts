import type { Prestacion, Servicio, TripCliente } from '@app/servicios/servicio.model';
import type { EntityRow } from '@core/entity/entity-schema';

/** A line of a quote: the price of one vehicle of a trip, or of something else. */
export interface DetallePresupuesto extends EntityRow {
  idPresupuesto: number;
  idPrestacion?: number | null;
  fecha?: string | null;
  concepto: string;
  cantidad: number;
  importeUnitario: number;
  total: number;
  prestacion?: (Partial<Prestacion> & { servicio?: Partial<Servicio> | null }) | null;
}

/** The price of one or more trips, told to a client before they are made. */
export interface Presupuesto extends EntityRow {
  idCliente: number;
  numero: string;
  /** One of `estadosPresupuesto`. */
  estado: number;
  emision?: string | null;
  vencimiento?: string | null;
  importeTotal: number;
  observaciones?: string | null;
  detalles?: DetallePresupuesto[];
  cliente?: TripCliente | null;
}

/** As the quotes list shows it. */
export interface PresupuestoRow extends Presupuesto {
  clienteNombre?: string;
  /** "julio 2026"; nothing until it is issued. */
  mesEmision?: string | null;
  mesVencimiento?: string | null;
}
