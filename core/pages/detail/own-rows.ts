import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { asRemoved, isKept } from '@core/util/rows';

/**
 * Rows that travel inside their record, such as its links or its lines: one keyed "new" is added by the save, one with a
 * negated key is removed, and the others stay as they are.
 */
type Rows<Row> = readonly Row[] | null | undefined;

/** The rows as the person sees them: those marked for removal are gone. */
export const shownRows = <Row extends EntityRow>(rows: Rows<Row>): Row[] => (rows ?? []).filter(isKept);

/** The row may have been read again since it was shown. New ones are told apart by their number, if they have one. */
const isSame = (row: EntityRow, other: EntityRow) =>
  row === other ||
  (row.idreg === other.idreg &&
    (row.idreg !== NEW || (row.idregNew != null && row.idregNew === other.idregNew)));

/** The rows with one changed in its place, or added after the last. */
export function withRow<Row extends EntityRow>(rows: Rows<Row>, row: Row, changed: Row = row): Row[] {
  const at = (rows ?? []).findIndex((other) => isSame(row, other));
  return at < 0 ? [...(rows ?? []), changed] : rows!.with(at, changed);
}

/** The rows without one: where it isn't stored yet it goes, else it is marked for the next save. */
export const withoutRow = <Row extends EntityRow>(rows: Rows<Row>, row: Row): Row[] =>
  (rows ?? []).flatMap((other) => {
    if (!isSame(row, other)) return other;
    return row.idreg === NEW ? [] : asRemoved(other);
  });

/** The rows with a shown one put to another place among those that show; the others stay where they are. */
export function reordered<Row extends EntityRow>(
  rows: readonly Row[],
  shown: readonly Row[],
  from: number,
  to: number,
) {
  const order = shown.toSpliced(from, 1).toSpliced(to, 0, shown[from]);
  return rows.map((row) => (shown.includes(row) ? order.shift()! : row));
}
