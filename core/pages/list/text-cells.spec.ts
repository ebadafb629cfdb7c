/*
 * Drives one `TextCells` through three calls of `show` on the same element, so each expectation
 * also depends on the cells left by the call before.
 */
import type { Columns } from './list-columns';
import { TextCells } from './text-cells';

it('Cells that a column describes stand in its place, mark what is searched, and go with it', () => {
  const place = document.createElement('div');
  place.innerHTML = '<b track="number">7</b><i class="list-handle"></i>';
  let isShown = true;
  let match = 'ana';
  // `number` has no `cell`, so its templated element stays untouched but still fixes the order:
  // `name` goes before it, `town` before the handle.
  const columns: Columns = {
    name: { width: '9rem', field: 'name', cell: (row) => (row as { name: string }).name },
    number: { width: '3rem' },
    town: { width: '9rem', cell: () => '<Blanes>', shown: () => isShown },
  };
  const cells = new TextCells(place, (field) => (field === 'name' ? { match, options: {} } : null));
  const shows = (name: string) => {
    cells.show({ idreg: 1, name } as never, columns);
    return [...place.children].map(({ textContent }) => textContent);
  };
  expect(shows('Ana Mas')).toEqual(['Ana Mas', '7', '<Blanes>', '']);
  expect(place.querySelector('.filtered')?.textContent).toBe('Ana');
  // Hiding removes the element and forgets the cell, so showing `town` again has to create one and
  // find its place anew.
  isShown = false;
  match = '';
  expect(shows('Joan')).toEqual(['Joan', '7', '']);
  expect(place.querySelector('.filtered')).toBeNull();
  isShown = true;
  expect(shows('Joan')).toEqual(['Joan', '7', '<Blanes>', '']);
});
