import { decideSearch, type SearchSituation, type SearchState } from './search-decision';

describe('a changed text in a list that searches the server', () => {
  const loaded: SearchSituation = { loading: false, completed: true };
  const partly: SearchSituation = { loading: false, completed: false };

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
    ['going on while there is more on the server', 'ana', { lastMatch: 'an' }, partly, true],
    ['a new word', 'ana l', { lastMatch: 'ana' }, loaded, true],
    ['a shorter text', 'an', { lastMatch: 'ana' }, loaded, true],
    ['an emptied text', '', { lastMatch: 'ana' }, loaded, true],
    ['another text', 'pau', { lastMatch: 'ana' }, loaded, true],
    ['any text while a request runs', 'pau', { lastMatch: 'ana' }, { loading: true, completed: true }, false],
  ])('%s', (_, text, state, situation, answer) =>
    expect(decideSearch(text, state, situation).answer).toBe(answer),
  );
});
