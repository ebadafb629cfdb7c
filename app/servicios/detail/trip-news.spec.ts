/*
 * Runs each notification type through TripNews with stand-alone fakes that write their calls to a
 * log. Every case goes through four steps on the same instance: first arrival, arrival under
 * another page, return to the trip, and arrival while a form is being edited.
 */
import type { CachedNotification } from '@core/realtime/notification-data';
import type { NotificationsService } from '@core/realtime/notifications.service';
import type { ServiciosService } from '../servicios.service';
import { TripNews } from './trip-news';

/**
 * Every notification is mandatory and carries empty data, so executeMandatory is expected wherever
 * a page opens.
 */
const news = (idNotificationType: number) =>
  ({
    notified: { mandatory: true, notification: { idNotificationType, data: {} } },
  }) as unknown as CachedNotification;

/** What a notification of the trip does, by its type and the page that minds the trip already. */
const CASES: [type: number, open: string, done: string, doneBelow: string][] = [
  [2, '', '', ''],
  [5, '', 'toast', 'toast'],
  [6, '', 'mandatory, open ofertas', 'toast'],
  [6, 'ofertas', '', ''],
  [15, 'pagar', 'mandatory, open tracking', ''],
  [23, '', 'mandatory, open pagar', 'toast'],
  [24, '', 'alert, attended', 'toast'],
  [24, 'pagar', '', ''],
  [27, '', 'scroll, toast', 'toast'],
  [30, '', 'toast', 'toast'],
];

it.each(CASES)('a notification of type %i with "%s" open: %s', async (type, open, done, doneBelow) => {
  const log: string[] = [];
  const say =
    (text: string) =>
    (more?: unknown): Promise<boolean> => {
      // Only a string argument is logged, so opening a page gives "open ofertas" while a toast of
      // a notification gives just "toast".
      log.push(typeof more === 'string' ? `${text} ${more}` : text);
      return Promise.resolve(true);
    };
  // Type 15 with pagar open shows the difference: executeNotification asks only about tracking and
  // opens it, while tellBelow keeps quiet for any of the three pages.
  const servicios = {
    activeOfertasListPage: () => open === 'ofertas',
    activeTrackingServicioPage: () => open === 'tracking',
    activePagarServicioPage: () => open === 'pagar',
    translate: { instant: (key: string) => key },
  } as unknown as ServiciosService;
  const push = {
    executeMandatory: say('mandatory'),
    markAsAttended: say('attended'),
    isEditing: false,
    executeQueue: say('later'),
    // Declining the toast ends the reaction after executeQueue, hence the lone "later" below.
    toastNotification: () => Promise.resolve(false),
  };
  const trip = new TripNews(servicios, push as unknown as NotificationsService, () => 70, {
    toast: say('toast'),
    showAlert: say('alert'),
    open: say('open'),
    scrollToBottom: say('scroll'),
  });
  await trip.executeNotification(news(type), false);
  // splice empties the log, so each step is compared by itself.
  expect(log.splice(0).join(', ')).toBe(done);
  await trip.tellBelow(news(type));
  expect(log.splice(0).join(', ')).toBe(doneBelow);
  // Whoever comes back to the trip has been there.
  await trip.executeNotification(news(type), true);
  expect(log.splice(0).join()).not.toContain('open');
  // Over a form with unsaved changes nothing opens by itself.
  push.isEditing = true;
  await trip.executeNotification(news(type), false);
  expect(log.splice(0).join()).toBe(done.includes('open') ? 'later' : done.replaceAll(', ', ','));
});
