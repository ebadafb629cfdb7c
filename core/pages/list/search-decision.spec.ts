/*
 * Two tables pin the answer of `decideSearch` for a changed text: true asks the server, 'local'
 * filters the loaded rows, false leaves them alone. The "backend" table feeds in a remembered
 * state, because there the answer depends on how the text grew from `lastMatch`. The second table
 * passes an empty state, since the other behaviours just copy it through and compare the text with
 * `matchSearch`. The rest of the returned decision is not compared.
 */
import { decideSearch, type SearchSituation, type SearchState } from './search-decision';

describe('a changed text in a list that searches the server', () => {
  const loaded: SearchSituation = {
    filterBehavior: 'backend',
    loading: false,
    completed: true,
    found: () => 1,
  };
  // Rows missing from the last search rule out narrowing: 'an' to 'ana' goes to the server here
  // although `found` gives 1.
  const partly = { ...loaded, completed: false };
  const none = { ...loaded, found: () => 0 };

  // With `lastMatch` 'ana', the text 'ana l' adds ' l', which has to count as a new word;
  // otherwise `found` giving 1 would turn the answer into 'local'. An empty text equals a missing
  // `lastMatch`, hence false, but differs from 'ana', hence true.
  it.each<[string, string, SearchState, SearchSituation, boolean | 'local']>([
    ['the first text', 'an', {}, loaded, true],
    ['nothing typed yet', '', {}, loaded, false],
    ['the same text again', 'an', { lastMatch: 'an' }, loaded, false],
    [
      'the same text, last narrowed here',
      'an',
      { lastMatch: 'an', isLocalFilterStillRequired: true },
      loaded,
      'local',
    ],
    ['going on within the word', 'ana', { lastMatch: 'an' }, loaded, 'local'],
    ['going on where no loaded row has it', 'anax', { lastMatch: 'an' }, none, true],
    [
      'what the server has just looked for',
      'anax',
      { lastMatch: 'anax' },
      { ...none, matchSearch: 'anax' },
      false,
    ],
    ['going on while there is more on the server', 'ana', { lastMatch: 'an' }, partly, true],
    ['a new word', 'ana l', { lastMatch: 'ana' }, loaded, true],
    ['a shorter text', 'an', { lastMatch: 'ana' }, loaded, true],
    ['an emptied text', '', { lastMatch: 'ana' }, loaded, true],
    ['another text', 'pau', { lastMatch: 'ana' }, loaded, true],
    ['any text while a request runs', 'pau', { lastMatch: 'ana' }, { ...loaded, loading: true }, false],
  ])('%s', (_, text, state, situation, answer) =>
    expect(decideSearch(text, state, situation).answer).toBe(answer),
  );
});

describe('a changed text in a list that filters its rows at once', () => {
  const loaded: SearchSituation = {
    filterBehavior: 'combined',
    loading: false,
    completed: true,
    found: () => 1,
  };
  const partly = { ...loaded, completed: false };

  // Rows fetched for 'an' don't do for 'ana', even complete and with one match, so the answer is
  // true. A "local" list never calls `found`: zero matches still give 'local', while an incomplete
  // list gives true.
  it.each<[string, string, SearchSituation, boolean | 'local']>([
    ['found, and all there is was looked at', 'ana', loaded, 'local'],
    ['found, but there is more on the server', 'ana', partly, true],
    ['not found: the server looks where no column shows it', 'ana', { ...loaded, found: () => 0 }, true],
    ['the rows are those for other words', 'ana', { ...loaded, matchSearch: 'an' }, true],
    ['the server has answered for it', 'ana', { ...partly, matchSearch: 'ana' }, false],
    ['emptied', '', { ...loaded, matchSearch: 'ana' }, true],
    ['nothing typed', '', partly, false],
    ['the first rows are still to come', 'ana', { ...partly, loading: true }, false],
    ['only its rows can be searched', 'ana', { ...loaded, filterBehavior: 'local', found: () => 0 }, 'local'],
    ['only its rows, and some are missing', 'ana', { ...partly, filterBehavior: 'local' }, true],
  ])('%s', (_, text, situation, answer) => expect(decideSearch(text, {}, situation).answer).toBe(answer));
});
