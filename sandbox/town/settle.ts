/*
 * Builds a town out of numbered crossings: `settle` lays columns of them inland, joins equal row
 * numbers of neighbouring columns into streets and records the result in `land.settlements`. A
 * coastal town measures its columns from a softened shoreline, an inland one from a slowly turning
 * main street; after that both take the same path. One generator, seeded with the town's name, is
 * handed from step to step, so the order of the draws is part of the result: an extra draw changes
 * what comes after it. Columns hold indexes into `land.nodes`, where streets, outlines and
 * quarters look up their points.
 */
import { Random } from '../engine/random.ts';
import {
  between,
  distance,
  lengthOf,
  middleOf,
  nearestOn,
  pointAlong,
  toPoint,
  type Point,
} from './geometry.ts';
import type { Land, Quarter } from './land.ts';
import { Names } from './names.ts';
import type { TownPlan } from './region.ts';

/** The crossings of one street that leads away from the shore, by the number of the street that they join. */
type Column = ReadonlyMap<number, number>;
/** Numbers of the streets that close the town: in front, and behind. */
const [FRONT, BACK] = [-1, Infinity];

/** A way inland from a place on the shore or the main street. */
type Inland = (away: number) => Point;

/** Streets follow the bay, though not every rock. */
const softened = (shore: readonly Point[]) =>
  shore.slice(SOFT, -SOFT).map((_, index) => middleOf(shore.slice(index, index + 2 * SOFT + 1)));
/**
 * Point 6 of the shore becomes the middle of points 0 to 12, and so on, so the softened line is
 * twelve points shorter than the shore.
 */
const SOFT = 6;

/**
 * The chord from 60 before the place to 60 after it gives the direction, and a positive `away`
 * goes to its left. Where the line runs along x, `up` is 0 and an `away` of 100 adds 100 to y.
 */
function fromShore(line: readonly Point[], along: number): Inland {
  const [before, { at }, after] = [-60, 0, 60].map((off) => pointAlong(line, along + off));
  const [right, up] = [after.at[0] - before.at[0], after.at[1] - before.at[1]];
  const length = Math.hypot(right, up);
  return (away) => [at[0] - (up / length) * away, at[1] + (right / length) * away];
}

function fromMainStreet(plan: TownPlan, along: number): Inland {
  const [x, y] = toPoint(plan);
  // The angle grows by one radian in 7000, so 700 along the street turns it by 0.1, about 6
  // degrees.
  const angle = (Number(plan.lies) * Math.PI) / 180 + along / 7000;
  const [right, up] = [Math.cos(angle), Math.sin(angle)];
  return (away) => [x + right * along - up * away, y + up * along + right * away];
}

/** Distances between parallel streets: narrow in the old town, wider outside. */
function steps(random: Random, until: number, block: number): number[] {
  const list: number[] = [];
  // The last distance may pass `until`: with a block of 100, an `until` of 400 and draws of 0.5
  // the list is 100, 212.5, 339.1 and 481.4.
  for (let at = 0; at < until; list.push(at)) {
    at += block * (0.85 + random.next() * 0.3) * (1 + 0.5 * Math.min(1, at / until));
  }
  return list;
}

