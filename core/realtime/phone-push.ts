import { nativePlugin } from '../plugins/native-host';

export interface AndroidChannel {
  id: string;
  name: string;
  sound?: string;
  importance?: number;
  visibility?: number;
  vibration?: boolean;
}

export interface PushMessage {
  title: string;
  /** JSON text with `idNotification`. */
  data: { payload: string };
}

interface PushSide {
  checkPermissions(): Promise<{ receive: string }>;
  requestPermissions(): Promise<{ receive: string }>;
  register(): Promise<void>;
  addListener(event: 'registration', handler: (registration: { value: string }) => void): unknown;
  addListener(event: 'pushNotificationReceived', handler: (message: PushMessage) => void): unknown;
  createChannel(channel: AndroidChannel): Promise<void>;
  deleteChannel(channel: { id: string }): Promise<void>;
  listChannels(): Promise<{ channels: AndroidChannel[] }>;
}

/** The phone's push service; there is none elsewhere. */
export const phonePush = () => nativePlugin<PushSide>('PushNotifications');

/** Apple's registration has to be exchanged for a token that the back-end can write to. */
export async function appleToken(): Promise<string | undefined> {
  const messaging = nativePlugin<{ getToken(): Promise<{ token: string }> }>('PushMessaging');
  return (await messaging?.getToken?.())?.token;
}
