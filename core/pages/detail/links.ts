import { type EntityRow, NEW } from '@core/entity/entity-schema';

/**
 * Linked rows travel inside their record: one keyed "new" is added by the save, one with a negated key is removed,
 * and the others stay as they are.
 */

/** The links as the person sees them: those marked for removal are gone. */
export const shownLinks = <Link extends EntityRow>(links?: Link[] | null): Link[] =>
  (links ?? []).filter(({ idreg }) => idreg === NEW || Number(idreg) > 0);

/** Takes a link out of the record; `field` tells new links apart, which share their key. */
export function removeLink<Link extends EntityRow>(links: Link[], link: Link, field: keyof Link): void {
  const index = links.findIndex((other) => other.idreg === link.idreg && other[field] === link[field]);
  if (index < 0) return;
  if (link.idreg === NEW) links.splice(index, 1);
  else links[index] = { ...links[index], idreg: -Number(link.idreg) };
}

/** The links without the rows that were joined only to be shown. */
export const linksToSave = <Link extends EntityRow, Joined extends keyof Link>(
  links: Link[] | null | undefined,
  joined: Joined,
): Omit<Link, Joined>[] =>
  (links ?? []).map((link) => {
    const saved = { ...link };
    delete saved[joined];
    return saved;
  });

/** Clauses that leave out what is linked already, also what is about to be removed. */
export const notLinked = <Link extends EntityRow>(links: Link[] | null | undefined, field: keyof Link) =>
  links?.length ? ['idreg', 'not in', links.map((link) => link[field])] : undefined;
