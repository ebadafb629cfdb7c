import { isInside, type Rings } from '@app/zonas/shared/rings';

/** A rectangle by its middle, in pixels. */
export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}
/** From the place of a vehicle to where something of it is drawn, in pixels. */
export type Shift = readonly [x: number, y: number];

/** What is drawn of a vehicle. */
export interface Car {
  x: number;
  y: number;
  /** The width of its name; without one, 0. */
  name: number;
  shift: Shift;
  /** Where its name stands, if it has room. */
  nameAt?: Shift;
}

export const CAR = 20;
export const NAME_HEIGHT = 14;
/** Between two names: less reads as one. */
const NAME_GAP = 6;
/** Between the middles of two vehicles that can be told apart. */
const APART = 15;
export const UNMOVED: Shift = [0, 0];

/** Beside its own place: further away, a taxi would be where it is not. */
const BESIDE = Array.from({ length: 6 }, (_, at): Shift => {
  const angle = (at * Math.PI) / 3;
  return [Math.round(APART * Math.cos(angle)), Math.round(APART * Math.sin(angle))];
});

/** The area that two have in common. */
const overlap = (one: Box, other: Box) =>
  Math.max(0, (one.width + other.width) / 2 - Math.abs(one.x - other.x)) *
  Math.max(0, (one.height + other.height) / 2 - Math.abs(one.y - other.y));

const holds = (view: Box, { x, y, width, height }: Box) =>
  Math.abs(view.x - x) * 2 < view.width - width && Math.abs(view.y - y) * 2 < view.height - height;

export const boxOf = ({ x, y, shift }: Car): Box => ({
  x: x + shift[0],
  y: y + shift[1],
  width: CAR,
  height: CAR,
});

/** Those that stand on one spot make room for each other, the first ones least. */
export function spread(cars: readonly Car[]): void {
  const drawn: Shift[] = [];
  for (const car of cars) {
    const isFree = ([x, y]: Shift) =>
      drawn.every(([left, top]) => Math.hypot(car.x + x - left, car.y + y - top) > APART - 2);
    car.shift = [UNMOVED, car.shift, ...BESIDE].find(isFree) ?? UNMOVED;
    drawn.push([car.x + car.shift[0], car.y + car.shift[1]]);
  }
}

/** Where the name of a zone may stand, seen from its place: the nearest first. */
const ASIDE: readonly Shift[] = [0, -12, 12, -24, 24, -36, 36, -48, 48]
  .flatMap((y) => [0, -16, 16, -32, 32, -48, 48].map((x): Shift => [x, y]))
  .sort((one, other) => Math.hypot(...one) - Math.hypot(...other));

/** Its last letters may lie over the edge. */
const isWithin = ({ x, y, width, height }: Box, zone: Rings) =>
  [-0.35, 0.35].every((right) =>
    [-0.35, 0.35].every((down) => isInside({ lng: x + right * width, lat: y + down * height }, zone)),
  );

/** The names of zones step aside from vehicles, each within its zone (in pixels, too), as far as they can. */
export function stepAside(names: readonly { box: Box; zone: Rings }[], taken: readonly Box[]): Shift[] {
  const boxes = [...taken];
  return names.map(({ box, zone }) => {
    const at = ([x, y]: Shift) => ({ ...box, x: box.x + x, y: box.y + y });
    let [best, least] = [ASIDE[0], Infinity];
    for (const shift of ASIDE) {
      if (shift !== ASIDE[0] && !isWithin(at(shift), zone)) continue;
      const covered = boxes.reduce((sum, other) => sum + overlap(at(shift), other), 0);
      if (covered < least) [best, least] = [shift, covered];
      if (!least) break;
    }
    boxes.push(at(best));
    return best;
  });
}

/** Whoever has room for it in sight gets a name, which lies over no other one and over no vehicle. */
export function name(cars: readonly Car[], taken: readonly Box[], view: Box): void {
  const boxes = [...taken, ...cars.map(boxOf)];
  for (const car of [...cars].sort((one, other) => Number(!!other.nameAt) - Number(!!one.nameAt))) {
    const before = car.nameAt;
    car.nameAt = undefined;
    if (!car.name) continue;
    const [beside, below] = [(CAR + car.name + NAME_GAP) / 2, (CAR + NAME_HEIGHT) / 2 + 1];
    const sides: Shift[] = [
      [beside, 0],
      [-beside, 0],
      [0, below],
      [0, -below],
    ];
    for (const side of before ? [before, ...sides] : sides) {
      const box = {
        x: car.x + car.shift[0] + side[0],
        y: car.y + car.shift[1] + side[1],
        width: car.name + NAME_GAP,
        height: NAME_HEIGHT + 2,
      };
      if (!holds(view, box) || boxes.some((other) => overlap(box, other))) continue;
      car.nameAt = side;
      boxes.push(box);
      break;
    }
  }
}
