import { permissionsInForce, type Grants } from '../data/permissions.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { lineage } from './roles.ts';

/** Permission names in force for a user: what the role may do, with the role's and the user's own grants. */
export function permissionsOf(store: Store, user: Row): string[] {
  const line = [...lineage(store, user['idRole']), user];
  const grants = line.flatMap((row) => (row['permissions'] as Grants | null) ?? []);
  return permissionsInForce(Number(user['idAbstractRole']), grants);
}
