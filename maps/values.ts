/** Positions, boxes, points and sizes. */

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

/**
 * Brings a longitude into -180 to 180: 190 becomes -170. Both ends are kept as given, so 180 does
 * not turn into -180. The second `+ 360` is there because `%` keeps the sign of a negative number.
 */
const wrap = (lng: number) => (lng >= -180 && lng <= 180 ? lng : ((((lng + 180) % 360) + 360) % 360) - 180);
const clamp = (lat: number) => Math.max(-90, Math.min(90, lat));
/** Positions closer than this are one. */
const SAME = 1e-9;

/**
 * Immutable once built, which is why `toLatLng` can hand the same instance on instead of copying
 * it.
 */
export class LatLng implements google.maps.LatLng {
  readonly #lat: number;
  readonly #lng: number;

  constructor(first: number | Position, second?: number | boolean, noWrap = false) {
    const isNumber = typeof first === 'number';
    const { lat, lng } = isNumber ? { lat: first, lng: Number(second) } : literal(first);
    // The flag comes third after two numbers but second after a position. It switches off the
    // clamping of the latitude as well as the wrapping of the longitude.
    const asIs = isNumber ? noWrap : second === true;
    // A number without a second argument ends here too, since `Number(undefined)` is NaN.
    if (!Number.isFinite(lat) || !Number.isFinite(lng)) {
      throw new Error(`InvalidValueError: not a LatLng: ${String(first)}, ${String(second)}`);
    }
    this.#lat = asIs ? lat : clamp(lat);
    this.#lng = asIs ? lng : wrap(lng);
  }

  lat(): number {
    return this.#lat;
  }
  lng(): number {
    return this.#lng;
  }

  equals(other: google.maps.LatLng | null): boolean {
    return (
      !!other && Math.abs(this.lat() - other.lat()) <= SAME && Math.abs(this.lng() - other.lng()) <= SAME
    );
  }
  toJSON(): google.maps.LatLngLiteral {
    return { lat: this.lat(), lng: this.lng() };
  }
  toString(): string {
    return `(${this.lat()}, ${this.lng()})`;
  }
  toUrlValue(precision = 6): string {
    // The way through `Number` drops trailing zeros: 40.5 becomes "40.500000" and then "40.5".
    const text = (value: number) => String(Number(value.toFixed(precision)));
    return `${text(this.lat())},${text(this.lng())}`;
  }
}

/**
 * Neither wraps nor clamps, so a literal with longitude 190 keeps it; only the `LatLng`
 * constructor normalizes.
 */
export const literal = (position: Position): google.maps.LatLngLiteral =>
  typeof position.lat === 'function'
    ? { lat: position.lat(), lng: (position as google.maps.LatLng).lng() }
    : { lat: Number(position.lat), lng: Number(position.lng) };

export const toLatLng = (position: Position): google.maps.LatLng =>
  position instanceof LatLng ? position : new LatLng(position);

type Box = google.maps.LatLngBounds | google.maps.LatLngBoundsLiteral;

/**
 * A box with plain edges, west to east without crossing the 180th meridian. It starts with south
 * above north, which marks it as empty until the first `extend`.
 */
export class LatLngBounds implements google.maps.LatLngBounds {
  private south = 1;
  private north = -1;
  private west = 180;
  private east = -180;

  constructor(sw?: Position | Box | null, ne?: Position | null) {
    // `south` is private only to the type checker and exists on instances at run time, so this
    // test catches literals and boxes of this class alike. Their edges are copied as they are,
    // while corners may come in either order and a single one makes a box of no size.
    if (sw && 'south' in sw) Object.assign(this, edges(sw));
    else for (const corner of [sw, ne ?? sw]) if (corner) this.extend(corner as Position);
  }

