/*
 * Turns points into addresses and typed text into addresses, over streets that are already laid.
 * The constructor sorts the streets of each town and places the named houses on them, so the land
 * has to be complete by then. From there a point goes through the nearest street to a house
 * number, while text is cut into words and compared with an index that the first search builds and
 * later ones share. Both ways end in the same numbering, where a number stands for a distance
 * along the street's line and its parity for the side.
 */
import { TOWNS } from '../data/towns.ts';
import { Random } from '../engine/random.ts';
import { pointAlong, toPoint, type Point } from './geometry.ts';
import type { Land, Street, StreetKind } from './land.ts';
import { SITES, type TownPlan } from './region.ts';
import type { Roads } from './roads.ts';
import { fold } from '../query/text.ts';

export interface Address {
  /** What the place is called, when it has a name of its own. */
  name: string;
  /** With the house number. */
  street: string;
  town: Pick<TownPlan, 'name' | 'postcode'>;
  at: Point;
}

/** Houses that every town has, and the larger ones more of. */
const HOUSES = [
  ['Ayuntamiento', 'Centro de salud', 'Farmacia', 'Restaurante Can Quim', 'Hotel Garbí'],
  [
    'Hospital',
    'Mercado',
    'Instituto',
    'Polideportivo',
    'Hotel Mirador',
    'Hotel Les Oliveres',
    'Cámping El Pinar',
  ],
  [
    'Teatro',
    'Restaurante La Barca',
    'Residencia Sant Josep',
    'Clínica del Carme',
    'Oficina de turismo',
    'Museo',
  ],
];

/** A house every five metres, odd numbers on the left. */
const FRONT = 5;
/**
 * Metres from the street's line sideways to the house.
 */
const SETBACK = 7;
/** Further from any street than this, in metres, there are only fields. */
const FIELDS = 250;
/**
 * Numbered by the kilometre; kinds that are not in here are numbered by doors.
 */
const ROADS: ReadonlySet<StreetKind> = new Set(['motorway', 'road', 'lane']);

/**
 * The highest number a street has, and at least 1: a street of 103 metres has 20 doors, a road of
 * 3400 metres ends at km 3.
 */
const doorsOf = ({ kind, length }: Street) =>
  Math.max(1, Math.floor(length / (ROADS.has(kind) ? 1000 : FRONT)));

/**
 * Spanish and Catalan forms meet in one word. Which of the two wins does not matter, since the
 * index and the question both pass through here, but a key has to be written as `fold` leaves it.
 */
const OTHER_WORDS: Readonly<Record<string, string>> = {
  calle: 'carrer',
  c: 'carrer',
  cl: 'carrer',
  carretera: 'carretera',
  ctra: 'carretera',
  avenida: 'avinguda',
  av: 'avinguda',
  avda: 'avinguda',
  avd: 'avinguda',
  plaza: 'placa',
  pl: 'placa',
  pza: 'placa',
  paseo: 'passeig',
  pg: 'passeig',
  ps: 'passeig',
  mayor: 'major',
  san: 'sant',
  aeroport: 'aeropuerto',
  estacio: 'estacion',
  port: 'puerto',
};
const SMALL_WORDS = new Set('de del la les el els los las l d i y a al en s n num numero'.split(' '));

/**
 * "Calle de la Platja, 12" becomes carrer, platja, 12. Words are exchanged before the small ones
 * are dropped, and numbers stay in for `find` to read.
 */
const wordsOf = (text: string) =>
  fold(text)
    .split(/[^a-z0-9]+/)
    .map((word) => OTHER_WORDS[word] ?? word)
    .filter((word) => word && !SMALL_WORDS.has(word));

interface Entry {
  words: readonly string[];
  /** Lower ones are likelier to be meant. */
  rank: number;
  address: (number: number) => Address;
}

/** Tells what stands where, and finds it by what people type. */
export class Addresses {
  /** Places with a name: stations, hotels, stands. */
  readonly sites: readonly Address[];
  /**
   * By the town's name, streets and avenues only: named houses and random addresses never land on
   * a country road.
   */
  private readonly streets = new Map<string, Street[]>();
  private entries: readonly Entry[] | null = null;

