/**
 * Whether a name met while walking through a record is a member to copy: its own, and none of those that
 * lead out of the record into the machinery of the language.
 */
export function isMember(record: object, name: string): boolean {
  return (
    name !== '__proto__' && name !== 'constructor' && name !== 'prototype' && Object.hasOwn(record, name)
  );
}

export const memberNames = (record: object) => Object.keys(record).filter((name) => isMember(record, name));

/** A plain record with the same members. */
export function copyMembers(record: object): Record<PropertyKey, unknown> {
  const copy: Record<PropertyKey, unknown> = { ...record };
  for (const name of ['__proto__', 'constructor', 'prototype']) {
    if (Object.hasOwn(copy, name)) delete copy[name];
  }
  return copy;
}
