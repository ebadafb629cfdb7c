/*
 * Measures the list and some small widgets on a bench page of their own, through the figures and
 * widgets objects that the page puts on window. It goes through people, trips and widgets in that
 * order on one browser page, and each open call replaces what was there. Times are set beside
 * plain elements, fewer rows or a fixed limit, while redrawn rows, pages left behind and moved
 * pixels are plain counts. One protocol session serves the work counter, garbage collection and
 * heap readings.
 */
import { buildPage } from './build';
import { openBench, openPeople, openTrips, openWidgets } from './lists/browser';
import { longestWait } from './longest-wait';
import { median, report } from './measure';

buildPage();
const { page, close } = await openBench();
await openPeople(page);

/** Both in turns, so that a busy machine slows both. */
async function inTurns(rounds: number, work: () => Promise<number>, compare: () => Promise<number>) {
  const worked: number[] = [];
  const compared: number[] = [];
  // Two rounds run first and are dropped, so neither side pays for a cold start.
  for (let round = -2; round < rounds; round++) {
    // The array awaits its parts in order, so the two don't overlap.
    const times = [await compare(), await work()];
    if (round < 0) continue;
    compared.push(times[0]);
    worked.push(times[1]);
  }
  return { worked: median(worked), compared: median(compared) };
}

report({
  name: '1,000 rows painted',
  yardstick: 'the same as plain elements',
  atMost: 3,
  ...(await inTurns(
    15,
    () => page.evaluate(() => window.figures.paint(1000)),
    () => page.evaluate(() => window.figures.paintPlain(1000)),
  )),
});

const session = await page.context().newCDPSession(page);
// The time that the page itself computes, however busy the machine is.
await session.send('Performance.enable', { timeDomain: 'threadTicks' });
/** What the page itself worked, waiting left out. */
const workOf = async (work: () => Promise<unknown>) => {
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  // The counter is a running total, so the work is the difference: 5,120 ms after 5,000 ms gives
  // 120.
  const before = await worked();
  await work();
  return (await worked()) - before;
};
/** Turns of the wheel, each followed by a frame. */
const TURNS = 40;
const scrolls: number[] = [];
for (let round = 0; round < 15; round++) {
  // Loads afresh outside workOf, so each round scrolls new rows and their loading isn't counted.
  await page.evaluate(() => window.figures.load(5000));
  scrolls.push(await workOf(() => page.evaluate((turns) => window.figures.scroll(turns), TURNS)));
}
report({
  name: '5,000 rows scrolled, all work of the page for a turn of the wheel',
  yardstick: 'a quarter of a frame',
  atMost: 1,
  worked: median(scrolls) / TURNS,
  compared: 4,
});

/**
 * Loading is awaited apart, and what comes back is the page's own figure for the check.
 */
const check = async (rows: number) => {
  await page.evaluate((count) => window.figures.load(count), rows);
  return page.evaluate(() => window.figures.check());
};
report({
  name: 'An event that changes nothing, over 5,000 rows',
  yardstick: '1,000 rows',
  atMost: 3,
  ...(await inTurns(
    5,
    () => check(5000),
    () => check(1000),
  )),
});

/**
 * Whole texts as they stand after each key, there and back. The last one is empty, which leaves
 * the list unfiltered.
 */
const letters = ['a', 'an', 'ana', 'ana l', 'ana lo', 'ana', 'an', 'a', ''];
/** The best time of each letter, so that a busy machine doesn't count. */
const typed = async () => {
  // Kept by place and not by text, because a, an and ana occur twice, once while typing and once
  // while deleting.
  const best = letters.map(() => Infinity);
  for (let round = 0; round < 8; round++) {
    for (const [place, text] of letters.entries()) {
      const time = await page.evaluate((letter) => window.figures.type(letter), text);
      best[place] = Math.min(best[place], time);
    }
  }
  // The middle one of nine best times, so one hard letter doesn't decide.
  return median(best);
};
report({
  name: 'A letter typed over 5,000 rows: filter, order, group and draw',
  yardstick: 'one frame',
  atMost: 1,
  worked: await typed(),
  compared: 16,
});

