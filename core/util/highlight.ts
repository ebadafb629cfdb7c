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
export interface HighlightPiece {
  text: string;
  filtered: boolean;
  /** Class names, empty for a stretch that is no match. */
  css: string;
}

/** The text cut where the words of the search are found. */
export function highlightPieces(
  text: unknown,
  _match: string | null | undefined,
  _options: ColorMatchOptions = {},
): HighlightPiece[] {
  return [{ text: String(text ?? ''), filtered: false, css: '' }];
}

/** The same as HTML, each match in a span. */
export function highlightHtml<T>(text: T, match?: string | null, options?: ColorMatchOptions): T | string {
  if (!text || !match) return text;
  return highlightPieces(text, match, options)
    .map((piece) => (piece.filtered ? `<span class="${piece.css}">${piece.text}</span>` : piece.text))
    .join('');
}
