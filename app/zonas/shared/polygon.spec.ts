/*
 * Checks how shapes are read from text, written back, judged and boxed, with the types of the maps
 * library in between. `TRIANGLE` is the one text that every spelling of the same shape must come
 * back to. The table of faults runs whole texts through `validatePolygon`, so reading and judging
 * are tested together.
 */
import { provideMapValues } from '../../../maps/testing';
import {
  parseWktPoint,
  parseWktPolygon,
  polygonBounds,
  type PolygonValidation,
  toWktPolygon,
  validatePolygon,
} from './polygon';
import { writePoint } from './rings';

// Needed first, as `parseWktPolygon` builds its points with `google.maps.LatLng`.
beforeAll(provideMapValues);

const TRIANGLE = 'POLYGON((2.1 41.3,2.2 41.3,2.2 41.4,2.1 41.3))';
/**
 * Joining pairs gives "0,0 10,0", with comma and space the wrong way round; the semicolon holds
 * one while they change places, which gives "0 0,10 0". The ring is left open, which reading
 * allows.
 */
const square = (from: number, to: number) =>
  `(${[from, from]} ${[to, from]} ${[to, to]} ${[from, to]})`
    .replaceAll(',', ';')
    .replaceAll(' ', ',')
    .replaceAll(';', ' ');

describe('the text of a shape', () => {
  it.each([
    ['as it is written', TRIANGLE],
    ['open', 'POLYGON((2.1 41.3,2.2 41.3,2.2 41.4))'],
    ['with other spaces, letters and heights', ' polygon ((2.1  41.3 7, 2.2 41.3 , 2.2 41.4,2.1 41.3)) '],
    ['with a vertex that is none', 'POLYGON((2.1 41.3,x 3,2.2 41.3,7,2.2 41.4,2.1 41.3))'],
  ])('is read %s, and written one way', (_name, text) => {
    const paths = parseWktPolygon(text);
    expect(paths[0].map((point) => [point.lat(), point.lng()])).toEqual([
      [41.3, 2.1],
      [41.3, 2.2],
      [41.4, 2.2],
    ]);
    expect(toWktPolygon(paths)).toBe(TRIANGLE);
  });

  // Each row is spread into `texts`. The second begins with a text that has a line break, which
  // the pattern for a polygon does not cross.
  it.each([
    ['', undefined, 'POLYGON EMPTY', 'MULTIPOLYGON(((1 1,2 2,3 1)))', 'POLYGON(1 1,2 2,3 1)'],
    ['POLYGON((1 1,2 2,\n3 1))', null],
  ])('that is none gives no shape', (...texts) => {
    for (const text of texts) expect(parseWktPolygon(text)).toEqual([]);
    expect(toWktPolygon([])).toBeUndefined();
  });

  it('takes pairs of numbers with the latitude first', () => {
    const corners = [
      [41.3, 2.1],
      [41.3, 2.2],
      [41.4, 2.2],
    ] as [number, number][];
    // Bare corners are one ring, because their first item reads as a point; in the next line it
    // does not, so the list is one of rings.
    expect(toWktPolygon(corners)).toBe(TRIANGLE);
    expect(toWktPolygon([corners])).toBe(TRIANGLE);
    // Nested as in a polygon on the map, whose lists are read through `getArray`.
    const live = new google.maps.MVCArray(
      parseWktPolygon(TRIANGLE).map((path) => new google.maps.MVCArray(path)),
    );
    expect(toWktPolygon(live)).toBe(TRIANGLE);
  });

  it.each<[string, google.maps.LatLngLiteral]>([
    ['POINT(2.15 41.39)', { lat: 41.39, lng: 2.15 }],
    [' point ( -2.15   41.39 ) ', { lat: 41.39, lng: -2.15 }],
  ])('of a point is read from %s', (text, point) => {
    expect(parseWktPoint(text)).toEqual(point);
    expect(parseWktPoint(writePoint(point))).toEqual(point);
  });

  // `Number` would accept a plus sign, an exponent or a bare decimal point; the pattern for points
  // does not.
  it.each(['POINT(+2 41)', 'POINT(2e1 41)', 'POINT(2,41)', 'POINT(.5 41)', '', null])(
    '%s is no point',
    (text) => expect(parseWktPoint(text)).toBeUndefined(),
  );
});

describe('a shape', () => {
  const outer = square(0, 10);
  // A flat triangle passes, since its three edges are all neighbours and neighbours are not
  // compared. The beginning that stands three times passes because reading drops one closing point
  // and `ringsOf` another. The hole at (5 0) has one vertex on the outline's lower edge, and
  // touching counts as meeting.
  it.each<[string, string, Omit<PolygonValidation, 'valid'> | null]>([
    ['a triangle', TRIANGLE, null],
    ['a flat triangle', 'POLYGON((0 0,1 1,2 2))', null],
    ['nothing', 'POLYGON EMPTY', { reason: 'emptyPolygon' }],
    ['a line', 'POLYGON((0 0,1 1))', { reason: 'pathRequiresThreeVertices', pathIndex: 0 }],
    [
      'a vertex twice',
      'POLYGON((0 0,4 0,4 0,4 4))',
      { reason: 'duplicatedConsecutiveVertex', pathIndex: 0, pointIndex: 1 },
    ],
    ['its beginning three times', 'POLYGON((0 0,4 0,4 4,0 0,0 0))', null],
    ['a bow tie', 'POLYGON((0 0,4 4,4 0,0 4))', { reason: 'selfIntersection', pathIndex: 0 }],
    ['a hole', `POLYGON(${outer},${square(2, 4)})`, null],
    ['a hole in a hole', `POLYGON(${outer},${square(2, 8)},${square(4, 6)})`, null],
    [
      'a hole that touches the edge',
      `POLYGON(${outer},(5 0,6 2,4 2))`,
      { reason: 'pathIntersection', pathIndexes: [0, 1] },
    ],
    [
      'a hole outside',
      `POLYGON(${outer},${square(11, 12)})`,
      { reason: 'innerPathOutsideOuterPath', pathIndex: 1 },
    ],
  ])('of %s is judged', (_name, text, fault) => {
    const { paths, ...result } = validatePolygon(text);
    expect(result).toEqual(fault ? { valid: false, ...fault } : { valid: true });
    expect(!!paths).toBe(!fault);
  });

  it('lies within the box of its outer ring', () => {
    // The second ring reaches to 40, which would be a fault in validation, but the box is taken
    // without judging the shape.
    const paths = parseWktPolygon(`POLYGON(${outer},${square(2, 40)})`);
    expect(polygonBounds(paths)!.toJSON()).toEqual({ south: 0, west: 0, north: 10, east: 10 });
    expect(polygonBounds([])).toBeUndefined();
  });
});
