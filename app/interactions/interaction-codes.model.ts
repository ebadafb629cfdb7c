/** What the numbers of conversations mean. */

export enum InteractionProviderType {
  WhatsApp = 1,
  Telegram,
  VoiceIp,
}

/** The words under which a fleet holds the settings of each channel. */
export enum InteractionProviderName {
  WhatsApp = 'whatsApp',
  VoiceIp = 'voiceIp',
  Telegram = 'telegram',
}

export enum InteractionChannelType {
  WhatsAppChat = 1,
  TelegramChat,
  ClientTroncalCall,
  ClientAppCall,
  FlotaAppCall,
}

export enum InteractionMode {
  Manual = 1,
  Assistida,
  Automatica,
}

/** Who speaks. */
export enum InteractionMessageOrigin {
  /** The person on the other side. */
  Cliente = 1,
  /** The virtual assistant. */
  IA,
  /** The fleet: an operator, or the channel's own account. */
  Proveedor,
  Sistema,
  /** The telephone menu. */
  IVR,
}

export enum InteractionMessageKind {
  Text = 1,
  Media,
  Location,
  Voice,
  Document,
  Sticker,
  Poll,
  Buttons,
  /** A step of a call. */
  Event,
}

export enum InteractionMessageDeliveryStatus {
  Prepared,
  Sent,
  Delivered,
  Read,
  Played,
  Failed,
  Uncertain,
}

/** Why something failed on a channel of conversations. */
export enum InteractionError {
  GatewayFailed = 1,
  NotProviderInstance,
  ProviderDisconnected,
  InvalidCredentials,
  PasswordRequired,
  InvalidPassword,
  MaximumNumberAttempts,
  Timeout,
  AccessDenied,
}
