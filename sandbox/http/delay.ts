import { setTimeout as pause } from 'node:timers/promises';
import { Random } from '../engine/random.ts';

/** Milliseconds that an answer takes at least and at most. */
export type Span = readonly [least: number, most: number];

/** As far away as a back-end in a data centre, with a neighbour's traffic on the line. */
export const USUAL_DELAY: Span = [20, 150];

/** Reads "200" and "20-150"; nothing where neither stands there. */
export function spanOf(text: string): Span | undefined {
  const [, least, most = least] = /^(\d{1,5})(?:-(\d{1,5}))?$/.exec(text) ?? [];
  return least === undefined ? undefined : [Number(least), Number(most)];
}

/** The line between a console and the back-end: what is asked and what is answered take half of the time each. */
export class Line {
  span: Span;
  private readonly random = new Random('line');

  constructor(private readonly usual: Span) {
    this.span = usual;
  }

  async travel(): Promise<void> {
    const [least, most] = this.span;
    if (most) await pause((least + this.random.next() * (most - least)) / 2);
  }

  reset(): void {
    this.span = this.usual;
  }
}
