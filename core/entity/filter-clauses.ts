/*
 * Turns a text from the search bar into "like" clauses, one for each pair of word and column. The
 * fields of `pipe` are mapped, stripped of their marks and resolved to columns; the words are then
 * nested or laid flat around them. Null means that there is nothing to ask.
 */
import { searchedWords } from '../util/text';
import { ApiEntity } from './api-entity';
import type { ApiSearchClause } from './clauses';
import type { ListFilter } from './entity-schema';
import { isConcat, splitEntities } from './fields';

type SearchBar = Pick<
  ListFilter,
  'pipe' | 'mapFilterBackend' | 'ignoreCase' | 'splitPipeWords' | 'concatPipeWords'
>;

/**
 * What a text typed in the search bar asks of the back-end: by default, that each of its words stands in at least
 * one of the searched columns.
 */
export function resolveFilterBackendClauses(
  text: string | null | undefined,
  filter: SearchBar,
  entity: string,
): ApiSearchClause | null {
  const { pipe, mapFilterBackend, splitPipeWords = true, concatPipeWords = 'AND' } = filter;
  if (!pipe?.length) {
    throw new Error(
      `No se ha definido ningún campo en la propiedad 'pipe' para el filtro de backend del modelo '${entity}'.`,
    );
  }
  if (!text) return null;
  // The mapper gets the field without its final "?". When it answers undefined the field itself
  // stays; an empty text drops it. "user?|.nombre" becomes "user|nombre", which is then cut to
  // "nombre".
  const fields = splitEntities(pipe)
    .map((field) =>
      (mapFilterBackend?.(field.replace(/\?$/, '')) ?? field).replaceAll('?', '').replaceAll('|.', '|'),
    )
    // Some are the screen's own.
    .filter(Boolean)
    .flatMap((field) => ApiEntity.parseEntityFields(entity, field, { trimNestedChildren: true }));
  const columns = ApiEntity.joinEntityFields(fields).flatMap(({ table, columns }) =>
    columns.map(({ name }) => (isConcat(name) ? name : `${table.name}.${name}`)),
  );
  // Only an explicit false makes the comparison binary; leaving `ignoreCase` out ignores case.
  const like = (word: string) =>
    columns.map((column): ApiSearchClause => [
      column,
      'like',
      `${filter.ignoreCase === false ? 'BINARY ' : ''}%${word}%`,
    ]);

  const words = searchedWords(text, splitPipeWords);
  if (!words.length || !columns.length) return null;
  // Unsplit text takes the flat form even with 'AND'.
  return splitPipeWords && concatPipeWords === 'AND'
    ? { AND: words.map((word) => ({ OR: like(word) })) }
    : { OR: words.flatMap(like) };
}
