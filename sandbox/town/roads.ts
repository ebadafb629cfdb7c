/*
 * Finds the street nearest to a point and a quick way between two points. The constructor files
 * the land's links in a grid of square cells, which nearest searches ring by ring. A route snaps
 * both points to streets, searches the crossings between them, and along turns the result into a
 * line with times and one step per street; placeOn then reads a position from that. Searches share
 * their scratch arrays, and both arrays and grid are fixed at construction, so all streets must be
 * laid first.
 */
import { Heap } from '../engine/heap.ts';
import { between, distance, nearestOn, type Point } from './geometry.ts';
import type { Land, Link, Street } from './land.ts';

/** A place on a street: between which crossings, and how far along the street. */
export interface Spot {
  at: Point;
  away: number;
  street: Street;
  /**
   * Metres from the street's beginning, whichever way the link runs.
   */
  along: number;
  isLeft: boolean;
  /** The crossings at the link's ends, with the seconds from here to each. */
  ends: readonly [{ node: number; seconds: number }, { node: number; seconds: number }];
}

export interface Step {
  street: Street;
  metres: number;
  seconds: number;
  line: readonly Point[];
}

/**
 * The line and times have equal length, which placeOn relies on.
 */
export interface Route {
  metres: number;
  seconds: number;
  line: readonly Point[];
  /** Seconds from the start at which each point of the line is reached. */
  times: readonly number[];
  /** One for each street, in driving order. */
  steps: readonly Step[];
}

const CELL = 300;
/** Beyond it the nearest crossing is near enough. */
const FAR = 12_000;
/** What remains is guessed at this speed: a good way found at once beats the very best. */
const GUESS = 60 / 3.6;
const MOTORWAY = 100 / 3.6;
/** Further from any street than this, the rest of the way is driven straight on: to Madrid, say. */
const OFF_ROAD = 2000;
/**
 * One number for each cell, distinct as long as rows stay within 50,000 either side of zero.
 */
const cellOf = (column: number, row: number) => column * 100_003 + row;

/** Finds the nearest street and the quickest way over the land's streets. */
export class Roads {
  private readonly cells = new Map<number, { node: number; link: Link }[]>();
  private readonly seconds: Float64Array;
  private readonly before: Int32Array;
  private readonly asked: Int32Array;
  /**
   * Goes up before each search, so a zero in asked means never reached. Entries with an older
   * number count as unset, which saves clearing the arrays.
   */
  private question = 0;

  constructor(private readonly land: Land) {
    const count = land.nodes.length;
    this.seconds = new Float64Array(count);
    this.before = new Int32Array(count);
    this.asked = new Int32Array(count);
    land.links.forEach((links, node) => {
      // Land.lay stores each link in both directions; this files just one of them.
      for (const link of links) if (node < link.to) this.file(node, link);
    });
  }

  private file(node: number, link: Link): void {
    const [from, to] = [this.land.nodes[node], this.land.nodes[link.to]];
    const entry = { node, link };
    // Files the link in every cell of its bounding box, crossed or not: from (100, 100) to (700,
    // 400) that is columns 0 to 2 and rows 0 to 1, six cells.
    const right = Math.floor(Math.max(from[0], to[0]) / CELL);
    const top = Math.floor(Math.max(from[1], to[1]) / CELL);
    for (let column = Math.floor(Math.min(from[0], to[0]) / CELL); column <= right; column++) {
      for (let row = Math.floor(Math.min(from[1], to[1]) / CELL); row <= top; row++) {
        const known = this.cells.get(cellOf(column, row));
        if (known) known.push(entry);
        else this.cells.set(cellOf(column, row), [entry]);
      }
    }
  }

  /** The nearest place on a street; far out at sea or inland that may be kilometres away. */
  nearest(point: Point): Spot {
    const { nodes } = this.land;
    const [column, row] = [Math.floor(point[0] / CELL), Math.floor(point[1] / CELL)];
    let best: { node: number; link: Link; away: number } | null = null;
    // Cells in this ring are at least (ring - 1) * CELL away. With a street found at 250 metres,
    // ring 1 is still searched, but ring 2 starts at 300 and ends it.
    for (let ring = 0; ring < FAR / CELL && !(best && best.away < (ring - 1) * CELL); ring++) {
      for (let x = column - ring; x <= column + ring; x++) {
        const isEdge = Math.abs(x - column) === ring;
        // Edge columns are walked whole, the others only at top and bottom, so no cell is visited
        // twice.
        for (let y = row - ring; y <= row + ring; y += isEdge ? 1 : 2 * ring) {
          for (const { node, link } of this.cells.get(cellOf(x, y)) ?? []) {
            const { away } = nearestOn([nodes[node], nodes[link.to]], point);
            if (!best || away < best.away) best = { node, link, away };
          }
        }
      }
    }
    const { node, link, away } = best ?? this.farAway(point);
    const { at, index, isLeft } = nearestOn([nodes[node], nodes[link.to]], point);
    // A link may run against its street: from 200 to 120, a quarter of the way along is 180. The
    // side is flipped in that case, so isLeft refers to the street's own direction.
    return {
      at,
      away,
      street: link.street,
      along: link.from + (link.until - link.from) * index,
      isLeft: isLeft === link.until > link.from,
      ends: [
        { node, seconds: link.seconds * index },
        { node: link.to, seconds: link.seconds * (1 - index) },
      ],
    };
  }

