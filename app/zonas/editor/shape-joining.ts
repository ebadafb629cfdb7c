import type { Point, Ring, Rings } from '../shared/rings';

/** Corners that somebody has put in place of those of a stretch; none of it where they were only added. */
interface Change {
  from: number;
  to: number;
  corners: Ring;
}

export interface JoinedShape {
  rings: Rings;
  /** Corners of others that gave way, with what took their place: wherever else they meet, they do, too. */
  overruled: ReadonlyMap<string, Point>;
}

export const cornerKey = ({ lat, lng }: Point): string => `${lng} ${lat}`;

/**
 * What two people have made of one shape, corner by corner: each keeps the stretches that they have drawn. Where both
 * have drawn the same one, `mine` wins.
 */
export function joinShapes(mine: Rings, base: Rings, theirs: Rings): JoinedShape {
  const overruled = new Map<string, Point>();
  const isAlike = mine.length === base.length && theirs.length === base.length;
  const rings = isAlike ? base.map((ring, at) => joinRings(mine[at], ring, theirs[at], overruled)) : mine;
  return { rings, overruled };
}

function joinRings(mine: Ring, base: Ring, theirs: Ring, overruled: Map<string, Point>): Ring {
  const [own, others] = [mine, theirs].map((ring) => new Set(ring.map(cornerKey)));
  const start = base.findIndex((corner) => own.has(cornerKey(corner)) && others.has(cornerKey(corner)));
  const isMoved = mine.length === base.length && theirs.length === base.length;
  // Nothing is left where it was: corners can still be told apart by their order.
  if (start < 0 && !isMoved) return mine;
  const from = (ring: Ring) => (start < 0 ? ring : beginningWith(ring, base[start]));
  const before = from(base);
  const kept = changesOf(before, from(mine));
  const taken = changesOf(before, from(theirs)).filter((change) => {
    const rivals = kept.filter((other) => isSameStretch(change, other));
    for (const { corners } of rivals)
      if (corners.length === 1 && change.corners.length === 1)
        overruled.set(cornerKey(change.corners[0]), corners[0]);
    return !rivals.length;
  });
  const changes = [...kept, ...taken].sort((a, b) => a.from - b.from || a.to - b.to);
  const joined: Point[] = [];
  let at = 0;
  for (const { from, to, corners } of changes) {
    joined.push(...before.slice(at, from), ...corners);
    at = to;
  }
  joined.push(...before.slice(at));
  const corners = new Set(joined.map(cornerKey));
  // A ring that is theirs after all has to look like it.
  const first = theirs.find((corner) => corners.has(cornerKey(corner)));
  return first ? beginningWith(joined, first) : joined;
}

/** Two corners that are added on one edge are as much at odds as one that is moved to two places. */
const isSameStretch = (one: Change, other: Change): boolean =>
  (one.from === other.from && one.to === other.to) ||
  Math.max(one.from, other.from) < Math.min(one.to, other.to) ||
  isWithin(one, other) ||
  isWithin(other, one);
const isWithin = (added: Change, around: Change) =>
  added.from === added.to && around.from < added.from && added.from < around.to;

function beginningWith(ring: Ring, corner: Point): Ring {
  const at = ring.findIndex((one) => cornerKey(one) === cornerKey(corner));
  return [...ring.slice(at), ...ring.slice(0, at)];
}

/** What somebody has changed in a ring, told by the corners that have stayed. */
function changesOf(before: Ring, after: Ring): Change[] {
  const stayed = [...common(before.map(cornerKey), after.map(cornerKey)), [before.length, after.length]];
  const changes: Change[] = [];
  let [i, j] = [0, 0];
  for (const [nextI, nextJ] of stayed) {
    const corners = after.slice(j, nextJ);
    // As many as before: each of them has been moved.
    if (corners.length === nextI - i)
      changes.push(...corners.map((corner, at) => ({ from: i + at, to: i + at + 1, corners: [corner] })));
    else if (corners.length || nextI > i) changes.push({ from: i, to: nextI, corners });
    [i, j] = [nextI + 1, nextJ + 1];
  }
  return changes;
}

/** The longest row of corners that both have in the same order, as pairs of their places. */
function common(a: readonly string[], b: readonly string[]): [number, number][] {
  const longest = Array.from({ length: a.length + 1 }, () => new Uint32Array(b.length + 1));
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--)
      longest[i][j] =
        a[i] === b[j] ? longest[i + 1][j + 1] + 1 : Math.max(longest[i + 1][j], longest[i][j + 1]);
  const pairs: [number, number][] = [];
  for (let i = 0, j = 0; i < a.length && j < b.length;) {
    if (a[i] === b[j]) pairs.push([i++, j++]);
    else if (longest[i + 1][j] >= longest[i][j + 1]) i++;
    else j++;
  }
  return pairs;
}
