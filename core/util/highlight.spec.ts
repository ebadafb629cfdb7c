/*
 * Checks how a text is cut into pieces for a search, and that the HTML made of them can be
 * highlighted again without nesting spans. The helper `shown` shortens each match to its class
 * number, or to '*' when its class has none.
 */
import { type ColorMatchOptions, highlightHtml, highlightPieces } from './highlight';

describe('highlightPieces', () => {
  /** Matches as "1:text", with the number of their word class. */
  const shown = (text: unknown, match: string, options?: ColorMatchOptions) =>
    highlightPieces(text, match, options).map(({ text, filtered, css }) =>
      filtered ? `${css.match(/filtered-word-(\d)/)?.[1] ?? '*'}:${text}` : text,
    );

  // Classes repeat after three, so the fourth word gets (3 % 3) + 1 = 1. In 'Sala' the word 'al'
  // overlaps a place already taken and is dropped. The 'a' before '>' stays plain because it could
  // stand inside a tag.
  it.each<[text: unknown, match: string, pieces: string[], options?: ColorMatchOptions]>([
    ['Camión rápido', 'camion', ['1:Camión', ' rápido']],
    ['Sala Peña Sala', 'sala pena', ['1:Sala', ' ', '2:Peña', ' ', '1:Sala']],
    ['a b c d', 'a b c d', ['1:a', ' ', '2:b', ' ', '3:c', ' ', '1:d']],
    ['San Pere 5', '"san pere"', ['1:San Pere', ' 5']],
    ['San Pere 5', 'san pere', ['1:San Pere', ' 5'], { splitWords: false }],
    ['1+1 [x]', '+ [', ['1', '1:+', '1 ', '2:[', 'x]']],
    ['Ana', 'ana', ['1:Ana'], { ignoreAccents: false }],
    ['Ána Ana', 'ana', ['Ána ', '*:Ana'], { ignoreAccents: false, distinguishWords: false }],
    ['Ana ana', 'ana', ['Ana ', '1:ana'], { ignoreCase: false }],
    ['Sala', 'sala al', ['1:Sala']],
    ['a > b', 'a', ['a > b']],
    ['Pen\u0303a 한 Peña', 'pena', ['1:Peña', ' 한 ', '1:Peña']],
    [600123, '123', ['600', '1:123']],
    [null, 'a', ['']],
    ['Ana', '', ['Ana']],
    ['Ana', '...', ['Ana']],
  ])('%s for %s', (text, match, pieces, options) => expect(shown(text, match, options)).toEqual(pieces));
});

describe('highlightHtml', () => {
  it('wraps matches in spans, and not twice', () => {
    const once = highlightHtml('Ana López', 'lopez ana');
    expect(once).toBe(
      '<span class="filtered filtered-word-2">Ana</span> <span class="filtered filtered-word-1">López</span>',
    );
    // 'Ana' is now followed by '</' and each 'span' by '>', which both count as inside a tag, so
    // nothing is wrapped again.
    expect(highlightHtml(once, 'ana span')).toBe(once);
  });

  it('gives back what needs no highlighting', () => {
    // An empty text or search returns the value itself, so 5 stays a number.
    expect(highlightHtml(null, 'a')).toBeNull();
    expect(highlightHtml(5, '')).toBe(5);
  });
});
