/*
 * Checks how vehicles and names are kept apart on the map, with plain numbers and no map at hand.
 * Cars made by one helper go through spread or name, which write the result into the cars
 * themselves, so the tests read shift and nameAt afterwards. stepAside returns its shifts instead.
 */
import { CAR, type Car, name, spread, stepAside, UNMOVED } from './crowd';

const car = (x: number, y: number, width = 60): Car => ({ x, y, name: width, shift: UNMOVED });
const drawnAt = ({ x, y, shift }: Car) => [x + shift[0], y + shift[1]] as const;

describe('vehicles on one spot', () => {
  it('are drawn side by side, and stay there when others come and go', () => {
    const queue = Array.from({ length: 7 }, () => car(100, 100));
    const alone = car(300, 100);
    spread([...queue, alone]);
    const places = queue.map(drawnAt);
    places.forEach(([x, y], at) => {
      for (const [left, top] of places.slice(at + 1))
        expect(Math.hypot(x - left, y - top)).toBeGreaterThan(12);
    });
    expect([queue[0].shift, alone.shift]).toEqual([UNMOVED, UNMOVED]);

    const [, second, ...rest] = queue;
    const before = rest.map(drawnAt);
    // The second is now the first and moves to the middle. The others keep their places because
    // spread tries a car's present shift before the places around, and the newcomer gets the place
    // that the second has left.
    spread([second, ...rest, car(100, 100)]);
    expect(second.shift).toEqual(UNMOVED);
    expect(rest.map(drawnAt)).toEqual(before);
  });

  it('are drawn no further than their own width from where they are, however many they are', () => {
    const rank = Array.from({ length: 30 }, () => car(100, 100));
    spread(rank);
    // Seven find a place, the middle and six around it. From the eighth on none is free, and they
    // are drawn unmoved, over the first.
    for (const { shift } of rank) expect(Math.hypot(...shift)).toBeLessThan(CAR);
  });
});

describe('the name of a vehicle', () => {
  const zone = { x: 160, y: 100, width: 80, height: 20 };
  it.each([
    ['stands beside it', [car(100, 100)], [], ['right']],
    ['gives way to that of a zone', [car(100, 100)], [zone], ['left']],
    ['lies over no other vehicle', [car(100, 100), car(140, 100)], [], ['left', 'right']],
    [
      'is left out where there is no room',
      [car(100, 100)],
      [{ ...zone, x: 100, width: 300, height: 60 }],
      [''],
    ],
    ['ends in sight', [car(250, 100)], [], ['left']],
    ['isn’t there', [car(100, 100, 0)], [], ['']],
  ])('%s', (_, cars, taken, sides) => {
    // The view reaches from -100 to 300 across. A name of 60 at 250 would stand at 293 on the
    // right and end at 326, so it goes left.
    name(cars, taken, { x: 100, y: 100, width: 400, height: 200 });
    const sideOf = ({ nameAt }: Car) =>
      nameAt ? (nameAt[0] > 0 ? 'right' : nameAt[0] < 0 ? 'left' : 'above') : '';
    expect(cars.map(sideOf)).toEqual(sides);
  });
});

describe('the name of a zone', () => {
  const box = { x: 100, y: 100, width: 60, height: 18 };
  const zone = [
    [65, 60],
    [135, 60],
    [135, 140],
    [65, 140],
  ].map(([lng, lat]) => ({ lng, lat }));
  const vehicle = (y: number) => ({ x: 100, y, width: 20, height: 20 });
  it.each([
    ['stays in its place', [], [0, 0]],
    ['steps aside from a vehicle', [vehicle(95)], [0, -24]],
    ['stays in its zone, covered as little as can be', [vehicle(84), vehicle(100), vehicle(116)], [0, -24]],
  ])('%s', (_, taken, shift) => {
    // Sideways the name would leave the zone, so it moves up or down; 24 up it ends at 85, where
    // the vehicle at 95 begins.
    expect(stepAside([{ box, zone: [zone] }], taken)[0]).toEqual(shift);
  });
});
