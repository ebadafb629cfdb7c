import { Addresses, type Address } from './addresses.ts';
import { buildLand } from './build.ts';
import type { Random } from '../engine/random.ts';
import { pointAlong, toPoint, toPosition, type Point, type Position } from './geometry.ts';
import { groundOf, type Ground } from './ground.ts';
import type { Land } from './land.ts';
import { SITES } from './region.ts';
import { Roads, type Route } from './roads.ts';

/**
 * The coast that everything in the sandbox happens on: drawn as the map's ground, searched for addresses,
 * driven by the vehicles. The same at every start.
 */
class Town {
  readonly land: Land = buildLand();
  readonly addresses = new Addresses(this.land, () => this.roads);
  private laidRoads: Roads | null = null;
  private drawnGround: Ground | null = null;

  get roads(): Roads {
    return (this.laidRoads ??= new Roads(this.land));
  }

  get ground(): Ground {
    return (this.drawnGround ??= groundOf(this.land, this.addresses.sites));
  }

  route(from: Position, to: Position): Route | null {
    return this.roads.route(toPoint(from), toPoint(to));
  }
}

let town: Town | null = null;

/** Laid when it is first asked for, then shared by everybody in this process. */
export const theTown = (): Town => (town ??= new Town());

/** The columns of a place as `ubicaciones` has them, but for the town's key. The staff read its address alone. */
export function placeOf({ name, street, town: { name: locality, postcode }, at }: Address) {
  const direccion = [name || street, locality].filter((part, index, all) => all.indexOf(part) === index);
  return {
    descripcion: name || street,
    direccion: direccion.join(', '),
    codigoPostal: postcode,
    ...toPosition(at),
  };
}

/** Places in the queues of these towns' taxi stands, in any order. */
export function standsOf(towns: readonly string[], random: Random): Point[] {
  const stands = SITES.filter(({ kind, town }) => kind === 'stand' && towns.includes(town));
  return random.some(stands, stands.length).map((stand) => {
    const { street, along } = theTown().roads.nearest(toPoint(stand));
    return pointAlong(street.line, along + random.int(-5, 5) * 8).at;
  });
}
