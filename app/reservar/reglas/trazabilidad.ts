import type { TripEmpresa } from '@app/servicios/servicio.model';

/** What a client's company wants to know of each trip: names, and on the trip the values, each joined by this. */
export const SEPARATOR = '#';
export const metaFieldPrefix = 'meta_';

export const trazabilidadFields = (empresa?: Pick<TripEmpresa, 'trazabilidad'> | null): string[] =>
  (empresa?.trazabilidad ?? '').split(SEPARATOR).filter((name) => name.trim());

/** The value of each field, by its place. */
export const readTrazabilidad = (fields: readonly string[], stored: unknown): (string | null)[] => {
  const values = typeof stored === 'string' ? stored.split(SEPARATOR) : [];
  return fields.map((_, at) => values[at] || null);
};

export const writeTrazabilidad = (values: readonly unknown[]): string | null =>
  values.length ? values.map((value) => value ?? '').join(SEPARATOR) : null;
