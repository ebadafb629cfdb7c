/** Microseconds of work that delay nobody. */
const UNNOTICED_US = 2_000;

interface Trace {
  traceEvents: {
    ts: number;
    name: string;
    pid: number;
    tid: number;
    ph: string;
    tdur?: number;
    args: { name?: string };
  }[];
}

/**
 * The longest that a key has to wait, in milliseconds of processor time, which a busy machine doesn't stretch: for
 * the work that is under way, and for that of the next frame.
 */
export function longestWait(trace: Buffer): number {
  const { traceEvents } = JSON.parse(trace.toString()) as Trace;
  const main = traceEvents.filter(({ ph, args }) => ph === 'M' && args.name === 'CrRendererMain');
  const tasks = traceEvents
    .filter(
      ({ name, pid, tid, tdur = 0 }) =>
        name === 'ThreadControllerImpl::RunTask' &&
        tdur > UNNOTICED_US &&
        main.some((thread) => thread.pid === pid && thread.tid === tid),
    )
    .sort((a, b) => a.ts - b.ts)
    .map(({ tdur = 0 }) => tdur / 1_000);
  return Math.max(...tasks.map((time, index) => time + (tasks[index + 1] ?? 0)));
}
