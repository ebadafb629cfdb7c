import { memoByText } from './memo';
import { normalizeText, searchedWords } from './text';

export interface ColorMatchOptions {
  /** Search for each word of the text, not for the text as a whole. */
  splitWords?: boolean;
  ignoreCase?: boolean;
  ignoreAccents?: boolean;
  /** Give each word a class of its own. */
  distinguishWords?: boolean;
  /** Number of word classes before they repeat. */
  maxDistinctions?: number;
}

/** A stretch of a text, and how it is shown. */
interface HighlightPiece {
  text: string;
  filtered: boolean;
  /** Class names, empty for a stretch that is no match. */
  css: string;
}

interface Search {
  pattern: RegExp;
  css: string;
}

/** The text cut where the words of the search are found. A place belongs to the first word found there. */
export function highlightPieces(
  value: unknown,
  match: string | null | undefined,
  options: ColorMatchOptions = {},
): HighlightPiece[] {
  const text = String(value ?? '').normalize();
  const { splitWords, ignoreCase, ignoreAccents = true, distinguishWords, maxDistinctions } = options;
  const searches =
    match && text
      ? searchesOf(match, splitWords, ignoreCase, ignoreAccents, distinguishWords, maxDistinctions)
      : [];
  const searched = ignoreAccents ? foldInPlace(text) : text;
  const found: { start: number; end: number; css: string }[] = [];
  for (const { pattern, css } of searches) {
    for (const { index: start, 0: word } of searched.matchAll(pattern)) {
      const end = start + word.length;
      const taken = found.some((other) => start < other.end && other.start < end);
      if (!taken && !isInsideTag(text, end)) found.push({ start, end, css });
    }
  }
  if (!found.length) return [{ text, filtered: false, css: '' }];

  const pieces: HighlightPiece[] = [];
  let at = 0;
  for (const { start, end, css } of found.sort((a, b) => a.start - b.start)) {
    if (start > at) pieces.push({ text: text.slice(at, start), filtered: false, css: '' });
    pieces.push({ text: text.slice(start, end), filtered: true, css });
    at = end;
  }
  if (at < text.length) pieces.push({ text: text.slice(at), filtered: false, css: '' });
  return pieces;
}

/** The same as HTML, each match in a span. Text that is highlighted already is left alone. */
export function highlightHtml<T>(text: T, match?: string | null, options?: ColorMatchOptions): T | string {
  if (!text || !match) return text;
  return highlightPieces(text, match, options)
    .map((piece) => (piece.filtered ? `<span class="${piece.css}">${piece.text}</span>` : piece.text))
    .join('');
}

/** A list shows the same search in thousands of cells: its patterns are kept. */
const searchesOf = memoByText(
  (
    match,
    splitWords: boolean = true,
    ignoreCase: boolean = true,
    ignoreAccents: boolean = true,
    distinguishWords: boolean = true,
    maxDistinctions: number = 3,
  ): Search[] => {
    const words = searchedWords(match, splitWords).map((word) =>
      (ignoreAccents ? normalizeText(word) : word).replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&'),
    );
    const flags = ignoreCase ? 'gi' : 'g';
    if (!words.length) return [];
    if (!ignoreAccents && !distinguishWords) {
      return [{ pattern: new RegExp(words.join('|'), flags), css: 'filtered' }];
    }
    return words.map((word, i) => ({
      pattern: new RegExp(word, flags),
      css: distinguishWords ? `filtered filtered-word-${(i % maxDistinctions) + 1}` : 'filtered',
    }));
  },
  50,
);

/** The text without accents, every letter at its old place. */
function foldInPlace(text: string): string {
  const folded = normalizeText(text);
  if (folded.length === text.length) return folded;
  return Array.from({ length: text.length }, (_, i) => {
    const letter = normalizeText(text[i]);
    return letter.length === 1 ? letter : text[i];
  }).join('');
}

/** Whether a tag, or an element without tags of its own, closes after this place. */
function isInsideTag(text: string, at: number): boolean {
  const next = text.slice(at).match(/[<>]\/?/)?.[0];
  return next?.startsWith('>') || next === '</';
}