  /**
   * Compares all crossings when the rings found nothing, and takes the first link of the nearest
   * one; away is then the distance to that crossing.
   */
  private farAway(point: Point): { node: number; link: Link; away: number } {
    let [node, away] = [0, Infinity];
    this.land.nodes.forEach((at, index) => {
      const own = distance(at, point);
      if (own < away) [node, away] = [index, own];
    });
    return { node, link: this.land.links[node][0], away };
  }

  /** The quickest way, or nothing when no street leads there. */
  route(from: Point, to: Point): Route | null {
    const start = this.nearest(from);
    const goal = this.nearest(to);
    const isSameLink = start.ends.every(({ node }) => goal.ends.some((end) => end.node === node));
    // On the same link no crossing is passed, so the list is empty, which unlike null still leads
    // to a route. The street is compared too, as two streets may join the same crossings.
    const nodes = isSameLink && start.street === goal.street ? [] : this.search(start, goal);
    return nodes && this.along(from, start, goal, to, nodes);
  }

  private search(start: Spot, goal: Spot): number[] | null {
    const { seconds, before, asked, land } = this;
    const question = ++this.question;
    const open = new Heap<number>();
    // Keeps a crossing's best time in this search and queues it by that time plus the guess for
    // the rest: 1000 metres left add 60 seconds. From -1 marks a start.
    const reach = (node: number, time: number, from: number) => {
      if (asked[node] === question && seconds[node] <= time) return;
      asked[node] = question;
      seconds[node] = time;
      before[node] = from;
      open.push(node, time + distance(land.nodes[node], goal.at) / GUESS);
    };
    for (const end of start.ends) reach(end.node, end.seconds, -1);
    const [near, far] = goal.ends;
    let [last, least] = [-1, Infinity];
    // Stops once no queued estimate beats the best finished way. As motorways outrun the guess,
    // that way may not be the quickest.
    while (open.least < least) {
      const node = open.pop();
      const time = seconds[node];
      const rest = node === near.node ? near.seconds : node === far.node ? far.seconds : Infinity;
      if (time + rest < least) [last, least] = [node, time + rest];
      for (const link of land.links[node]) reach(link.to, time + link.seconds, node);
    }
    if (last < 0) return null;
    const nodes: number[] = [];
    // Crossing 0 is valid, so only a negative number ends the walk back.
    for (let node = last; node >= 0; node = before[node]) nodes.push(node);
    return nodes.reverse();
  }

  private along(from: Point, start: Spot, goal: Spot, to: Point, nodes: readonly number[]): Route {
    const line: Point[] = [start.away > OFF_ROAD ? from : start.at];
    const times = [0];
    const steps: { street: Street; metres: number; seconds: number; line: Point[] }[] = [];
    // Adds a point, its time and its share of a step, continuing the last step while the street
    // stays the same. A new step starts with the point where the former ended.
    const go = (to: Point, street: Street, time: number) => {
      const from = line[line.length - 1];
      const step = steps.at(-1)?.street === street ? steps[steps.length - 1] : null;
      const own = step ?? { street, metres: 0, seconds: 0, line: [from] };
      if (!step) steps.push(own);
      own.metres += distance(from, to);
      own.seconds += time;
      own.line.push(to);
      line.push(to);
      times.push(times[times.length - 1] + time);
    };
    const toEnd = (spot: Spot, node: number | undefined) =>
      spot.ends.find((end) => end.node === node)?.seconds ?? 0;
    // 3000 metres off the street add 108 seconds; up to OFF_ROAD the gap is left out and the line
    // starts on the street.
    if (start.away > OFF_ROAD) go(start.at, start.street, start.away / MOTORWAY);
    if (nodes.length) go(this.land.nodes[nodes[0]], start.street, toEnd(start, nodes[0]));
    for (let index = 1; index < nodes.length; index++) {
      const links = this.land.links[nodes[index - 1]].filter(({ to }) => to === nodes[index]);
      // The search remembers crossings, not links; where several join the same two, the fastest is
      // the one its times were based on.
      const link = links.reduce((best, one) => (one.seconds < best.seconds ? one : best));
      go(this.land.nodes[link.to], link.street, link.seconds);
    }
    // On a shared link both times are measured from the same crossing: 10 and 25 seconds make 15.
    const last = nodes.length
      ? toEnd(goal, nodes.at(-1))
      : Math.abs(start.ends[0].seconds - goal.ends.find(({ node }) => node === start.ends[0].node)!.seconds);
    go(goal.at, goal.street, last);
    if (goal.away > OFF_ROAD) go(to, goal.street, goal.away / MOTORWAY);
    return {
      metres: steps.reduce((sum, { metres }) => sum + metres, 0),
      seconds: times[times.length - 1],
      line,
      times,
      steps,
    };
  }
}

/** Where somebody is who set out so many seconds ago. */
export function placeOn({ line, times }: Route, seconds: number): Point {
  let [low, high] = [0, times.length - 1];
  while (high - low > 1) {
    const half = (low + high) >> 1;
    if (times[half] <= seconds) low = half;
    else high = half;
  }
  // With times 0, 10 and 30, second 20 is halfway along the last stretch. The 1 avoids dividing by
  // zero when both times are equal, and clamping keeps early or late seconds at the route's ends.
  const share = (seconds - times[low]) / (times[high] - times[low] || 1);
  return between(line[low], line[high], Math.min(1, Math.max(0, share)));
}
