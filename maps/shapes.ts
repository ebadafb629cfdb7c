/*
 * Draws lines and polygons on the scene's canvas and finds which of them, or which of their
 * handles, lies at a point. Points live in observable arrays; the shape listens to the list of
 * paths and to each path, and any change drops the cached outline and asks the scene for a new
 * frame. Drawing and meeting build the outline again when they need it, in units of the world, so
 * that zooming and panning only change the transform. Both also set the state of the shared canvas
 * context, so each sets what it needs before using it.
 */
import type { MapsMap } from './map';
import { MVCArray, withProperties } from './mvc';
import type { Frame, Met, Scene } from './scene';
import { paintSymbol } from './sprites';
import { Point, toLatLng, toWorld } from './values';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;
type Path = google.maps.MVCArray<google.maps.LatLng>;
type AnyPath = Path | Position[];

/**
 * Tells a path from a single position: neither a LatLng nor a literal is an array.
 */
const isList = (value: unknown): value is { getArray(): unknown[] } | unknown[] =>
  Array.isArray(value) || value instanceof MVCArray;
const elementsOf = (list: { getArray(): unknown[] } | unknown[]) =>
  Array.isArray(list) ? list : list.getArray();

/** A live path is taken as it is; a list becomes one. */
const toPath = (path: AnyPath): Path =>
  path instanceof MVCArray ? path : new MVCArray((path as Position[]).map(toLatLng));

/**
 * The first element decides: [a, b, c] is one path of three points, [[a, b, c], [d, e, f]] is two
 * paths. An empty list becomes one empty path, so there is a first path to return.
 */
function toPaths(paths: google.maps.PolygonPaths): google.maps.MVCArray<Path> {
  const elements = elementsOf(paths);
  if (!elements.length || !isList(elements[0])) return new MVCArray([toPath(paths as AnyPath)]);
  // The caller's own list is kept, so paths added to it later are heard by the shape.
  if (paths instanceof MVCArray) return paths as google.maps.MVCArray<Path>;
  return new MVCArray((elements as AnyPath[]).map(toPath));
}

/**
 * The traced points with their bounding box, in units of the world. It holds for every zoom until
 * a point changes.
 */
interface Outline {
  /** The first point; the drawn path is relative to it, or it would lose its decimals. */
  from: Point;
  path: Path2D;
  least: Point;
  most: Point;
}

/** Pixels around a handle or a thin line that still belong to it. */
const REACH = 9;
/**
 * Radius in pixels of a handle on a point; the one on an edge is 1.5 smaller.
 */
const HANDLE = 5.5;
/** Lines from this weight on are routes, which stand off the streets that they follow. */
const ROUTE = 5;

/**
 * Properties that change the picture but not the order. New paths are not among them, since follow
 * already asks for a redraw.
 */
const REDRAWN = /^(fill|stroke|visible|editable|icons)/;

export abstract class Shape extends withProperties<
  Pick<google.maps.Polygon, 'getDraggable' | 'getEditable' | 'getMap' | 'getVisible'> &
    Pick<google.maps.Polygon, 'setDraggable' | 'setEditable' | 'setMap' | 'setOptions' | 'setVisible'>
