/*
 * Checks how `withAncestors` finds the top role and joins the names between it and the given one.
 */
import { type Role, withAncestors } from './role.model';

const role = (idreg: number, name: string, parent?: Role): Role => ({
  idreg,
  name,
  parent,
  idParent: parent ? Number(parent.idreg) : null,
  abstract: parent ? 0 : 1,
});
const top = role(3, 'Supervisor');
const room = role(11, 'Sala', top);

// In the last case "Sala" has an idParent but no joined parent, so the climb ends there: it serves
// as the abstract role and is also listed among the parents.
it.each([
  ['below the abstract one', room, 'Supervisor', ''],
  ['further down', role(13, 'Becario', role(12, 'Noche', room)), 'Supervisor', 'Sala → Noche'],
  [
    'as far as the answer goes',
    { ...role(12, 'Noche', room), parent: { ...room, parent: null } },
    'Sala',
    'Sala',
  ],
])('finds the branch of a role %s', (_, given, abstractRole, parents) => {
  const row = withAncestors(given);
  expect([row.abstractRole.name, row.parents]).toEqual([abstractRole, parents]);
});
