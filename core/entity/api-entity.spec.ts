/*
 * Checks by literal examples how field and order texts are cut, parsed, joined and written back,
 * then the helpers for names, relations and directions, and last the merging of search clauses.
 * Parsed entities are compared as text through `String`, so table, join and columns count
 * together. The cases change no shared state and may run in any order.
 */
import { ApiEntity } from './api-entity';
import { type ClauseSource, type CombineClausesOptions, combineClauses } from './clauses';
import { AliasName, sanitizePropertyName } from './names';
import { isOrderByDirectionType, normalizeDirection, resolveDirection } from './order';
import { stringifyRelations } from './relations';

describe('ApiEntity', () => {
  // Commas inside parentheses do not cut, and the empty item of `,,` is dropped. With `expand` the
  // sign of a group goes to each member; without it the group stays one item.
  it.each<[text: string, expand: boolean, items: string[]]>([
    [
      'servicio(-recogida),-servicio.tipo, -servicio.idreg',
      true,
      ['servicio(-recogida)', '-servicio.tipo', '-servicio.idreg'],
    ],
    ['-(nombre, apellidos),idreg', true, ['-nombre', '-apellidos', 'idreg']],
    ['-(nombre,apellidos)', false, ['-(nombre,apellidos)']],
    ['poblacion(locality,aliasLocality),,x', true, ['poblacion(locality,aliasLocality)', 'x']],
  ])('cuts "%s" into items', (text, expand, items) => {
    expect(ApiEntity.splitEntities(text, expand)).toEqual(items);
  });

  // A sign before the table is given back as `direction`, while one inside the parentheses stays
  // with its column.
  it.each([
    ['user?.nombre', { table: 'user', columns: ['nombre'], direction: '', optional: true }],
    ['-servicio.tipo', { table: 'servicio', columns: ['tipo'], direction: '-', optional: false }],
    ['servicio(-recogida)', { table: 'servicio', columns: ['-recogida'], direction: '', optional: false }],
    ['nombre?', { table: '', columns: ['nombre'], direction: '', optional: true }],
  ])('splits "%s" into table and columns', (text, parts) => {
    expect(ApiEntity.splitTableAndFields(text)).toEqual(parts);
  });

  // The sign of a group is lost in parsing, which is why orders have a writer of their own. CONCAT
  // stays one column despite its commas, and `cliente|.telefono` becomes a column of `conductores`
  // itself.
  it.each([
    [undefined, ['conductores()']],
    ['-(nombre,apellidos)', ['conductores(nombre)', 'conductores(apellidos)']],
    [
      ['user.nombre', 'user(email,telefono)'],
      ['user(nombre)', 'user(email,telefono)'],
    ],
    ["CONCAT(nombre, ' ', apellidos)", ["conductores(CONCAT(nombre, ' ', apellidos))"]],
    [
      ['cliente|?.user.nombre', 'cliente|.telefono'],
      ['user(nombre)', 'conductores(telefono)'],
    ],
  ])('parses the fields %j', (fields, entities) => {
    const parsed = ApiEntity.parseEntityFields('conductores', fields, { trimNestedChildren: true });
    expect(parsed.map(String)).toEqual(entities);
  });

  // `user` occurs twice and keeps its first place; `nombre`, asked for twice, is listed once.
  it('joins the columns of one table', () => {
    const entities = ApiEntity.parseEntityFields('conductores', 'user.nombre,idreg,user(email,nombre)');
    expect(ApiEntity.joinEntityFields(entities).map(String)).toEqual([
      'user(nombre,email)',
      'conductores(idreg)',
    ]);
  });

  // Signs move from the table to the column, and columns of the entity itself get no prefix.
  // `user?.nombre` loses its mark, whereas a signed group keeps sign and parentheses.
  it.each([
    ['conductores', 'nombre, apellidos', 'nombre,apellidos'],
    ['x', '-favorito,descripcion', '-favorito,descripcion'],
    ['x', 'favorito-', 'favorito-'],
    ['x', 'user?.nombre,empresa?.razonSocial', 'user.nombre,empresa.razonSocial'],
    [
      'pasajeros',
      'servicio(-recogida),-servicio.tipo,-servicio.idreg',
      'servicio.-recogida,servicio.-tipo,servicio.-idreg',
    ],
    ['x', 'empresa.flota.nombre,user.nombre', 'empresa.flota.nombre,user.nombre'],
    ['x', 'notified.notification.created-', 'notified.notification.created-'],
    ['x', '-(a,b),CONCAT(a, b)', '-(a,b),CONCAT(a, b)'],
    ['x', undefined, ''],
  ])('writes the order of %s "%s"', (entity, order, text) => {
    expect(ApiEntity.parseAndStringifyOrderByFields(entity, order).join(',')).toBe(text);
  });

  it('keeps aliases and joins', () => {
    const entity = new ApiEntity('empresa->empresaEmisora{idEmpresaEmisora}', 'cif, razonSocial->nombre');
    expect(entity.table.aliasOrName).toBe('empresaEmisora');
    expect(entity.relation).toBe('idEmpresaEmisora');
    expect(String(entity.clone())).toBe('empresa->empresaEmisora{idEmpresaEmisora}(cif,razonSocial->nombre)');
    expect(new ApiEntity('cliente{idCliente}').tableToUrl()).toBe('cliente{idCliente}');
  });

  // 5 is truthy, so it gets past the test for missing fields to the test of the type.
  it('complains about declarations of the wrong type', () => {
    expect(() => ApiEntity.parseEntityFields('x', 5 as never)).toThrow(
      "Invalid 'fields' declaration for entity 'x'.",
    );
    expect(() => AliasName.parse(5)).toThrow('Invalid argument for parse an AliasName');
  });

  it('reads values by their path', () => {
    const row = { nombre: 'Ana', apellidos: null, user: { idreg: 1, cliente: null } };
    const read = (path?: string) => ApiEntity.getRowValue(row, path);
    expect([read(), read('nombre'), read('user.idreg'), read('nombre, apellidos')]).toEqual([
      undefined,
      'Ana',
      1,
      'Ana',
    ]);
    // A missing parent marked with `|?` and a null one both give undefined, whereas the unmarked
    // `cliente` below throws.
    expect([read('cliente|?.user.nombre'), read('user|.cliente.nombre'), read('x->user?.idreg')]).toEqual([
      undefined,
      undefined,
      1,
    ]);
    expect(() => read('cliente.user')).toThrow(
      "No se ha encontrado la propiedad 'cliente' en la fila filtrada.",
    );
  });
});