>('draggable', 'editable', 'map', 'visible') {
  /** Its order among the shapes. */
  height = 0;
  /**
   * Subclasses assign this after the constructor below has run, so nothing called from there may
   * depend on it.
   */
  protected abstract readonly isClosed: boolean;
  protected paths: google.maps.MVCArray<Path> = new MVCArray<Path>([new MVCArray()]);
  private scene?: Scene;
  private outline?: Outline;
  private readonly followed: google.maps.MapsEventListener[] = [];

  constructor(options?: google.maps.PolygonOptions | google.maps.PolylineOptions | null) {
    super();
    // Without this the empty path from the start would go unheard when the options bring none, and
    // points pushed to getPath() would not be drawn.
    this.follow();
    this.setValues({ clickable: true, visible: true, ...options });
  }

  override set(key: string, value: unknown): void {
    if (key === 'paths' || key === 'path') {
      // Both keys end in the same list, and null gives one empty path. This happens before
      // super.set notifies, so listeners already find the new points.
      this.paths = toPaths((value ?? []) as google.maps.PolygonPaths);
      this.follow();
    }
    super.set(key, value);
  }

  protected override changed(key: string): void {
    if (key === 'map') {
      // The shape leaves the old scene before it joins the new one; with a map of null it only
      // leaves.
      this.scene?.shapes.delete(this);
      this.scene?.reorder();
      this.scene = (this.getMap() as MapsMap | null)?.scene;
      this.scene?.shapes.add(this);
      this.scene?.reorder();
    } else if (key === 'zIndex') {
      this.height = Number(this.get('zIndex') ?? 0);
      this.scene?.reorder();
    } else if (REDRAWN.test(key)) this.scene?.changed();
  }

  /** Hears of every change of its points, whoever makes it. */
  private follow(): void {
    // splice empties the list while handing over its old contents, so the new listeners start from
    // none.
    for (const listener of this.followed.splice(0)) listener.remove();
    const redraw = () => {
      this.outline = undefined;
      this.scene?.changed();
    };
    // A change in the list of paths needs new listeners, because a path may have come or gone. A
    // change within a path only needs a redraw.
    const followAgain = () => {
      this.follow();
      redraw();
    };
    // Three events on the list and on each path: a polygon with two paths holds nine listeners.
    for (const name of ['insert_at', 'remove_at', 'set_at']) {
      this.followed.push(this.paths.addListener(name, followAgain));
      this.paths.forEach((path) => this.followed.push(path.addListener(name, redraw)));
    }
    redraw();
  }

  getPath(): Path {
    return this.paths.getAt(0);
  }
  pathAt(index: number): Path {
    return this.paths.getAt(index);
  }
  setPath(path: AnyPath): void {
    this.set('path', path);
  }

  private trace(): Outline | undefined {
    if (this.outline) return this.outline;
    const rings = this.paths.getArray().map((path) => path.getArray().map(toWorld));
    const points = rings.flat();
    // Without points there is no first point to start from, and nothing is cached.
    if (!points.length) return undefined;
    const [from] = points;
    const path = new Path2D();
    for (const ring of rings) {
      ring.forEach(({ x, y }, index) => path[index ? 'lineTo' : 'moveTo'](x - from.x, y - from.y));
      if (this.isClosed && ring.length) path.closePath();
    }
    const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
    const corner = (pick: (...values: number[]) => number) => new Point(pick(...xs), pick(...ys));
    return (this.outline = { from, path, least: corner(Math.min), most: corner(Math.max) });
  }

  private place({ context, left, top, scale, ratio }: Frame, { from }: Outline): void {
    const size = scale * ratio;
    // Maps the outline to dots of the canvas. With scale 2 and ratio 2 the size is 4; a first
    // point at 110 with the left edge at 100 starts at dot 40, and a point 5 units further lands
    // on 60.
    context.setTransform(size, 0, 0, size, (from.x - left) * size, (from.y - top) * size);
  }

  draw(frame: Frame): void {
    const outline = this.get('visible') ? this.trace() : undefined;
    if (!outline) return;
    const { context, left, top, scale, width, height } = frame;
    const { least, most } = outline;
    // Dividing by the scale turns pixels into units of the world: 800 pixels at scale 4 are 200
    // units. A shape whose box lies outside the view is not drawn.
    if (least.x > left + width / scale || most.x < left) return;
    if (least.y > top + height / scale || most.y < top) return;
    this.place(frame, outline);
    const fill = Number(this.get('fillOpacity') ?? 0.3);
    if (this.isClosed && fill) {
      context.globalAlpha = fill;
      context.fillStyle = String(this.get('fillColor') ?? '#000');
      // By the even-odd rule a ring inside another is a hole, whichever way its points run. meet
      // uses the same rule, so a hole is not hit.
      context.fill(outline.path, 'evenodd');
    }
    const [weight, opacity] = [Number(this.get('strokeWeight') ?? 3), Number(this.get('strokeOpacity') ?? 1)];
    if (weight && opacity) {
      context.lineJoin = context.lineCap = 'round';
      context.globalAlpha = opacity;
      // The wider line goes underneath: a weight of 6 gets one of 10, which shows 2 pixels on each
      // side.
      if (!this.isClosed && weight >= ROUTE) {
        context.strokeStyle = frame.edge;
        context.lineWidth = (weight + 4) / scale;
        context.stroke(outline.path);
      }
      context.strokeStyle = String(this.get('strokeColor') ?? '#000');
      // The transform enlarges line widths too, so they are divided by the scale: weight 3 at
      // scale 4 is 0.75 units, and 3 pixels on the page.
      context.lineWidth = weight / scale;
      context.stroke(outline.path);
    }
    // Otherwise the symbols and the next shapes would inherit the opacity of this stroke.
    context.globalAlpha = 1;
    this.decorate(frame);
    if (this.getEditable()) this.drawHandles(frame);
  }

  /** Symbols along the line: dashes, arrows. */
  private decorate(frame: Frame): void {
    const icons = this.get('icons') as google.maps.IconSequence[] | null | undefined;
    for (const { icon, offset, repeat, fixedRotation } of icons ?? []) {
      if (!icon) continue;
      const line = this.getPath().getArray().map(toWorld);
      // Lengths here are in pixels of the page, so distances between symbols stay the same at
      // every zoom.
      const length = line.slice(1).reduce((sum, to, index) => sum + away(line[index], to), 0) * frame.scale;
      // On a line of 200 pixels "50%" is 100, while "20px" is 20 at any length. Text without a
      // number gives 0.
      const measure = (text?: string) =>
        (parseFloat(text ?? '0') || 0) * (text?.endsWith('%') ? length / 100 : 1);
      // A missing or zero repeat means a single symbol; a step of 0 would never end the loop
      // below.
      const step = measure(repeat) || Infinity;
      // Without an offset the symbol sits at the end of the line.
      let next = offset === undefined ? length : measure(offset);
      let walked = 0;
      for (let index = 1; index < line.length; index++) {
        const [from, to] = [line[index - 1], line[index]];
        const part = away(from, to) * frame.scale;
        // The quarter turn points the symbol's top along the line: a part running to the right
        // turns it 90 degrees clockwise.
        const turn = fixedRotation ? 0 : Math.atan2(to.y - from.y, to.x - from.x) + Math.PI / 2;
        // The position carries over from part to part. With parts of 30 and 50, offset 10 and
        // repeat 20, symbols stand at 10 and 30 on the first and at 50 and 70 on the second. The
        // small allowance keeps one at the very end from being lost to rounding.
        for (; next <= walked + part + 1e-6; next += step) {
          // Two equal points in a row make a part of length 0, which must not be divided by.
          const share = part ? (next - walked) / part : 0;
          const [x, y] = [from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share];
          const { context, ratio, scale } = frame;
          // translate and rotate add to what is there, so every symbol starts again from the plain
          // transform.
          context.setTransform(ratio, 0, 0, ratio, 0, 0);
          context.translate((x - frame.left) * scale, (y - frame.top) * scale);
          context.rotate(turn);
          paintSymbol(context, icon);
        }
        walked += part;
      }
    }
  }

  // Handles: one on each point, and one between each two, where a new point can be drawn out

  private *handles({ left, top, scale }: Frame): Generator<{ at: Point; met: Met }> {
    // Handles are placed in pixels of the page. Drawing and meeting both use this list, so what is
    // seen is what can be held.
    const pixel = (x: number, y: number) => new Point((x - left) * scale, (y - top) * scale);
    for (const [path, ring] of this.paths.getArray().entries()) {
      const points = ring.getArray().map(toWorld);
      for (const [vertex, { x, y }] of points.entries())
        yield { at: pixel(x, y), met: { item: this, path, vertex } };
      // Three points have three edges when closed and two when open. A single point has none, even
      // in a closed ring.
      const edges = this.isClosed ? points.length : points.length - 1;
      for (let edge = 0; edge < edges && points.length > 1; edge++) {
        // The remainder leads the last edge of a closed ring back to point 0.
        const [a, b] = [points[edge], points[(edge + 1) % points.length]];
        yield { at: pixel((a.x + b.x) / 2, (a.y + b.y) / 2), met: { item: this, path, edge } };
      }
    }
  }

  private drawHandles(frame: Frame): void {
    const { context, ratio, width, height } = frame;
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    context.strokeStyle = String(this.get('strokeColor') ?? '#000');
    context.fillStyle = '#fff';
    context.lineWidth = 1.5;
    for (const { at, met } of this.handles(frame)) {
      if (at.x < -REACH || at.y < -REACH || at.x > width + REACH || at.y > height + REACH) continue;
      context.globalAlpha = met.vertex === undefined ? 0.6 : 1;
      context.beginPath();
      context.arc(at.x, at.y, met.vertex === undefined ? HANDLE - 1.5 : HANDLE, 0, 2 * Math.PI);
      context.fill();
      context.stroke();
    }
    context.globalAlpha = 1;
  }

  meet(at: Point, frame: Frame): Met | undefined {
    if (!this.get('visible')) return undefined;
    if (this.getEditable()) {
      // Only a handle less than REACH away counts. The middle of an edge is judged 2 pixels
      // further than it is, so a point 5 pixels away beats a middle 4 pixels away.
      let [nearest, distance]: [Met | undefined, number] = [undefined, REACH];
      for (const handle of this.handles(frame)) {
        // A point wins against the middle of its edge.
        const far = away(at, handle.at) + (handle.met.vertex === undefined ? 2 : 0);
        if (far < distance) [nearest, distance] = [handle.met, far];
      }
      // Handles come before the body, and can be met even on a shape that is neither clickable nor
      // draggable.
      if (nearest) return nearest;
    }
    const outline = this.get('clickable') || this.getDraggable() ? this.trace() : undefined;
    if (!outline) return undefined;
    const { context, ratio, scale } = frame;
    this.place(frame, outline);
    // The test wants dots of the canvas, which the transform does not touch; only the outline goes
    // through it.
    const [x, y] = [at.x * ratio, at.y * ratio];
    // A line of weight 3 is tested as if 9 wide, so it is met up to 4.5 pixels from its middle.
    context.lineWidth = Math.max(Number(this.get('strokeWeight') ?? 3), REACH) / scale;
    const isMet =
      (this.isClosed && context.isPointInPath(outline.path, x, y, 'evenodd')) ||
      context.isPointInStroke(outline.path, x, y);
    return isMet ? { item: this } : undefined;
  }

  /** Every point goes as far as the pointer did. */
  shift(lat: number, lng: number): void {
    // Each point is replaced through setAt, so whoever listens to the path hears of it and the
    // outline is dropped.
    for (const path of this.paths.getArray()) {
      path
        .getArray()
        .forEach((point, index) =>
          path.setAt(index, toLatLng({ lat: point.lat() + lat, lng: point.lng() + lng })),
        );
    }
  }
}

/**
 * The result is in the units of its arguments: the world for points of a line, pixels for handles.
 */
const away = (a: google.maps.Point, b: google.maps.Point) => Math.hypot(a.x - b.x, a.y - b.y);

export class Polyline extends Shape implements google.maps.Polyline {
  protected readonly isClosed = false;
}

export class Polygon extends Shape implements google.maps.Polygon {
  protected readonly isClosed = true;

  getPaths(): google.maps.MVCArray<Path> {
    // This is the live list itself, so changes made to it show on the map.
    return this.paths;
  }
  setPaths(paths: google.maps.PolygonPaths): void {
    this.set('paths', paths);
  }
}
