import type { ApiUser } from '@core/api/api-user';
import type { UserService } from '@core/auth/user.service';
import {
  type InteractionMessage,
  InteractionMessageKind,
  InteractionMessageOrigin,
  InteractionMode,
  type InteractionPerson,
  InteractionProviderType,
  type InteractionSession,
  type InteractionSessionData,
  parseInteractionData,
} from '../interaction.model';

type Operator = Pick<UserService, 'instant' | 'proveedor' | 'flota'>;

const { WhatsApp, Telegram, VoiceIp } = InteractionProviderType;
const COLUMNS: Readonly<Record<number, string | undefined>> = {
  [WhatsApp]: 'whatsApp',
  [Telegram]: 'telegram',
  [VoiceIp]: 'voiceIp',
};

/**
 * Whether the conversation's channel is on, as far as this user knows: of their own fleet. Of another one, and for who
 * has none, the back-end decides.
 */
export function isChannelOn(session: InteractionSession, { flota }: Pick<Operator, 'flota'>): boolean {
  if (!flota || (session.idFlota && Number(flota.idreg) !== Number(session.idFlota))) return true;
  const settings = flota[COLUMNS[session.providerType] ?? ''];
  return !!parseInteractionData<{ enabled?: unknown }>(settings).enabled;
}

/** An operator's text as the channel takes it; nothing from who has no record under which it could be stored. */
export function outgoingText(
  session: InteractionSession,
  body: string,
  { instant, proveedor }: Operator,
): (Omit<InteractionMessage, 'idreg'> & { idreg: 'new' }) | undefined {
  if (!instant || !proveedor) return undefined;
  const { idreg, idRole, idAbstractRole, nombre, apellidos, telefono } = instant as ApiUser &
    Required<InteractionPerson>;
  // The list's own additions are nobody else's business.
  const { created: _created, interactionMessages: _messages, ...interactionSession } = session;
  return {
    idreg: 'new',
    idInteractionSession: Number(session.idreg),
    interactionSession,
    kind: InteractionMessageKind.Text,
    mode: InteractionMode.Manual,
    origin: InteractionMessageOrigin.Proveedor,
    body,
    data: null,
    idProveedor: proveedor.idreg,
    proveedor: {
      idreg: proveedor.idreg,
      idUser: idreg,
      user: { idreg, idRole, idAbstractRole, nombre, apellidos, telefono },
    },
  };
}

/** What stays of a session's data when somebody closes it: all but who was calling, and who has closed it. */
export function closingData(session: InteractionSession, closedBy: number): string {
  const { whoIsCalling: _who, ...data } = parseInteractionData<InteractionSessionData>(session.data);
  return JSON.stringify({ ...data, closedBy });
}
