import { ROLE_CLIENTE, ROLE_SERVER, ROLE_SUPER } from '@core/constants/roles';
import type { ApiSearchClause } from '../entity/clauses';

export interface RoleBearer {
  idAbstractRole?: number | null;
  idRole?: number | null;
}

export interface RoleFilterOptions {
  /** Abstract role of a record that has none yet. */
  defaultIdAbstractRole?: number | null;
  acceptSiblings?: boolean;
  acceptItself?: boolean;
}

/** What the person who gives the role may do. */
interface RoleGiver {
  idRole?: number | null;
  /** From any role to any other, except to and from clients. */
  mayTransmute: boolean;
  /** Within the same abstract role. */
  mayChange: boolean;
}

/** The search clause for the roles that `giver` may give to `record`. */
export function roleFilter(
  record: RoleBearer,
  giver: RoleGiver,
  options: RoleFilterOptions = {},
): ApiSearchClause {
  const target = record.idAbstractRole || options.defaultIdAbstractRole;
  if (!target) return ['idreg', '=', null];
  const clauses = allowedRoles(record, target, giver);
  if (giver.idRole) {
    const [siblings, itself] = [options.acceptSiblings ?? false, options.acceptItself ?? true].map(Number);
    clauses.push([`isValidRole(idreg, ${giver.idRole}, ${siblings}, ${itself})`, '=', 1]);
  }
  return { AND: clauses };
}

function allowedRoles(record: RoleBearer, target: number, giver: RoleGiver): ApiSearchClause[] {
  const abstractRole = 'getAbstractRole(idreg)';
  if (giver.mayTransmute) {
    return target === ROLE_CLIENTE
      ? [[abstractRole, '=', ROLE_CLIENTE]]
      : [ROLE_CLIENTE, ROLE_SUPER, ROLE_SERVER].map((role) => [abstractRole, '<>', role]);
  }
  return [giver.mayChange ? [abstractRole, '=', target] : ['idreg', '=', record.idRole ?? null]];
}
