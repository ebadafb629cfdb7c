import type { ChannelRow, RowAction } from '../core/realtime/channel-contract.ts';
import { timestamp } from './engine/store.ts';

/** The last that each room was told of each row, for those who weren't there to hear it. */
export class Journal {
  private readonly rooms = new Map<string, Map<number, { at: string; row: ChannelRow }>>();

  note({ entity, data }: RowAction): void {
    const room = this.rooms.get(entity) ?? new Map<number, { at: string; row: ChannelRow }>();
    this.rooms.set(entity, room);
    const at = timestamp();
    for (const row of [data].flat()) room.set(Math.abs(row.idreg), { at, row });
  }

  since(moment: string, entity: string): ChannelRow[] {
    return [...(this.rooms.get(entity)?.values() ?? [])]
      .filter(({ at }) => at >= moment)
      .map(({ row }) => row);
  }

  clear(): void {
    this.rooms.clear();
  }
}
