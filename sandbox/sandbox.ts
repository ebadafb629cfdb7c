import { join } from 'node:path';
import type { Server } from 'node:http';
import { Channel } from './channel.ts';
import { Action, ChannelAction } from './engine/action.ts';
import { Entity } from './engine/entity.ts';
import { findExports } from './engine/find.ts';
import { Store } from './engine/store.ts';
import { Steering } from './http/steering.ts';

const isEntity = (value: unknown): value is Entity => value instanceof Entity;
const isAction = (value: unknown): value is Action | ChannelAction =>
  value instanceof Action || value instanceof ChannelAction;

/** One running stand-in: its rows, its actions, its channel and what a test has told it to do. */
export class Sandbox {
  readonly actions: readonly Action[];
  readonly channelActions: readonly ChannelAction[];
  readonly steering: Steering;
  readonly channel: Channel;

  private constructor(
    readonly store: Store,
    actions: readonly (Action | ChannelAction)[],
  ) {
    this.actions = actions.filter((one) => one instanceof Action);
    this.channelActions = actions.filter((one) => one instanceof ChannelAction);
    this.channel = new Channel(this);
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
