/*
 * Plays whole drags on `dragRow` with made-up events, and checks the place it answers and the
 * transforms it sets and clears.
 */
import { dragRow } from './row-drag';

/** Four rows, 30 pixels high, from the top of the screen. */
function setUp() {
  const rows = [0, 1, 2, 3].map((place) => {
    const row = document.createElement('div');
    // These elements are in no document and have no layout, so their boxes are given. The middles
    // lie at 15, 45, 75 and 105.
    row.getBoundingClientRect = () => new DOMRect(0, place * 30, 200, 30);
    return row;
  });
  const handle = Object.assign(document.createElement('i'), { setPointerCapture: () => undefined });
  const tell = (type: string, clientY = 0) => handle.dispatchEvent(new MouseEvent(type, { clientY }));
  return { rows, handle, tell };
}

describe('a row that is dragged', () => {
  // Row 1 taken at 45 and let go at 80 has its middle at 80, past 75, hence place 2. Row 0 reaches
  // 44, short of 45, and stays.
  it.each([
    [1, 45, 50, 1],
    [1, 45, 80, 2],
    [1, 45, 300, 3],
    [3, 105, 10, 0],
    [0, 15, 44, 0],
  ])('from place %i, taken at %i and let go at %i, comes to place %i', async (from, start, end, to) => {
    const { rows, handle, tell } = setUp();
    const dragged = dragRow(new MouseEvent('pointerdown', { clientY: start }) as PointerEvent, {
      handle,
      rows,
      from,
    });
    tell('pointermove', end);
    const moved = rows.filter(({ style }) => style.transform).length;
    // The dragged row, and each one that makes room.
    expect(moved).toBe(Math.abs(to - from) + 1);
    tell('pointerup', end);
    expect(await dragged).toBe(to);
    expect(rows.some(({ style }) => style.transform)).toBe(false);
  });

  it.each([new KeyboardEvent('keydown', { key: 'Escape' }), new Event('lostpointercapture')])(
    'stays where it was when the drag is given up: $type',
    async (end) => {
      const { rows, handle, tell } = setUp();
      const dragged = dragRow(new MouseEvent('pointerdown') as PointerEvent, { handle, rows, from: 0 });
      tell('pointermove', 200);
      document.dispatchEvent(end);
      expect(await dragged).toBeUndefined();
    },
  );
});
