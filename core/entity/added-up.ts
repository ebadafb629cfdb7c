import { goOnWith } from '../util/told';
import { catchError, type Observable, of, switchMap } from 'rxjs';

/**
 * Saves a row that is stored with what its parts come to. Two people may store parts at the same moment, and neither has
 * added up both: `addedUp` answers the row once more where that is so.
 */
export const saveAddedUp = <Row extends object>(
  save: (row: Row) => Observable<Row | number>,
  row: Row,
  addedUp: (sent: Row, stored: Row) => Row | undefined,
): Observable<Row | number> =>
  save(row).pipe(
    switchMap((stored) => {
      const again = typeof stored === 'object' && addedUp(row, stored);
      return again
        ? save(again).pipe(catchError((error: unknown) => of(goOnWith(stored)(error))))
        : of(stored);
    }),
  );

/** What was sent of a row, as it is stored by now. */
export const sentAsStored = <Row extends object>(sent: Row, stored: Row): Row =>
  Object.fromEntries(Object.keys(sent).map((name) => [name, stored[name as keyof Row]])) as Row;
