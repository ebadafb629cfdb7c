/*
 * Runs clauses, orders and result shapes against one small in-memory store and compares the row
 * ids, or the nested objects, that come back. The helpers `find`, `order` and `shape` compile
 * their text against the users table, with relation text parsed anew for each call. The tests
 * share the store: the one on orders changes, adds and removes rows, then resets the store and
 * checks an order again, so the shapes tested after it meet the initial rows.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { entity } from './engine/entity.ts';
import { Store } from './engine/store.ts';
import { compileClause } from './query/clauses.ts';
import { QueryError } from './query/expression.ts';
import { inOrder } from './query/order.ts';
import { parseRelations } from './query/relations.ts';
import { compileShape } from './query/shape.ts';

/**
 * Rows carry no ids here: each table numbers its own from 1 in the order listed, and keys such as
 * `idRole: 1` and the expected lists count on that. A row put in between shifts them.
 */
const store = new Store(
  [
    entity({ plural: 'blobs', singular: 'blob', columns: { key: '', value: null, perUser: 0 } }),
    entity({
      plural: 'roles',
      singular: 'role',
      columns: { idParent: null, name: '' },
      relations: ['roles->parent{idParent}'],
      functions: { isTop: (own, id) => Number(own.table('roles').get(id)?.['idParent'] === null) },
      rows: () => [{ name: 'Conductor' }, { name: 'Suplente', idParent: 1 }],
    }),
    entity({
      plural: 'users',
      singular: 'user',
      columns: {
        idRole: null,
        nombre: '',
        apellidos: '',
        banned: null,
        idRequisitosVehiculo: null,
        tipo: 0,
        data: null,
      },
      relations: ['atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}'],
      rows: () => [
        {
          nombre: 'Núria',
          apellidos: 'Pla',
          idRole: 1,
          tipo: 3,
          idRequisitosVehiculo: 1,
          data: '{"a":{"b":7}}',
        },
        {
          nombre: 'anna',
          apellidos: 'Gil',
          idRole: 2,
          tipo: 2,
          banned: '2030-01-31',
          created: '2024-05-03 10:00:00',
        },
        { nombre: 'Óscar', apellidos: 'Pla', tipo: 1 },
      ],
    }),
    entity({
      plural: 'clientes',
      singular: 'cliente',
      columns: { idUser: null, idEmpresa: null },
      rows: () => [
        { idUser: 1, idEmpresa: 4 },
        { idUser: 1, idEmpresa: 5 },
        { idUser: 2, idEmpresa: 5 },
      ],
    }),
    entity({
      plural: 'atributosVehiculo',
      singular: 'atributosVehiculo',
      columns: {},
      open: true,
      rows: () => [{ wifi: true, plazas: 4 }],
    }),
  ],
  0,
);
const users = store.table('users');

const find = (clause: unknown, rel = '') =>
  users
    .all()
    .filter(compileClause(clause, { store, table: users, relations: parseRelations(rel) }))
    .map((row) => row.idreg);

test('clauses find rows as the back-end does', () => {
  // Each case is a clause, the ids it finds and, where needed, the relation text that names a
  // join. `banned` is null for users 1 and 3, so comparing it is unknown and so is the NOT of
  // that, which is why `<>` and NOT with user 2's own date both find nobody. In `tipo & 1` the
  // values 3, 2 and 1 give 1, 0 and 1.
  const cases: [unknown, number[], string?][] = [
    [null, [1, 2, 3]],
    [[], [1, 2, 3]],
    [['nombre', 'nuria'], [1]],
    [['idreg', '=', '2'], [2]],
    [['nombre', 'LIKE', '%SCA%'], [3]],
    [['nombre', 'like', 'BINARY %N%'], [1]],
    [['nombre', 'like', 'a__a'], [2]],
    [
      ['idreg', 'in', [1, 3]],
      [1, 3],
    ],
    [['idreg', 'not in', [1, 3]], [2]],
    [
      ['banned', 'is', null],
      [1, 3],
    ],
    [['banned', 'is not', null], [2]],
    [['banned', '=', null], []],
    [['banned', '<>', '2030-01-31'], []],
    [{ NOT: ['banned', '=', '2030-01-31'] }, []],
    [['banned', '>=', '2030-01-01'], [2]],
    [['DATE(created)', '=', '2024-05-03'], [2]],
    [
      ['tipo & 1', '=', 1],
      [1, 3],
    ],
    [["CONCAT(users.nombre, ' ', users.apellidos)", 'like', '%a pla%'], [1]],
    [["JSON_EXTRACT(data, '$.a.b')", '=', 7], [1]],
    [["JSON_EXTRACT(requisitosVehiculo.valores, '$.wifi')", '=', 'true'], [1]],
    [['requisitosVehiculo.plazas', '=', 4], [1]],
    [['role.name', '=', 'conductor'], [1]],
    [['role.parent.name', '=', 'Conductor'], [2]],
    [['isTop(idRole)', '=', 1], [1]],
    [
      ['clientes.idEmpresa', '=', 5],
      [1, 2],
    ],
    [['clientes.idreg', 'is', null], [3]],
    [{ role: ['name', '=', 'Suplente'] }, [2]],
    [{ clientes: { AND: [['idEmpresa', '=', 4]] } }, [1]],
    [{ apellidos: 'pla', tipo: 1 }, [3]],
    [
      {
        AND: [
          ['apellidos', '=', 'Pla'],
          {
            OR: [
              ['tipo', '=', 1],
              ['tipo', '=', 9],
            ],
          },
        ],
      },
      [3],
    ],
    [['trabajo.name', '=', 'Suplente'], [2], 'roles->trabajo{idRole}'],
    [['roles.idParent', '=', 1], [2], 'roles->trabajo{idRole}'],
  ];
  for (const [clause, expected, rel] of cases)
    assert.deepEqual(find(clause, rel), expected, JSON.stringify(clause));
});

