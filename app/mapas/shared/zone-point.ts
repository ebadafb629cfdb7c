import type { ActionSheetButton, ActionSheetOptions } from '@core/base/abstract-base-class';
import type { Direccion, ZonaPuntos } from '../direccion.model';

/** Whoever can ask: every page and service. */
export interface ZonePointAsker {
  showActionSheet<T>(buttons: readonly ActionSheetButton<T>[], options?: ActionSheetOptions<T>): Promise<T>;
}

interface ZonePointChoice {
  point: Direccion;
  /** Somebody chose it among several. */
  asked: boolean;
}

/** Where one is picked up in a zone, or for any other end of a trip where one arrives, if the zone tells the two apart. */
export const zonePoints = (zona: ZonaPuntos, end = 'recogida'): Direccion[] =>
  (end === 'recogida' ? zona.recogidas : (zona.llegadas ?? zona.recogidas)) ?? [];

/** The one point that a zone allows, or the one that the user chooses; nothing when the question is left open. */
export async function chooseZonePoint(
  asker: ZonePointAsker,
  zona: ZonaPuntos,
  points: readonly Direccion[],
  label: (point: Direccion) => string | null | undefined = ({ descripcion }) => descripcion,
): Promise<ZonePointChoice | undefined> {
  if (points.length === 1) return { point: points[0], asked: false };
  return asker.showActionSheet<ZonePointChoice | undefined>(
    points.map((point) => ({ text: label(point) ?? '', handler: () => ({ point, asked: true }) })),
    { header: zona.descripcion, cancelHandler: () => undefined },
  );
}
