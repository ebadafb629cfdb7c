/*
 * Works out where the handle between two panels lies and how a drag changes the relative sizes of
 * the grid's tracks. Panels are found by their classes among the container's children, and their
 * measured boxes decide the axis. A drag starts with a snapshot of the sizes, which the caller
 * keeps and hands back with each pointer move; a move returns new fractions and alters nothing. A
 * pair that is not complete gives no drag and an empty handle. Stored layouts are merged over
 * defaults separately.
 */
import { isRecord } from './json';
import { within } from './number';
type PanelAxis = 'column' | 'row';
/** The gap between two panels. */
export type PanelResizer = 'a-b' | 'b-c';

/** Relative sizes of the grid's tracks; only their ratios count. */
export interface PanelFractions {
  column: number[];
  row: number[];
}

/** How a screen arranged its panels, kept between visits. */
export interface PanelLayout<Panel = unknown, Distribution extends object = object> {
  panels: Panel[];
  distribution: Distribution;
  fractions: PanelFractions;
}

/**
 * The rectangles are in viewport coordinates as measured at the call, so they hold only until
 * something scrolls or changes size.
 */
export interface PanelPairGeometry {
  axis: PanelAxis;
  containerRect: DOMRect;
  firstRect: DOMRect;
  secondRect: DOMRect;
}

/** A drag in progress. */
export interface PanelResize {
  resizer: PanelResizer;
  axis: PanelAxis;
  /** Boundary i lies between the tracks i - 1 and i. */
  boundaryIndex: number;
  /**
   * In pixels along the axis, as measured when the drag began.
   */
  containerSize: number;
  /**
   * The fractions at the start. Moves are reckoned from these and not from the last result, so a
   * pointer that returns also brings back the sizes.
   */
  trackFractions: number[];
}

export interface ResizerStyle {
  left: string;
  top: string;
  width: string;
  height: string;
  cursor: string;
}

export const emptyResizerStyle: Readonly<ResizerStyle> = {
  top: '0px',
  left: '0px',
  width: '0px',
  height: '0px',
  cursor: 'pointer',
};

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;
type Container = Element | null | undefined;

/** The two panels a resizer separates, and whether they stand side by side ("column") or stacked ("row"). */
export function resolvePanelPairGeometry(
  resizer: PanelResizer,
  container: Container,
): PanelPairGeometry | undefined {
  const [firstSlot, secondSlot] = resizer === 'a-b' ? ['a', 'b'] : ['b', 'c'];
  const first = findSlot(container, firstSlot);
  const second = findSlot(container, secondSlot);
  if (!container || !first || !second) return undefined;
  const [containerRect, a, b] = [container, first, second].map((element) => element.getBoundingClientRect());
  // The length that both panels share along each direction, negative where a gap parts them. Two
  // panels of 400 by 300 px side by side with a gap of 10 give -10 across and 300 down, hence
  // "column"; a tie is "column" too.
  const across = Math.min(a.right, b.right) - Math.max(a.left, b.left);
  const down = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top);
  return { axis: down >= across ? 'column' : 'row', containerRect, firstRect: a, secondRect: b };
}

/**
 * Looks at direct children only, so the slots of a container nested in a panel are not found.
 */
function findSlot(container: Container, slot: string): Element | undefined {
  return Array.from(container?.children ?? []).find(
    ({ classList }) => classList.contains('panel-slot') && classList.contains(`panel-slot-${slot}`),
  );
}

/** Starts a drag: the track boundary nearest to the pointer moves. */
export function startPanelResize(
  event: Point,
  fractions: PanelFractions,
  resizer: PanelResizer,
  container: Container,
): PanelResize | undefined {
  const pair = resolvePanelPairGeometry(resizer, container);
  if (!pair) return undefined;
  const { axis, containerRect } = pair;
  const containerSize = axis === 'column' ? containerRect.width : containerRect.height;
  const trackFractions = [...fractions[axis]];
  const pointer = pointerPosition(event, axis, containerRect);
  const sizes = trackSizes(trackFractions, containerSize);

  // Stays 0 when there is no boundary to move, as with a single track; real boundaries count from
  // 1.
  let boundaryIndex = 0;
  let nearest = Infinity;
  let position = 0;
  for (let i = 1; i < sizes.length; i++) {
    position += sizes[i - 1];
    const distance = Math.abs(pointer - position);
    // Strictly nearer, so of two boundaries at the same distance the earlier one is kept.
    if (distance < nearest) [boundaryIndex, nearest] = [i, distance];
  }
  return boundaryIndex ? { resizer, axis, boundaryIndex, containerSize, trackFractions } : undefined;
}

