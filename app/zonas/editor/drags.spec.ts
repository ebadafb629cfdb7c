/*
 * Checks how the magnet catches a corner, how corners and whole zones are dragged, and how a view,
 * a box and a name's place are worked out. The zones are laid out in pixels around one place on
 * the map: `at` turns pixels into latitude and longitude for the code under test, and `pixels`
 * turns its answers back. A drag is made from a grip and the zones around it, then moved with
 * `moveTo`, and only then are its rings read.
 */
import type { Point } from '../shared/rings';
import { VertexDrag, ZonesDrag } from './drags';
import { circleAround, MapView, toPlace, toPoint } from './plane';
import { distance, heldInside, labelInside, Magnet, Shape, verticesWithin } from './vertices';

const ZOOM = 14;
/**
 * Places on the plane are multiplied by this to become pixels, so dividing by it makes a pixel
 * distance independent of the zoom.
 */
const SCALE = 2 ** ZOOM;
const HOME = { lat: 41.85, lng: 3.13 };

/** So many pixels from home. */
const at = (x: number, y: number): Point => {
  const home = toPlace(HOME);
  return toPoint({ x: home.x + x / SCALE, y: home.y + y / SCALE });
};
const shape = (...corners: [number, number][]) => {
  const points = corners.map(([x, y]) => at(x, y));
  // WKT puts the longitude first. The corners keep the order in which they are given, so the
  // vertex numbers in the tests count along these lists from 0.
  return new Shape(`POLYGON((${points.map(({ lat, lng }) => `${lng} ${lat}`).join()}))`);
};
const pixels = (point: Point) => {
  const [home, { x, y }] = [toPlace(HOME), toPlace(point)];
  // Rounded, because the way to degrees and back leaves tiny errors; comparisons that must be
  // exact use the points themselves.
  return [Math.round((x - home.x) * SCALE), Math.round((y - home.y) * SCALE)];
};

/** Three that meet at (100, 100), one of them nobody's to change, and one further off. */
const town = () =>
  new Map([
    [1, shape([0, 0], [100, 0], [100, 100], [0, 100])],
    [2, shape([100, 0], [200, 0], [200, 100], [101, 100])],
    [3, shape([0, 100], [100, 101], [100, 200], [0, 200])],
    [4, shape([300, 300], [400, 300], [400, 400])],
  ]);
/**
 * Catches corner 2 of zone 1, at (100, 100). Zone 2 has its corner a pixel away and counts as
 * meeting there; zone 3 does too, but `isEditable` refuses it.
 */
const drag = (more: Partial<ConstructorParameters<typeof VertexDrag>[1]> = {}) => {
  const shapes = town();
  const grip = { zone: 1, path: 0, vertex: 2, at: shapes.get(1)!.rings[0][2] };
  return new VertexDrag(grip, {
    shapes,
    scale: SCALE,
    isMagnetic: true,
    isEditable: (zone) => zone !== 3,
    ...more,
  });
};

