import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import type { EntityRow } from '@core/entity/entity-schema';

interface Company {
  idreg?: number;
  razonSocial: string;
}

/** What one company owes another for a ride. */
export interface Comision extends EntityRow {
  tipo: number;
  idPrestacion: number;
  idColaboracion?: number | null;
  /** Who gets it. */
  idEmpresaEmisora: number;
  /** Who owes it. */
  idEmpresaReceptora: number;
  baseImponible: number;
  /** A fraction; nothing where the amount stands by itself. */
  comision?: number | null;
  total: number;
  /** The invoice's line, once it is invoiced. */
  idDetalleFactura?: number | null;
  idPendiente?: number | null;
  created?: string | null;
  empresaEmisora?: Company | null;
  empresaReceptora?: Company | null;
  colaboracion?: { tipo?: number } | null;
  prestacion?: (Prestacion & { servicio?: Servicio | null }) | null;
  detalleFactura?: { idFactura?: number; factura?: { numero: string } | null } | null;
}

export interface ComisionRow extends Comision {
  mesCreacion?: string | null;
}
