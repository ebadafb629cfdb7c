/*
 * Checks `searchedFields` with a table of cases: the schema's own fields, the sets of the
 * settings, and the resulting list as text.
 */
import type { FieldSet } from './list-settings';
import { searchedFields } from './settings-rules';

describe('the fields that the search bar looks at', () => {
  const isOn = ({ value }: FieldSet) => !!value;
  const set = (fields: string, value: boolean): FieldSet => ({ fields, value });

  // Added fields get a "?", own ones stay as written. In the fifth case `email` is off in one set,
  // which outweighs the other, so only `alias?` joins `nombre`.
  it.each<[string, string, FieldSet[], string]>([
    ['settings that say nothing', 'nombre,email', [], 'nombre,email'],
    ['a field switched off', 'nombre,email', [set('email', false)], 'nombre'],
    ['a field switched on again, at the end', 'nombre', [set('email', true)], 'nombre,email?'],
    ['marks make no difference', 'user?.email,nombre', [set('user.email', true)], 'user?.email,nombre'],
    [
      'a field that another set switches off',
      'nombre',
      [set('email,alias', true), set('email', false)],
      'nombre,alias?',
    ],
    [
      'columns in parentheses stay together',
      'user(nombre,email)',
      [set('alias', true)],
      'user(nombre,email),alias?',
    ],
  ])('%s', (_, own, sets, expected) => expect(searchedFields(own, sets, isOn)).toBe(expected));
});
