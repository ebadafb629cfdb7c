import type { Servicio, TripEmpresa } from '../servicio.model';

/** What a client's company wants to know of each trip: names, and on the trip the values, each joined by this. */
export const SEPARATOR = '#';
export const metaFieldPrefix = 'meta_';

export const trazabilidadFields = (empresa?: Pick<TripEmpresa, 'trazabilidad'> | null): string[] =>
  (empresa?.trazabilidad ?? '').split(SEPARATOR).filter((name) => name.trim());

/** The value of each field, by the name of its control. */
export function readTrazabilidad(fields: readonly string[], stored: unknown): Record<string, string | null> {
  const values = typeof stored === 'string' ? stored.split(SEPARATOR) : [];
  return Object.fromEntries(fields.map((name, at) => [metaFieldPrefix + name, values[at] || null]));
}

export const writeTrazabilidad = (fields: readonly string[], record: object): string | null =>
  fields.length
    ? fields.map((name) => record[(metaFieldPrefix + name) as keyof object] ?? '').join(SEPARATOR)
    : null;

/** What the trip says of each field; nothing while it says nothing. */
export function loadTrazabilidad({ trazabilidad, cliente }: Servicio): { field: string; value?: string }[] {
  const values = trazabilidad?.split(SEPARATOR);
  const fields = values ? trazabilidadFields(cliente?.empresa) : [];
  return fields.map((field, at) => ({ field, value: values![at] || undefined }));
}
