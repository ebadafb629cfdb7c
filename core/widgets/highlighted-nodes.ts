import { type ColorMatchOptions, highlightPieces } from '@core/util/highlight';

/** The text as the nodes of an element, each match in a span. */
export function highlightedNodes(
  text: string,
  match: string | null | undefined,
  options?: ColorMatchOptions,
): (string | HTMLElement)[] {
  return highlightPieces(text, match, options).map((piece) => {
    if (!piece.filtered) return piece.text;
    const span = document.createElement('span');
    span.className = piece.css;
    span.textContent = piece.text;
    return span;
  });
}
