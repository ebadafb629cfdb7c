import { normalizeText } from '@core/util/text';
import {
  type InteractionSession,
  type InteractionSessionData,
  parseInteractionData,
} from '../interaction.model';

/** Telephone numbers, and the names that the exchanges give to extensions and queues. */

/** The digits alone, without the prefix of Spain. */
export function normalizePhoneNumber(value?: unknown): string {
  const digits = String(value ?? '').replace(/\D/g, '');
  return digits.replace(/^0034/, '').replace(/^34(?=\d{9}$)/, '');
}

/** The number from which somebody calls or writes; some channels have none. */
export function numberOf(session?: Pick<InteractionSession, 'data' | 'externalId'>): string | undefined {
  const { callerNumber } = parseInteractionData<InteractionSessionData>(session?.data);
  const [, writer] = /^(.+)@s\.whatsapp\.net$/.exec(session?.externalId ?? '') ?? [];
  return normalizePhoneNumber(callerNumber || writer) || undefined;
}

/** A name as an exchange can hold it: "Recepció Nord" is "Recepcio-Nord". */
export const normalizeVoiceIpExtensionName = (name?: unknown): string =>
  normalizeText(name)
    .replace(/[^A-Za-z0-9:-]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '');

/** "OPR:12-Nom-Cognom": the role, the user and the name of whoever has the extension. */
export function parseVoiceIpUserExtensionName(
  text?: unknown,
): { role: string; idUser: number; name: string } | undefined {
  const [, role, idUser, name] = /^([a-z]{3}):(\d+)-(.+)$/i.exec(String(text ?? '').trim()) ?? [];
  return role ? { role: role.toUpperCase(), idUser: Number(idUser), name } : undefined;
}

const QUEUE_KINDS: Readonly<Record<string, string | undefined>> = {
  D: 'callCenterDefault',
  W: 'callCenterEntry',
  F: 'flota',
  E: 'emergency',
  R: 'referidos',
};

/** "F:4-Centre": whose queue it is, and its name. */
export function parseVoiceIpQueueExtensionName(
  text?: unknown,
): { kind: string; id: number; name: string } | undefined {
  const [, letter, id, name] = /^([a-z]):(\d+)-(.+)$/i.exec(String(text ?? '').trim()) ?? [];
  const kind = letter && QUEUE_KINDS[letter.toUpperCase()];
  return kind ? { kind, id: Number(id), name } : undefined;
}
