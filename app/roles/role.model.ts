import type { EntityRow } from '@core/entity/entity-schema';

/** A named set of permissions; every role hangs below one of the eight abstract ones, directly or not. */
export interface Role extends EntityRow {
  idParent?: number | null;
  abstract: number | boolean;
  name: string;
  parent?: Role | null;
}

/** A role as the list shows it. */
export interface RoleRow extends Role {
  abstractRole: Role;
  /** The names between the abstract role and this one, from the top down. */
  parents: string;
}

/** Follows the joined parents up to the abstract role, or as far as they go. */
export function withAncestors(role: Role): RoleRow {
  const names: string[] = [];
  let top = role;
  while (top.idParent && !top.abstract && top.parent) {
    top = top.parent;
    if (!top.abstract) names.unshift(top.name);
  }
  return Object.assign(role, { abstractRole: top, parents: names.join(' → ') });
}
