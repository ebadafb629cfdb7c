/** One figure: some work beside a yardstick, both on input that `prepare` makes anew for every run. */
export interface Figure<Input = void> {
  name: string;
  /** What the work is measured against, in a word or two. */
  yardstick: string;
  /** How many times the yardstick's time the work may take. */
  atMost: number;
  prepare?: () => Input;
  work: (input: Input) => unknown;
  compare: (input: Input) => unknown;
  rounds?: number;
}

const WARM_UP = 10;

/**
 * Runs work and yardstick in turns, so that a busy machine slows both, and prints the ratio of their
 * medians with its bound. A broken bound makes the process end with 1.
 */
export function measure<Input = void>(figure: Figure<Input>): number {
  const { name, yardstick, atMost, prepare, work, compare, rounds = 60 } = figure;
  const times = { work: [] as number[], compare: [] as number[] };
  for (let round = -WARM_UP; round < rounds; round++) {
    for (const [kind, run] of [['compare', compare] as const, ['work', work] as const]) {
      const input = prepare?.() as Input;
      const start = performance.now();
      kept = run(input);
      const time = performance.now() - start;
      if (round >= 0) times[kind].push(time);
    }
  }
  const [worked, compared] = [median(times.work), median(times.compare)];
  report({ name, yardstick, atMost, worked, compared });
  return worked / compared;
}

/** Results are kept, so that no engine leaves the work out. */
export let kept: unknown;

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[sorted.length >> 1];
}

export interface Report extends Pick<Figure, 'name' | 'yardstick' | 'atMost'> {
  worked: number;
  compared: number;
  /** Milliseconds, unless it says otherwise. */
  unit?: string;
}

/** Prints one figure; for times that were taken elsewhere, such as in a browser. */
export function report({ name, yardstick, atMost, worked, compared, unit = 'ms' }: Report): void {
  const ratio = worked / compared;
  const broken = !(ratio <= atMost);
  if (broken) process.exitCode = 1;
  const text = (value: number) => `${value.toFixed(value < 1 ? 3 : 1)} ${unit}`;
  const times = `${text(worked)} beside ${text(compared)} for ${yardstick}`;
  console.log(`${broken ? '✗' : '✓'} ${name}: ${ratio.toFixed(2)} × (at most ${atMost}), ${times}`);
}
