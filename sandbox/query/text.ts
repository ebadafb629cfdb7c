/*
 * Prepares text for queries: values are folded for comparison, with the results of non-ASCII ones
 * remembered, and lists are cut at their outer commas, so `a,f(b,c)` gives `a` and `f(b,c)`.
 */
import { normalizeText } from '../../core/util/text.ts';

const folded = new Map<string, string>();
const PLAIN = /^[\x20-\x7e]*$/;

/** Text as the back-end compares it: without accents and letter case. */
export function fold(value: string): string {
  if (PLAIN.test(value)) return value.toLowerCase();
  let result = folded.get(value);
  if (result === undefined) {
    result = normalizeText(value).toLowerCase();
    // Emptying the whole map bounds its growth; a dropped text is simply folded again.
    if (folded.size > 200_000) folded.clear();
    folded.set(value, result);
  }
  return result;
}

/** Items between commas that stand outside brackets and quotes. */
export function splitTopLevel(text: string): string[] {
  const items: string[] = [];
  let depth = 0;
  let quoted = false;
  let start = 0;
  // Goes one step past the end, so that the last item is closed too.
  for (let i = 0; i <= text.length; i++) {
    const char = text[i];
    if (char === "'") quoted = !quoted;
    else if (!quoted && (char === '(' || char === '{' || char === '[')) depth++;
    else if (!quoted && (char === ')' || char === '}' || char === ']')) depth--;
    else if (i === text.length || (char === ',' && !depth && !quoted)) {
      const item = text.slice(start, i).trim();
      if (item) items.push(item);
      start = i + 1;
    }
  }
  return items;
}
