import { Addresses, type Address } from './addresses.ts';
import { buildLand } from './build.ts';
import { toPoint, toPosition, type Position } from './geometry.ts';
import { groundOf, type Ground } from './ground.ts';
import type { Land } from './land.ts';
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

/** The columns of a place as `ubicaciones` has them, but for the town's key. */
export function placeOf({ name, street, town: { name: locality, postcode }, at }: Address) {
  const direccion = [street || name, locality].filter((part, index, all) => all.indexOf(part) === index);
  return {
    ...{ descripcion: name || street, direccion: direccion.join(', '), codigoPostal: postcode },
    ...toPosition(at),
  };
}
