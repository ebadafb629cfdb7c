import { searchedWords } from '@core/util/text';
import { foldAccents } from './fold';
import { type FieldList, type FieldPath, parseFields } from './field-path';

/** What the filter asks of the list page. */
interface FilterHost<Row = object> {
  readonly checks: { isChecked(row: Row): boolean };
}

/** The part of a list's `filter` section that decides which loaded rows show. */
export interface RowFilter<Row = object> {
  pipe?: FieldList;
  filterBehavior?: 'local' | 'combined' | 'backend';
  ignoreCase?: boolean;
  ignoreAccents?: boolean;
  splitPipeWords?: boolean;
  concatPipeWords?: 'AND' | 'OR';
  matchBeginning?: boolean;
  preFilter?: ((row: Row, page: never) => unknown) | null;
  host?: unknown;
}

export interface FilterOptions {
  /** Checked rows pass whatever the text; on unless it is false. */
  ignoreChecked?: boolean;
  concat?: 'AND' | 'OR';
  /** Kept by whoever knows when rows change: the next letter needn't read them again. */
  texts?: RowTexts;
}

export type Filter<Row> = RowFilter<Row> | FieldList | null | undefined;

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

type ValueTest = (value: unknown) => boolean;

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
  return searchedWords(text, (options.splitWords ?? true) && !options.skipMatchWords);
}

function fold(text: string, { ignoreCase = true, ignoreAccents = true }: MatchOptions): string {
  const cased = ignoreCase ? text.toLowerCase() : text;
  return ignoreAccents ? foldAccents(cased) : cased;
}

/** Between the values of a row, which are searched as one text: no word reaches over it. */
const BORDER = '\n';

/** What is searched in each row, ready to be searched: for as long as the rows stay as they are. */
export type RowTexts = WeakMap<object, string>;

/** The test of whole rows: every word (or one of them) in some searched field. */
export function rowTest(
  text: string,
  fields: FieldList | null | undefined,
  options: MatchOptions & { every?: boolean },
  texts: RowTexts = new WeakMap(),
): (row: object) => boolean {
  const paths = fields?.length ? parseFields(fields) : undefined;
  const start = options.matchBeginning ? BORDER : '';
  const words = searchWords(text, options).map((word) => start + fold(word, options));
  const { every = true } = options;
  // A text of nothing but punctuation asks for nothing.
  if (!words.length) return () => true;
  return (row) => {
    let searched = texts.get(row);
    if (searched === undefined) texts.set(row, (searched = fold(readFields(row, paths), options)));
    // No function of its own for each of thousands of rows.
    for (const word of words) if (searched.includes(word) !== every) return !every;
    return every;
  };
}

function readFields(row: object, paths: readonly FieldPath[] | undefined): string {
  let text = '';
  if (!paths) {
    for (const value of Object.values(row)) text += readValue(value, undefined);
    return text;
  }
  for (const { name, optional, inner } of paths) {
    const value = (row as Record<string, unknown>)[name];
    // A column that was left out is an empty one; a relation that is missing was never asked for.
    if (value === undefined && inner && !optional && !(name in row)) {
      throw new Error(`No se ha encontrado la propiedad '${name}' en la fila filtrada.`);
    }
    text += readValue(value, inner);
  }
  return text;
}

function readValue(value: unknown, paths: readonly FieldPath[] | undefined): string {
  if (!value) return '';
  if (Array.isArray(value)) return value.reduce<string>((text, item) => text + readValue(item, paths), '');
  if (typeof value === 'object') return readFields(value, paths);
  return !paths && (typeof value === 'string' || typeof value === 'number') ? `${BORDER}${value}` : '';
}

export function isRowFilter<Row>(filter: Filter<Row>): filter is RowFilter<Row> {
  return !!filter && typeof filter === 'object' && !Array.isArray(filter) && 'pipe' in filter;
}

/** Which rows a list shows for a text; text and fields are looked at once for many rows. */
export function rowFilter<Row extends object>(
  text?: string | null,
  filter?: Filter<Row>,
  { ignoreChecked = true, concat = 'AND', texts }: FilterOptions = {},
): (row: Row) => boolean {
  const section = isRowFilter(filter) ? filter : undefined;
  const host = section?.host as FilterHost<Row> | undefined;
  const every = (section?.concatPipeWords ?? concat) === 'AND';
  const options = { ...matchOptions(section), every };
  const matches = text ? rowTest(text, fieldsOf(filter), options, texts) : () => true;
  return (row) => {
    if (ignoreChecked && ((row as { checked?: unknown }).checked || host?.checks.isChecked(row))) return true;
    return (!section || passesPreFilter(row, section)) && matches(row);
  };
}

export function fieldsOf<Row>(filter: Filter<Row>): FieldList | undefined {
  return isRowFilter(filter) ? filter.pipe : filter || undefined;
}

export function passesPreFilter<Row>(row: Row, { preFilter, host }: RowFilter<Row>): boolean {
  return !preFilter || !!preFilter.call(host, row, host as never);
}

/** The search options that a filter section sets; those it leaves out keep their defaults. */
export function matchOptions(section?: RowFilter<never>): MatchOptions {
  const { splitPipeWords: splitWords, ignoreCase, ignoreAccents, matchBeginning } = section ?? {};
  const options = { splitWords, ignoreCase, ignoreAccents, matchBeginning };
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));
}
