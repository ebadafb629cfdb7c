/*
 * Schedules local notices, through the native plugin where there is one and otherwise with timers
 * in the page. There, schedule starts a timer for each notice; when it fires, show takes the
 * notice off the pending map, tells the listeners and displays it, and a click reaches them as a
 * second event. Both maps belong to the module, so its callers share one schedule and one set of
 * listeners.
 */
import { AppConfig } from '../../config/app-config';
import { OrvalenDesktopShell } from '../desktop-shell';
import { ListenerHandle, nativePlugin } from '../native-host';

/** One entry of the system's schedule of notices. */
interface ScheduledNotice {
  id: number;
  title: string;
  body: string;
  schedule: { at: Date };
  sound: string;
  actionTypeId: string;
  extra: unknown;
}

export interface NoticeEvent {
  notification: ScheduledNotice;
}

type NoticeEventName = 'localNotificationReceived' | 'localNotificationActionPerformed';

interface LocalNotificationsSide {
  schedule(options: { notifications: ScheduledNotice[] }): Promise<unknown>;
  getPending(): Promise<{ notifications: { id: number }[] }>;
  cancel(options: { notifications: { id: number }[] }): Promise<void>;
  requestPermissions(): Promise<{ display: string }>;
  checkPermissions(): Promise<{ display: string }>;
  addListener(event: NoticeEventName, handler: (event: NoticeEvent) => void): Promise<ListenerHandle>;
  removeAllListeners(): Promise<void>;
}

export function localNotifications(): LocalNotificationsSide {
  return (
    (nativePlugin<LocalNotificationsSide>('LocalNotifications') as LocalNotificationsSide) ?? pageNotices
  );
}

/**
 * Running timers by notice id; an entry leaves when its notice is shown or cancelled.
 */
const pending = new Map<number, ReturnType<typeof setTimeout>>();
/**
 * Keyed by the handle given out, so a handler registered twice has two entries that are removed
 * separately.
 */
const listeners = new Map<object, { event: NoticeEventName; handler: (event: NoticeEvent) => void }>();

function announce(event: NoticeEventName, notification: ScheduledNotice) {
  // Goes through a copy, so a handler that adds or removes listeners affects only later
  // announcements.
  for (const listener of [...listeners.values()]) {
    if (listener.event === event) listener.handler({ notification });
  }
}

/** Shows a notice through the desktop window, which has the right to, or else through the browser. */
async function show(notice: ScheduledNotice) {
  // From here on cancel can't hold the notice back, and getPending no longer lists it.
  pending.delete(notice.id);
  // Listeners hear of the notice even where missing permission keeps it off the screen.
  announce('localNotificationReceived', notice);
  const clicked = () => announce('localNotificationActionPerformed', notice);
  if (globalThis.desktopPlatform) {
    const answer = await OrvalenDesktopShell.showNotification({
      package: AppConfig.app?.package ?? '',
      title: notice.title,
      message: notice.body,
      nu: { id: notice.id },
    });
    if (answer) clicked();
  } else if ('Notification' in globalThis && Notification.permission === 'granted') {
    // The tag makes a notice replace one of the same id that is still displayed.
    const shown = new Notification(notice.title, { body: notice.body, tag: String(notice.id) });
    shown.addEventListener('click', () => {
      window.focus();
      clicked();
    });
  }
}

/** A schedule that lives as long as the page. */
const pageNotices: LocalNotificationsSide = {
  async schedule({ notifications }) {
    for (const notice of notifications) {
      // Scheduling an id again replaces its timer; without this the notice would appear twice.
      clearTimeout(pending.get(notice.id));
      // A time 5 seconds past gives max(0, -5000) = 0, so the notice comes at once.
      const delay = Math.max(0, notice.schedule.at.getTime() - Date.now());
      // Nobody awaits a timer's work, so a failure is caught and logged here.
      const timer = setTimeout(() => void show(notice).catch((error) => console.error(error)), delay);
      pending.set(notice.id, timer);
    }
  },
  getPending: async () => ({ notifications: [...pending.keys()].map((id) => ({ id })) }),
  async cancel({ notifications }) {
    for (const { id } of notifications) {
      clearTimeout(pending.get(id));
      pending.delete(id);
    }
  },
  async requestPermissions() {
    if (globalThis.desktopPlatform) return { display: 'granted' };
    return { display: 'Notification' in globalThis ? await Notification.requestPermission() : 'denied' };
  },
  async checkPermissions() {
    if (globalThis.desktopPlatform) return { display: 'granted' };
    const state = 'Notification' in globalThis ? Notification.permission : 'denied';
    // The browser's "default" means undecided and becomes "prompt"; "granted" and "denied" pass
    // unchanged.
    return { display: state === 'default' ? 'prompt' : state };
  },
  async addListener(event, handler) {
    const handle = { remove: () => listeners.delete(handle) };
    listeners.set(handle, { event, handler });
    return handle;
  },
  removeAllListeners: async () => listeners.clear(),
};
