import type { Row, Values } from '../engine/entity.ts';

interface Position {
  lat: number;
  lng: number;
}

const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Great-circle distance in metres. */
export function metresBetween(from: Position, to: Position): number {
  const [a, b] = [radians(from.lat), radians(to.lat)];
  const cosine = Math.sin(a) * Math.sin(b) + Math.cos(a) * Math.cos(b) * Math.cos(radians(to.lng - from.lng));
  return Math.acos(Math.min(1, cosine)) * 6_371_000;
}

export const positionOf = (place: Row | Values | null | undefined): Position | null =>
  place?.['lat'] == null ? null : { lat: Number(place['lat']), lng: Number(place['lng']) };

/** Positions as the published encoded polyline format writes them. */
export function encodePath(path: readonly Position[]): string {
  let text = '';
  let [lat, lng] = [0, 0];
  const write = (change: number) => {
    let value = change < 0 ? ~(change << 1) : change << 1;
    for (; value >= 0x20; value >>= 5) text += String.fromCharCode((0x20 | (value & 0x1f)) + 63);
    text += String.fromCharCode(value + 63);
  };
  for (const position of path) {
    const next = [Math.round(position.lat * 1e5), Math.round(position.lng * 1e5)];
    write(next[0] - lat);
    write(next[1] - lng);
    [lat, lng] = next;
  }
  return text;
}

export interface Drive {
  /** Kilometres. */
  distance: number;
  /** Seconds. */
  duration: number;
  /** What a trip keeps of its route, as text. */
  data: string;
}

/** The drive between two places: longer than the crow flies, and slower in town. */
export function driveBetween(from: Position, to: Position): Drive {
  const kilometres = (metresBetween(from, to) * 1.3) / 1000;
  const distance = Math.round(kilometres * 10) / 10;
  const duration = Math.round(150 + Math.min(kilometres, 6) * 130 + Math.max(0, kilometres - 6) * 48);
  const corner = { lat: from.lat + (to.lat - from.lat) * 0.6, lng: from.lng + (to.lng - from.lng) * 0.35 };
  const bounds = {
    north: Math.max(from.lat, to.lat),
    south: Math.min(from.lat, to.lat),
    east: Math.max(from.lng, to.lng),
    west: Math.min(from.lng, to.lng),
  };
  const stored = {
    bounds,
    overview_polyline: encodePath([from, corner, to]),
    summary: '',
    distance,
    duration,
  };
  return { distance, duration, data: JSON.stringify(stored) };
}
