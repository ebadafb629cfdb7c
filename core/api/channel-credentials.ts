import { readJson } from '../util/json';

/** Columns in which a fleet keeps the settings of its chat accounts, as a record or as its JSON text. */
const CHANNELS = ['whatsApp', 'telegram'];

/**
 * The credentials of a fleet's chat accounts are for the page that sets them, not for everybody who signs in: of a
 * user's record only what says whether a channel is on remains.
 */
export function dropChannelCredentials<T>(record: T, seen = new Set<unknown>()): T {
  if (!record || typeof record !== 'object' || seen.has(record)) return record;
  seen.add(record);
  const members = record as Record<string, unknown>;
  for (const [name, value] of Object.entries(members)) {
    const settings = CHANNELS.includes(name) && readJson(value);
    if (settings && typeof settings === 'object') {
      const { auth: _auth, ...open } = settings as Record<string, unknown>;
      members[name] = open;
    } else dropChannelCredentials(value, seen);
  }
  return record;
}
