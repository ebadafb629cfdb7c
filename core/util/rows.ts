export type RowId = number | string;

/** A row of the back-end, or one that is not stored yet: `idreg` "new" with a number of its page. */
export interface KeyedRow {
  idreg?: RowId | null;
  idregNew?: RowId | null;
}

/** What is deleted, or is to be deleted by the next save, has its key negated. */
export const isRemoved = ({ idreg }: KeyedRow): boolean => Number(idreg) < 0;
/** The key under which a row is stored, removed or not; nothing for a new one. */
export const storedKey = ({ idreg }: KeyedRow): number | undefined =>
  idreg === 'new' || idreg == null ? undefined : Math.abs(Number(idreg));

/** A row as its page shows it: new, or stored and not to be removed. */
export const isKept = ({ idreg }: { idreg?: unknown }): boolean => idreg === 'new' || Number(idreg) > 0;
/** A stored row, marked for removal. */
export const asRemoved = <Row extends KeyedRow>(row: Row): Row => ({ ...row, idreg: -storedKey(row)! });

/**
 * The key that tells a row from its neighbours, also before it is stored. Numbers of new rows count per
 * page, so they are kept apart from the keys of stored ones.
 */
export function rowKey(row: KeyedRow): RowId | null | undefined {
  return row.idreg === 'new' && row.idregNew ? `new:${row.idregNew}` : row.idreg;
}

/** A test for `find` and `findIndex`: the row with the same key as the given one. */
export function findRowIndex(row: KeyedRow): (other: KeyedRow) => boolean {
  return (other) => requiredKey(other) === requiredKey(row);
}

function requiredKey(row: KeyedRow) {
  if (row.idreg === 'new' && row.idregNew == null) {
    throw new Error(
      'Se esperaba una propiedad `idregNew` en la fila para poder compararla con el resto de filas nuevas del array.',
    );
  }
  return rowKey(row);
}

/** Told after something newer of the same row: events may overtake each other. */
export function isOutdated(told: object, known: object | null | undefined): boolean {
  const [then, now] = [told, known].map((row) => (row as { updated?: string | null } | null)?.updated);
  return !!then && !!now && then < now;
}
