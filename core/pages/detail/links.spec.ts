/*
 * Takes rows through removal, change and reordering, then checks what is shown, what is sent and
 * what may still be picked; a stored row that is removed stays in the list under its negated key.
 */
import { type LinkSet, linksToSave, notLinked } from './links';
import { reordered, shownRows, withoutRow, withRow } from './own-rows';

const FLOTAS = { list: 'flotas', joined: 'flota' } as LinkSet<{ flotas?: unknown }>;

describe('linked rows', () => {
  const links = () => [
    { idreg: 4, idFlota: 1, flota: { nombre: 'Norte' } },
    { idreg: 'new', idFlota: 2, flota: { nombre: 'Sur' } },
    { idreg: 'new', idFlota: 3, flota: { nombre: 'Este' } },
  ];

  it('removes a new one for good, and marks a stored one', () => {
    const all = links();
    // It was read again while the question was open.
    const row = withoutRow(withoutRow(all, all[2]), { ...all[0] });
    // The last row is found as the same object, having no `idregNew`; the copy of the first is
    // found by its key 4.
    expect(shownRows(row).map(({ idFlota }) => idFlota)).toEqual([2]);
    expect(linksToSave({ flotas: row }, [FLOTAS])).toEqual({
      flotas: [
        { idreg: -4, idFlota: 1 },
        { idreg: 'new', idFlota: 2 },
      ],
    });
    // Row 1 is only marked, so it still can't be picked; row 3 was dropped and can.
    expect(notLinked(row, 'idFlota')).toEqual(['idreg', 'not in', [1, 2]]);
  });

  it('changes one in its place, and moves only those that show', () => {
    const [north, south, east] = withRow(links(), { idreg: 4 } as never, { idreg: 4, idFlota: 9 } as never);
    expect(north.idFlota).toBe(9);
    const rows = withoutRow([south, north, east], north);
    // South and east show. Moved, they are east and south, and fill the two places around the
    // marked north.
    expect(reordered(rows, shownRows(rows), 1, 0)).toEqual([east, rows[1], south]);
  });

  it('takes a record without links', () => {
    const empty = {} as { flotas?: [] };
    expect([shownRows(null), linksToSave(empty, [FLOTAS]), notLinked([], 'idreg')]).toEqual([
      [],
      { flotas: [] },
      undefined,
    ]);
  });
});