describe('the magnet', () => {
  // Distances are straight lines: (341, 259) is about 58 pixels from (300, 300) and stays free,
  // while (260, 270) is 40 across and 30 up, exactly 50, and is still held because (310, 300) was
  // caught before it.
  it.each([
    ['catches within 40 pixels', [[330, 300]], [300, 300]],
    ['doesn’t beyond them', [[341, 259]], [341, 259]],
    [
      'holds up to 50',
      [
        [310, 300],
        [260, 270],
      ],
      [300, 300],
    ],
    [
      'lets go beyond them',
      [
        [310, 300],
        [249, 300],
      ],
      [249, 300],
    ],
    [
      'goes from one corner to the next',
      [
        [310, 300],
        [380, 300],
      ],
      [400, 300],
    ],
  ] as [string, [number, number][], [number, number]][])('%s', (_name, way, end) => {
    // One magnet goes the whole way, since what it holds after one pull decides how far the next
    // may stray. The empty map says that no zone is being dragged.
    const magnet = new Magnet(town(), SCALE, new Map());
    let place = HOME;
    for (const [x, y] of way) place = magnet.pull(at(x, y));
    expect(pixels(place)).toEqual(end);
  });

  // Zone 7 comes first in the map, so it is the lower key that wins and not the order of
  // insertion.
  it('prefers the older of two zones, and shows each corner once', () => {
    const corner = shape([0, 0], [50, 0], [50, 50]);
    const magnet = new Magnet(
      new Map([
        [7, corner],
        [5, shape([0, 0], [90, 0], [90, 90])],
      ]),
      SCALE,
      new Map(),
    );
    magnet.pull(at(3, 3));
    // Both zones have a corner at this place, so the answer of `pull` couldn't tell which was
    // taken; the cast reaches the target itself.
    expect((magnet as unknown as { target: { zone: number } }).target.zone).toBe(5);
    // (0, 0) belongs to both zones but comes once. The corners of zone 5 that are 90 pixels away
    // or more are left out.
    expect(magnet.around(at(0, 0)).map(pixels)).toEqual([
      [0, 0],
      [50, 0],
      [50, 50],
    ]);
  });
});

describe('a dragged corner', () => {
  it('takes those of the neighbours along, to the last digit', () => {
    const dragged = drag();
    const place = dragged.moveTo(at(150, 160));
    expect([...dragged.rings.keys()]).toEqual([1, 2]);
    // Compared unrounded: if the neighbours' corners differed in the last digit, a sliver would
    // remain between the zones.
    for (const { zone, path, vertex } of dragged.moving) {
      expect(dragged.rings.get(zone)![path][vertex]).toEqual(place);
    }
    expect(pixels(place)).toEqual([150, 160]);
  });

  it('is never drawn onto the next one of a border that it belongs to', () => {
    const shapes = new Map([
      [1, shape([0, 0], [100, 0], [100, 30], [100, 60], [0, 60])],
      [2, shape([100, 0], [200, 0], [200, 60], [100, 60], [100, 30])],
    ]);
    const grip = { zone: 1, path: 0, vertex: 2, at: shapes.get(1)!.rings[0][2] };
    const dragged = new VertexDrag(grip, { shapes, scale: SCALE, isMagnetic: true, isEditable: () => true });
    // (100, 60) is only 12 pixels away and is also a corner of zone 2, so the magnet would catch
    // it if it weren't told which zones are being dragged. Landing there would fold two corners of
    // the shared border into one.
    expect(pixels(dragged.moveTo(at(100, 48)))).toEqual([100, 48]);
  });

  it('goes alone and where it is put without the magnet', () => {
    const dragged = drag({ isMagnetic: false });
    // Little more than a pixel from zone 2's corner at (200, 100), which would catch it if there
    // were a magnet.
    expect(pixels(dragged.moveTo(at(199, 99)))).toEqual([199, 99]);
    expect([...dragged.rings.keys()]).toEqual([1]);
  });

  it('comes out of the middle of an edge', () => {
    const shapes = town();
    // Vertex 4 in a ring of four lies on the edge from the last corner back to the first, so the
    // new corner is put at the end of the ring.
    const grip = { zone: 1, path: 0, vertex: 4, at: at(0, 50), isNew: true };
    const dragged = new VertexDrag(grip, { shapes, scale: SCALE, isMagnetic: true, isEditable: () => true });
    dragged.moveTo(at(-60, 50));
    expect(dragged.rings.get(1)![0].map(pixels)).toEqual([
      [0, 0],
      [100, 0],
      [100, 100],
      [0, 100],
      [-60, 50],
    ]);
  });
});

