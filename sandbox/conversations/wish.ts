import type { Row } from '../engine/entity.ts';
import { Random } from '../engine/random.ts';
import { ALONE, FLEETS } from '../entities/flotas.ts';
import { placeOf, theTown } from '../town/town.ts';
import { LINES, type Lines } from './lines.ts';

type Choice = { [Kind in keyof Lines]: Lines[Kind] extends readonly string[] ? Kind : never }[keyof Lines];

/**
 * Who writes, in which language, from where to where and with how many: told by the conversation alone, so that the
 * same one always goes the same way.
 */
export class Wish {
  readonly lines: Lines;
  readonly from: string;
  private readonly random: Random;
  private readonly values: Record<string, string>;

  constructor({ externalId, idFlota }: Pick<Row, string>, name = '') {
    this.random = new Random(`wish ${externalId}`);
    const { random } = this;
    this.lines = LINES[random.pick([0, 0, 0, 1, 1, 2])];
    const { towns } = FLEETS[Number(idFlota) - 1] ?? ALONE;
    const { addresses } = theTown();
    this.from = placeOf(addresses.any(random, towns)).direccion;
    const to = placeOf(
      addresses.any(random, ['Palamós', 'Palafrugell', 'Begur', 'Sant Feliu de Guíxols']),
    ).direccion;
    this.values = { from: this.from, to, people: String(random.int(2, 5)), name };
  }

  say(kind: Choice, turn = 0): string {
    return this.word(this.lines[kind], turn);
  }

  /** They want to know whether anybody is there, and in the end they leave. */
  wait(times: number): string {
    return this.word(this.lines.waiting[Math.min(times, 2)], 0);
  }

  word(choices: readonly string[], turn: number): string {
    const own = new Random(`${this.from} ${choices[0]} ${turn}`);
    return own.pick(choices).replace(/\{(\w+)\}/g, (_, name: string) => this.values[name] ?? '');
  }
}
