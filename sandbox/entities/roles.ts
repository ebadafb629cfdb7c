/*
 * Arranges roles as a tree whose tops are the abstract roles, and answers who may hand out which
 * role and what a user may do. Both answers start from lineage, which climbs from a role to its
 * abstract one. The entity asks keepsRole twice: when somebody wants to write a role, and again
 * when a role is hung below another parent. The sample rows refer to each other by position.
 */
import { permissionsInForce, type Grants } from '../data/permissions.ts';
import { apiError } from '../engine/action.ts';
import { entity, type Row, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { allRows, visibleTo } from './own-fleet.ts';

/** The role itself and those above it, up to the abstract one. */
export function lineage(store: Store, id: unknown): Row[] {
  const roles = store.table('roles');
  const line: Row[] = [];
  // The walk ends at an abstract role, at a parent that isn't found, or at a row already in the
  // line. That last test compares row objects, so as a guard against parents in a circle it relies
  // on get handing out the same object again. Role 12 gives 12, 11, 3.
  for (let role = roles.get(id); role && !line.includes(role); role = roles.get(role['idParent'])) {
    line.push(role);
    if (role['abstract']) break;
  }
  return line;
}

/** The role above, with the one above it, and so on. */
function ancestors(store: Store, { idParent }: Row): Values | null {
  const parent = store.table('roles').get(idParent);
  if (!parent) return null;
  const { idreg, abstract, name } = parent;
  // Recursion ends where no parent is found. Permissions are left out of the copy, so they don't
  // travel with the nested parents.
  return { idreg, idParent: parent['idParent'], abstract, name, parent: ancestors(store, parent) };
}

function getAbstractRole(store: Store, id: unknown): number | null {
  // An empty line, or one that breaks off before an abstract role, gives null, which isValidRole
  // answers with 0.
  const top = lineage(store, id).at(-1);
  return top?.['abstract'] ? top.idreg : null;
}

/**
 * May somebody with the role `own` give away the role `id`? Abstract roles rank 1 to 8: nobody gives a
 * higher one than their own. Within their own branch only what hangs below them, with the two exceptions.
 */
export function isValidRole(
  store: Store,
  id: unknown,
  own: unknown,
  siblings: unknown,
  itself: unknown,
): number {
  const [role, mine] = [getAbstractRole(store, id), getAbstractRole(store, own)];
  if (role === null || mine === null) return 0;
  // A lower number ranks higher. With own role 11 (abstract 3), role 13 (abstract 4) gives 1 and
  // role 9 (abstract 2) gives 0.
  if (role !== mine) return Number(role > mine);
  // Has to come before the lineage test: a role is part of its own line, so that test would answer
  // 1 whatever `itself` says.
  if (Number(id) === Number(own)) return Number(Boolean(itself));
  const line = lineage(store, id).map(({ idreg }) => idreg);
  if (line.includes(Number(own))) return 1;
  // Roles 9 and 10 both hang below 2, so the holder of one may give the other if `siblings` is
  // set.
  const parent = store.table('roles').get(own)?.['idParent'];
  return Number(Boolean(siblings) && store.table('roles').get(id)?.['idParent'] === parent);
}

/** Permission names in force for a user: what the role may do, with the role's and the user's own grants. */
export function permissionsOf(store: Store, user: Row): string[] {
  // Nearest role first, the user last. Rows without grants add nothing.
  const line = [...lineage(store, user['idRole']), user];
  const grants = line.flatMap((row) => (row['permissions'] as Grants | null) ?? []);
  return permissionsInForce(Number(user['idAbstractRole']), grants);
}

/** Nobody changes a role above their own, nor what it may do. */
export const keepsRole = (store: Store, user: Row, role: unknown): boolean =>
  permissionsOf(store, user).includes('users.changeRole') &&
  Boolean(isValidRole(store, role, user['idRole'], 0, 1));

const withPermissions = (granted: string[], denied: string[] = []): Grants => ({ denied, granted });

function ownRole(user: Row, store: Store) {
  const line = new Set(lineage(store, user['idRole']).map(({ idreg }) => idreg));
  return (row: Row) => line.has(row.idreg);
}

export const roles = entity({
  plural: 'roles',
  singular: 'role',
  // Abstract roles can't be written by anybody. For a new role there is no row yet, so the user's
  // own role stands in and the answer rests on 'users.changeRole'.
  writers: (user, row, store) =>
    !row?.['abstract'] && keepsRole(store, user, row ? row.idreg : user['idRole']),
  required: ['name'],
  columns: { idParent: null, abstract: 0, name: '', permissions: null },
  relations: ['roles->parent{idParent}'],
  visible: visibleTo({ fleet: allRows, client: ownRole, driver: ownRole, hotel: ownRole }),
  brings: ['idParent', 'abstract', 'name'],
  computed: { parent: (row, store) => ancestors(store, row) },
  saving: (values, before, { store, user }) => {
    const { idParent } = values;
    // An unchanged parent isn't asked about again, and without a user the check is skipped.
    if (user && idParent && idParent !== before?.['idParent'] && !keepsRole(store, user, idParent))
      throw apiError(400, 485, "No tiene permisos para establecer el campo 'idParent'.");
    return values;
  },
  functions: { getAbstractRole, isValidRole },
  // Keys follow from the order: 'Dirección' is 9 and 'Agencia de viajes' 24. The idParent values
  // here and the role numbers in the sample users count on that, so a new role belongs at the end.
  rows: () => [
    { name: 'Servidor', abstract: 1 },
    { name: 'Super', abstract: 1 },
    { name: 'Supervisor', abstract: 1 },
    { name: 'Operador', abstract: 1 },
    { name: 'Administrador', abstract: 1 },
    { name: 'Cliente', abstract: 1 },
    { name: 'Conductor', abstract: 1 },
    { name: 'Colaborador', abstract: 1 },
    {
      name: 'Dirección',
      idParent: 2,
      permissions: withPermissions([
        'areas.accesoGlobal',
        'users.transmuteRole',
        'servicios.autoAsignarSinCoincidirRequisitos',
      ]),
    },
    { name: 'Responsable de área', idParent: 2 },
    { name: 'Supervisor de sala', idParent: 3 },
    { name: 'Supervisor de noche', idParent: 11 },
    { name: 'Operador telefónico', idParent: 4 },
    {
      name: 'Operador en prácticas',
      idParent: 13,
      permissions: withPermissions([], ['servicios.edit', 'servicios.cambiarTipo']),
    },
    { name: 'Gerente de flota', idParent: 5 },
    {
      name: 'Administrativo',
      idParent: 15,
      permissions: withPermissions([], ['users.changeRole', 'users.canBan']),
    },
    { name: 'Cliente particular', idParent: 6 },
    { name: 'Cliente de empresa', idParent: 6 },
    {
      name: 'Secretaría de empresa',
      idParent: 18,
      permissions: withPermissions(['servicios.solicitudesRapidas']),
    },
    { name: 'Titular de licencia', idParent: 7 },
    {
      name: 'Conductor asalariado',
      idParent: 7,
      permissions: withPermissions([], ['servicios.edit.importe']),
    },
    { name: 'Conductor suplente', idParent: 21 },
    { name: 'Hotel', idParent: 8 },
    { name: 'Agencia de viajes', idParent: 8 },
  ],
});
