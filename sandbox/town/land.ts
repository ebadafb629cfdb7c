import { distance, type Point } from './geometry.ts';
import type { TownPlan } from './region.ts';

export type StreetKind = 'motorway' | 'road' | 'lane' | 'avenue' | 'street' | 'square';

/** Kilometres an hour, lights and crossings included. */
const SPEED: Readonly<Record<StreetKind, number>> = {
  motorway: 100,
  road: 65,
  lane: 45,
  avenue: 32,
  street: 22,
  square: 15,
};

export interface Street {
  name: string;
  kind: StreetKind;
  town: TownPlan;
  line: readonly Point[];
  length: number;
}

/** The way from one crossing to the next. */
export interface Link {
  to: number;
  street: Street;
  /** Metres from the street's beginning to where this link starts and ends. */
  from: number;
  until: number;
  seconds: number;
}

export interface Quarter {
  name: string;
  outline: readonly Point[];
}

export interface Settlement {
  plan: TownPlan;
  outline: readonly Point[];
  quarters: readonly Quarter[];
  parks: readonly (readonly Point[])[];
  /** Between the promenade and the water; empty inland. */
  beach: readonly Point[];
  /** Its crossings. */
  nodes: readonly number[];
}

/** Streets and crossings, as they are laid. */
export class Land {
  readonly settlements: Settlement[] = [];
  readonly streets: Street[] = [];
  readonly nodes: Point[] = [];
  readonly links: Link[][] = [];

  constructor(readonly coast: readonly Point[]) {}

  crossing(at: Point): number {
    this.links.push([]);
    return this.nodes.push(at) - 1;
  }

  lay(name: string, kind: StreetKind, town: TownPlan, nodes: readonly number[]): void {
    const line = nodes.map((node) => this.nodes[node]);
    const street: Street = { name, kind, town, line, length: 0 };
    for (let index = 1; index < nodes.length; index++) {
      const [a, b] = [nodes[index - 1], nodes[index]];
      const from = street.length;
      const until = from + distance(line[index - 1], line[index]);
      const seconds = ((until - from) * 3.6) / SPEED[kind];
      this.links[a].push({ to: b, street, from, until, seconds });
      this.links[b].push({ to: a, street, from: until, until: from, seconds });
      street.length = until;
    }
    this.streets.push(street);
  }
}
