import {
  type ChatProviderEventName,
  type ChatProviderSnapshot,
  type ChatProviderStatus,
  isAuthFailureEvent,
  isChatProviderSnapshot,
  isCloseEventData,
  isRequirePairingCodeEvent,
  isRequireQrEvent,
  type RequirePairingCodeEvent,
  type RequireQrEvent,
} from '../chat-provider.model';
import { InteractionError, InteractionErrorMessage } from '../interaction.model';

/** What is known of a fleet's chat account. */
export interface ProviderState {
  /** It runs. */
  botActivated: boolean;
  /** It is linked, and messages pass. */
  isReady: boolean;
  /** It waits for the telephone to be linked. */
  isPairing: boolean;
  requireQr?: RequireQrEvent;
  requirePairing?: RequirePairingCodeEvent;
  /** Translation key or the server's words; false after something has worked. */
  failed?: string | false;
}

type Change = Partial<ProviderState>;

const ASKS_NOTHING = { requireQr: undefined, requirePairing: undefined };
/** Nothing is known until the account speaks again. */
export const FORGOTTEN: Change = { isReady: false, isPairing: false, ...ASKS_NOTHING };
export const STOPPED: Change = { ...FORGOTTEN, botActivated: false };

export const statusChange = (status?: ChatProviderStatus): Change => ({
  botActivated: status !== 'disconnected',
  isReady: status === 'ready',
  isPairing: status === 'pairing',
  failed: false,
});

/** How a channel words its failures; nothing leaves what stands there. */
export interface FailureWords {
  closed(data: unknown): string;
  refused(data: unknown): string | undefined;
}

const wordsOf = (code: unknown) => InteractionErrorMessage[Number(code)];
const { NotProviderInstance, ProviderDisconnected } = InteractionError;

export const WHATSAPP_WORDS: FailureWords = {
  closed: () => wordsOf(NotProviderInstance)!,
  refused: (data) => (isAuthFailureEvent(data) ? (wordsOf(data.code) ?? 'Unknown error') : undefined),
};
export const TELEGRAM_WORDS: FailureWords = {
  closed: (data) =>
    isCloseEventData(data)
      ? wordsOf(data.code) || data.data?.message || wordsOf(ProviderDisconnected)!
      : wordsOf(NotProviderInstance)!,
  refused: (data) =>
    isAuthFailureEvent(data) ? (wordsOf(data.code) ?? wordsOf(ProviderDisconnected)) : undefined,
};

/** What an event of the account changes; what has no meaning here changes nothing. */
export function providerChange(event: ChatProviderEventName, data: unknown, words: FailureWords): Change {
  const { status, provider } = (data ?? {}) as { status?: string; provider?: ChatProviderSnapshot };
  if (event === 'statusChanged' && isChatProviderSnapshot(provider)) {
    if (status === 'disconnected') return STOPPED;
    const last = provider.lastEvent;
    const replayed = last && last.event !== 'statusChanged' && providerChange(last.event, last.data, words);
    return { ...statusChange(provider.status), ...replayed };
  }
  const asks = {
    failed: false,
    botActivated: true,
    isReady: false,
    isPairing: true,
    ...ASKS_NOTHING,
  } as const;
  if (isRequirePairingCodeEvent(data)) return { ...asks, requirePairing: data };
  if (isRequireQrEvent(data)) return { ...asks, requireQr: data };
  if (event === 'ready') return { ...FORGOTTEN, failed: false, botActivated: true, isReady: true };
  if (event === 'closed') return { ...STOPPED, failed: words.closed(data) };
  if (event === 'authFailure') {
    const failed = words.refused(data);
    return { ...STOPPED, ...(failed && { failed }) };
  }
  return {};
}
