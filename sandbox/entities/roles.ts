import { entity, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';

/** The abstract root of a role; every role hangs below one of the eight. */
function abstractRole(store: Store, id: unknown): number | null {
  let role: Row | undefined = store.table('roles').get(id);
  while (role && !role['abstract']) role = store.table('roles').get(role['idParent']);
  return role?.idreg ?? null;
}

export const roles = entity({
  plural: 'roles',
  singular: 'role',
  columns: { idParent: null, abstract: 0, name: '', permissions: '' },
  relations: ['roles->parent{idParent}'],
  functions: { getAbstractRole: abstractRole },
  rows: () => [
    { name: 'Servidor', abstract: 1 },
    { name: 'Super', abstract: 1 },
    { name: 'Supervisor', abstract: 1 },
    { name: 'Operador', abstract: 1 },
    { name: 'Administrador', abstract: 1 },
    { name: 'Cliente', abstract: 1 },
    { name: 'Conductor', abstract: 1 },
    { name: 'Colaborador', abstract: 1 },
  ],
});
