/** Names that lead out of a record into the machinery of the language. */
export const isUnsafeName = (name: string) =>
  name === '__proto__' || name === 'constructor' || name === 'prototype';

/** Whether a name met while walking through a record is a member to copy: its own, and a safe one. */
export const isMember = (record: object, name: string) => !isUnsafeName(name) && Object.hasOwn(record, name);

export const memberNames = (record: object) => Object.keys(record).filter((name) => !isUnsafeName(name));

/** A plain record with the same members. */
export function copyMembers(record: object): Record<PropertyKey, unknown> {
  const copy: Record<PropertyKey, unknown> = { ...record };
  for (const name of ['__proto__', 'constructor', 'prototype']) {
    if (Object.hasOwn(copy, name)) delete copy[name];
  }
  return copy;
}