/** The track sizes of the drag's axis with the boundary under the pointer. */
export function resizePanelFractions(
  event: Point,
  { axis, boundaryIndex, containerSize, trackFractions }: PanelResize,
  container: Element,
  { defaultMinPanelSizePx = 160 }: { defaultMinPanelSizePx?: number } = {},
): number[] {
  const sizes = trackSizes(trackFractions, containerSize);
  const before = sum(sizes.slice(0, boundaryIndex - 1));
  const span = sizes[boundaryIndex - 1] + sizes[boundaryIndex];
  // Half the span at most, or the two limits would cross: tracks of 100 px each have a span of
  // 200, and the minimum falls from 160 to 100.
  const lowest = Math.min(defaultMinPanelSizePx, span / 2);
  // The container is measured anew, so the position stays right if the page has scrolled since the
  // drag began.
  const pointer = pointerPosition(event, axis, container.getBoundingClientRect());
  const size = within(pointer - before, lowest, span - lowest);

  const combined = trackFractions[boundaryIndex - 1] + trackFractions[boundaryIndex];
  // The pair keeps its combined fraction, so the other tracks keep their share. Fractions [1, 1]
  // with 160 of 800 px give 0.4 and 1.6; a span of zero is halved, which avoids dividing by it.
  const first = span ? (combined * size) / span : combined / 2;
  return trackFractions.with(boundaryIndex - 1, first).with(boundaryIndex, combined - first);
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/**
 * Gaps are not taken off: the tracks share the whole container. Fractions that add up to zero give
 * NaN, which is never nearest, so no drag starts.
 */
function trackSizes(fractions: readonly number[], containerSize: number): number[] {
  const total = sum(fractions);
  return fractions.map((fraction) => (containerSize * fraction) / total);
}

function pointerPosition(event: Point, axis: PanelAxis, container: DOMRect): number {
  return axis === 'column' ? event.clientX - container.left : event.clientY - container.top;
}

/** Where the handle of a resizer lies: over the middle of the gap, along the whole pair. */
export async function resolveResizerStyle(
  resizer: PanelResizer,
  thickness: number,
  container: Container,
): Promise<ResizerStyle> {
  const pair = resolvePanelPairGeometry(resizer, container);
  // A copy, so that a caller who changes its style leaves the shared constant as it is.
  if (!pair) return { ...emptyResizerStyle };
  const { axis, containerRect, firstRect: a, secondRect: b } = pair;
  const left = Math.min(a.left, b.left);
  const top = Math.min(a.top, b.top);
  if (axis === 'column') {
    // The nearer right edge and the farther left edge bound the gap whichever panel stands first.
    const centre = (Math.min(a.right, b.right) + Math.max(a.left, b.left)) / 2;
    return {
      left: `${centre - containerRect.left - thickness / 2}px`,
      top: `${top - containerRect.top}px`,
      width: `${thickness}px`,
      height: `${Math.max(a.bottom, b.bottom) - top}px`,
      cursor: 'ew-resize',
    };
  }
  const centre = (Math.min(a.bottom, b.bottom) + Math.max(a.top, b.top)) / 2;
  return {
    left: `${left - containerRect.left}px`,
    top: `${centre - containerRect.top - thickness / 2}px`,
    width: `${Math.max(a.right, b.right) - left}px`,
    height: `${thickness}px`,
    cursor: 'ns-resize',
  };
}

/** A stored layout over the screen's own; what the stored one lacks or spoils comes from the defaults. */
export function mergePanelLayout<Layout extends PanelLayout>(
  defaults: Layout,
  stored: unknown,
): Pick<Layout, keyof PanelLayout> {
  // The cast checks nothing, which is why each member is tested below. Without a stored layout all
  // of them are undefined and the defaults apply.
  const { panels, distribution, fractions } = (stored ?? {}) as Partial<Layout>;
  return {
    panels: Array.isArray(panels) ? panels : [...defaults.panels],
    distribution: isRecord(distribution) ? distribution : { ...defaults.distribution },
    fractions: {
      column: Array.isArray(fractions?.column) ? [...fractions.column] : defaults.fractions.column,
      row: Array.isArray(fractions?.row) ? [...fractions.row] : defaults.fractions.row,
    },
  };
}
