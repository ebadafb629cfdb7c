/*
 * Describes roles for the shared detail and list pages: the form, what is fetched, and how rows
 * are searched and filtered. Each listed row passes through `withAncestors`, which supplies the
 * `parents` text that the filter looks in.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import { type Role, withAncestors } from './role.model';

const PARENT = 'roles->parent{idParent}(-permissions)';

export const rolesSchema: EntitySchema<Role> = {
  name: { singular: 'role', plural: 'roles' },
  detail: {
    relations: PARENT,
    frm: new FormGroup({
      idreg: new FormControl(),
      idParent: new FormControl(),
      abstract: new FormControl(false),
      name: new FormControl('', Validators.required),
    }),
  },
  list: {
    headerTitle: 'generic.roles',
    fields: '-permissions',
    relations: PARENT,
    search: ['abstract', '=', 0],
    map: withAncestors,
    filter: {
      pipe: 'name,parents',
      filterBehavior: 'local',
      // The cast isn't checked, so a list page using this schema must have `mayBePicked`, or the
      // call throws.
      preFilter: (row, page) => (page as { mayBePicked(row: Role): boolean }).mayBePicked(row),
    },
  },
};
