import type { Query } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';

/** What the caller holds: `12:7` (blob 12 at version 7), `mapsSettings` (wanted), `4:2:9` (with the blob's version). */
interface Held {
  name: string;
  versions: number[];
}

const parse = (text: string): Held[] =>
  text
    .split(',')
    .filter(Boolean)
    .map((entry) => {
      const [name, ...versions] = entry.split(':');
      return { name, versions: versions.map(Number) };
    });

const isCalled = ({ name }: Held, row: Row) => name === String(row['idreg']) || name === row['key'];

/**
 * The blobs and settings that a request asks for with its version parameters: all of them for an empty one,
 * else those named that are newer than what the caller holds. Blobs that are gone are told as deleted.
 */
export function versionedRecords(store: Store, query: Query, idUser: number | undefined): Values {
  const answer: Values = {};
  const blobs = store.table('blobs').all();
  if (query['blobs'] !== undefined) {
    const held = parse(query['blobs']);
    const shared = blobs.filter((blob) => !blob['perUser']);
    const changed = shared.filter((blob) => {
      const own = held.find((one) => isCalled(one, blob));
      return held.length === 0 || (own && !(own.versions[0] >= Number(blob['version'])));
    });
    const gone = held.filter((one) => one.versions.length && !shared.some((blob) => isCalled(one, blob)));
    answer['blobs'] = [
      ...changed.map(({ idreg, key, version, value }) => ({ idreg, key, version, value })),
      ...gone.map(({ name }) => ({ deleted: Number(name) || name })),
    ];
  }
  if (query['userSettings'] !== undefined && idUser !== undefined) {
    const held = parse(query['userSettings']);
    answer['userSettings'] = blobs
      .filter((blob) => blob['perUser'])
      .filter((blob) => {
        if (!held.length) return true;
        const own = held.find((one) => isCalled(one, blob));
        if (!own) return false;
        const [version, blobVersion] = [...own.versions].reverse();
        return !(version >= settingOf(store, blob, idUser).version) || blobVersion < Number(blob['version']);
      })
      .map((blob) => settingOf(store, blob, idUser));
  }
  return answer;
}

export interface UserSetting extends Values {
  version: number;
}

/** A user's own settings of a list, or those that everybody starts with. */
export function settingOf(store: Store, blob: Row, idUser: number): UserSetting {
  const own = store
    .table('userSettings')
    .by('idUser', idUser)
    .find((row) => row['key'] === blob['key']);
  const { version, value } = own ?? { version: 1, value: blob['value'] };
  return { idBlob: blob.idreg, idUser, key: blob['key'], version: Number(version), value };
}
