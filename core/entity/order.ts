/**
 * Reads a sort direction from a word, a sign, a number or a dash on a field's name.
 * normalizeDirection answers 0 for what it does not know, while resolveDirection takes an unmarked
 * name as ascending.
 */
export type OrderDirection = 'asc' | 'desc' | '+' | '-' | 1 | -1;

export function isOrderByDirectionType(value: unknown): value is OrderDirection {
  return value === 'asc' || value === 'desc' || value === '+' || value === '-' || value === 1 || value === -1;
}

export function normalizeDirection(value: unknown): 0 | 1 | -1 {
  if (!isOrderByDirectionType(value)) return 0;
  return value === 'asc' || value === 1 || value === '+' ? 1 : -1;
}

/** The direction of an order field: a "-" at either end of its name is descending. */
export function resolveDirection(property: unknown): 1 | -1 {
  if (typeof property === 'string') return property.startsWith('-') || property.endsWith('-') ? -1 : 1;
  if (!property || typeof property !== 'object') {
    throw new Error(`Invalid type '${typeof property}' of property for obtain direction in OrderByPipe`);
  }
  // The first value alone decides: ['-idreg', 'name'] gives -1, {} gives 1.
  const [first] = Object.values(property);
  return first === undefined ? 1 : resolveDirection(first);
}
