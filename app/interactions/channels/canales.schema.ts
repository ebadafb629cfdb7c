import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';

/** How a fleet's chat account is set. Flags are true and false, or 1 and 0. */
export interface ChatProviderSettings {
  /** The back-end runs the account. */
  enabled: boolean | 0 | 1;
  /** The virtual assistant answers by itself. */
  aiEnabled: boolean | 0 | 1;
  /** Of Telegram alone: the application's credentials, once somebody has signed in with them. */
  auth?: { apiId?: string | number | null; apiHash?: string | null };
}

export type Canal = 'whatsApp' | 'telegram';

/** A fleet with the settings of one channel; JSON text on the wire. */
export interface FlotaCanal extends EntityRow {
  nombre?: string;
  whatsApp?: ChatProviderSettings | string | null;
  telegram?: ChatProviderSettings | string | null;
}

const flags = () => ({ enabled: new FormControl(false), aiEnabled: new FormControl(true) });

const canalSchema = (name: Canal, headerTitle: string, settings: FormGroup): EntitySchema<FlotaCanal> => ({
  name: { singular: name, plural: name },
  backend: { singular: 'flota', plural: 'flotas' },
  detail: {
    headerTitle,
    navigateBackOnSave: false,
    fields: `idreg,nombre,${name}`,
    joining: { within: { [name]: { within: { auth: { whole: [['apiId', 'apiHash']] } } } } },
    frm: new FormGroup({ idreg: new FormControl(), [name]: settings }),
  },
});

export const whatsAppSchema = canalSchema('whatsApp', 'interaction.whatsApp', new FormGroup(flags()));

export const telegramSchema = canalSchema(
  'telegram',
  'telegram.detailTitle',
  new FormGroup({
    ...flags(),
    auth: new FormGroup({
      apiId: new FormControl(null, Validators.required),
      apiHash: new FormControl('', Validators.required),
    }),
  }),
);
