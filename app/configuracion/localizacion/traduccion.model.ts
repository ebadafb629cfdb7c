import type { EntityRow } from '@core/entity/entity-schema';
import type { RowId } from '@core/util/rows';

/** The text of a translation record in one language. */
export interface TraduccionTexto extends EntityRow {
  idLocalize: RowId;
  idLang: number;
  description: string;
}

/** Where a text stands in the dictionaries, with its words in each language. */
export interface Traduccion extends EntityRow {
  /** What stands before the last dot of the full key, if anything. */
  path?: string | null;
  key: string;
  localize_lang?: TraduccionTexto[];
}

/** A text as the table of all texts lists it. */
export interface TraduccionRow extends TraduccionTexto {
  localize?: { path?: string; key: string };
  lang?: { isoCode: string; langCode: string };
}

export const fullKey = ({ path, key }: Pick<Traduccion, 'path' | 'key'>): string =>
  path ? `${path}.${key}` : key;
