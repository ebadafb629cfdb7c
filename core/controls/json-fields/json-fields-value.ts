import { isRecord } from '@core/util/json';
import type { JsonValues } from './json-field';

/** A new object with the values of an object or of its JSON text; nothing gives an empty one. */
export function parseJsonFieldsValue(value: unknown): JsonValues {
  if (value === null || value === undefined || value === '') return {};
  if (typeof value !== 'string') {
    if (!isRecord(value)) throw new TypeError('El valor dels camps ha de ser un objecte JSON.');
    return { ...value };
  }
  const parsed: unknown = JSON.parse(value);
  if (!isRecord(parsed)) throw new TypeError('El valor JSON dels camps ha de ser un objecte.');
  return { ...parsed };
}

/** What goes to the form: the object itself, or its JSON text. */
export const stringifyJsonFieldsValue = (values: JsonValues, stringifyValue: boolean): JsonValues | string =>
  stringifyValue ? JSON.stringify(values) : values;
