import { linksToSave, notLinked, removeLink, shownLinks } from './links';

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
    expect(linksToSave(row, 'flota')).toEqual([
      { idreg: -4, idFlota: 1 },
      { idreg: 'new', idFlota: 2 },
    ]);
    expect(notLinked(row, 'idFlota')).toEqual(['idreg', 'not in', [1, 2]]);
  });

  it('takes a record without links', () => {
    expect([shownLinks(null), linksToSave(undefined, 'idreg' as never), notLinked([], 'idreg')]).toEqual([
      [],
      [],
      undefined,
    ]);
  });
});
