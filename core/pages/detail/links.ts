import { type EntityRow, NEW } from '@core/entity/entity-schema';

/**
 * Rows of another entity that a record is linked with. Links travel inside their record: one keyed "new" is added by
 * the save, one with a negated key is removed, and the others stay as they are.
 */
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

/** The links as the person sees them: those marked for removal are gone. */
export const shownLinks = <L extends EntityRow>(links?: L[] | null): L[] =>
  (links ?? []).filter(({ idreg }) => idreg === NEW || Number(idreg) > 0);

/** Takes a link out of the record; `field` tells new links apart, which share their key. */
export function removeLink<L extends EntityRow>(links: L[], link: L, field: keyof L): void {
  const index = links.findIndex((other) => other.idreg === link.idreg && other[field] === link[field]);
  if (index < 0) return;
  if (link.idreg === NEW) links.splice(index, 1);
  else links[index] = { ...links[index], idreg: -Number(link.idreg) };
}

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
