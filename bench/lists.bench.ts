import { buildPage } from './build';
import { openBench, openPeople, openWidgets } from './lists/browser';
import { median, report } from './measure';

buildPage();
const { page, close } = await openBench();
await openPeople(page);

/** Both in turns, so that a busy machine slows both. */
async function inTurns(rounds: number, work: () => Promise<number>, compare: () => Promise<number>) {
  const worked: number[] = [];
  const compared: number[] = [];
  for (let round = -2; round < rounds; round++) {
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
await session.send('Performance.enable');
/** What the page itself worked, waiting left out. */
const workOf = async (work: () => Promise<unknown>) => {
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const before = await worked();
  await work();
  return (await worked()) - before;
};
const scroll = async (rows: number) => {
  await page.evaluate((count) => window.figures.load(count), rows);
  return workOf(() => page.evaluate(() => window.figures.scroll()));
};
report({
  name: '5,000 rows scrolled',
  yardstick: '100 rows',
  atMost: 2,
  ...(await inTurns(
    4,
    () => scroll(5000),
    () => scroll(100),
  )),
});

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

const letters = ['a', 'an', 'ana', 'ana l', 'ana lo', 'ana', 'an', 'a', ''];
const strokes: number[] = [];
for (let round = 0; round < 4; round++) {
  for (const text of letters) strokes.push(await page.evaluate((typed) => window.figures.type(typed), text));
}
report({
  name: 'A letter typed over 5,000 rows: filter, order and group',
  yardstick: 'one frame',
  atMost: 1,
  worked: median(strokes),
  compared: 16,
});

count(
  'Rows redrawn for one live change among 5,000',
  await page.evaluate(() => window.figures.liveChange()),
  1,
);

await page.evaluate(() => window.figures.load(0));
for (let visit = 0; visit < 50; visit++) await page.evaluate(() => window.figures.visit());
// Frames and timers that were already asked for end first.
await page.waitForTimeout(1000);
await session.send('HeapProfiler.collectGarbage');
// The last one that was in front is remembered until another page comes.
count(
  'Pages left behind by 50 visits to list and record',
  await page.evaluate(() => window.figures.pagesAlive()),
  1,
);

await openWidgets(page);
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
  if (found > atMost) process.exitCode = 1;
  console.log(`${found > atMost ? '✗' : '✓'} ${name}: ${found} (at most ${atMost})`);
}
