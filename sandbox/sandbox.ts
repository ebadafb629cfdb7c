import { join } from 'node:path';
import type { Server } from 'node:http';
import { Channel } from './channel.ts';
import { Contract, ContractCheck } from './contract/contract.ts';
import { tellCallStories } from './conversations/call-story.ts';
import { Action, ChannelAction } from './engine/action.ts';
import { Entity } from './engine/entity.ts';
import { findExports } from './engine/find.ts';
import { Random } from './engine/random.ts';
import { Store } from './engine/store.ts';
import { Line, type Span } from './http/delay.ts';
import { Operations } from './http/operations.ts';
import { Steering } from './http/steering.ts';
import { Clock } from './life/clock.ts';
import { Mover } from './life/life.ts';
import { Exchange } from './telephone/exchange.ts';

const isEntity = (value: unknown): value is Entity => value instanceof Entity;
const isAction = (value: unknown): value is Action | ChannelAction =>
  value instanceof Action || value instanceof ChannelAction;

const isContract = (value: unknown): value is Contract => value instanceof Contract;
const isMover = (value: unknown): value is Mover => value instanceof Mover;
const load = <T>(folder: string, isOne: (value: unknown) => value is T) =>
  findExports(join(import.meta.dirname, folder), isOne);

export interface SampleOptions {
  /** Size of the large tables. */
  rows?: number;
  /** How many of the people drive; 4 in 10 unless told otherwise. */
  drivers?: number;
  /** How many trips people ask for in an hour of life. */
  trips?: number;
  /** Milliseconds that each answer takes; none unless told otherwise. */
  delay?: Span;
  /** Answers are written as by another server: decimals as text, empty columns left out… */
  otherHand?: boolean;
}

/** A platform that has been at work for a while: lists have several pages. Tests do with less. */
export const TOWN = { rows: 2500, drivers: 150 };

/** One running stand-in: its rows, its actions, its channel and what a test has told it to do. */
export class Sandbox {
  readonly actions: readonly Action[];
  readonly channelActions: readonly ChannelAction[];
  readonly steering: Steering;
  readonly channel: Channel;
  readonly exchange: Exchange;
  readonly clock = new Clock();
  readonly operations = new Operations();
  readonly line: Line;
  isStrict = false;
  /** Writes what it tells as other servers do. */
  isOtherHand: boolean;

  private constructor(
    readonly store: Store,
    actions: readonly (Action | ChannelAction)[],
    private readonly movers: readonly Mover[],
    readonly contract: ContractCheck,
    readonly trips: number,
    delay: Span,
    private readonly otherHand: boolean,
  ) {
    this.isOtherHand = otherHand;
    this.line = new Line(delay);
    this.actions = actions.filter((one) => one instanceof Action);
    this.channelActions = actions.filter((one) => one instanceof ChannelAction);
    this.channel = new Channel(this);
    this.exchange = new Exchange(this);
    tellCallStories(this);
    this.steering = new Steering(this);
    store.onChange = (change) => this.channel.rowChanged(change);
    this.live();
  }

  static async create({
    rows = 300,
    drivers,
    trips = 15,
    delay = [0, 0],
    otherHand = false,
  }: SampleOptions = {}): Promise<Sandbox> {
    const entities = await load('entities', isEntity);
    const actions = await load('actions', isAction);
    const movers = await load('life', isMover);
    const contracts = await load('contract', isContract);
    const columns = new Map(
      entities.map(({ declaration: { singular, columns } }) => [singular, Object.keys(columns)]),
    );
    const check = new ContractCheck(contracts, (singular) => columns.get(singular) ?? []);
    const store = new Store(entities, rows, drivers);
    return new Sandbox(store, actions, movers, check, trips, delay, otherHand);
  }

  /** Life begins when time does, with the rows as they are then. */
  private live(): void {
    const { clock, store } = this;
    clock.restart();
    clock.after(0, () => {
      const life = { sandbox: this, store, clock, random: new Random('life'), taxis: new Map() };
      for (const { begin } of this.movers) begin(life);
    });
  }

  attach(server: Server): void {
    this.channel.attach(server);
    this.exchange.attach(server);
  }

  /** Back to the sample rows, as a test finds them. Open channels stay open. */
  reset(): void {
    this.store.reset();
    this.steering.reset();
    this.operations.clear();
    this.line.reset();
    this.isOtherHand = this.otherHand;
    this.channel.reset();
    this.exchange.reset();
    this.live();
  }
}
