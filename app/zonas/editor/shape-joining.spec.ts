/*
 * Checks that `joinShapes` merges two edits of one ring, each made from the same square. Rings are
 * written as words and the result is turned back into words to compare.
 */
import type { Point } from '../shared/rings';
import { cornerKey, joinShapes } from './shape-joining';

/** "a b c d" is a square; a letter with a mark lies elsewhere. */
const PLACES: Record<string, Point> = Object.fromEntries(
  ['a', 'b', 'c', 'd'].flatMap((name, at) =>
    ['', '1', '2'].map((mark, moved) => [name + mark, { lat: at, lng: moved / 10 }]),
  ),
);
const ring = (text: string) => text.split(' ').map((name) => PLACES[name]);
/**
 * The way back from a corner to its name.
 */
const names = new Map(Object.entries(PLACES).map(([name, at]) => [cornerKey(at), name]));

// Columns are mine, theirs and the expected ring. Where both moved one corner, mine stays: `a1`
// against `a2` gives `a1`.
it.each([
  ['corners on two sides', 'a1 b c d', 'a b c1 d', 'a1 b c1 d'],
  ['neighbours', 'a1 b c d', 'a b1 c d', 'a1 b1 c d'],
  ['the same one', 'a1 b c d', 'a2 b c d', 'a1 b c d'],
  ['the same one, and others', 'a1 b c d', 'a2 b c1 d', 'a1 b c1 d'],
  ['one added here, one moved there', 'a a1 b c d', 'a b c d1', 'a a1 b c d1'],
  ['added beside the one that is moved', 'a a1 b c d', 'a b1 c d', 'a a1 b1 c d'],
  ['both added on one edge', 'a a1 b c d', 'a a2 b c d', 'a a1 b c d'],
  ['one taken away, one moved', 'a b c', 'a1 b c d', 'a1 b c'],
  ['the whole zone moved there', 'a1 b c d', 'a2 b2 c2 d2', 'a1 b2 c2 d2'],
  ['the ring begins elsewhere', 'c d a1 b', 'a b c1 d', 'b c1 d a1'],
])('two people draw one zone: %s', (_case, mine, theirs, both) => {
  const { rings } = joinShapes([ring(mine)], [ring('a b c d')], [ring(theirs)]);
  const joined = rings[0].map((corner) => names.get(cornerKey(corner))).join(' ');
  // It goes round: where it begins is all the same.
  expect(`${joined} ${joined}`).toContain(both);
  // The doubled text would also contain the expected ring if corners were left over; equal length
  // rules that out.
  expect(joined).toHaveLength(both.length);
});
