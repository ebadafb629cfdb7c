// Nothing uses these at present.

/** The members of a record or list as one text; anything else comes back as it is. */
export function joinObjectValues(value: unknown, separator = ' '): unknown {
  if (!value || typeof value !== 'object') return value;
  return Object.values(value)
    .map((member) => String(member ?? ''))
    .join(separator);
}

/** The items that pass the filter, as a new list. */
export function filterItems<T>(
  items: readonly T[] | null | undefined,
  { filter }: { filter?: (item: T) => unknown } = {},
): T[] {
  return (items ?? []).filter((item) => !filter || filter(item));
}
