import type { EntityRow } from '@core/entity/entity-schema';

/** A row, the key of a group, or what stands between two rows. */
export type ScrollTarget = { row: EntityRow } | { group: unknown } | 'between';

/** What the drawn list does for its page. */
export interface ListStage {
  /**
   * Brings something into sight, as far down the screen as `at` says (0 at the top, 1 at the bottom), or without it
   * only as far as needed; at once, or in so many milliseconds. Answers whether it shows at all.
   */
  scrollTo(target: ScrollTarget, at?: number, duration?: number): boolean;
  /** Draws rows again that were changed in place and stay where they are, without a check of the whole page. */
  redraw(rows: readonly EntityRow[]): void;
  /** Puts the focus on a row, in sight. */
  focus(row: EntityRow): boolean;
  /** The row that one finds first, by Tab or otherwise: where one was, or where one looks. */
  entrance(): HTMLElement | undefined;
}
