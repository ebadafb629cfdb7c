import type { EntityRow } from '@core/entity/entity-schema';
import { isRemoved } from '@core/util/rows';
import type { FieldText, Joining, Members } from './rebase';

/** Two people have given the same field a value of their own, or one has removed a row on which the other has written. */
export interface Clash {
  /** Members, and keys of rows in lists. */
  path: readonly (string | number)[];
  /** One that speaks for itself nowhere on the page; nothing for a row as a whole. */
  field?: FieldText;
  /** The members beside it that say one thing with it, itself included. */
  group?: readonly string[];
  /** What the row is called; only rows that people write on have it. */
  title?: NonNullable<Joining['written']>['title'];
}

/** What stands there in a record; nothing for a row that is marked for removal. */
export function valueAt(record: unknown, path: Clash['path']): unknown {
  return path.reduce<unknown>((value, step) => {
    if (!Array.isArray(value)) return (value as Members | null | undefined)?.[step];
    const rows = value as EntityRow[];
    return rows.find((row) => !isRemoved(row) && (row.idreg === step || row.idregNew === step));
  }, record);
}
