import type { ListFilter } from '@core/entity/entity-schema';
import { hasPunctuation, matchWords } from '@core/util/text';

/** What a list remembers of the last decision about its search text. */
export interface SearchState {
  /** The text of the last decision to search the server. */
  lastMatch?: string;
  /** The last decision of a "backend" list was to filter the loaded rows. */
  isLocalFilterStillRequired?: boolean;
}

interface SearchDecision extends SearchState {
  /** Search the server (true), filter the loaded rows ("local"), or leave them alone (false). */
  answer: boolean | 'local';
}

export interface SearchSituation extends Pick<ListFilter, 'filterBehavior'> {
  /** Rows are on their way for this very text, or for a list that has none yet. */
  loading: boolean;
  /** Every row of the last server search is loaded. */
  completed: boolean;
  /** The words for which the server was searched. */
  matchSearch?: string;
  /** How many of the loaded rows hold the text. */
  found: () => number;
}

/**
 * Whether a changed text needs the server. What is loaded is enough only while it is all there is: nobody hears of
 * two rows, or of none, while there may be more.
 */
export function decideSearch(
  text: string | null | undefined,
  state: SearchState,
  situation: SearchSituation,
): SearchDecision {
  const { filterBehavior, loading, completed, matchSearch = '', found } = situation;
  const typed = text ?? '';
  if (filterBehavior === 'backend') return decideWord(typed, state, situation);
  if (loading || typed === matchSearch) return { ...state, answer: false };
  // What was found for other words isn't all there is for these, and the server looks where no column shows it.
  const isEnough = completed && (filterBehavior === 'local' || (!matchSearch && !!found()));
  return { ...state, answer: !isEnough || 'local' };
}

/**
 * A list that leaves searching to the server: going on within a word narrows the loaded rows; a new word, or a changed
 * or shortened text, asks again.
 */
function decideWord(
  typed: string,
  { lastMatch, isLocalFilterStillRequired: local }: SearchState,
  { loading, completed, matchSearch, found }: SearchSituation,
): SearchDecision {
  const last = lastMatch ?? '';
  const narrow = (remembered?: string): SearchDecision => {
    const isEnough = typed === matchSearch || !!found();
    return { answer: !isEnough || 'local', lastMatch: remembered, isLocalFilterStillRequired: isEnough };
  };
  if (loading) return { answer: false, lastMatch, isLocalFilterStillRequired: false };
  if (typed && lastMatch === undefined) return { answer: true, lastMatch, isLocalFilterStillRequired: local };
  if (typed === last) {
    return local ? narrow(lastMatch) : { answer: false, lastMatch, isLocalFilterStillRequired: local };
  }
  const added = typed.slice(last.length);
  const words = matchWords(added);
  const remembered = words.length ? typed : lastMatch;
  const newWord = words.length > 1 || (words.length === 1 && hasPunctuation(added[0]));
  if (!newWord && last && typed.startsWith(last) && completed) return narrow(remembered);
  return { answer: true, lastMatch: remembered, isLocalFilterStillRequired: false };
}
