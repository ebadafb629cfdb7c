import { FilterPipe } from './filter.pipe';
import { type RowFilter, rowFilter } from './row-filter';

const pipe = new FilterPipe();
const passes = (row: object, text: string, filter?: RowFilter | string) =>
  pipe.applyFilter(row, text, filter);

describe('filtering loaded rows', () => {
  // Has neither `alias` nor `empresa`; the cases on missing fields rely on that.
  const ana = {
    nombre: 'Ána',
    apellidos: 'López Gil',
    telefono: 600,
    user: { email: 'a+b@c.es' },
    taxis: [{ n: 'T-7' }],
  };

  // Title, searched text, filter, expected result. Unquoted words may match in different fields:
  // "ana" in `nombre`, "lopez" in `apellidos`. In quotes the same two fail, since no single field
  // holds both.
  it.each<[string, string, RowFilter | string | undefined, boolean]>([
    ['case and accents are ignored', 'ana', 'nombre', true],
    ['unless accents count', 'ana', { pipe: 'nombre', ignoreAccents: false }, false],
    ['unless case counts', 'ána', { pipe: 'nombre', ignoreCase: false }, false],
    ['every word, each in any field', 'ana lopez', 'nombre,apellidos', true],
    ['not with one word missing', 'ana puig', 'nombre,apellidos', false],
    ['one word is enough with OR', 'ana puig', { pipe: 'nombre,apellidos', concatPipeWords: 'OR' }, true],
    ['a quoted phrase as a whole', '"lopez gil"', 'apellidos', true],
    ['a quoted phrase not in pieces', '"ana lopez"', 'nombre,apellidos', false],
    ['the whole text without splitting', 'lopez gil', { pipe: 'apellidos', splitPipeWords: false }, true],
    ['a beginning only', 'gil', { pipe: 'apellidos', matchBeginning: true }, false],
    ['signs stand for themselves', 'a+b', 'user.email', true],
    ['numbers', '600', 'telefono', true],
    ['lists, in every element', 't-7', 'taxis(n)', true],
    ['records, in all their fields', 'c', 'user', true],
    ['every field without a path', '600', undefined, true],
    ['optional fields may be missing', 'ana', 'alias?,empresa?.nombre,nombre', true],
    ['a column that was left out is an empty one', 'ana', 'alias,nombre', true],
    ['nothing but punctuation', '...', 'nombre', true],
  ])('%s', (_, text, filter, expected) => expect(passes(ana, text, filter)).toBe(expected));

  it('takes a null relation for no match, and a missing one for a fault of the schema', () => {
    expect(passes({ user: null }, 'ana', 'user.nombre')).toBe(false);
    // The call is wrapped in a function so that `expect` can catch what it throws.
    expect(() => passes({}, 'ana', 'user.nombre')).toThrow(
      "No se ha encontrado la propiedad 'user' en la fila filtrada.",
    );
  });

  it('keeps checked rows, and never shows what the list excludes', () => {
    const host = {
      checks: { isChecked: (row: object) => row === ana },
      search: { filterToBackendRequired: () => false },
    };
    const filter: RowFilter = { pipe: 'nombre', host, preFilter: (row: object) => !('oculta' in row) };
    const rows = [ana, { nombre: 'Pau' }, { nombre: 'Pau', oculta: 1 }];
    // `ana` doesn't match "pau" but stays because she is checked; the third row matches, yet
    // `preFilter` drops it.
    expect(pipe.transform(rows, 'pau', filter)).toEqual([ana, { nombre: 'Pau' }]);
    // With `ignoreChecked: false` being checked no longer helps, so `ana` goes too.
    expect(rows.filter(rowFilter('pau', filter, { ignoreChecked: false }))).toEqual([{ nombre: 'Pau' }]);
  });

  it('asks the page of a "backend" list whether to search, narrow or leave', () => {
    const answers: (boolean | 'local')[] = [true, 'local', false];
    const searched: unknown[] = [];
    const host = {
      search: {
        // Each question uses up one answer, so asking twice in one pass would shift the lengths
        // expected below.
        filterToBackendRequired: () => answers.shift(),
        searchBackendSoon: (text: unknown) => searched.push(text),
      },
      checks: { isChecked: () => false },
    };
    const rows = [{ nombre: 'Ana' }, { nombre: 'Pau' }];
    const filter: RowFilter = { pipe: 'nombre', filterBehavior: 'backend', host };
    const shown = [1, 2, 3].map(() => pipe.transform(rows, 'ana', filter).length);
    // `true` starts the search and leaves both rows meanwhile, `'local'` narrows to Ana, `false`
    // leaves both without searching.
    expect(shown).toEqual([2, 1, 2]);
    expect(searched).toEqual(['ana']);
  });
});
