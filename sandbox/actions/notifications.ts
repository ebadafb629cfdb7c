import { action } from '../engine/action.ts';
import { timestamp } from '../engine/store.ts';

/** The marked rows come back on the channel, like those that another device marks. */
export const markAllAsAttended = action('GET markAllAsAttended', ({ store, user }) => {
  const notified = store.table('notified');
  const now = timestamp();
  for (const { idNotified } of store.table('notifiedUsers').by('idUser', user?.idreg)) {
    const row = notified.get(idNotified);
    if (row && !row['attended']) notified.change(row.idreg, { attended: now, idAttended: user?.idreg });
  }
  return {};
});
