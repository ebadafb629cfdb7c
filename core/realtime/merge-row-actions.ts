import { isOutdated } from '../util/rows';
import type { ChannelRow, RowAction } from './channel-contract';

/** One action for each entity, with each row as it was last told. */
export function mergeRowActions(actions: readonly RowAction[]): RowAction[] {
  const byEntity = new Map<string, RowAction[]>();
  for (const action of actions) {
    const others = byEntity.get(action.entity);
    if (others) others.push(action);
    else byEntity.set(action.entity, [action]);
  }
  return [...byEntity.values()].map(mergeOfEntity);
}

function mergeOfEntity(actions: readonly RowAction[]): RowAction {
  if (actions.length === 1) return actions[0];
  const rows = new Map<number, ChannelRow>();
  // A negative key tells that the row is gone: it is still the same row.
  for (const row of actions.flatMap(({ data }) => data)) {
    const key = Math.abs(row.idreg);
    if (!isOutdated(row, rows.get(key))) rows.set(key, row);
  }
  const { action, entity } = actions[actions.length - 1];
  const isIncomplete = actions.some((one) => one.isIncomplete);
  return { action, entity, data: [...rows.values()], ...(isIncomplete && { isIncomplete }) };
}