// Zone 2 runs along its border with zone 1 in the opposite direction. Zone 3 has the other border
// between its last corner and its first, so there the new corner gets number 5, the length of the
// ring.
describe('a new corner on a border', () => {
  const border = () =>
    new Map([
      [1, shape([0, 0], [100, 0], [100, 90], [0, 90])],
      [2, shape([100, 90], [100, 0], [200, 0], [200, 90])],
      [3, shape([100, 0], [200, -90], [100, -90], [0, -90], [0, 0])],
    ]);
  it.each([
    [
      'belongs to both zones',
      true,
      2,
      at(100, 45),
      [
        [1, 2],
        [2, 1],
      ],
    ],
    [
      'also where the border runs the other way round',
      true,
      1,
      at(50, 0),
      [
        [1, 1],
        [3, 5],
      ],
    ],
    ['belongs to one without the magnet', false, 2, at(100, 45), [[1, 2]]],
  ] as const)('%s', (_name, isMagnetic, vertex, middle, corners) => {
    const shapes = border();
    const grip = { zone: 1, path: 0, vertex, at: middle, isNew: true };
    const dragged = new VertexDrag(grip, { shapes, scale: SCALE, isMagnetic, isEditable: () => true });
    const place = dragged.moveTo(at(120, 45));
    expect(dragged.moving.map((one) => [one.zone, one.vertex])).toEqual(corners);
    // In this loop `at` is a vertex number and hides the helper of the same name.
    for (const [zone, at] of corners) {
      expect(dragged.rings.get(zone)![0][at]).toEqual(place);
      // The zones handed in keep their length; only the drag's own rings have grown by a corner.
      expect(dragged.rings.get(zone)![0]).toHaveLength(shapes.get(zone)!.rings[0].length + 1);
    }
  });
});

it('zones are moved by the same way, wherever they are taken', () => {
  const moved = new ZonesDrag([...town()].slice(0, 2), at(50, 50));
  moved.moveTo(at(80, 50));
  expect([...moved.rings.values()].map(([ring]) => pixels(ring[0]))).toEqual([
    [30, 0],
    [130, 0],
  ]);
});

it('a view knows where the pointer is, and what lies in a box', () => {
  const view = new MapView(HOME, ZOOM, { left: 20, top: 40, width: 800, height: 600 });
  // The view's offset goes first: 520 - 20 = 500 and 440 - 40 = 400. Less half of its size, 400
  // and 300, that is 100 pixels right of the middle and 100 below it.
  const place = view.placeOf({ clientX: 520, clientY: 440 });
  expect(pixels(view.pointAt(place))).toEqual([100, 100]);
  expect(view.pixelOf(at(100, 100))).toEqual({ x: expect.closeTo(500, 3), y: expect.closeTo(400, 3) });
  // Y grows downwards, so the box is given by its lower left and its upper right corner. It holds
  // the three corners that nearly coincide.
  const found = verticesWithin(town(), toPlace(at(90, 110)), toPlace(at(110, 90)));
  expect(found.map(({ zone, vertex }) => [zone, vertex])).toEqual([
    [1, 2],
    [2, 3],
    [3, 1],
  ]);
  const circle = circleAround(HOME, 40, SCALE);
  expect([circle.length, Math.round(distance(circle[16], HOME, SCALE))]).toEqual([65, 40]);
});

describe('a name', () => {
  // An L with arms 40 pixels wide, so the middle of the box around it, (150, 150), lies outside.
  const bent = shape([0, 0], [300, 0], [300, 40], [40, 40], [40, 300], [0, 300]).rings;

  it('stays where it is inside, or goes to the room nearest to the middle', () => {
    expect(labelInside(at(20, 20), bent)).toEqual(at(20, 20));
    // Straight above that middle, in the upper arm and two pixels clear of its edge at 40.
    expect(pixels(labelInside(at(200, 200), bent)!)).toEqual([150, 38]);
  });

  it('stops at the edge of its zone', () => {
    expect(pixels(heldInside(at(20, 100), at(20, 20), bent))).toEqual([20, 100]);
    expect(pixels(heldInside(at(120, 20), at(20, 20), bent))).toEqual([120, 20]);
    // The left arm ends at 300, so the name stops there, though the pointer is 120 pixels further
    // down.
    expect(pixels(heldInside(at(20, 420), at(20, 20), bent))).toEqual([20, 300]);
  });
});
