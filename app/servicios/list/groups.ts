import { fullName } from '@core/util/text';
import { dayText, timeOf } from '@core/util/timestamp';
import type { PrestacionRow } from '../servicio.model';

/** What stands over a group of trips. */
export interface TripGroupTitle {
  value: string;
  /** Colour of the state by which they are grouped. */
  estado?: string;
  /** Short name of the driver by whom they are grouped. */
  alias?: string | null;
}

interface Words {
  /** "lunes, 21 de diciembre de 2026" */
  day(key: string): string;
  estado(estado: number): string;
  estadoColor(estado: number): string;
  pendienteAsignar(): string;
}

export function groupTitle(
  grouping: string | undefined,
  { key, rows }: { key: unknown; rows: readonly PrestacionRow[] },
  words: Words,
): TripGroupTitle {
  const [first] = rows;
  if (!first || !grouping) return { value: '' };
  switch (grouping) {
    case 'diaRecogida':
      return { value: words.day(String(key)) };
    case 'estado':
    case 'estadoUser':
      return { value: words.estado(Number(key)), estado: words.estadoColor(first.servicio.estado) };
    case 'conductor': {
      const { idProveedor, proveedor } = first;
      if (!idProveedor) return { value: words.pendienteAsignar() };
      return { value: fullName(proveedor?.user), alias: proveedor?.alias };
    }
    default:
      return { value: String(key ?? '') };
  }
}

/** The day to which the list opens: today, or the next one with a trip. */
export function findClosestDay(rows: readonly PrestacionRow[], now: Date): string | undefined {
  const today = dayText(now);
  let closest: string | undefined;
  for (const { servicio } of rows) {
    const day = servicio.recogida.slice(0, 10);
    if (day >= today && (!closest || day < closest)) closest = day;
  }
  return closest;
}

/** The line of now stands above the first of today's trips that is still to come. */
export function showLineOfNow(row: PrestacionRow, previous: PrestacionRow | undefined, now: Date): boolean {
  const { recogida } = row.servicio;
  const isToCome = ({ servicio }: PrestacionRow) => timeOf(servicio.recogida) > now.getTime();
  return recogida.slice(0, 10) === dayText(now) && isToCome(row) && !(previous && isToCome(previous));
}