/** Lays a town: a net of streets bent to the shore or the hill, closed by a street all around. */
export function settle(land: Land, plan: TownPlan): void {
  const random = new Random(plan.name);
  const { long, deep, block } = plan;
  const isCoastal = plan.lies === 'coast';
  const centre = toPoint(plan);
  const shore = isCoastal ? land.coast.filter((point) => distance(point, centre) < long + deep + 1200) : [];
  // The softened line gives the ways inland; the unsoftened shore still decides what is land and
  // what is water.
  const line = isCoastal ? softened(shore) : [];
  const middle = isCoastal ? lengthOf(line.slice(0, nearestOn(line, centre).index + 1)) : 0;
  const [wave, drift] = [random.next() * 6, random.next() * 6];
  // Coastal rows begin at almost 400 in front of the softened line, because the real shore may lie
  // on either side of it.
  const rows = steps(random, deep + 500, block).map((away) => away - (isCoastal ? 400 : deep / 2));

  const columnAt = (along: number): Column | null => {
    const inland = isCoastal ? fromShore(line, middle + along) : fromMainStreet(plan, along);
    const place = (away: number): Point => {
      const [x, y] = inland(away);
      return [x + 16 * Math.sin(y / 330 + wave), y + 16 * Math.sin(x / 290 + drift)];
    };
    const isDry = (away: number) => {
      const { away: left, isLeft } = nearestOn(shore, place(away));
      return isLeft && left > 45;
    };
    // Half an ellipse: the full depth at the centre, about 0.3 of it where `along` equals `long`.
    const bulge = Math.sqrt(Math.max(0, 1 - (along / (long * 1.05)) ** 2));
    const back = (isCoastal ? deep : deep / 2) * bulge;
    let front = isCoastal ? back * 0.6 : -back;
    // Halves the gap between a wet and a dry distance until the front is within 4 of the water's
    // edge. With a `back` of 600 it starts from 360 and -400, and the gap of 760 takes eight
    // rounds. This relies on 0.6 of the depth being dry, as that start is not tested itself.
    // Inland the loop is skipped.
    for (let wet = -400; isCoastal && front - wet > 4;) {
      const half = (front + wet) / 2;
      if (isDry(half)) front = half;
      else wet = half;
    }
    if (back - front < block * 1.2) return null;
    // Rows nearer than 0.55 of a block to either closing street are dropped, so no sliver of a
    // block remains. The others keep their number in `rows`, which is how a street finds its next
    // crossing in the neighbouring column.
    const crossings = rows
      .map((away, row) => ({ away, row }))
      .filter(({ away }) => away > front + block * 0.55 && away < back - block * 0.55);
    // The order of insertion matters: `values()` is laid as a street from front to back, and
    // `outlineOf` takes the first key that is large enough.
    return new Map([
      [FRONT, land.crossing(place(front))],
      ...crossings.map(({ away, row }) => [row, land.crossing(place(away))] as const),
      [BACK, land.crossing(place(back))],
    ]);
  };

  const walk = (side: 1 | -1, from: Column | null): Column[] => {
    const columns: Column[] = [];
    let former = from;
    for (const along of steps(random, long, block)) {
      const column = columnAt(side * along);
      // Behind a cape the ways inland meet: the town ends there.
      const ends = [FRONT, BACK].map((end) =>
        [former, column].map((one) => one && land.nodes[one.get(end) as number]),
      );
      if (!column || ends.some(([a, b]) => a && b && distance(a, b) < block * 0.62)) break;
      columns.push(column);
      former = column;
    }
    return columns;
  };
  const first = columnAt(0);
  if (!first) throw new Error(`${plan.name} has no room`);
  // The left side is walked outwards and then reversed, so that the columns run from one end of
  // the town to the other.
  const columns = [...walk(-1, first).reverse(), first, ...walk(1, first)];
  const parks = layStreets(land, plan, random, columns, rows.length);
  const front = columns.map((column) => land.nodes[column.get(FRONT) as number]);
  land.settlements.push({
    plan,
    outline: outlineOf(land, columns),
    quarters: quartersOf(land, plan, columns),
    parks,
    beach: isCoastal ? [...front, ...front.map((point) => nearestOn(shore, point).at).reverse()] : [],
    nodes: columns.flatMap((column) => [...column.values()]),
  });
}

