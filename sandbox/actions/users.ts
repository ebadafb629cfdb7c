/*
 * Reads and saves the permissions of a role or a user, and lets users accept the policy or drop a
 * referral link. Both permission actions start at holder, which settles whose row is meant and
 * which role stands behind it, and then test the caller's rights. That role's lineage decides
 * which permission names exist for the row.
 */
import { availablePermissions, permissionTree, type Grants } from '../data/permissions.ts';
import { action, apiError, type Call } from '../engine/action.ts';
import { isStaff, type Row } from '../engine/entity.ts';
import { notFound, ownRow, seenRow } from '../engine/rights.ts';
import type { Table } from '../engine/store.ts';
import { keepsRole, lineage } from '../entities/roles.ts';

/**
 * Drops one trailing exclamation mark, so that 'x!' and 'x' both count as 'x'.
 */
const asFlag = (name: string) => name.replace(/!$/, '');

/** Whose permissions a call is about: a role's or a user's. */
function holder(
  call: Call<unknown>,
  idRole: unknown,
  idUser: unknown,
): { table: Table; row: Row; role: Row } {
  // When both ids come, idUser wins and idRole is ignored.
  const table = call.store.table(idUser ? 'users' : 'roles');
  const row = seenRow(call, table, idUser || idRole);
  // A user's role is looked up through idRole; a role is its own, so row and role are then the
  // same.
  const role = idUser ? call.store.table('roles').get(row['idRole']) : row;
  if (!role) throw notFound();
  return { table, row, role };
}

export const permissions = action('GET permissions', (call) => {
  const { row, role } = holder(call, call.query['idRole'], call.query['idUser']);
  if (!call.user || !isStaff(call.user)) throw apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
  // The last entry of the lineage is the abstract role, whose number selects the available
  // permissions.
  const abstractRole = lineage(call.store, role.idreg).at(-1);
  return {
    role: call.answer('roles', role, '', '-permissions'),
    availables: availablePermissions(Number(abstractRole?.idreg)),
    permissions: row['permissions'] ?? { denied: [], granted: [] },
    tree: permissionTree(),
  };
});

interface PermissionsBody {
  idRole?: number;
  idUser?: number;
  permissions: Grants;
}

export const savePermissions = action<PermissionsBody>('POST permissions', (call) => {
  const { table, row, role } = holder(call, call.body.idRole, call.body.idUser);
  // The right is tested against the role behind the row, so changing a single user also takes
  // keeping that user's role.
  if (!call.user || !keepsRole(call.store, call.user, role.idreg))
    throw apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
  const abstractRole = lineage(call.store, role.idreg).at(-1);
  const known = new Set(availablePermissions(Number(abstractRole?.idreg)).map(asFlag));
  // A list left out counts as empty. As both lists are stored together below, sending only granted
  // clears what was denied before.
  const { denied = [], granted = [] } = call.body.permissions ?? {};
  // One unknown name refuses the whole request before anything is written, and the error quotes
  // the first one found, denied names first.
  const unknown = [...denied, ...granted].find((name) => !known.has(name));
  if (unknown) throw apiError(400, 485, `No tiene permisos para establecer el campo '${unknown}'.`);
  table.change(row.idreg, { permissions: { denied, granted } });
  return {};
});

export const acceptPolicy = action('PUT users.acceptPolicy', ({ store, user, query }) => {
  if (!user || Number(query['id']) !== user.idreg)
    throw apiError(400, 483, 'Solo puede aceptar sus propias condiciones.');
  store.table('users').change(user.idreg, { acceptedPolicy: 1 });
  return {};
});

export const desvincularCodigoReferido = action<{ idCliente?: number }>(
  'PUT users.desvincularCodigoReferido',
  (call) => {
    const { store, body, query } = call;
    const user = ownRow(call, 'users', query['id']);
    const cliente = store.table('clientes').get(body.idCliente);
    // A client that doesn't exist and one that belongs to another user are answered alike.
    if (!cliente || cliente['idUser'] !== user.idreg) {
      throw apiError(404, 404, 'No se ha encontrado el código de referido de este usuario.');
    }
    // Only the link to the referral is cleared; the client row itself stays.
    store.table('clientes').change(cliente.idreg, { idReferido: null });
    return { idreg: cliente.idreg };
  },
);
