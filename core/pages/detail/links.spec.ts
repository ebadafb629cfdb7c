import { type LinkSet, linksToSave, notLinked, removeLink, shownLinks } from './links';

const FLOTAS = { list: 'flotas', joined: 'flota' } as LinkSet<{ flotas?: unknown }>;

describe('linked rows', () => {
  const links = () => [
    { idreg: 4, idFlota: 1, flota: { nombre: 'Norte' } },
    { idreg: 'new', idFlota: 2, flota: { nombre: 'Sur' } },
    { idreg: 'new', idFlota: 3, flota: { nombre: 'Este' } },
  ];

  it('removes a new one for good, and marks a stored one', () => {
    const row = links();
    removeLink(row, row[2], 'idFlota');
    removeLink(row, row[0], 'idFlota');
    expect(shownLinks(row).map(({ idFlota }) => idFlota)).toEqual([2]);
    expect(linksToSave({ flotas: row }, [FLOTAS])).toEqual({
      flotas: [
        { idreg: -4, idFlota: 1 },
        { idreg: 'new', idFlota: 2 },
      ],
    });
    expect(notLinked(row, 'idFlota')).toEqual(['idreg', 'not in', [1, 2]]);
  });

  it('takes a record without links', () => {
    const empty = {} as { flotas?: [] };
    expect([shownLinks(null), linksToSave(empty, [FLOTAS]), notLinked([], 'idreg')]).toEqual([
      [],
      { flotas: [] },
      undefined,
    ]);
  });
});
