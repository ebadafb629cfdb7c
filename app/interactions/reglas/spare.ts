/*
 * Finds the fleet that owns a called number, and reads that number from a step of the telephone
 * menu. Both reduce numbers with normalizePhoneNumber, so the second one's answer fits the first.
 */
import type { VoiceIpCluster, VoiceIpFlota } from '../exchange.model';
import { normalizePhoneNumber } from './voice-names';

// Nothing uses these at present.

export function resolveVoiceIpFlotaByCalledNumber(
  cluster: Partial<VoiceIpCluster> | null | undefined,
  calledNumber: unknown,
): VoiceIpFlota | undefined {
  // An empty number has to stop here, or it would match a fleet whose inbound numbers include an
  // empty one.
  const called = normalizePhoneNumber(calledNumber);
  if (!called) return undefined;
  return (cluster?.callCenters ?? [])
    .flatMap(({ flotas }) => flotas ?? [])
    .find(({ inboundNumbers }) => inboundNumbers?.some((number) => normalizePhoneNumber(number) === called));
}

const DIALLED = /^(?:(?:__)?FROM_DID|CDR\(did\))\s*=\s*(\+?[\d\s().-]+)$/i;

/** The number that was called, where a step of the telephone menu tells it. */
export function resolveVoiceIpCalledNumberFromIvrEvent(event: {
  type?: string;
  applicationData?: string;
  extension?: string;
}): string | undefined {
  // An inbound mark holds no number itself, so the extension supplies it.
  if (event?.type !== 'ivrApplicationEntered') return undefined;
  const told = String(event.applicationData ?? '');
  const isInbound = /^\s*__DIRECTION\s*=\s*INBOUND\s*$/i.test(told);
  const number = isInbound ? event.extension : DIALLED.exec(told)?.[1];
  return normalizePhoneNumber(number) || undefined;
}
