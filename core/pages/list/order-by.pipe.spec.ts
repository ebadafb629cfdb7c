/*
 * Checks `OrderByPipe` and `GroupByPipe` on small arrays, naming rows by `n` so that an expected
 * order reads as a list of numbers. The first group covers the ways to write an order, empty
 * values, related values and plain texts or numbers. The second covers how rows are gathered under
 * a key, and what a host adds to each group.
 */
import { GroupByPipe } from './group-by.pipe';
import { OrderByPipe, type OrderArgument } from './order-by.pipe';

const pipe = new OrderByPipe();

describe('ordering rows', () => {
  // A function, since the pipe sorts in place: each case needs a fresh array. "ana" and "Ana" tie
  // by name, two prices tie at 9, and one is null.
  const rows = () => [
    { n: 1, nombre: 'Óscar', precio: 5, user: { alias: 'b' } },
    { n: 2, nombre: 'ana', precio: 9, user: { alias: 'a' } },
    { n: 3, nombre: 'Pau', precio: 9, user: null },
    { n: 4, nombre: 'Ana', precio: null, user: { alias: 'c' } },
  ];

  it.each<[OrderArgument, number[]]>([
    ['nombre', [2, 4, 1, 3]],
    ['-precio,nombre', [2, 3, 1, 4]],
    ['precio desc,nombre', [2, 3, 1, 4]],
    ['precio-,nombre', [2, 3, 1, 4]],
    ['precio,-n', [4, 1, 3, 2]],
    [{ pipe: ['nombre', '-n'] }, [4, 2, 1, 3]],
    ['noExiste', [1, 2, 3, 4]],
    [undefined, [1, 2, 3, 4]],
  ])('by %j', (order, expected) => {
    const given = rows();
    const sorted = pipe.transform(given, order);
    expect(sorted.map(({ n }) => n)).toEqual(expected);
    // The very same array comes back, not a sorted copy.
    expect(sorted).toBe(given);
  });

  // Three spellings of one path. Row 3 has no user and is left out, so the aliases a, b, c give 2,
  // 1, 4.
  it.each(['user.alias', 'user(alias)', 'user?.alias'])('by a related value, %s', (order) => {
    expect(
      pipe
        .transform(
          rows().filter(({ user }) => user),
          order,
        )
        .map(({ n }) => n),
    ).toEqual([2, 1, 4]);
    expect(
      pipe
        .transform(
          rows().filter(({ user }) => user),
          `-${order}`,
        )
        .map(({ n }) => n),
    ).toEqual([4, 1, 2]);
  });

  it('a column that was left out is an empty one', () => {
    const given = [{ n: 1, precio: 9 }, { n: 2 }, { n: 3, precio: 5 }];
    expect(pipe.transform(given, 'precio').map(({ n }) => n)).toEqual([2, 3, 1]);
  });

  it('compares what the page makes of a value, and tells it when it is done', () => {
    const done: unknown[] = [];
    // The host's value takes the place of `nombre`: row 4 yields -4, the lowest, and comes first.
    const host = { resolveOrderByValue: (_: unknown, row: { n: number }) => -row.n };
    const sorted = pipe.transform(rows(), { pipe: 'nombre', host, callback: (page) => done.push(page) });
    expect(sorted.map(({ n }) => n)).toEqual([4, 3, 2, 1]);
    expect(done).toEqual([host]);
  });

  it('orders texts and numbers by a direction', () => {
    expect(pipe.transform(['b', 'Á', 'c'], 'desc')).toEqual(['c', 'b', 'Á']);
    expect(pipe.transform([10, 9])).toEqual([9, 10]);
    expect(() => pipe.transform([1, 2], 'nombre')).toThrow(/Argumentos inválidos/);
    expect(() => pipe.transform([{ a: 1 }], 'a(b,c)')).toThrow(/múltiples campos/);
  });
});

describe('grouping rows', () => {
  const groups = new GroupByPipe();

  it('gathers rows without a value, in order of first appearance', () => {
    // The empty text and `undefined` share one group under the key `undefined`, placed second
    // because row 1 came before "B".
    const rows = ['A', '', 'B', 'A', undefined].map((zona, n) => ({ n, zona }));
    const result = groups.transform(rows, { property: 'zona' });
    expect(result.map(({ key, rows }) => [key, rows.map(({ n }) => n)])).toEqual([
      ['A', [0, 3]],
      [undefined, [1, 4]],
      ['B', [2]],
    ]);
  });

  it('groups and orders by what the page says, and lets it add up', () => {
    const host = {
      mapGroupRow: (group: { sum: Record<string, number> }, row: { importe: number }) =>
        (group.sum['importe'] = (group.sum['importe'] ?? 0) + row.importe),
    };
    // "poco" adds up 3 + 4 = 7, and its `orderBy` is the -3 of its first row. It stays ahead of
    // "mucho", although -12 is lower: groups keep the order of first appearance.
    const rows = [{ importe: 3 }, { importe: 12 }, { importe: 4 }];
    const property = (row: { importe: number }) => (row.importe > 9 ? 'mucho' : 'poco');
    const result = groups.transform(rows, { property, host }, (row) => -row.importe);
    expect(result.map(({ key, sum, orderBy }) => [key, sum['importe'], orderBy])).toEqual([
      ['poco', 7, -3],
      ['mucho', 12, -12],
    ]);
    // Without a property all rows fall into one group.
    expect(groups.transform(rows, { property: undefined })).toHaveLength(1);
  });
});