  constructor(
    private readonly land: Land,
    private readonly roads: () => Roads,
  ) {
    // Has to run before the sites are made, because `any` picks from this map.
    for (const street of land.streets) {
      if (street.kind !== 'street' && street.kind !== 'avenue') continue;
      const known = this.streets.get(street.town.name);
      if (known) known.push(street);
      else this.streets.set(street.town.name, [street]);
    }
    const random = new Random('sites');
    // The order counts: the map's place ids are indexes into this list. A town whose `long` is 500
    // gets the first two groups of houses, 12 names.
    this.sites = [
      ...SITES.map(({ name, town, lat, lng }) => {
        const { plan } = land.settlements.find((one) => one.plan.name === town) ?? land.settlements[0];
        return { name, street: '', town: plan, at: toPoint({ lat, lng }) };
      }),
      ...land.settlements.flatMap(({ plan }) =>
        HOUSES.slice(0, plan.long > 800 ? 3 : plan.long > 400 ? 2 : 1)
          .flat()
          .map((name) => ({ ...this.any(random, [plan.name]), name })),
      ),
    ];
  }

  /** A country road counts kilometres, not doors. */
  house(street: Street, number: number): Address {
    const isRoad = ROADS.has(street.kind);
    // Nothing is clamped here: a number beyond the last door gives a place at the line's end, so
    // callers limit it first.
    const { at, direction } = pointAlong(street.line, number * (isRoad ? 1000 : FRONT));
    // Positive is left of the line's direction: on a street that runs east, number 3 stands 7
    // metres north of it and number 4 as far south.
    const side = number % 2 ? SETBACK : -SETBACK;
    return {
      name: '',
      street: `${street.name}, ${isRoad ? 'km ' : ''}${number}`,
      town: street.town,
      at: [at[0] - direction[1] * side, at[1] + direction[0] * side],
    };
  }

  /** Whose door is nearest. */
  at(point: Point): Address {
    const { street, along, away, isLeft } = this.roads().nearest(point);
    if (away > FIELDS) return { name: '', street: 'Camí rural', town: street.town, at: point };
    // On a road the asked point itself is kept, and only the text is rounded: 300 metres along
    // reads "km 0".
    if (ROADS.has(street.kind)) {
      return { ...this.house(street, Math.round(along / 1000)), at: point };
    }
    const number = Math.round(along / FRONT);
    // Left has odd numbers. 52 metres along gives 10, which stays 10 on the right and becomes 11
    // on the left.
    const own = number % 2 === Number(isLeft) ? number : number + 1;
    return this.house(street, Math.min(Math.max(1, own), doorsOf(street)));
  }

  /** Somewhere that people live. */
  any(random: Random, towns: readonly string[]): Address {
    // Each town named has to have a street or an avenue, or there is nothing to pick from.
    const street = random.pick(this.streets.get(random.pick(towns)) as Street[]);
    return this.house(street, random.int(1, doorsOf(street)));
  }

  /** What people may mean, the likeliest first: every word typed begins one of the address's. */
  find(text: string, most = 5): Address[] {
    const asked = wordsOf(text);
    // The last number of up to three digits is the door, 0 if there is none. In "Mayor 12, 17200"
    // that is 12; the longer one is neither door nor word.
    const number = Number(asked.findLast((word) => /^\d{1,3}$/.test(word)) ?? 0);
    const words = asked.filter((word) => !/^\d+$/.test(word) && word !== 'espana');
    // Without this a bare number would match every entry, as `every` holds for an empty list.
    if (!words.length) return [];
    const found: { entry: Entry; rank: number }[] = [];
    for (const entry of (this.entries ??= this.index())) {
      // Lower is better: short names win a little, and each word not typed in full costs 0.2. A
      // one-word town, whose name is indexed twice, gets 0.02 when typed whole and 0.22 when half
      // typed, still before any street at 0.3 and more.
      let rank = entry.rank + entry.words.length / 100;
      const isMeant = words.every((word) => {
        const known = entry.words.find((one) => one.startsWith(word));
        if (known !== word) rank += 0.2;
        return known !== undefined;
      });
      if (isMeant) found.push({ entry, rank });
    }
    return found
      .sort((a, b) => a.rank - b.rank)
      .slice(0, most)
      .map(({ entry }) => entry.address(number));
  }

  private index(): Entry[] {
    const towns = TOWNS.map(({ locality: name, lat, lng }) => ({
      name,
      street: '',
      town: { name, postcode: '' },
      at: toPoint({ lat, lng }),
    }));
    const entry = (address: Address, rank: number): Entry => ({
      rank,
      // Towns and sites have one address, whatever number was typed.
      address: () => address,
      words: wordsOf(`${address.name} ${address.town.name}`),
    });
    return [
      ...towns.map((town) => entry(town, 0)),
      ...this.sites.map((site) => entry(site, site.name.startsWith('Parada') ? 0.8 : 0.1)),
      ...this.land.streets.map((street) => ({
        rank: 0.3,
        // The house is worked out only for entries that are returned. No number means door 1, and
        // one too high the last door.
        address: (number: number) => this.house(street, Math.min(number || 1, doorsOf(street))),
        words: wordsOf(`${street.name} ${street.town.name}`),
      })),
    ];
  }
}
