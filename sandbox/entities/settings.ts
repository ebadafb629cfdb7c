import { entity } from '../engine/entity.ts';

/** Versioned records kept on every device; those marked `perUser` each user may change for themselves. */
export const blobs = entity({
  plural: 'blobs',
  singular: 'blob',
  internal: true,
  columns: { key: '', version: 1, perUser: 0, value: null },
  rows: () => [
    { key: 'paymentsSettings', value: { currency: { code: 'EUR', display: 'symbol', digitsInfo: '1.2-2' } } },
    { key: 'notificationsSettings', value: { audit: { itemsPerPage: 100 }, toastDuration: 5000 } },
  ],
});

export const userSettings = entity({
  plural: 'userSettings',
  singular: 'userSetting',
  internal: true,
  columns: { idBlob: null, idUser: null, key: '', version: 1, value: null },
});
