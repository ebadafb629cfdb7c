/*
 * Tests the geometry of resizable panels on elements with made-up boxes: the axis and handle of a
 * pair, a drag from pointer down to pointer move, and the merging of a stored layout. A drag is
 * checked in two steps, since the state that its start returns is what each move is reckoned from.
 */
import {
  type PanelFractions,
  emptyResizerStyle,
  mergePanelLayout,
  resizePanelFractions,
  resolvePanelPairGeometry,
  resolveResizerStyle,
  startPanelResize,
} from './split-panels';

type Box = [left: number, top: number, width: number, height: number];

/**
 * The elements are never put into the page and would measure zero, so each gets a fixed box.
 * Panels are named a, b, c in the order given.
 */
function container(box: Box, ...panels: Box[]): HTMLElement {
  const place = (element: HTMLElement, [left, top, width, height]: Box) => {
    element.getBoundingClientRect = () =>
      ({ left, top, width, height, right: left + width, bottom: top + height }) as DOMRect;
    return element;
  };
  const host = place(document.createElement('div'), box);
  panels.forEach((panel, i) => {
    const slot = place(document.createElement('div'), panel);
    slot.className = `panel-slot panel-slot-${'abc'[i]}`;
    host.append(slot);
  });
  return host;
}

const at = (clientX: number, clientY = 0) => ({ clientX, clientY });
const tracks = (column: number[], row = [1]): PanelFractions => ({ column, row });

describe('split panels', () => {
  const sideBySide = container([100, 50, 810, 300], [100, 50, 400, 300], [510, 50, 400, 300]);
  const stacked = container([0, 0, 400, 610], [0, 0, 400, 300], [0, 310, 400, 300]);

  it('knows along which axis two panels meet, and where their handle lies', async () => {
    expect(resolvePanelPairGeometry('a-b', sideBySide)?.axis).toBe('column');
    expect(resolvePanelPairGeometry('a-b', stacked)?.axis).toBe('row');
    // The gap runs from 500 to 510, so its middle is 505; less the container's 100 and half the
    // thickness, the handle starts at 400.
    expect(await resolveResizerStyle('a-b', 10, sideBySide)).toEqual({
      left: '400px',
      top: '0px',
      width: '10px',
      height: '300px',
      cursor: 'ew-resize',
    });
    expect(await resolveResizerStyle('a-b', 20, stacked)).toEqual({
      left: '0px',
      top: '295px',
      width: '400px',
      height: '20px',
      cursor: 'ns-resize',
    });
  });

  it('has nothing to separate without the second panel', async () => {
    expect(resolvePanelPairGeometry('b-c', sideBySide)).toBeUndefined();
    expect(startPanelResize(at(0), tracks([1, 1]), 'b-c', sideBySide)).toBeUndefined();
    expect(await resolveResizerStyle('b-c', 10, sideBySide)).toEqual(emptyResizerStyle);
  });

  // With [1, 1] on 800 px, a pointer at 100 is held at the minimum of 160 px: 2 * 160 / 800 = 0.4.
  // On 300 px two tracks of 100 cannot both have 160, so nothing moves. In the last row 450 is as
  // far from the boundary at 300 as from that at 600, and the earlier one is taken.
  it.each<[fractions: number[], width: number, down: number, to: number, result: number[]]>([
    [[1, 1], 800, 700, 100, [0.4, 1.6]],
    [[1, 1], 800, 400, 5000, [1.6, 0.4]],
    [[1, 1, 1], 300, 100, 10, [1, 1, 1]],
    [[1, 1, 2], 1600, 790, 700, [1, 0.75, 2.25]],
    [[1, 1, 1], 900, 450, 400, [4 / 3, 2 / 3, 1]],
  ])('drags tracks %j of %i px from %i to %i', (fractions, width, down, to, result) => {
    const host = container([0, 0, width, 300], [0, 0, width / 2, 300], [width / 2, 0, width / 2, 300]);
    const resize = startPanelResize(at(down), tracks(fractions), 'a-b', host);
    if (!resize) throw new Error('no drag');
    resizePanelFractions(at(to), resize, host).forEach((fraction, i) =>
      expect(fraction).toBeCloseTo(result[i], 10),
    );
  });

  it('has no boundary to move with a single track', () => {
    expect(startPanelResize(at(0), tracks([1]), 'a-b', sideBySide)).toBeUndefined();
  });

  // `panels` is no list and `column` is absent, so both come from the defaults; `other` is no part
  // of a layout and is dropped.
  it('merges a stored layout over the defaults, member by member', () => {
    const defaults = { panels: ['x'], distribution: { main: 'a' }, fractions: tracks([1, 2]), other: 1 };
    const merged = mergePanelLayout(defaults, { panels: 'broken', fractions: { row: [3] } });
    expect(merged).toEqual({ panels: ['x'], distribution: { main: 'a' }, fractions: tracks([1, 2], [3]) });
    expect(merged.panels).not.toBe(defaults.panels);
    expect(mergePanelLayout(defaults, null).fractions).toEqual(defaults.fractions);
  });
});
