import type { ChannelRow, RowAction } from './channel-contract';

/** About one frame of the screen. */
const WINDOW = 16;

/**
 * Row changes may come by the thousand a second: those of one frame are handed on together, each row as it was
 * last told.
 */
export class RowActionGatherer {
  private readonly waiting = new Map<string, RowAction[]>();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly publish: (actions: readonly RowAction[]) => void) {}

  take(action: RowAction): void {
    const others = this.waiting.get(action.entity);
    if (others) others.push(action);
    else this.waiting.set(action.entity, [action]);
    this.timer ??= setTimeout(() => this.handOn(), WINDOW);
  }

  forget(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.waiting.clear();
  }

  private handOn() {
    const actions = [...this.waiting.values()].map(mergeRowActions);
    this.forget();
    this.publish(actions);
  }
}

export function mergeRowActions(actions: readonly RowAction[]): RowAction {
  if (actions.length === 1) return actions[0];
  const rows = new Map<number, ChannelRow>();
  // A negative key tells that the row is gone: it is still the same row.
  for (const row of actions.flatMap(({ data }) => data)) rows.set(Math.abs(row.idreg), row);
  const { action, entity } = actions[actions.length - 1];
  return { action, entity, data: [...rows.values()] };
}
