import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { shownRows } from '@core/pages/detail/own-rows';
import type { Joining } from '@core/pages/detail/rebase';
import { deepClone } from '@core/util/deep';
import { findRowIndex } from '@core/util/rows';
import { summarizeZonaRegla } from '../regla-resumen';
import type { ReglasOwner, ZonaRegla } from '../zona-regla.model';

type Reglas = readonly ZonaRegla[];

const isLive = (regla: ZonaRegla) => shownRows([regla]).length > 0;
const isOf = (efecto: number) => (regla: ZonaRegla) => regla.efecto === efecto && isLive(regla);

const END_OF_TRIP = ['Recogida', 'Destino'] as const;

/** A rule is one sentence: nobody's is put together from those of two people. */
const joiningOfReglas: Joining<ZonaRegla> = {
  whole: [
    [
      'tipoServicio',
      ...END_OF_TRIP.flatMap(
        (end) => [`idPoblacion${end}`, `poblacion${end}`, `idZona${end}`, `zona${end}`] as const,
      ),
    ],
  ],
  written: {
    title: (regla, say) =>
      summarizeZonaRegla(regla, { includeEffect: true }, say)
        .map(({ text }) => text)
        .join(' '),
  },
};
/** Of a record that has zone rules. */
export const joiningWithReglas: Joining<ReglasOwner> = { within: { zonasReglas: joiningOfReglas } };

/** Equal priorities keep their order. */
export const sortZonasReglasByPrioridad = (reglas: Reglas): ZonaRegla[] =>
  [...reglas].sort((a, b) => (a.prioridad ?? 0) - (b.prioridad ?? 0));

export const reglasOf = (reglas: Reglas, efecto: number): ZonaRegla[] =>
  sortZonasReglasByPrioridad(reglas.filter(isOf(efecto)));

/** The number by which a rule is known that has no key yet. */
export const lastNew = (reglas: Reglas): number =>
  Math.max(0, ...reglas.filter(({ idreg }) => idreg === NEW).map(({ idregNew }) => Number(idregNew ?? 0)));

/** With the rule as it is now; a new one comes last of its effect, and so does one that others have removed meanwhile. */
export function withRegla(reglas: Reglas, given: ZonaRegla): ZonaRegla[] {
  const at = reglas.findIndex(findRowIndex(given));
  if (at >= 0) return reglas.with(at, { ...given });
  const regla = given.idreg === NEW ? given : { ...given, idreg: NEW, idregNew: lastNew(reglas) + 1 };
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
