import { hasPunctuation, matchWords } from '@core/util/text';

/** What a "backend" list remembers of the last decision about its search text. */
export interface SearchState {
  /** The text of the last decision to search the server. */
  lastMatch?: string;
  /** The last decision was to filter the loaded rows. */
  isLocalFilterStillRequired?: boolean;
}

interface SearchDecision extends SearchState {
  /** Search the server (true), filter the loaded rows ("local"), or leave the rows alone (false). */
  answer: boolean | 'local';
}

export interface SearchSituation {
  loading: boolean;
  /** Every row of the last server search is loaded. */
  completed: boolean;
}

/**
 * Whether a changed text needs the server. Going on within a word narrows the loaded rows, when all of them are
 * there; a new word, or a changed or shortened text, asks again.
 */
export function decideSearch(
  text: string | null | undefined,
  { lastMatch, isLocalFilterStillRequired: local }: SearchState,
  { loading, completed }: SearchSituation,
): SearchDecision {
  const typed = text ?? '';
  const last = lastMatch ?? '';
  if (loading) return { answer: false, lastMatch, isLocalFilterStillRequired: false };
  if (typed && lastMatch === undefined) return { answer: true, lastMatch, isLocalFilterStillRequired: local };
  if (typed === last) {
    return { answer: local ? 'local' : false, lastMatch, isLocalFilterStillRequired: local };
  }
  const added = typed.slice(last.length);
  const words = matchWords(added);
  const remembered = words.length ? typed : lastMatch;
  const newWord = words.length > 1 || (words.length === 1 && hasPunctuation(added[0]));
  if (!newWord && last && typed.startsWith(last) && completed) {
    return { answer: 'local', lastMatch: remembered, isLocalFilterStillRequired: true };
  }
  return { answer: true, lastMatch: remembered, isLocalFilterStillRequired: false };
}