describe('names, relations and directions', () => {
  it('sanitises property names', () => {
    expect(sanitizePropertyName('-empresa->empresaEmisora?')).toBe('empresaEmisora');
    expect(sanitizePropertyName('cliente|?')).toBe('cliente');
  });

  // The outer list is written without brackets and nested ones with them, so their depth survives
  // in the text.
  it.each([
    [
      [
        'empresa{flotas.idEmpresa=empresas.idreg}(-created,updated,deleted)',
        'areasFlotas(idreg,idArea,idFlota)',
      ],
      'empresa{flotas.idEmpresa=empresas.idreg}(-created,updated,deleted),areasFlotas(idreg,idArea,idFlota)',
    ],
    [
      ['proveedor{idProveedor}(idUser)', ['user(nombre,apellidos)', ['role{user.idRole}']]],
      'proveedor{idProveedor}(idUser),[user(nombre,apellidos),[role{user.idRole}]]',
    ],
    [null, ''],
  ])('writes relations', (value, text) => expect(stringifyRelations(value)).toBe(text));

  // What is no direction becomes 0 in the first function, while the second reads a name without a
  // sign as ascending.
  it('reads directions', () => {
    expect(['asc', 1, '+', 'desc', -1, '-', null, 'up'].map(normalizeDirection)).toEqual([
      1, 1, 1, -1, -1, -1, 0, 0,
    ]);
    expect(['-a', 'a-', 'a', { user: '-a' }, {}].map(resolveDirection)).toEqual([-1, -1, 1, -1, 1]);
    expect(isOrderByDirectionType('nombre')).toBe(false);
    expect(() => resolveDirection(1)).toThrow("Invalid type 'number' of property");
  });
});

describe('combineClauses', () => {
  const [x, y, z] = [['x', 1], ['y', 'is', null], { z: 1 }] as ClauseSource[];

  // Lists of the operator in use are merged, but a group of the other operator stays whole, since
  // dissolving `x OR y` into an AND would change its meaning. The text `null` computes to no
  // clause, so `x` comes back unwrapped.
  it.each<[ClauseSource, ClauseSource, unknown, CombineClausesOptions?]>([
    [{ AND: [x, y] } as ClauseSource, z, { AND: [x, y, z] }],
    [{ OR: [x, y] } as ClauseSource, z, { AND: [{ OR: [x, y] }, z] }],
    [{ OR: [x, y] } as ClauseSource, z, { OR: [x, y, z] }, { concatOp: 'OR' }],
    [x, [], x],
    [[], ['abstract', '=', 0], ['abstract', '=', 0]],
    [null, undefined, undefined],
    [{ expr: "['idUser', '=', idUser]" }, x, { AND: [['idUser', '=', 7], x] }],
    [{ expr: 'null' }, x, x],
  ])('%j with %j', (a, b, result, options) => {
    // The row's options are spread last, so a `concatOp` joins the host given here; with `idUser`
    // 7 the expression becomes `['idUser', '=', 7]`.
    expect(combineClauses(a, b, { expressionOptions: { host: { idUser: 7 } }, ...options })).toEqual(result);
  });
});
