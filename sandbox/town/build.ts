/*
 * Lays the whole land in a fixed order: the coast, then the towns, then the roads that join them.
 * Roads come last because they start and end at crossings that the towns have made.
 */
import { curve, distance, toPoint, type Point } from './geometry.ts';
import { Land } from './land.ts';
import { COAST, ROADS, SITES, TOWNS, type RoadPlan } from './region.ts';
import { settle } from './settle.ts';

const pointOf = ([lat, lng]: readonly [number, number]) => toPoint({ lat, lng });

/** Beaches before the towns, rocks between them. */
function coastline(): Point[] {
  const towns = TOWNS.filter(({ lies }) => lies === 'coast').map((plan) => ({ ...plan, at: toPoint(plan) }));
  return curve(COAST.map(pointOf), 70).map((point) => {
    // Metres clear of the nearest coastal town, at most 400. With `long` 600 and 1000 metres away,
    // 150 are left and the point moves up to 14 metres on each axis; the shift grows from nothing,
    // so beach and rocks meet without a step.
    let free = 400;
    for (const { at, long } of towns) free = Math.min(free, distance(at, point) - long - 250);
    if (free <= 0) return point;
    const [x, y] = point;
    const rough = 0.095 * free;
    return [
      x + rough * Math.sin(y / 97) * Math.sin(y / 233),
      y + rough * Math.sin(x / 83) * Math.sin(x / 271),
    ];
  });
}

function build(land: Land, { name, kind, ends, via }: RoadPlan): void {
  // An end that is a site has no settlement: it stays undefined here, and `gate` makes a crossing
  // at its centre instead.
  const towns = ends.map((end) => land.settlements.find(({ plan }) => plan.name === end));
  const points = via.map(pointOf);
  const centres = ends.map((end) =>
    toPoint([...TOWNS, ...SITES].find((one) => one.name === end) ?? TOWNS[0]),
  );
  /** The road leaves a town at the crossing that is nearest to where it goes. */
  const gate = (end: 0 | 1, towards: Point) =>
    towns[end]?.nodes.reduce((best, node) =>
      distance(land.nodes[node], towards) < distance(land.nodes[best], towards) ? node : best,
    ) ?? land.crossing(centres[end]);
  const start = gate(0, points[0] ?? centres[1]);
  // Needs `start`: without points on the way, the road arrives at the crossing nearest to where it
  // began.
  const goal = gate(1, points.at(-1) ?? land.nodes[start]);
  // Both ends are cut off, as they are crossings already and are put back by number below.
  const line = curve([land.nodes[start], ...points, land.nodes[goal]], 220).slice(1, -1);
  const town = towns.find(Boolean)?.plan ?? TOWNS[0];
  land.lay(name, kind, town, [start, ...line.map((point) => land.crossing(point)), goal]);
}

export function buildLand(): Land {
  const land = new Land(coastline());
  for (const plan of TOWNS) settle(land, plan);
  for (const plan of ROADS) build(land, plan);
  return land;
}
