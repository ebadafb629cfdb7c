import type { MVCArray } from './mvc';
import { LatLng, literal } from './values';

/** The library "geometry". */

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

/** Metres. */
const EARTH = 6_378_137;
/**
 * Encoded paths hold whole numbers, in steps of 0.00001 degrees.
 */
const FACTOR = 1e5;

/**
 * Each character carries five bits, lowest first, and 32 marks that more follow. The lowest bit of
 * the finished value is the sign: "A" gives 1, "@" gives -1 and "_@" gives 16. A number cut off
 * before its last character is dropped.
 */
function* numbers(text: string): Generator<number> {
  let [value, shift] = [0, 0];
  for (const character of text) {
    const part = character.charCodeAt(0) - 63;
    value |= (part & 31) << shift;
    shift += 5;
    if (part >= 32) continue;
    yield value & 1 ? ~(value >> 1) : value >> 1;
    [value, shift] = [0, 0];
  }
}

function written(value: number): string {
  // Moves the sign into the lowest bit, the reverse of `numbers`: 1 becomes 2 and -1 becomes 1.
  let rest = value < 0 ? ~(value << 1) : value << 1;
  let text = '';
  for (; rest >= 32; rest >>= 5) text += String.fromCharCode((32 | (rest & 31)) + 63);
  return text + String.fromCharCode(rest + 63);
}

const encoding = {
  decodePath(text: string): LatLng[] {
    const path: LatLng[] = [];
    let [lat, lng] = [0, 0];
    const steps = numbers(text);
    // Takes two numbers a turn, latitude then longitude, each a difference from the point before:
    // "ACAC" gives (0.00001, 0.00002) and (0.00002, 0.00004).
    for (let step = steps.next(); !step.done; step = steps.next()) {
      lat += step.value;
      lng += steps.next().value ?? 0;
      path.push(new LatLng(lat / FACTOR, lng / FACTOR));
    }
    return path;
  },
  encodePath(path: Position[] | google.maps.MVCArray<google.maps.LatLng>): string {
    let [y, x] = [0, 0];
    const points = 'getArray' in path ? path.getArray() : path;
    return points
      .map((point) => {
        const { lat, lng } = literal(point);
        // Rounds before subtracting, so rounding errors do not add up along the path.
        const [nextY, nextX] = [Math.round(lat * FACTOR), Math.round(lng * FACTOR)];
        const text = written(nextY - y) + written(nextX - x);
        [y, x] = [nextY, nextX];
        return text;
      })
      .join('');
  },
};

const EDGE = 1e-12;

/** Crossings of a ray, over all rings at once: a hole is outside. */
export function isInside({ lat, lng }: google.maps.LatLngLiteral, rings: readonly Position[][]): boolean {
  let inside = false;
  for (const ring of rings) {
    // Starts from the last point, which closes the ring. An empty ring never enters the loop, so
    // `before` is set wherever it is read.
    let before = ring.length ? literal(ring[ring.length - 1]) : undefined;
    for (const position of ring) {
      const at = literal(position);
      // Only edges with one end above `lat` and the other not above it count, so a shared corner
      // is not counted twice and the division below never meets equal latitudes.
      if (at.lat > lat !== before!.lat > lat) {
        const crossing = ((before!.lng - at.lng) * (lat - at.lat)) / (before!.lat - at.lat) + at.lng;
        if (lng < crossing + EDGE) inside = !inside;
      }
      before = at;
    }
  }
  return inside;
}

export const ringsOf = (polygon: google.maps.Polygon): google.maps.LatLng[][] =>
  polygon
    .getPaths()
    .getArray()
    .map((path) => (path as MVCArray<google.maps.LatLng>).getArray());

export const geometry = {
  encoding,
  poly: {
    containsLocation: (point: Position, polygon: google.maps.Polygon): boolean =>
      isInside(literal(point), ringsOf(polygon)),
  },
  spherical: {
    computeDistanceBetween(from: Position, to: Position, radius = EARTH): number {
      const [a, b] = [literal(from), literal(to)];
      const radians = (degrees: number) => (degrees * Math.PI) / 180;
      const [north, east] = [radians(b.lat - a.lat) / 2, radians(b.lng - a.lng) / 2];
      const share =
        Math.sin(north) ** 2 + Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * Math.sin(east) ** 2;
      // Haversine distance, in the unit of `radius`; one degree of latitude gives about 111,319
      // metres. The cap at 1 keeps rounding from turning `asin` into NaN for opposite points.
      return 2 * radius * Math.asin(Math.min(1, Math.sqrt(share)));
    },
  },
};