/** The fewest of three tries: a busy browser may still be drawing what came before. */
const redrawn = async () => {
  const found: number[] = [];
  while (found.length < 3) {
    // What the last letter has left to draw isn't the change's doing.
    await page.evaluate(() => window.figures.load(5000));
    found.push(await page.evaluate(() => window.figures.liveChange()));
  }
  // None at all: the change wasn't drawn.
  return Math.min(...found.map((rows) => rows || Infinity));
};
count('Rows redrawn for one live change among 5,000', await redrawn(), 1);

// Empties the list, so its rows don't weigh on the visits.
await page.evaluate(() => window.figures.load(0));
for (let visit = 0; visit < 50; visit++) await page.evaluate(() => window.figures.visit());
// Frames and timers that were already asked for end first.
await page.waitForTimeout(1000);
// Pages that nothing holds any more are cleared here, so those still counted are really held by
// something.
await session.send('HeapProfiler.collectGarbage');
// The last one that was in front is remembered until another page comes.
count(
  'Pages left behind by 50 visits to list and record',
  await page.evaluate(() => window.figures.pagesAlive()),
  1,
);

await openTrips(page);
report({
  name: '5,000 trips with all their marks painted',
  yardstick: 'the same as plain elements',
  atMost: 1,
  ...(await inTurns(
    5,
    () => page.evaluate(() => window.figures.paint(5000)),
    () => page.evaluate(() => window.figures.paintPlain(5000)),
  )),
});
await page.evaluate(() => window.figures.load(5000));
report({
  name: 'A letter typed over 5,000 trips',
  yardstick: 'one frame',
  atMost: 1,
  worked: await typed(),
  compared: 16,
});
count('Rows redrawn for one live change among 5,000 trips', await redrawn(), 1);

const heap = async () => {
  // Timers and frames get time to end, so that what they hold can be collected too.
  await page.waitForTimeout(1500);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize / 1e6;
};
// A short rush before the first heap reading, so that what is set up once belongs to before and
// not to the growth.
await page.evaluate(() => window.figures.rush(2, 300));
const before = await heap();
/**
 * openBench hands out the page and a way to close, so the browser is reached through the page's
 * context.
 */
const browser = page.context().browser()!;
await browser.startTracing(page, { categories: ['toplevel'] });
/**
 * The same call makes the load for the trace and returns how far the row moved: ten seconds at 300
 * a second are 3,000 changes.
 */
const moved = await page.evaluate(() => window.figures.rush(10, 300));
report({
  name: 'A key pressed among 300 live changes a second in 5,000 trips, at the worst moment',
  yardstick: 'the twentieth of a second',
  atMost: 1,
  worked: longestWait(await browser.stopTracing()),
  compared: 50,
});
// Rounded, so a shift under half a pixel still passes as 0.
count('Pixels that the row under the pointer moved meanwhile', Math.round(moved), 0);
const after = await heap();
report({
  name: 'Megabytes in use after 3,000 live changes',
  yardstick: 'before',
  atMost: 1.2,
  worked: after,
  compared: before,
});

await openWidgets(page);
/**
 * The kind goes along as an argument, since a function sent to the page can't see the variables
 * out here.
 */
const paint = (shown: string) => page.evaluate((kind) => window.widgets.paint(kind), shown);
for (const [kind, name] of [
  ['words', 'highlighted texts'],
  ['chevrons', 'chevrons'],
  ['chips', 'records as chips'],
]) {
  report({
    name: `1,000 ${name} painted`,
    yardstick: 'their plain elements',
    atMost: 2,
    ...(await inTurns(
      25,
      () => paint(kind),
      () => paint(`plain ${kind}`),
    )),
  });
}
await close();

function count(name: string, found: number, atMost: number) {
  // Sets the exit code and goes on, so the later figures are still printed. Infinity, from a
  // change that wasn't drawn, fails too.
  if (found > atMost) process.exitCode = 1;
  console.log(`${found > atMost ? '✗' : '✓'} ${name}: ${found} (at most ${atMost})`);
}