  extend(point: Position): LatLngBounds {
    const { lat, lng } = literal(point);
    // The starting edges are only a mark of emptiness; taking minimum and maximum with them would
    // draw the box towards 1 and -1.
    if (this.isEmpty()) {
      [this.south, this.north, this.west, this.east] = [lat, lat, lng, lng];
      return this;
    }
    this.south = Math.min(this.south, lat);
    this.north = Math.max(this.north, lat);
    this.west = Math.min(this.west, lng);
    this.east = Math.max(this.east, lng);
    return this;
  }
  contains(point: Position): boolean {
    const { lat, lng } = literal(point);
    // Points on an edge count as inside. An empty box contains nothing, as no latitude is both at
    // least 1 and at most -1.
    return lat >= this.south && lat <= this.north && lng >= this.west && lng <= this.east;
  }
  equals(other: Box | null): boolean {
    if (!other) return false;
    const [one, two] = [this.toJSON(), edges(other)];
    return (Object.keys(one) as (keyof typeof one)[]).every(
      (edge) => Math.abs(one[edge] - two[edge]) <= SAME,
    );
  }
  getCenter(): LatLng {
    return new LatLng((this.south + this.north) / 2, (this.west + this.east) / 2);
  }
  getNorthEast(): LatLng {
    return new LatLng(this.north, this.east);
  }
  getSouthWest(): LatLng {
    return new LatLng(this.south, this.west);
  }
  intersects(other: Box): boolean {
    const { south, north, west, east } = edges(other);
    // Boxes that merely touch intersect.
    return south <= this.north && north >= this.south && west <= this.east && east >= this.west;
  }
  isEmpty(): boolean {
    return this.south > this.north || this.west > this.east;
  }
  toJSON(): google.maps.LatLngBoundsLiteral {
    return { south: this.south, west: this.west, north: this.north, east: this.east };
  }
  toSpan(): LatLng {
    // Left unwrapped because a span is a difference, not a place: the whole world is 360 wide,
    // which wrapping would turn into 0.
    return this.isEmpty()
      ? new LatLng(0, 0)
      : new LatLng(this.north - this.south, this.east - this.west, true);
  }
  toString(): string {
    return `(${this.getSouthWest().toString()}, ${this.getNorthEast().toString()})`;
  }
  union(other: Box): LatLngBounds {
    const { south, north, west, east } = edges(other);
    // The corners of an empty box are not places, and extending by them would stretch this one
    // across the equator. Like `extend`, this changes the box itself and returns it.
    if (south > north) return this;
    return this.extend({ lat: south, lng: west }).extend({ lat: north, lng: east });
  }
}

export const edges = (box: Box): google.maps.LatLngBoundsLiteral => ('toJSON' in box ? box.toJSON() : box);

export class Point implements google.maps.Point {
  constructor(
    public x: number,
    public y: number,
  ) {}
  equals(other: google.maps.Point | null): boolean {
    return !!other && this.x === other.x && this.y === other.y;
  }
  toString(): string {
    return `(${this.x}, ${this.y})`;
  }
}

export class Size implements google.maps.Size {
  constructor(
    public width: number,
    public height: number,
  ) {}
  equals(other: google.maps.Size | null): boolean {
    return !!other && this.width === other.width && this.height === other.height;
  }
  toString(): string {
    return `(${this.width}, ${this.height})`;
  }
}

/** Web Mercator on a world of 256 by 256: a unit is a pixel at zoom 0. */
export const WORLD = 256;
/**
 * Limits the sine so that the logarithm stays finite at the poles. Latitudes beyond about 89.19
 * degrees therefore share one y, roughly -74 in the north.
 */
const EDGE = 0.9999;

export const projection: google.maps.Projection = {
  // Writes into `point` if one is given and returns that same object; otherwise a new one is made
  // for each call.
  fromLatLngToPoint(position, point = new Point(0, 0)) {
    const { lat, lng } = literal(position);
    const sine = Math.max(-EDGE, Math.min(EDGE, Math.sin((lat * Math.PI) / 180)));
    // Longitude 0 lands on 128 and 180 on 256. A literal beyond 180 goes on past the edge of the
    // world, as nothing wraps it here.
    point.x = WORLD / 2 + (lng * WORLD) / 360;
    point.y = WORLD / 2 - (Math.log((1 + sine) / (1 - sine)) * WORLD) / (4 * Math.PI);
    return point;
  },
  fromPointToLatLng({ x, y }, noWrap) {
    // Undoes the formula above: y 128 gives a turn of 0 and latitude 0, y 0 gives a turn of π and
    // about 85.05 degrees.
    const turn = ((WORLD / 2 - y) * 2 * Math.PI) / WORLD;
    const lat = ((2 * Math.atan(Math.exp(turn)) - Math.PI / 2) * 180) / Math.PI;
    return new LatLng(lat, ((x - WORLD / 2) * 360) / WORLD, noWrap);
  },
};

export const toWorld = (position: Position): Point => projection.fromLatLngToPoint(position)!;
