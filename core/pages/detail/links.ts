import type { EntityRow } from '@core/entity/entity-schema';

/** Rows of another entity that a record is linked with. The links travel inside their record. */
export interface LinkSet<Row = EntityRow> {
  /** The member of the record that holds the links. */
  list: keyof Row & string;
  /** The member of a link that names the linked row. */
  key: string;
  /** The member of a link that names the record itself, where the back-end wants to read it in new ones. */
  owner?: string;
  /** What was removed can be picked again before the record is saved. */
  canReturn?: boolean;
  /** The member of a link that holds the linked row, joined to be shown and never sent. */
  joined: string;
  /** The list page where rows are picked. */
  route: string;
  /** Translation key. */
  title: string;
  /** An icon's name, or the path of a picture. */
  icon: string;
  /** The member of the linked row that is shown. */
  shows: string;
  /** What is asked before a link is removed. */
  question: { header?: string; message: string };
}

export type Link = EntityRow & Record<string, unknown>;

/** The lists of links as they are saved: without the rows that were joined only to be shown. */
export const linksToSave = <Row extends object>(row: Row, sets: readonly LinkSet<Row>[]): Partial<Row> =>
  Object.fromEntries(
    sets.map(({ list, joined }) => {
      const links = (row[list] ?? []) as Link[];
      return [
        list,
        links.map((link) => Object.fromEntries(Object.entries(link).filter(([name]) => name !== joined))),
      ];
    }),
  ) as Partial<Row>;

/** Clauses that leave out what is linked already, also what is about to be removed. */
export const notLinked = <L extends EntityRow>(links: L[] | null | undefined, field: keyof L) =>
  links?.length ? ['idreg', 'not in', links.map((link) => link[field])] : undefined;
