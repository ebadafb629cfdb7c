import { join } from 'node:path';
import type { Server } from 'node:http';
import { Channel } from './channel.ts';
import { Action } from './engine/action.ts';
import { Entity } from './engine/entity.ts';
import { findExports } from './engine/find.ts';
import { Store } from './engine/store.ts';
import { Steering } from './http/steering.ts';

const isEntity = (value: unknown): value is Entity => value instanceof Entity;
const isAction = (value: unknown): value is Action => value instanceof Action;

/** One running stand-in: its rows, its actions, its channel and what a test has told it to do. */
export class Sandbox {
  readonly steering: Steering;
  readonly channel: Channel;

  private constructor(
    readonly store: Store,
    readonly actions: readonly Action[],
  ) {
    this.channel = new Channel(store);
    this.steering = new Steering(this);
    store.onChange = (change) => this.channel.rowChanged(change);
  }

  static async create(rows: number): Promise<Sandbox> {
    const [entities, actions] = await Promise.all([
      findExports(join(import.meta.dirname, 'entities'), isEntity),
      findExports(join(import.meta.dirname, 'actions'), isAction),
    ]);
    return new Sandbox(new Store(entities, rows), actions);
  }

  attach(server: Server): void {
    this.channel.attach(server);
  }

  /** Back to the sample rows, as a test finds them. Open channels stay open. */
  reset(): void {
    this.store.reset();
    this.steering.reset();
    this.channel.reset();
  }
}
