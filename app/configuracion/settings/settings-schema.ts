import type { UntypedFormGroup } from '@angular/forms';
import type { EntityNames, EntitySchema } from '@core/entity/entity-schema';

/** Settings are one record that has no key: it is read and saved without one. */
export const settingsSchema = (name: EntityNames | string, frm: UntypedFormGroup): EntitySchema => ({
  name,
  detail: { id: () => undefined as never, frm },
});
