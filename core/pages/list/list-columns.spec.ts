/*
 * Checks the grid text that `gridOf` builds from column definitions, and that `checkCells` throws
 * for cells without a place in such a grid.
 */
import { checkCells, gridOf } from './list-columns';

describe('the columns of a table', () => {
  it('make one grid of those that show now', () => {
    const columns = {
      numero: { width: '9rem' },
      emisor: { width: '1fr', shown: () => false },
      total: { width: '7rem' },
    };
    expect(gridOf(columns)).toBe("'numero total' / 9rem 7rem");
    const texts = {
      de: { width: 'minmax(0, 22rem)' },
      a: { width: 'minmax(8rem, 22rem)' },
      total: { width: '7rem' },
    };
    // Only the last `minmax` column takes the spare room: the upper limit of `a` becomes 1fr,
    // while `de` keeps its 22rem.
    expect(gridOf(texts)).toBe("'de a total' / minmax(0, 22rem) minmax(8rem, 1fr) 7rem");
  });

  // Each case gives the cells, whether they stand in a table, and a part of the expected message,
  // or undefined where nothing may be thrown.
  it.each([
    ['<b track="numero"></b><i class="list-handle"></i>', true, undefined],
    ['<b track="importe"></b>', true, 'importe'],
    ['<b track="importe"></b>', false, 'importe'],
    ['<b></b>', true, 'has no column'],
    // Where there are no columns, it may run over all tracks.
    ['<p whole></p>', false, undefined],
  ])('have a place for each cell: %s', (html, isTable, fault) => {
    const row = document.createElement('div');
    row.innerHTML = html;
    const check = () => checkCells(row, "'numero total' / 9rem 7rem", isTable);
    if (fault) expect(check).toThrow(fault);
    else expect(check).not.toThrow();
  });
});
