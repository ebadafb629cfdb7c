/*
 * Remembers the active attribute ids under keys of kind and fleet, such as '1:7'. Activation rows
 * don't tell the kind, so replace looks it up in the catalogue; set overwrites a single fleet.
 */
import type { ATTR_ENTIDAD } from '@core/constants/attributes';
import type { Atributo, AtributosMode, FlotaAtributo } from './atributo.model';

/** Which attributes are active in a fleet, for each kind of entity. */
export class AtributosFlotaIndex {
  private readonly active = new Map<string, Set<number>>();

  replace(activations: readonly FlotaAtributo[], catalogue: readonly Atributo[]): void {
    this.clear();
    const kinds = new Map(catalogue.map(({ idreg, entidad }) => [Number(idreg), entidad]));
    for (const { idFlota, idAtributo } of activations) {
      const flota = Number(idFlota);
      const atributo = Number(idAtributo);
      const kind = kinds.get(atributo);
      // Skips attributes the catalogue doesn't know and fleets that are 0 or not a number. Ids
      // given as text, such as '7', were converted above and do count.
      if (!kind || !flota || !Number.isFinite(flota)) continue;
      const key = `${kind}:${flota}`;
      const ids = this.active.get(key);
      if (ids) ids.add(atributo);
      else this.active.set(key, new Set([atributo]));
    }
  }

  set(entidad: ATTR_ENTIDAD, idFlota: number, ids: readonly (number | string)[]): void {
    this.active.set(`${entidad}:${idFlota}`, new Set(ids.map(Number)));
  }

  get(entidad: ATTR_ENTIDAD, idFlota: number): ReadonlySet<number> {
    return this.active.get(`${entidad}:${idFlota}`) ?? new Set();
  }

  getMerged(entidad: ATTR_ENTIDAD, flotas: readonly number[], mode: AtributosMode): ReadonlySet<number> {
    // With {2} and {2, 3}, a union gives {2, 3} and an intersection {2}. No fleets give an empty
    // set.
    const [first = new Set<number>(), ...others] = flotas.map((idFlota) => this.get(entidad, idFlota));
    if (mode === 'union') return new Set([first, ...others].flatMap((ids) => [...ids]));
    return new Set([...first].filter((id) => others.every((ids) => ids.has(id))));
  }

  clear(): void {
    this.active.clear();
  }
}
