import type { ChannelPosition } from '../../core/realtime/channel-contract.ts';

/** Metres east and north of the region's middle: everything is built and measured on this plane. */
export type Point = readonly [x: number, y: number];
export type Position = ChannelPosition;

const MIDDLE = { lat: 41.9, lng: 3.1 };
const DEGREE = 111_195;
const SHRINK = Math.cos((MIDDLE.lat * Math.PI) / 180);

export const toPoint = ({ lat, lng }: Position): Point => [
  (Number(lng) - MIDDLE.lng) * DEGREE * SHRINK,
  (Number(lat) - MIDDLE.lat) * DEGREE,
];

const degrees = (value: number) => Math.round(value * 1e6) / 1e6;

export const toPosition = ([x, y]: Point): Position => ({
  lat: degrees(MIDDLE.lat + y / DEGREE),
  lng: degrees(MIDDLE.lng + x / DEGREE / SHRINK),
});

export function distance(from: Point, to: Point): number {
  const right = to[0] - from[0];
  const up = to[1] - from[1];
  return Math.sqrt(right * right + up * up);
}

/** The point this share of the way from one to the other. */
export const between = (from: Point, to: Point, share: number): Point => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
];

export const middleOf = (points: readonly Point[]): Point => [
  points.reduce((sum, [x]) => sum + x, 0) / points.length,
  points.reduce((sum, [, y]) => sum + y, 0) / points.length,
];

export interface Nearest {
  at: Point;
  /** Which of the line's points it follows, with its share of the way to the next. */
  index: number;
  away: number;
  /** The asked point lies to the left of whoever walks along the line. */
  isLeft: boolean;
}

/** The nearest place on a line. Asked thousands of times while the land is laid, so it makes no objects on its way. */
export function nearestOn(line: readonly Point[], point: Point): Nearest {
  const x = point[0];
  const y = point[1];
  let least = Infinity;
  let index = 1;
  let share = 0;
  for (let next = 1; next < line.length; next++) {
    const from = line[next - 1];
    const right = line[next][0] - from[0];
    const up = line[next][1] - from[1];
    const square = right * right + up * up || 1e-9;
    const part = Math.min(1, Math.max(0, ((x - from[0]) * right + (y - from[1]) * up) / square));
    const dx = from[0] + right * part - x;
    const dy = from[1] + up * part - y;
    const away = dx * dx + dy * dy;
    if (away >= least) continue;
    least = away;
    index = next;
    share = part;
  }
  const from = line[index - 1];
  const to = line[index];
  return {
    at: between(from, to, share),
    index: index - 1 + share,
    away: Math.sqrt(least),
    isLeft: (to[0] - from[0]) * (y - from[1]) - (to[1] - from[1]) * (x - from[0]) > 0,
  };
}

export const lengthOf = (line: readonly Point[]) =>
  line.reduce((sum, point, index) => sum + (index ? distance(line[index - 1], point) : 0), 0);

/** The point so many metres along a line, and the line's direction there. */
export function pointAlong(line: readonly Point[], along: number): { at: Point; direction: Point } {
  let left = Math.max(0, along);
  let index = 1;
  let length = distance(line[0], line[1]);
  while (left > length && index < line.length - 1) {
    left -= length;
    index++;
    length = distance(line[index - 1], line[index]);
  }
  const [from, to] = [line[index - 1], line[index]];
  return {
    at: between(from, to, Math.min(1, left / (length || 1))),
    direction: [(to[0] - from[0]) / (length || 1), (to[1] - from[1]) / (length || 1)],
  };
}

export function isInside(polygon: readonly Point[], [x, y]: Point): boolean {
  let inside = false;
  for (let index = 0, before = polygon.length - 1; index < polygon.length; before = index++) {
    const [[ax, ay], [bx, by]] = [polygon[index], polygon[before]];
    if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
  }
  return inside;
}

/** A soft curve through the given points, one point about every `step` metres. */
export function curve(points: readonly Point[], step: number): Point[] {
  const line: Point[] = [points[0]];
  for (let index = 1; index < points.length; index++) {
    const [from, to] = [points[index - 1], points[index]];
    const [before, after] = [points[index - 2] ?? from, points[index + 1] ?? to];
    const count = Math.max(1, Math.round(distance(from, to) / step));
    for (let part = 1; part <= count; part++) {
      const t = part / count;
      const at = (axis: 0 | 1) =>
        0.5 *
        (2 * from[axis] +
          (to[axis] - before[axis]) * t +
          (2 * before[axis] - 5 * from[axis] + 4 * to[axis] - after[axis]) * t ** 2 +
          (3 * from[axis] - before[axis] - 3 * to[axis] + after[axis]) * t ** 3);
      line.push([at(0), at(1)]);
    }
  }
  return line;
}
