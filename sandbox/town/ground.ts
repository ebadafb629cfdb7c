/*
 * Gathers what the map draws: areas, lines, streets and labels, taken from the laid land, the
 * region's plans and the named sites. Shapes are worked out in metres on the plane and become
 * degrees at the very end, in `flat` or `toPosition`.
 */
import type { Address } from './addresses.ts';
import { curve, distance, middleOf, toPoint, toPosition, type Point, type Position } from './geometry.ts';
import type { Land, StreetKind } from './land.ts';
import { LABELS, PIERS, RIVERS, RUNWAYS, WOODS } from './region.ts';

/** Longitude and latitude in turn, as map libraries like them. */
type Flat = readonly number[];

/** What the map's ground is drawn from, lowest first. */
export interface Ground {
  bounds: { north: number; south: number; east: number; west: number };
  areas: { kind: 'wood' | 'sea' | 'beach' | 'built' | 'park'; line: Flat }[];
  lines: { kind: 'river' | 'pier' | 'runway'; line: Flat }[];
  /**
   * Squares are left out of the drawn streets.
   */
  streets: { name: string; kind: Exclude<StreetKind, 'square'>; line: Flat }[];
  /** `size` tells a city (3) from a village (1). */
  labels: {
    name: string;
    kind: 'town' | 'sea' | 'bay' | 'nature' | 'site';
    size: number;
    at: Position;
    /** What a click on it asks `maps.geocodePlace` for. */
    placeId?: string;
  }[];
}

/**
 * The number is the site's index in the list given to `groundOf`, so reordering that list changes
 * what an id means.
 */
export const placeId = (site: number) => `site-${site}`;

/**
 * Five decimals are about a metre, enough for drawing.
 */
const round = (value: number) => Math.round(value * 1e5) / 1e5;

const flat = (line: readonly Point[]): Flat =>
  line.flatMap((point) => {
    const { lat, lng } = toPosition(point);
    return [round(lng), round(lat)];
  });

const pointsOf = (line: readonly (readonly [number, number])[]) =>
  line.map(([lat, lng]) => toPoint({ lat, lng }));

/** A wood's edge follows hills, not a compass. */
function wood([lat, lng, radius]: (typeof WOODS)[number]): Point[] {
  const [x, y] = toPoint({ lat, lng });
  return Array.from({ length: 36 }, (_, index) => {
    const angle = (index * Math.PI) / 18;
    // At most a quarter of the radius either way: 1000 metres become 750 to 1250. The whole
    // factors 3 and 7 make the edge meet itself after a full turn; radius and longitude shift the
    // waves, so that woods differ.
    const wobble = 0.16 * Math.sin(3 * angle + radius) + 0.09 * Math.sin(7 * angle + lng * 90);
    return [x + radius * (1 + wobble) * Math.cos(angle), y + 0.8 * radius * (1 + wobble) * Math.sin(angle)];
  });
}

/** Built-up land reaches a little beyond the last street. */
function widened(outline: readonly Point[]): Point[] {
  // Moves a point 28 metres to the right of the way from its neighbour before to the one after,
  // wrapping round at the ends. That is outwards only if the outline runs anticlockwise; the other
  // way round the land would shrink.
  return outline.map((point, index) => {
    const [[ax, ay], [bx, by]] = [
      outline[(index || outline.length) - 1],
      outline[(index + 1) % outline.length],
    ];
    // Neighbours in the same place would divide by zero; with 1 the point stays where it is.
    const length = distance([ax, ay], [bx, by]) || 1;
    return [point[0] + ((by - ay) / length) * 28, point[1] - ((bx - ax) / length) * 28];
  });
}

/**
 * Takes the sites as a whole list: those beginning with "Parada" get no label but still use up an
 * index, so the ids of the others hold.
 */
export function groundOf(land: Land, sites: readonly Address[]): Ground {
  // As far out as a map can be that still shows a town.
  const bounds = { north: 43.5, south: 38.5, east: 9, west: 1.3 };
  // Corners that close the coast into the sea's area, from north-east by south-east to south-west.
  // The coast therefore has to run from south to north, or the area would cross itself.
  const offshore = pointsOf([
    [bounds.north, bounds.east],
    [bounds.south, bounds.east],
    [bounds.south, bounds.west],
  ]);
  // Later areas cover earlier ones: the sea hides the part of a wood that reaches over the coast,
  // and parks lie on built-up land.
  return {
    bounds,
    areas: [
      ...WOODS.map((one) => ({ kind: 'wood' as const, line: flat(wood(one)) })),
      { kind: 'sea', line: flat([...land.coast, ...offshore]) },
      ...land.settlements.flatMap(({ outline, beach, parks }) => [
        { kind: 'built' as const, line: flat(widened(outline)) },
        ...(beach.length ? [{ kind: 'beach' as const, line: flat(beach) }] : []),
        ...parks.map((park) => ({ kind: 'park' as const, line: flat(park) })),
      ]),
    ],
    lines: [
      ...RIVERS.map((line) => ({ kind: 'river' as const, line: flat(curve(pointsOf(line), 400)) })),
      ...PIERS.map((line) => ({ kind: 'pier' as const, line: flat(pointsOf(line)) })),
      ...RUNWAYS.map((line) => ({ kind: 'runway' as const, line: flat(pointsOf(line)) })),
    ],
    streets: land.streets.flatMap(({ name, kind, line }) =>
      kind === 'square' ? [] : [{ name, kind, line: flat(line) }],
    ),
    labels: [
      ...land.settlements.map(({ plan: { name, long }, outline }) => ({
        name,
        kind: 'town' as const,
        at: toPosition(middleOf(outline)),
        size: long > 1800 ? 3 : long > 800 ? 2 : 1,
      })),
      ...LABELS.map(([name, kind, lat, lng]) => ({ name, kind, size: 1, at: { lat, lng } })),
      ...sites.flatMap(({ name, at }, index) =>
        name.startsWith('Parada')
          ? []
          : [{ name, kind: 'site' as const, size: 1, at: toPosition(at), placeId: placeId(index) }],
      ),
    ],
  };
}