test('a clause that says nothing sensible is refused', () => {
  // Refused in turn for an unknown column, an unknown operator, an unknown function, text left
  // over after the first expression, and a clause that is bare text. The error comes while
  // compiling, before a row is tested.
  for (const clause of [
    ['apodo', '=', 1],
    ['nombre', 'resembles', 'x'],
    ['sleep(5)', '=', 0],
    ['nombre, pin', '=', 1],
    'x',
  ]) {
    assert.throws(() => find(clause), QueryError, JSON.stringify(clause));
  }
});

test('orders follow columns, relations and expressions, and every change', () => {
  const order = (orderBy: string, rel = '') =>
    inOrder(orderBy, { store, table: users, relations: parseRelations(rel) }, rel).map((row) => row.idreg);
  // A minus before a group turns each part in it: `apellidos,nombre` would give 2, 1, 3, so
  // `-(apellidos,nombre)` gives 3, 1, 2. User 3 has no role; rows without a value come first going
  // up, hence last in `role.-name`.
  const cases: [string, number[]][] = [
    ['nombre', [2, 1, 3]],
    ['-nombre', [3, 1, 2]],
    ['nombre-', [3, 1, 2]],
    ['apellidos,-nombre', [2, 3, 1]],
    ['-(apellidos,nombre)', [3, 1, 2]],
    ['role.-name,idreg', [2, 1, 3]],
    ['role(-name)', [2, 1, 3]],
    ["CONCAT(apellidos, ' ', nombre)", [2, 1, 3]],
  ];
  for (const [orderBy, expected] of cases) assert.deepEqual(order(orderBy), expected, orderBy);

  // The order by `nombre` is already kept from the cases above, so this tests that single rows
  // move within it: Aina goes before anna, and Marc between anna and Óscar.
  users.change(1, { nombre: 'Aina' });
  const added = users.add({ nombre: 'Marc' });
  assert.deepEqual(order('nombre'), [1, 2, added.idreg, 3]);
  users.remove(2);
  // No user changes here, yet their order by role name depends on this table too and must be
  // sorted anew. User 3 and the added one have no role, so `idreg` decides between them.
  store.table('roles').change(1, { name: 'Zelador' });
  assert.deepEqual(order('nombre'), [1, added.idreg, 3]);
  assert.deepEqual(order('role.-name,idreg'), [1, 3, added.idreg]);
  store.reset();
  assert.deepEqual(order('nombre'), [2, 1, 3]);
});

test('related rows are nested under their names, with the columns asked for', () => {
  const shape = (rel: string, fields: string, id = 1) =>
    compileShape(store, users, fields, parseRelations(rel))(users.get(id) ?? assert.fail());
  assert.deepEqual(shape('role{idRole}(name),[roles->parent{idParent}(name)]', 'nombre', 2), {
    idreg: 2,
    nombre: 'anna',
    role: { idreg: 2, name: 'Suplente', parent: { idreg: 1, name: 'Conductor' } },
  });
  // One row stands under the singular name and several under the plural one, whatever the text says.
  assert.deepEqual(shape('roles{users.idRole=roles.idreg}(name),cliente(idEmpresa)', 'idreg'), {
    idreg: 1,
    role: { idreg: 1, name: 'Conductor' },
    clientes: [
      { idreg: 1, idEmpresa: 4 },
      { idreg: 2, idEmpresa: 5 },
    ],
  });
  // With nothing to show, a single relation gives null and a list an empty array. A relation that
  // can't be resolved gives null as well, not an error.
  assert.deepEqual(shape('role{idRole},clientes,desconocida{idOtra}', 'tipo', 3), {
    idreg: 3,
    tipo: 1,
    role: null,
    clientes: [],
    desconocida: null,
  });
  assert.ok(!('apellidos' in shape('', '-apellidos,created')));
});
