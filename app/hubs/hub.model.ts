import type { UserService } from '@core/auth/user.service';
import type { Entry } from '../shell/entry.model';

/**
 * One way from a hub to a page of the back office:
 * - `plain`: as it is
 * - `choose`: with a fleet, asked for when there is no default one
 * - `cliente`, `facturacion`: in the profile, for one of the clients that the user is, or with their billing data
 * - otherwise with the fleet that there is
 */
export interface HubEntry extends Entry {
  opens?: 'plain' | 'choose' | 'cliente' | 'facturacion';
  /** It leads to a record, not to a list. */
  detail?: boolean;
  /** Lines below the label. */
  notes?: readonly string[];
  /** It is there, and leads nowhere for this user. */
  disabled?: (user: UserService) => boolean;
  /** Means something on phones alone. */
  onPhones?: boolean;
}

export interface HubGroup {
  entries: readonly HubEntry[];
  when?: (user: UserService) => boolean | undefined;
}

/** An entry of a hub; its id is the address of its page, unless `route` says otherwise. */
export const hubEntry = (
  id: string,
  label: string,
  icon: string,
  options: Partial<HubEntry> = {},
): HubEntry => ({ id, label, icon, route: `/${id}`, ...options });
