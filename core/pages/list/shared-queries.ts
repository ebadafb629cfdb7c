import type { EntityQuery } from '@core/entity/entity-query';

/** A page as the other pages of its query see it. */
interface QueryUser {
  /** The user has gone on to another page; this one lies below, or is about to be destroyed. */
  readonly hasLeft: boolean;
  stepBack(): void;
}

/** The living pages of each query: pages of one entity share its rows. */
const users = new WeakMap<object, Set<QueryUser>>();

const isInUse = (pages: Iterable<QueryUser>) => [...pages].some((page) => !page.hasLeft);

/** Takes the query over, with its rows when a page beside this one shows them; those below have to ask again. */
export function joinQuery<Row extends object>(
  query: EntityQuery<Row>,
  page: QueryUser,
  { isKept, takesTheScreen }: { isKept: boolean; takesTheScreen: boolean },
) {
  const pages = users.get(query) ?? new Set();
  // A page starts before the one in front is told to leave.
  if (takesTheScreen) for (const other of pages) other.stepBack();
  if (!isKept && pages.size && !isInUse(pages)) query.clear();
  users.set(query, pages.add(page));
}

/** Empties the query for good, unless somebody looks at its rows. */
export function leaveQuery<Row extends object>(query: EntityQuery<Row>, page: QueryUser, isKept: boolean) {
  const pages = users.get(query);
  pages?.delete(page);
  if (!isKept && !isInUse(pages ?? [])) query.clear();
}
