import { nativePlugin } from './native-host';

/** Lets a phone end the session by itself when the application is swept away. */
export interface CloseSessionOptions {
  enabled: boolean;
  url?: string;
  authorization?: string;
  reason: 'authenticationChanged' | 'silentlyRefreshedToken';
}

export const CloseSession = {
  async configure(options: CloseSessionOptions): Promise<void> {
    await nativePlugin<typeof CloseSession>('CloseSession')?.configure?.(options);
  },
};
