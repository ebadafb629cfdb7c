import { matchWords } from '@core/util/text';
import { foldAccents } from './fold';
import { type FieldList, type FieldPath, parseFields } from './field-path';

export interface MatchOptions {
  splitWords?: boolean;
  ignoreCase?: boolean;
  ignoreAccents?: boolean;
  /** A word must stand at the start of a value. */
  matchBeginning?: boolean;
  /** The text is one word already. */
  skipMatchWords?: boolean;
  /** The text's words, when the caller has them. */
  words?: readonly string[];
}

export type ValueTest = (value: unknown) => boolean;

/** The test of single values for a search text; prepared once, asked thousands of times. */
export function valueTest(text: string | null | undefined, options: MatchOptions = {}): ValueTest {
  const words = searchWords(text, options).map((word) => fold(word, options));
  if (!words.length) return () => false;
  const found = options.matchBeginning
    ? (value: string, word: string) => value.startsWith(word)
    : (value: string, word: string) => value.includes(word);
  return (value) => {
    if (!value || (typeof value !== 'string' && typeof value !== 'number')) return false;
    const folded = fold(String(value), options);
    return words.some((word) => found(folded, word));
  };
}

function searchWords(text: string | null | undefined, options: MatchOptions): readonly string[] {
  if (!text) return [];
  if (options.words) return options.words;
  return (options.splitWords ?? true) && !options.skipMatchWords ? matchWords(text) : [text];
}

function fold(text: string, { ignoreCase = true, ignoreAccents = true }: MatchOptions): string {
  const cased = ignoreCase ? text.toLowerCase() : text;
  return ignoreAccents ? foldAccents(cased) : cased;
}

/** The test of whole rows: every word (or one of them) in some searched field. */
export function rowTest(
  text: string,
  fields: FieldList | null | undefined,
  options: MatchOptions & { every?: boolean },
): (row: object) => boolean {
  const paths = fields?.length ? parseFields(fields) : undefined;
  const words = searchWords(text, options);
  // A text of nothing but punctuation asks for nothing.
  if (!words.length) return () => true;
  const tests =
    options.every === false
      ? [valueTest(text, { ...options, words })]
      : words.map((word) => valueTest(word, { ...options, words: [word] }));
  return (row) => tests.every((test) => anyField(row, paths, test));
}

function anyField(row: object, paths: readonly FieldPath[] | undefined, test: ValueTest): boolean {
  return paths
    ? paths.some((path) => fieldMatches(row, path, test))
    : Object.values(row).some((value) => valueMatches(value, undefined, test));
}

function fieldMatches(row: object, path: FieldPath, test: ValueTest): boolean {
  const value = (row as Record<string, unknown>)[path.name];
  if (value === undefined && !path.optional && !(path.name in row)) {
    throw new Error(`No se ha encontrado la propiedad '${path.name}' en la fila filtrada.`);
  }
  return valueMatches(value, path.inner, test);
}

function valueMatches(value: unknown, paths: readonly FieldPath[] | undefined, test: ValueTest): boolean {
  if (value === null || value === undefined) return false;
  if (Array.isArray(value)) return value.some((item) => valueMatches(item, paths, test));
  if (typeof value === 'object') return anyField(value, paths, test);
  return !paths && test(value);
}
