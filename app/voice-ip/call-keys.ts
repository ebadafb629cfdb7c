import type { VoiceIpSession } from './voice-ip-session';

/** The calls of a console, as keys need them. */
interface CallsInHand {
  /** The call that one is in or is placing, or was in last; none once that has ended. */
  readonly current?: VoiceIpSession;
  /** Who waits for an answer, the first to ring first. */
  readonly ringing: readonly VoiceIpSession[];
  /** Who was asked to wait, the longest first. */
  readonly held: readonly VoiceIpSession[];
  answer(session: VoiceIpSession): unknown;
  toggleHold(session: VoiceIpSession): void;
}

/** What a key does with the call that whoever presses it thinks of; nothing where that could be another one. */
export function actionOf(
  { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>,
  calls: CallsInHand,
): (() => unknown) | undefined {
  const { current, ringing, held } = calls;
  const spoken = current?.isEstablished ? current : undefined;
  if (key === 'F8' && shiftKey) {
    const meant = current ?? (held.length ? undefined : ringing[0]);
    return meant && (() => meant.endCall());
  }
  if (shiftKey) return undefined;
  if (key === 'F8' && ringing.length) return () => calls.answer(ringing[0]);
  if (key === 'F2' && spoken) return () => spoken.toggleMute();
  const other = current ? spoken : held[0];
  return key === 'F9' && other ? () => calls.toggleHold(other) : undefined;
}
