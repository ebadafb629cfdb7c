import dayjs, { type Dayjs } from 'dayjs';
import { type MapValue, copyMapValue, mapValueType } from './map-values';

/** How values that are more than their members are compared and copied. */
interface SpecialKind<T = unknown> {
  equal(a: T, b: T): boolean;
  copy(value: T): T;
}

const dateTime: SpecialKind<Dayjs> = { equal: (a, b) => a.isSame(b), copy: (value) => value.clone() };

/** Dates of forms and of the back-end carry whole seconds: what lies below is no difference. */
const date: SpecialKind<Date> = {
  equal: (a, b) => Object.is(Math.floor(a.getTime() / 1000), Math.floor(b.getTime() / 1000)),
  copy: (value) => new Date(value),
};
const pattern: SpecialKind<RegExp> = {
  equal: (a, b) => String(a) === String(b),
  copy: (value) => new RegExp(value),
};
const mapValue: SpecialKind<MapValue> = {
  equal: (a, b) => mapValueType(a) === mapValueType(b) && a.equals(b),
  copy: copyMapValue,
};

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === Array.prototype || prototype === null;
}

/** The kind of a date, a pattern or a place on the map; nothing for ordinary records. */
export function specialKind(value: object): SpecialKind | undefined {
  if (isPlain(value)) return undefined;
  const kind = dayjs.isDayjs(value)
    ? dateTime
    : value instanceof Date
      ? date
      : value instanceof RegExp
        ? pattern
        : mapValueType(value)
          ? mapValue
          : undefined;
  return kind;
}

type ValueKind = 'primitive' | 'function' | 'special' | 'array' | 'record' | 'symbol' | 'absent';

/** What a value is to the copying, merging and comparing of values; each has exactly one kind. */
export function valueKind(value: unknown): ValueKind {
  if (typeof value === 'function' || typeof value === 'symbol') return typeof value as ValueKind;
  if (value === undefined) return 'absent';
  if (value === null || typeof value !== 'object') return 'primitive';
  if (Array.isArray(value)) return 'array';
  if (isPlain(value)) return 'record';
  if (specialKind(value)) return 'special';
  const tag = Object.prototype.toString.call(value);
  if (tag !== '[object Object]') console.warn(`Unknown kind of object '${tag}'.`);
  return 'record';
}

export const isObject = (value: unknown): value is object =>
  (typeof value === 'object' && value !== null) || typeof value === 'function';
