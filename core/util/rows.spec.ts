/*
 * Checks small helpers for rows, streams, outside HTML and form groups, each by plain input and
 * expected output. The cases share no state, so they can run alone or in any order. Streams are
 * made on the spot from rxjs and form groups from Angular's classes, with no test module around
 * them.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { EMPTY, of, throwError } from 'rxjs';
import { escapeHtml } from './html';
import { sanitizeHtml } from './sanitize-html';
import { findRowIndex } from './rows';
import { NO_VALUE, firstValue, toAsync } from './streams';
import { dateRangeValidator, matchValidator } from './validators';

describe('findRowIndex', () => {
  it('tells stored rows by their key and new ones by their number', () => {
    // The number 3 comes up as a key, as the number of a new row and as a text, so a lookup that
    // mixes them up lands on the wrong index.
    const rows = [{ idreg: 3 }, { idreg: 'new', idregNew: 3 }, { idreg: '3' }];
    expect(rows.findIndex(findRowIndex({ idreg: 3 }))).toBe(0);
    expect(rows.findIndex(findRowIndex({ idreg: 'new', idregNew: 3 }))).toBe(1);
    expect(rows.findIndex(findRowIndex({ idreg: 'new', idregNew: 4 }))).toBe(-1);
    // Making the finder and using it both happen inside the arrow, so the error counts whichever
    // of the two throws it.
    expect(() => rows.findIndex(findRowIndex({ idreg: 'new' }))).toThrow('`idregNew`');
  });
});

describe('streams', () => {
  it('says so when a stream ends without a value', async () => {
    // An empty stream answers the marker here, while `toAsync` below turns the same stream into
    // undefined.
    expect(await firstValue(EMPTY)).toBe(NO_VALUE);
    expect(await firstValue(of(1, 2))).toBe(1);
    await expect(firstValue(throwError(() => 'no'))).rejects.toBe('no');
  });

  it('takes hooks that answer a value, a promise or a stream', async () => {
    expect(await Promise.all([1, Promise.resolve(2), of(3), EMPTY].map((value) => toAsync(value)))).toEqual([
      1,
      2,
      3,
      undefined,
    ]);
  });
});

describe('outside texts', () => {
  it('stand as they are inside HTML', () => {
    // Each ampersand of the answer is escaped once: escaping it after the other characters would
    // give &amp;lt; for the first bracket.
    expect(escapeHtml(`<b a="1">'&'</b>`)).toBe('&lt;b a=&quot;1&quot;&gt;&#39;&amp;&#39;&lt;/b&gt;');
    expect(escapeHtml(null)).toBe('');
  });

  it('keep their looks, marks and diagrams, and lose what could run', () => {
    const kept =
      '<div class="help" style="color: red"><img src="a.png"><p haspermission="!ver">x</p><pre class="mermaid">A--&gt;B</pre></div>';
    expect(sanitizeHtml(kept)).toBe(kept);
    expect(
      sanitizeHtml(
        '<p onclick="x()">a<script>x()</script></p><a href="javascript:x()">b</a><img src="x" onerror="x()">',
      ),
    ).toBe('<p>a</p><a>b</a><img src="x">');
    // Neither the page around them nor what is typed into it is theirs.
    const bold = '<style>body { display: none }</style><form action="//a.test"><input name="pin">c</form>';
    // The form and its input go but the text "c" stays, whereas the style element goes with its
    // content. Dropping `position` writes the style anew, hence the final semicolon.
    expect(sanitizeHtml(`${bold}<b style="position: fixed; color: red">d</b>`)).toBe(
      'c<b style="color: red;">d</b>',
    );
  });
});

describe('validators of groups', () => {
  // The third control differs from the pair in every case, so a validator that compared all
  // controls would fail the valid rows.
  const group = (first: unknown, second?: unknown) =>
    new FormGroup({ a: new FormControl(first), b: new FormControl(second), c: new FormControl('x') });

  it.each<[(group: FormGroup) => unknown, unknown, unknown, valid: boolean]>([
    [matchValidator, '', null, true],
    [matchValidator, 'a', 'a', true],
    [matchValidator, 'a', 'A', false],
    [matchValidator, 'a', '', false],
    [dateRangeValidator, '2024-01-02', '2024-01-01', false],
    [dateRangeValidator, '2024-01-01', '2024-01-02', true],
    [dateRangeValidator, '2024-01-02', undefined, true],
    [dateRangeValidator, '2024-01-02', 'nunca', true],
  ])('%o of %s and %s', (validator, a, b, valid) => {
    // Both validators report the same `mismatch` key. An end date that is absent or unreadable,
    // such as "nunca", leaves the range valid.
    expect(validator(group(a, b))).toEqual(valid ? null : { mismatch: true });
  });
});
