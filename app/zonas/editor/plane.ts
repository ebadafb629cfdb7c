import { within } from '@core/util/number';
import type { Box, Point } from '../shared/rings';

/** A place on the flat map of the world, which is 256 units wide: a unit is a pixel at zoom 0. */
export interface Place {
  x: number;
  y: number;
}

const WORLD = 256;

export function toPlace({ lat, lng }: Point): Place {
  const sine = Math.sin((lat * Math.PI) / 180);
  return {
    x: WORLD / 2 + (lng * WORLD) / 360,
    y: WORLD / 2 - (Math.log((1 + sine) / (1 - sine)) * WORLD) / (4 * Math.PI),
  };
}

export function toPoint({ x, y }: Place): Point {
  const turn = ((WORLD / 2 - y) * 2 * Math.PI) / WORLD;
  return {
    lat: ((2 * Math.atan(Math.exp(turn)) - Math.PI / 2) * 180) / Math.PI,
    lng: ((x - WORLD / 2) * 360) / WORLD,
  };
}

/** How the world lies on the screen while something is dragged over it. */
export class MapView {
  /** Pixels for a unit of the world. */
  readonly scale: number;
  private readonly origin: Place;

  constructor(
    center: Point,
    zoom: number,
    /** The map's element on the screen. */
    readonly box: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  ) {
    this.scale = 2 ** zoom;
    const { x, y } = toPlace(center);
    this.origin = { x: x - box.width / 2 / this.scale, y: y - box.height / 2 / this.scale };
  }

  /** In pixels from the map's upper left corner. */
  pixelOf(point: Point): Place {
    const { x, y } = toPlace(point);
    return { x: (x - this.origin.x) * this.scale, y: (y - this.origin.y) * this.scale };
  }
  pointAt({ x, y }: Place): Point {
    return toPoint({ x: this.origin.x + x / this.scale, y: this.origin.y + y / this.scale });
  }
  /** Of a pointer, from the map's upper left corner. */
  placeOf({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Place {
    return { x: clientX - this.box.left, y: clientY - this.box.top };
  }
  /** Never beyond the map's edge. */
  within({ x, y }: Place): Place {
    const { width, height } = this.box;
    return { x: within(x, 0, width), y: within(y, 0, height) };
  }
}

/** A circle that looks like one on the map, closed. */
export function circleAround(center: Point, radius: number, scale: number): Point[] {
  const { x, y } = toPlace(center);
  return Array.from({ length: 65 }, (_, step) => {
    const angle = (2 * Math.PI * step) / 64;
    const away = radius / scale;
    return toPoint({ x: x + away * Math.cos(angle), y: y + away * Math.sin(angle) });
  });
}

/** Wider on each side by a share of its own size. */
export function inflated({ north, south, east, west }: Box, share = 0.5): Box {
  const [high, wide] = [(north - south) * share, (east - west) * share];
  return { north: north + high, south: south - high, east: east + wide, west: west - wide };
}
