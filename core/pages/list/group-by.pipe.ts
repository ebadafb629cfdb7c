/*
 * Turns rows into groups for a template, and looks up whether the page has a group folded. Both
 * pipes are impure, so changes made within the same array or page show at the next check.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { type GroupByTypeComplex, groupRows, type RowAccessor, type RowGroup } from './row-groups';

const NOT_A_GROUPING = "El argumento 'groupBy' para GroupByPipe no es de tipo 'GroupByTypeComplex'";

// Lists group by `groupRows` itself: nothing uses these pipes at present.

@Pipe({ name: 'groupBy', pure: false })
export class GroupByPipe implements PipeTransform {
  transform<Row extends object, Host>(
    rows: Row[],
    grouping: GroupByTypeComplex<Row, Host>,
    orderAccessor?: RowAccessor<Row, Host> | null,
  ): RowGroup<Row>[] {
    if (!Array.isArray(rows)) return [{ key: '', rows: [], sum: {} }];
    // `in` throws a TypeError of its own on null, so a missing grouping is tested first.
    if (!grouping || !('property' in grouping)) throw new Error(NOT_A_GROUPING);
    return groupRows(rows, grouping, orderAccessor);
  }
}

/** Whether the page shows the group folded. */
@Pipe({ name: 'groupCollapsed', pure: false })
export class GroupCollapsedPipe implements PipeTransform {
  transform(group: RowGroup, page: { collapsed: readonly { key: unknown; value: boolean }[] }): boolean {
    // Keys are compared with `===`, and a group without an entry counts as open.
    return page.collapsed.find(({ key }) => key === group.key)?.value ?? false;
  }
}
