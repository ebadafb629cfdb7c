import { fold } from '@core/util/text';

const STOPS = 'button:enabled, input:enabled, textarea:enabled, ion-checkbox, ion-toggle';

const begins = (stop: HTMLElement, letter: string) =>
  stop.matches('ion-checkbox') && fold(stop.innerText).trim().startsWith(letter);

/** What somebody writes with a key; nothing where it is a command. */
export const typed = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): string | undefined =>
  key.length > 1 || key === ' ' || ctrlKey || altKey || metaKey ? undefined : key;

/** Where a key leads from one question of a step: up, down, or a letter to the next need that begins with it. */
export function stopFor(key: string, step: HTMLElement, from: HTMLElement): HTMLElement | undefined {
  const stops = [...step.querySelectorAll<HTMLElement>(STOPS)].filter(
    (stop) => stop.offsetParent && !stop.closest('.collapsed'),
  );
  const at = stops.findIndex((stop) => stop === from || stop.contains(from));
  if (key === 'ArrowDown') return stops[at + 1];
  if (key === 'ArrowUp') return stops[at - 1];
  if (key.length > 1 || key === ' ') return undefined;
  return [...stops.slice(at + 1), ...stops.slice(0, at)].find((stop) => begins(stop, key.toLowerCase()));
}
