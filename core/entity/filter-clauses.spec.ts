/*
 * Pins down which clauses a typed text becomes, by calling `resolveFilterBackendClauses` for the
 * entity "personas" through one helper. The cases cover the default nesting, each option that
 * changes it, names that a mapper rewrites, and the error for a missing `pipe`.
 */
import { resolveFilterBackendClauses } from './filter-clauses';

describe('a typed text as clauses of the back-end', () => {
  const clauses = (text: string, filter: Parameters<typeof resolveFilterBackendClauses>[1]) =>
    resolveFilterBackendClauses(text, filter, 'personas');
  const pipe = 'nombre,apellidos';

  it('asks for every word in some column', () => {
    expect(clauses('ana puig', { pipe })).toEqual({
      AND: [
        {
          OR: [
            ['personas.nombre', 'like', '%ana%'],
            ['personas.apellidos', 'like', '%ana%'],
          ],
        },
        {
          OR: [
            ['personas.nombre', 'like', '%puig%'],
            ['personas.apellidos', 'like', '%puig%'],
          ],
        },
      ],
    });
  });

  // Two words in two columns joined by OR make one flat list of 4 clauses. In "user?|.nombre" only
  // what follows the bar counts, so the column falls to "personas"; without the bar, "user" stays
  // as its table.
  it.each<[string, Parameters<typeof clauses>[1], unknown]>([
    ['ana puig', { pipe, concatPipeWords: 'OR' }, { OR: expect.objectContaining({ length: 4 }) }],
    [
      'ana puig',
      { pipe: 'nombre', splitPipeWords: false },
      { OR: [['personas.nombre', 'like', '%ana puig%']] },
    ],
    [
      'ana',
      { pipe: 'nombre', ignoreCase: false },
      { AND: [{ OR: [['personas.nombre', 'like', 'BINARY %ana%']] }] },
    ],
    ['ana', { pipe: 'user?|.nombre' }, { AND: [{ OR: [['personas.nombre', 'like', '%ana%']] }] }],
    ['ana', { pipe: 'user?.nombre' }, { AND: [{ OR: [['user.nombre', 'like', '%ana%']] }] }],
    ['', { pipe }, null],
  ])('%s with %j', (text, filter, expected) => expect(clauses(text, filter)).toEqual(expected));

  // The mapper's answer has commas inside its parentheses and must come through whole, without
  // "personas." before it.
  it('leaves server functions as they are', () => {
    const mapFilterBackend = () => "CONCAT(nombre, ' ', apellidos)";
    expect(clauses('ana', { pipe: 'nombre_apellidos', mapFilterBackend })).toEqual({
      AND: [{ OR: [["CONCAT(nombre, ' ', apellidos)", 'like', '%ana%']] }],
    });
  });

  // The text is not empty here, but the missing `pipe` would throw for an empty one too.
  it('needs fields to search', () => {
    expect(() => clauses('ana', {})).toThrow(
      "No se ha definido ningún campo en la propiedad 'pipe' para el filtro de backend del modelo 'personas'.",
    );
  });
});
