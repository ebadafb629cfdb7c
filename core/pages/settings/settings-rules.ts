import { splitEntities } from '@core/entity/fields';
import type { FieldSet } from './list-settings';

type Fields = string | readonly string[];

/**
 * The fields that the search bar looks at: the schema's own, without those that the user switched off, and
 * those that the settings add. Fields that no settings entry names always stay.
 */
export function searchedFields(
  own: Fields | null | undefined,
  sets: readonly FieldSet[],
  isOn: (set: FieldSet) => boolean,
): string {
  const offered = sets.flatMap(({ fields }) => split(fields));
  const off = new Set(sets.filter((set) => !isOn(set)).flatMap(({ fields }) => split(fields).map(bare)));
  const kept = split(own).filter((field) => !off.has(bare(field)));
  const known = new Set([...kept.map(bare), ...off]);
  const added = offered.filter((field) => !known.has(bare(field)) && known.add(bare(field)));
  return [...kept, ...added.map(mayLack)].join(',');
}

/** Settings are stored for years: the rows of today may lack what they name, and are searched all the same. */
const mayLack = (field: string) => (/[?)]$/.test(field) ? field : `${field}?`);

const split = (fields: Fields | null | undefined) => (fields ? splitEntities(fields, false) : []);

/** A path without its marks: "user?.email" and "user.email" are one field. */
export const bare = (field: string) => field.replace(/[?-]/g, '');
