import { fold } from './text';

interface CompareOptions {
  /** 1 ascending, -1 descending. */
  direction?: number;
  /** Tell letter case and accents apart. */
  sensitive?: boolean;
}

/** Order of two values in a list: texts as people read them, numbers by size, empty values first. */
export function compare(a: unknown, b: unknown, { direction = 1, sensitive = false }: CompareOptions = {}) {
  if (typeof a === 'string' && typeof b === 'string') {
    if (a === b) return 0;
    const [left, right] = sensitive ? [a, b] : [fold(a), fold(b)];
    return left > right ? direction : left < right ? -direction : 0;
  }
  if (typeof a === 'number' && typeof b === 'number') return a > b ? direction : a < b ? -direction : 0;
  return !a && b ? -direction : a && !b ? direction : 0;
}
