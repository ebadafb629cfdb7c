import type { WhoIsCallingResult } from '@app/voice-ip/voice-ip.model';
import type { EntityRow } from '@core/entity/entity-schema';
import {
  type InteractionChannelType,
  InteractionError,
  type InteractionMessageDeliveryStatus,
  type InteractionMessageKind,
  type InteractionMessageOrigin,
  type InteractionMode,
  InteractionProviderType,
} from './interaction-codes.model';

export * from './interaction-codes.model';

/** What comes to a fleet by chat or telephone: sessions, their messages, and what their numbers mean. */

/** Somebody's record as it comes with a session. */
export interface InteractionPerson {
  idreg: number;
  nombre?: string | null;
  apellidos?: string | null;
  telefono?: string | null;
  idRole?: number;
  idAbstractRole?: number;
}

export interface InteractionSessionData {
  whoIsCalling?: WhoIsCallingResult | null;
  callerNumber?: string;
  /** Provider id of the operator who closed the session. */
  closedBy?: number;
}

/** A conversation by chat, or a call. */
export interface InteractionSession extends EntityRow {
  /** Of a call, the exchange's linked id: `<serverKey>:<externalId>` is the call that rings in the console. */
  externalId: string;
  providerType: InteractionProviderType;
  channelType: InteractionChannelType;
  idUser?: number | null;
  idPersona?: number | null;
  idEmpresa?: number | null;
  /** Of a call: "<cluster id>:<server id>". */
  serverKey?: string | null;
  idCallCenter?: number | null;
  idFlota?: number | null;
  /** The virtual assistant answers. */
  aiEnabled: boolean | 0 | 1;
  /** JSON text on the wire. */
  data?: InteractionSessionData | string | null;
  /** Empty while it is open. */
  closed?: string | null;
  /** In lists with a point and a number of its own behind, by which the clocks of sessions tick apart. */
  created?: string;
  user?: InteractionPerson | null;
  persona?: InteractionPerson | null;
  empresa?: { idreg: number; razonSocial?: string; telefono?: string | null; idFlota?: number | null } | null;
  flota?: { idreg: number; nombre: string } | null;
  /** The newest first. */
  interactionMessages?: InteractionMessage[];
}

export interface InteractionMessage extends EntityRow {
  idInteractionSession: number;
  externalId?: string | null;
  deliveryStatus?: InteractionMessageDeliveryStatus | null;
  sentAt?: string | null;
  receivedAt?: string | null;
  deliveredAt?: string | null;
  readAt?: string | null;
  playedAt?: string | null;
  /** The operator who wrote it. */
  idProveedor?: number | null;
  mode: InteractionMode;
  origin: InteractionMessageOrigin;
  kind: InteractionMessageKind;
  /** The text; of a step of a call, its type. */
  body?: string | null;
  /** Chat data or a call's event; JSON text on the wire. */
  data?: unknown;
  created?: string;
  updated?: string;
  interactionSession?: InteractionSession | null;
  proveedor?: { idreg: number; idUser: number; user?: InteractionPerson | null } | null;
}

export interface ChatInteractionMessageData {
  schemaVersion: 1;
  providerType: InteractionProviderType.WhatsApp | InteractionProviderType.Telegram;
  providerData?: { remoteJid?: string; remoteJidAlt?: string; chatId?: string | number } | null;
}

export function isChatInteractionMessageData(value: unknown): value is ChatInteractionMessageData {
  const { schemaVersion, providerType } = (value ?? {}) as Partial<ChatInteractionMessageData>;
  const { WhatsApp, Telegram } = InteractionProviderType;
  return schemaVersion === 1 && (providerType === WhatsApp || providerType === Telegram);
}

/** A record in either form: itself, or the JSON text of it. What can't be read is an empty one. */
export function parseInteractionData<T extends object = Record<string, unknown>>(data: unknown): T {
  if (!data) return {} as T;
  if (typeof data !== 'string') return data as T;
  try {
    return (JSON.parse(data) ?? {}) as T;
  } catch {
    return {} as T;
  }
}

/** A choice: what the back-end stores, the text or translation key for it, and its picture. */
export interface InteractionOption<Value = number> {
  value: Value;
  display: string;
  icon?: string;
}

export const interactionMessageOrigins: InteractionOption<InteractionMessageOrigin>[] = [
  { value: 1, display: 'interaction.messageOrigin.cliente', icon: 'assets/icon/avatar.svg' },
  { value: 2, display: 'interaction.messageOrigin.ia', icon: 'assets/icon/robot.svg' },
  { value: 3, display: 'interaction.messageOrigin.proveedor', icon: 'assets/icon/conductor.svg' },
  { value: 4, display: 'interaction.messageOrigin.sistema', icon: 'assets/icon/sistema.svg' },
  { value: 5, display: 'interaction.messageOrigin.ivr', icon: 'assets/icon/ivr.svg' },
];

/** Translation keys by code. */
export const InteractionErrorMessage: Readonly<Record<number, string | undefined>> = Object.fromEntries(
  Object.entries(InteractionError)
    .filter(([, code]) => typeof code === 'number')
    .map(([name, code]) => [code, `interaction.error.${name}`]),
);

export interface InteractionFailure {
  code?: number;
  /** For people, when the code has no text. */
  message?: string;
  /** For developers. */
  data?: unknown;
}
/** How the server answers what was sent on a channel: one of the two. */
export interface InteractionAnswer<Result = unknown> {
  success?: Result;
  failed?: InteractionFailure;
}

/** What to tell of a failure: a translation key, or the server's own words. */
export const interactionFailureText = (
  { code, message }: InteractionFailure,
  otherwise = 'common.unexpectedError',
) => InteractionErrorMessage[Number(code)] || message || otherwise;