function layStreets(
  land: Land,
  plan: TownPlan,
  random: Random,
  columns: readonly Column[],
  rows: number,
): Point[][] {
  const names = new Names(random);
  const isCoastal = plan.lies === 'coast';
  const isLarge = plan.long > 800;
  const ring = (end: number) => columns.map((column) => column.get(end) as number);
  land.lay(isCoastal ? 'Passeig del Mar' : 'Ronda de Migdia', 'avenue', plan, ring(FRONT));
  land.lay(isCoastal ? 'Ronda de Dalt' : 'Ronda Nord', isLarge ? 'avenue' : 'street', plan, ring(BACK));

  /** A long line of crossings has more than one name. */
  const lay = (line: readonly number[], isMain: boolean, name?: string) => {
    // Each part starts at the crossing where the former one ended, or the street would have a gap.
    // Ten crossings with a draw of 5 give crossings 0 to 4 and then 4 to 9. A line of one crossing
    // or none lays nothing.
    for (let rest = line; rest.length > 1;) {
      const part = isMain || rest.length < 7 ? rest : rest.slice(0, random.int(4, 7));
      const called = name ?? (isMain ? names.avenue() : names.street());
      land.lay(called, isMain ? 'avenue' : 'street', plan, part);
      rest = rest.slice(part.length - 1);
    }
  };
  const middle = columns.length >> 1;
  const fromMiddle = [...columns.keys()].sort((a, b) => Math.abs(a - middle) - Math.abs(b - middle));
  for (const index of fromMiddle) {
    const isMain = isLarge && (index - middle) % 6 === 0;
    lay([...columns[index].values()], isMain, index === middle ? 'Rambla' : undefined);
  }
  const parks: Point[][] = [];
  for (let row = 0; row < rows; row++) {
    const isMain = isLarge && row % 6 === 4;
    let line: number[] = [];
    for (const [index, column] of columns.entries()) {
      const node = column.get(row);
      const corners = [
        columns[index - 1]?.get(row),
        columns[index - 1]?.get(row + 1),
        column.get(row + 1),
        node,
      ];
      if (!corners.includes(undefined) && random.chance(0.025)) {
        parks.push(inset(corners.map((corner) => land.nodes[corner as number])));
      }
      // Some blocks are longer than others.
      if (node !== undefined && (isMain || !line.length || !random.chance(0.12))) line.push(node);
      else {
        // Ending the line here leaves out the stretch between the former crossing and this one,
        // which makes one long block of two. A missing crossing ends the line as well, and the
        // next one found starts afresh.
        lay(line, isMain);
        line = node === undefined ? [] : [node];
      }
    }
    lay(line, isMain);
  }
  for (const park of parks.slice(0, 6)) addSquare(land, plan, names.square(), park);
  return parks;
}

/** A square is an address of its own, though nobody drives across it. */
function addSquare(land: Land, town: TownPlan, name: string, line: readonly Point[]): void {
  land.streets.push({ name, kind: 'square', town, line, length: lengthOf(line) });
}

const inset = (corners: readonly Point[]) => {
  const middle = middleOf(corners);
  return corners.map((corner) => between(corner, middle, 0.14));
};

function outlineOf(land: Land, columns: readonly Column[], from = FRONT, to = BACK): Point[] {
  const at = (column: Column, row: number) => {
    // A column may lack the row that is asked for; the next one behind it stands in, at the latest
    // BACK, whose key is Infinity.
    const known = [...column.keys()].find((one) => one >= row) ?? BACK;
    return land.nodes[column.get(known) as number];
  };
  const ring = [
    ...columns.map((column) => at(column, from)),
    ...columns.map((column) => at(column, to)).reverse(),
  ];
  // At a town's end both sides may meet in one corner.
  return ring.filter((corner, index) => corner !== ring.at(index - 1));
}

const QUARTERS = {
  coast: ['Ponent', 'Nucli Antic', 'Port', 'Llevant', 'Can Roure', 'Eixample', 'Hospital', 'Polígon'],
  inland: ['Ponent', 'Mercat', 'Nucli Antic', 'Llevant', 'La Sauleda', 'Eixample', 'Estació', 'Polígon'],
};

/** A large town's parts, from one end to the other, in front and behind; a small one is one part. */
function quartersOf(land: Land, plan: TownPlan, columns: readonly Column[]): Quarter[] {
  if (plan.long < 1000) return [{ name: plan.name, outline: outlineOf(land, columns) }];
  const names = QUARTERS[plan.lies === 'coast' ? 'coast' : 'inland'];
  // The avenue in the middle parts them.
  const middle =
    4 + 6 * Math.round(((columns[columns.length >> 1].size + (plan.lies === 'coast' ? 4 : 0)) / 2 - 4) / 6);
  // `middle` is 4 plus a multiple of 6, the same rows that `layStreets` makes avenues: 18
  // crossings in a coastal town's middle column give row 10. The first four names lie in front of
  // it, the last four behind.
  return names.map((name, index) => {
    // Neighbouring parts share the column at their edge, so no strip is left between them: 21
    // columns are cut at 0, 5, 10, 15 and 20.
    const edge = (part: number) => Math.round(((columns.length - 1) * part) / 4);
    const part = columns.slice(edge(index % 4), edge((index % 4) + 1) + 1);
    return {
      name,
      outline: index < 4 ? outlineOf(land, part, FRONT, middle) : outlineOf(land, part, middle, BACK),
    };
  });
}
