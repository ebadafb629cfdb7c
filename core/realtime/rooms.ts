import type { ClientEventName } from './channel-contract';

/** Something on the channel that can be followed: the events that begin and end it. */
export interface Topic {
  join: ClientEventName;
  leave: ClientEventName;
  /** The server says when it is done, and what there is. */
  isAnswered?: boolean;
}

type Listener = (state: unknown) => void;

interface Room {
  topic: Topic;
  args: readonly unknown[];
  followers: number;
  /** Whoever wants to know what there is on joining, now and after every reconnection. */
  listeners: Set<Listener>;
}

/** The line to the server, as far as rooms need it; nothing is sent while there is none. */
export interface Line {
  isOpen(): boolean;
  /** Settles with what the server answers, or without an answer in time. */
  ask(event: ClientEventName, args: readonly unknown[]): Promise<unknown>;
  tell(event: ClientEventName, args: readonly unknown[]): void;
}

/**
 * What this console follows on the channel. A room is joined with its first follower and left with its last, joined
 * again after every reconnection, and each time tells those who asked what has become of it meanwhile.
 */
export class Rooms {
  private readonly rooms = new Map<string, Room>();

  constructor(private readonly line: Line) {}

  /** Answers how to stop following. */
  follow(topic: Topic, args: readonly unknown[] = [], listener?: Listener): () => void {
    const name = nameOf(topic, args);
    const known = this.rooms.get(name);
    const room: Room = known ?? { topic, args, followers: 0, listeners: new Set() };
    room.followers++;
    if (listener) room.listeners.add(listener);
    this.rooms.set(name, room);
    // Who comes later wants to know what there is, too.
    if (!known || listener) void this.join(room, listener ? [listener] : []);
    let follows = true;
    return () => {
      if (follows) this.leave(topic, args, listener);
      follows = false;
    };
  }

  leave(topic: Topic, args: readonly unknown[] = [], listener?: Listener): void {
    const name = nameOf(topic, args);
    const room = this.rooms.get(name);
    if (!room) return;
    if (listener) room.listeners.delete(listener);
    if (--room.followers) return;
    this.rooms.delete(name);
    room.listeners.clear();
    if (this.line.isOpen()) this.line.tell(topic.leave, args);
  }

  has(topic: Topic, args: readonly unknown[] = []): boolean {
    return this.rooms.has(nameOf(topic, args));
  }

  /** What is followed of a topic. */
  argsOf(topic: Topic): (readonly unknown[])[] {
    return [...this.rooms.values()].filter((room) => room.topic === topic).map(({ args }) => args);
  }

  /** After a reconnection; settles when nothing is missed any more. */
  async joinAll(): Promise<void> {
    await Promise.all([...this.rooms.values()].map((room) => this.join(room, room.listeners)));
  }

  private async join(room: Room, listeners: Iterable<Listener>): Promise<void> {
    if (!this.line.isOpen()) return;
    const { join, isAnswered } = room.topic;
    if (!isAnswered) return this.line.tell(join, room.args);
    const state = await this.line.ask(join, room.args);
    for (const listener of listeners) if (room.listeners.has(listener)) listener(state);
  }
}

const nameOf = ({ join }: Topic, args: readonly unknown[]) => `${join} ${JSON.stringify(args)}`;
