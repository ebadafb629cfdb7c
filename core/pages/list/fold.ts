import { memoByText } from '@core/util/memo';
import { normalizeText } from '@core/util/text';

const ACCENTED = /[^\0-\x7f]/;

/** Every key in the search bar folds the same texts again, and decomposing letters is the slow part. */
const decomposed = memoByText(normalizeText, 20_000);

/** The text without its accents. */
export const foldAccents = (text: string): string => (ACCENTED.test(text) ? decomposed(text) : text);
