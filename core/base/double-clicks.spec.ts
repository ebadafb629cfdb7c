/*
 * Sends made-up clicks through the guard on a page that holds a screen and an alert, and notes
 * which ones reach the buttons. The guard is installed once for the document, and it remembers the
 * last click and layer, so the order of clicks decides the outcome.
 */
import { guardDoubleClicks } from './double-clicks';

beforeAll(() => guardDoubleClicks(document));
beforeEach(() => {
  document.body.innerHTML =
    '<div class="ion-page"><button id="open"></button><button id="below"></button></div><ion-alert><button id="yes"></button></ion-alert>';
});

it('lets the second half of a double click press nothing that has just come or gone', () => {
  const heard: string[] = [];
  for (const button of document.querySelectorAll('button')) button.onclick = () => heard.push(button.id);
  const click = (id: string, detail: number) =>
    document.getElementById(id)!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  // The first click makes the page the pressed layer, so 'yes' with detail 2 is stopped in the
  // alert. With detail 1 it passes and makes the alert the pressed layer, which then stops
  // 'below'.
  click('open', 1);
  click('yes', 2);
  click('yes', 1);
  click('below', 2);
  // Steps are pressed as fast as one likes, and the keyboard counts no clicks.
  click('open', 1);
  click('open', 2);
  click('yes', 0);
  expect(heard).toEqual(['open', 'yes', 'open', 'open', 'yes']);
});

it.each<[string, number, number, boolean]>([
  ['at once', 400, 8, false],
  ['later', 600, 8, true],
  ['somewhere else', 400, 90, true],
])('a second tap %s, on what the first has opened, presses it: %4$s', (_name, after, away, isHeard) => {
  const heard = vi.fn();
  document.getElementById('yes')!.onclick = heard;
  // Each tap of a finger counts as the first.
  const tap = (id: string, timeStamp: number, clientX: number) => {
    const click = new PointerEvent('click', { bubbles: true, detail: 1, clientX, pointerType: 'touch' });
    // An own property hides the event's read-only time, so the gap is exactly 400 or 600 ms
    // against the limit of 500.
    Object.defineProperty(click, 'timeStamp', { value: timeStamp });
    document.getElementById(id)!.dispatchEvent(click);
  };
  tap('open', 10_000, 100);
  tap('yes', 10_000 + after, 100 + away);
  expect(heard).toHaveBeenCalledTimes(isHeard ? 1 : 0);
});
