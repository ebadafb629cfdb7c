import { timestamp } from './engine/store.ts';

/** Which rows each room was last told of and when, for those who weren't there to hear it. */
export class Journal {
  private readonly rooms = new Map<string, Map<number, string>>();

  note(entity: string, ids: readonly number[]): void {
    const room = this.rooms.get(entity) ?? new Map<number, string>();
    this.rooms.set(entity, room);
    for (const id of ids) room.set(id, timestamp());
  }

  since(moment: string, entity: string): number[] {
    return [...(this.rooms.get(entity) ?? [])].flatMap(([id, at]) => (at >= moment ? id : []));
  }

  clear(): void {
    this.rooms.clear();
  }
}
