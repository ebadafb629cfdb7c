import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { shownRows } from '@core/pages/detail/own-rows';
import { deepClone } from '@core/util/deep';
import { findRowIndex } from '@core/util/rows';
import type { ZonaRegla } from '../zona-regla.model';

type Reglas = readonly ZonaRegla[];

const isLive = (regla: ZonaRegla) => shownRows([regla]).length > 0;
const isOf = (efecto: number) => (regla: ZonaRegla) => regla.efecto === efecto && isLive(regla);

/** Equal priorities keep their order. */
export const sortZonasReglasByPrioridad = (reglas: Reglas): ZonaRegla[] =>
  [...reglas].sort((a, b) => (a.prioridad ?? 0) - (b.prioridad ?? 0));

export const reglasOf = (reglas: Reglas, efecto: number): ZonaRegla[] =>
  sortZonasReglasByPrioridad(reglas.filter(isOf(efecto)));

/** The number by which a rule is known that has no key yet. */
export const lastNew = (reglas: Reglas): number =>
  Math.max(0, ...reglas.filter(({ idreg }) => idreg === NEW).map(({ idregNew }) => Number(idregNew ?? 0)));

/** With the rule as it is now; a new one comes last of its effect. */
export function withRegla(reglas: Reglas, regla: ZonaRegla): ZonaRegla[] {
  const at = reglas.findIndex(findRowIndex(regla));
  if (at >= 0) return reglas.with(at, { ...regla });
  if (regla.idreg !== NEW) return [...reglas];
  regla.prioridad = reglas.filter(isOf(Number(regla.efecto))).length + 1;
  return [...reglas, regla];
}

/** Moves a rule among those of its effect, which are numbered anew; all others stay where they are. */
export function reorderReglas(reglas: Reglas, efecto: number, from: number, to: number): ZonaRegla[] {
  const sorted = reglasOf(reglas, efecto);
  sorted.splice(to, 0, ...sorted.splice(from, 1));
  const numbered = sorted.map((regla, place) => ({ ...regla, prioridad: place + 1 }));
  return reglas.map((regla) => (isOf(efecto)(regla) ? numbered.shift()! : regla));
}

/** As they travel in their owner's record: without what was joined to be shown, or counts on the screen only. */
export const reglasToSave = (reglas?: Reglas | null): EntityRow[] =>
  (reglas ?? []).map(
    ({ idregNew, proveedor, poblacionRecogida, poblacionDestino, zonaRecogida, zonaDestino, ...sent }) =>
      deepClone(sent) as EntityRow,
  );
