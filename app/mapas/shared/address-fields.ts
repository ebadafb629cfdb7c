import { deepClone } from '@core/util/deep';
import { uncapitalize } from '@core/util/text';
import type { Direccion, MapClickAnswer } from '../direccion.model';

/**
 * A trip holds an address twice, in fields named after the end that they are about: `recogidaDireccion`,
 * `destinoIdUbicacion`. These take an address out of such a row and put it back.
 */

const FIELDS = [
  'descripcion',
  'direccion',
  'idDireccion',
  'idUbicacion',
  'ubicacion',
  'autocomplete',
  'observaciones',
  'seleccion',
];
const PLACE_FIELDS = [
  'idreg',
  'descripcion',
  'direccion',
  'codigoPostal',
  'idPoblacion',
  'lat',
  'lng',
  'poblacion',
  'infraestructura',
  'parada',
];

const only = (record: object, fields: readonly string[]) =>
  Object.fromEntries(Object.entries(record).filter(([field]) => fields.includes(field)));

/** A copy of its own, with nothing but what belongs to an address. */
export function parseDireccion(direccion: Direccion): Direccion {
  const copy = only(direccion, FIELDS) as Direccion;
  if (copy.ubicacion) copy.ubicacion = only(copy.ubicacion, PLACE_FIELDS);
  return deepClone(copy);
}

const upperFirst = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

export const prefixedProperty = (name: string, prefix?: string): string =>
  prefix ? prefix + upperFirst(name) : name;

export function sanitizedProperty(name: string, prefix?: string): string {
  if (!prefix) return name;
  return uncapitalize(name.startsWith(prefix) ? name.slice(prefix.length) : name);
}

const renamed = (record: object, rename: (name: string) => string) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [rename(name), deepClone(value)]));

export const prefixDireccion = (direccion: Direccion, prefix: string): Record<string, unknown> =>
  renamed(direccion, (name) => prefixedProperty(name, prefix));

export const sanitizeDireccion = (fields: object, prefix: string): Direccion =>
  renamed(fields, (name) => sanitizedProperty(name, prefix));

export const extractDireccion = (row: object, prefix: string): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(row)
      .filter(([name]) => name.startsWith(prefix) && name !== prefix)
      .map(([name, value]) => [name, deepClone(value)]),
  );

/** What the client knows comes before what is only on the map. */
export const firstAddress = (answer: MapClickAnswer): Direccion | undefined =>
  answer.direcciones?.[0] ?? answer.servicios?.[0] ?? answer.google?.[0];
