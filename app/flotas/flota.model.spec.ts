/*
 * Expects the same box from JSON text and from an object, and null for empty text, null and
 * cut-off JSON.
 */
import { parseMapBounds } from './flota.model';

describe('parseMapBounds', () => {
  const box = { north: 42, south: 41, east: 3, west: 2 };
  it.each([
    [JSON.stringify(box), box],
    [box, box],
    ['', null],
    [null, null],
    ['{"north":', null],
  ])('%j → %j', (text, expected) => expect(parseMapBounds(text)).toEqual(expected));
});
