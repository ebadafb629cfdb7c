/** A relation text, or a list of them; a list inside nests under the item before it. */
export type Relations = string | RelationList | null | undefined;
export type RelationList = readonly (string | RelationList)[];

/** The relations to join, as the back-end reads them. */
export function stringifyRelations(value: Relations): string {
  if (!value) return '';
  if (typeof value === 'string') return value;
  return value.map((item) => (typeof item === 'string' ? item : `[${stringifyRelations(item)}]`)).join(',');
}
