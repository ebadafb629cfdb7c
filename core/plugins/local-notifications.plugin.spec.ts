import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { LocalNotificationsPlugin } from './local-notifications.plugin';

const open = () => {
  TestBed.configureTestingModule({ providers: [provideCore()] });
  return TestBed.inject(LocalNotificationsPlugin);
};

describe('LocalNotificationsPlugin', () => {
  beforeEach(() => vi.useFakeTimers({ now: 1000 }));
  afterEach(() => {
    vi.useRealTimers();
    leavePlatform();
  });

  it('shows a notice in the desktop window when its time comes, unless it was cancelled', async () => {
    const showNotification = vi.fn(async ({ nu }: { nu: object }) => nu);
    standOn('desktop', { OrvalenDesktopShell: { showNotification } });
    const notices = open();
    await vi.advanceTimersByTimeAsync(0);
    const clicked: number[] = [];
    await notices.addListenerlocalNotificationActionPerformed((event) => clicked.push(event.notification.id));

    await notices.push({ idNotification: 1, title: 'Servicio', message: 'Nuevo' });
    await notices.push({ idNotification: 2, title: 'Sesión', schedule: new Date(86_401_000) });
    await vi.advanceTimersByTimeAsync(499);
    expect(showNotification).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(showNotification).toHaveBeenCalledWith(
      expect.objectContaining({ title: 'Servicio', message: 'Nuevo' }),
    );
    expect(clicked).toEqual([1]);
    await notices.cancelAllLocalNotifications();
    await vi.advanceTimersByTimeAsync(86_400_000);
    expect(showNotification).toHaveBeenCalledTimes(1);
  });

  it.each([
    ['android', '/android_asset/public/assets/audio/a.mp3'],
    ['ios', './public/assets/audio/a.mp3'],
  ] as const)('hands %s the whole notice, the sound by its path', async (platform, sound) => {
    const schedule = vi.fn(async () => undefined);
    standOn(platform, { LocalNotifications: { schedule, addListener: async () => undefined } });
    await open().push({ idNotification: 5, title: 'Hola', sound: 'a.mp3' });
    const notice = {
      id: 5,
      title: 'Hola',
      body: '',
      sound,
      schedule: { at: new Date(1500) },
      actionTypeId: '',
      extra: null,
    };
    expect(schedule).toHaveBeenCalledWith({ notifications: [notice] });
  });
});
