/*
 * Checks how account searches become backend clauses, and how accounts are labelled, ordered and
 * tied to a fleet. The first group runs text through the schema's own name mapping and then
 * through usuariosClauses; the second calls the model's functions and the list's map on minimal
 * objects.
 */
import { resolveFilterBackendClauses } from '@core/entity/filter-clauses';
import { type BusquedaUsuarios, usuariosClauses } from './search/usuarios-clauses';
import { resolveFlotaReferida, roleOrder, type UsuarioCliente } from './usuario.model';
import { fullNameForBackend, usuariosSchema } from './usuarios.schema';

/**
 * Two fields are enough: one that is rewritten to CONCAT and one that isn't. The expectation below
 * shows that only the second gets the 'users.' prefix.
 */
const filter = { pipe: 'nombre_apellidos,email', mapFilterBackend: fullNameForBackend };
const words = (text: string) => resolveFilterBackendClauses(text, filter, 'users');

describe('what is asked of the server for accounts', () => {
  it('looks for words across the whole name', () => {
    expect(words('ana')).toEqual({
      AND: [
        {
          OR: [
            ["CONCAT(nombre, ' ', apellidos)", 'like', '%ana%'],
            ['users.email', 'like', '%ana%'],
          ],
        },
      ],
    });
    expect(fullNameForBackend('user.nombre_apellidos')).toBe("CONCAT(user.nombre, ' ', user.apellidos)");
  });

  // Dates count only when creacion is truthy, so the first case yields undefined despite its date,
  // and 1 works like true. Empty attributes add nothing, while filled ones put the client role
  // first. The clauses follow a fixed order: the last case gives the vehicle before the person and
  // expects the reverse.
  it.each<[string, BusquedaUsuarios, unknown]>([
    ['nothing filled in', { creacion: false, creacionDesde: '2024-03-01', atributosPersona: {} }, undefined],
    [
      'a day of creation',
      { creacion: true, creacionDesde: '2024-03-01', creacionHasta: '2024-03-01' },
      {
        AND: [
          ['DATE(created)', '>=', '2024-03-01'],
          ['DATE(created)', '<=', '2024-03-01'],
        ],
      },
    ],
    [
      'only its end',
      { creacion: 1, creacionDesde: null, creacionHasta: '2024-03-01' },
      { AND: [['DATE(created)', '<=', '2024-03-01']] },
    ],
    [
      'attributes, which only clients have',
      { requisitosVehiculo: { plazas: 6 }, atributosPersona: { perro: true } },
      {
        AND: [
          ['idAbstractRole', '=', 6],
          ['atributosPersona.perro', '=', true],
          ['requisitosVehiculo.plazas', '=', 6],
        ],
      },
    ],
  ])('%s', (_, answer, expected) => expect(usuariosClauses(answer)).toEqual(expected));

  it('lets every word narrow the search, and one phrase stay whole', () => {
    // Clauses that already have AND at the top come back equal, without a second wrapping; the
    // lone OR below is put inside an AND.
    expect(usuariosClauses({}, words('ana prat'))).toEqual(words('ana prat'));
    expect(usuariosClauses({}, { OR: [['email', 'like', '%a b%']] })).toEqual({
      AND: [{ OR: [['email', 'like', '%a b%']] }],
    });
  });
});

describe('accounts', () => {
  it('name their month, and none without a date', () => {
    // The cast lets the test pass rows with only the fields that the mapping reads.
    const map = usuariosSchema.list!.map as (row: object) => object;
    // The month is matched as any letters, so the test holds in whichever language is active.
    expect(map({ nombre: 'Ana', apellidos: 'Prat', created: '2024-03-03 10:00:00' })).toMatchObject({
      nombre_apellidos: 'Ana Prat',
      mesCreacion: expect.stringMatching(/^\p{L}+ 2024$/u),
    });
    expect(map({ created: null })).toMatchObject({ mesCreacion: null });
  });

  it('stand in the order of their roles', () => {
    const role = (idParent: number | null) => ({ idreg: 1, name: '', idParent });
    // Padded to 2, 3 and 3 digits: 05, 012 and 040. Without the zeros, role 5 would sort after
    // role 40 as text.
    expect(roleOrder({ idAbstractRole: 5, idRole: 40, role: role(12) })).toBe('05012040');
    // A missing parent becomes the word null, already longer than three characters and so not
    // padded. As text it sorts after any digits.
    expect(roleOrder({ idAbstractRole: 5, idRole: 5, role: role(null) })).toBe('05null005');
  });

  it('belong to the fleet of the first code that has one', () => {
    // Each argument is one fleet link of the code; null stands for a link without a fleet.
    const link = (...fleets: (number | null)[]): Partial<UsuarioCliente> => ({
      referido: {
        idreg: 1,
        referidosFlotas: fleets.map((id) => ({
          idreg: 1,
          idFlota: id,
          flota: id ? { idreg: id, nombre: '' } : null,
        })),
      },
    });
    // The first two links contribute no fleets and the null is skipped, so 4 is found before 5.
    expect(resolveFlotaReferida({ clientes: [link(), {}, link(null, 4), link(5)] })).toMatchObject({
      idreg: 4,
    });
    expect(resolveFlotaReferida({ clientes: [] })).toBeUndefined();
  });
});
