import { memoByText } from '@core/util/memo';
import { normalizeText } from '@core/util/text';

const ACCENTED = /[^\0-\x7f]+/g;

/** Every key in the search bar folds the same texts again, and decomposing letters is the slow part. */
const decomposed = memoByText(normalizeText);

/** The text without its accents. */
export const foldAccents = (text: string): string => text.replace(ACCENTED, (letters) => decomposed(letters));
