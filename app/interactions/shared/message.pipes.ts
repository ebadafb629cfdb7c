/*
 * Turns a message into what a conversation shows of it: text, icon, speaker, side, time and
 * delivery mark. Most of this depends on the origin, for which small tables hold the class names
 * and titles. The text is the delicate part, since it is returned as HTML: chat text is escaped
 * whole, while steps of a call are told through dictionary texts with escaped values. The text and
 * the side also look at the message above, so those pipes need the shown list and the index.
 */
import { inject, Pipe, type PipeTransform } from '@angular/core';
import { humanDuration } from '@core/localization/human-duration';
import { escapeHtml } from '@core/util/html';
import { fullName } from '@core/util/text';
import { TranslateService } from '@ngx-translate/core';
import {
  type ChatInteractionMessageData,
  type InteractionMessage,
  InteractionMessageDeliveryStatus,
  InteractionMessageKind,
  InteractionMessageOrigin,
  interactionMessageOrigins,
  InteractionProviderType,
  type InteractionSessionData,
  isChatInteractionMessageData,
  parseInteractionData,
} from '../interaction.model';
import { isVoiceIpCallEvent, type VoiceIpCallEvent } from '../exchange.model';
import { InteractionsService } from '../interactions.service';
import { callEventOf } from '../reglas/call-story';

/** What a conversation shows of each of its messages. */

const { WhatsApp, Telegram, VoiceIp } = InteractionProviderType;
const { Cliente, IA, Proveedor, Sistema, IVR } = InteractionMessageOrigin;

/** Pictures in a text: the sheet of the conversation knows them. */
const icon = (name: string) => `<i class="said-icon said-${name}"></i> `;
/**
 * Digit pressed in the language menu, and the flag that belongs to it.
 */
const FLAGS: Readonly<Record<string, string | undefined>> = { 1: 'es', 2: 'ca' };
/** The recording that asks for a language. */
const LANGUAGE_MENU = 'Atendido';
/**
 * A text that ends in a closed list already breaks the line, so no <br> is needed after it.
 */
const ENDS_ITEM = /<\/(li|ul)>\s*$/;

/**
 * The text of a message as HTML. Only the dictionary's texts are markup; whatever was written or told by an exchange is
 * escaped.
 */
@Pipe({ name: 'interactionMessageBody' })
export class InteractionMessageBodyPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);
  private readonly interactions = inject(InteractionsService);

  transform(
    message: InteractionMessage,
    providerType?: InteractionProviderType,
    shown: readonly InteractionMessage[] = [],
    index = 0,
  ): string {
    const { body } = message;
    if (typeof body !== 'string') return '';
    const data = parseInteractionData(message.data);
    // At index 0 there is no message above, and undefined is passed. A call message whose data
    // can't be recognised falls through and is shown as plain text.
    if (providerType === VoiceIp && isVoiceIpCallEvent(data)) return this.tell(body, data, shown[index - 1]);
    // Escaping comes first, or the <br> tags would be escaped too. The pair \r\n is tried before
    // its single characters, so it gives one break and not two.
    return escapeHtml(body).replace(/\r\n|\r|\n/g, '<br>');
  }

  private tell(type: string, { event, serverId }: VoiceIpCallEvent, above?: InteractionMessage): string {
    // A name told as front-desk is shown as front desk. An empty name counts as missing.
    const memberName = event.memberName?.replaceAll('-', ' ') || '(unknown)';
    switch (type) {
      case 'ivrApplicationEntered':
        // Texts A and B become A<br>B. If A ends in </ul>, B follows directly, and the first text
        // never gets a break before it.
        return this.recordings(event.applicationData).reduce(
          (all, text) => `${all}${all && !ENDS_ITEM.test(all) ? '<br>' : ''}${text}`,
          '',
        );
      case 'ivrDigitReceived': {
        // A 1 means Spanish only if the message right above played the language menu; after any
        // other recording the digit is shown without a flag.
        const flag = this.asksForLanguage(above) && FLAGS[event.digit ?? ''];
        const picture = flag ? ` <img src="assets/flags/${flag}.svg" alt="">` : '';
        return `${icon('keypad')}<b>${escapeHtml(event.digit)}</b>${picture}`;
      }
      case 'callQueued': {
        const state = this.interactions.resolveQueueName(serverId, event.queue)?.queue;
        // The name told by the event comes first, then the name of the queue as it is known here,
        // then its number.
        const queue = event.queue?.name || state?.name || state?.number || this.text('common.unknown');
        return this.text('interaction.event.callQueued', { queue });
      }
      case 'agentOfferStarted':
        return icon('bell') + this.text('interaction.event.agentOfferStarted', { memberName });
      case 'agentConnected':
        return icon('accepted') + this.text('interaction.event.agentConnected', { memberName });
      case 'callAbandoned':
        return (
          icon('missed') +
          this.text('interaction.event.callAbandoned', { waitSeconds: this.span(event.waitSeconds) })
        );
      case 'agentConversationEnded':
        return this.text('interaction.event.agentConversationEnded', {
          talkSeconds: this.span(event.talkSeconds),
        });
      case 'callLegEnded':
        return this.text('interaction.event.callLegEnded');
      // Steps without a text of their own are left blank; the raw type isn't shown.
      default:
        return '';
    }
  }

  private recordings(applicationData?: string): string[] {
    // One application entry may stand for several recordings, and each gives a text of its own.
    return this.interactions
      .resolveIvrApplicationMessages(applicationData)
      .map((name) =>
        this.text(`interaction.ivr.${name}`, this.interactions.resolveIvrApplicationEnteredParams(name)),
      );
  }

  private asksForLanguage(message?: InteractionMessage): boolean {
    const { type, applicationData } = callEventOf(message)?.event ?? {};
    const played = this.interactions.resolveIvrApplicationMessages(applicationData);
    return type === 'ivrApplicationEntered' && played.includes(LANGUAGE_MENU);
  }

  private span(seconds?: number): string {
    // A missing span counts as zero, but one that isn't a finite number is unknown. So 45 gives
    // '45 s', and from 60 on humanDuration() takes over.
    if (seconds === undefined || seconds === null) return humanDuration(0);
    if (!Number.isFinite(seconds)) return this.text('common.unknown');
    return seconds < 60 ? `${seconds} s` : humanDuration(seconds);
  }

  /** A text of the dictionary, which may be markup, around values that aren't. */
  private text(key: string, values: Record<string, string> = {}): string {
    // The values are escaped before they are put in, because afterwards they couldn't be told
    // apart from the markup of the dictionary.
    const safe = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeHtml(value)]));
    // instant() hands back the key itself when it has no text for it, and an object when the key
    // names a group of texts. Both cases end in the escaped key.
    const text: unknown = this.translate.instant(key, safe);
    // Part of the key may come from an exchange.
    return typeof text === 'string' && text !== key ? text : escapeHtml(key);
  }
}

@Pipe({ name: 'interactionMessageIcon' })
export class InteractionMessageIconPipe implements PipeTransform {
  transform({ origin, interactionSession }: InteractionMessage): string {
    // A customer who is also a user of the application gets the icon of the origin table instead
    // of the plain person.
    if (origin === Cliente && !interactionSession?.idUser) return 'person';
    return interactionMessageOrigins.find(({ value }) => value === origin)?.icon ?? 'help-circle-outline';
  }
}

const BUSINESS: Readonly<Record<number, string | undefined>> = {
  [WhatsApp]: 'WhatsApp Business',
  [Telegram]: 'Telegram Business',
};

/** Who speaks. */
@Pipe({ name: 'interactionMessageTitle' })
export class InteractionMessageTitlePipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform({ origin, idProveedor, proveedor, interactionSession }: InteractionMessage): string {
    if (origin === IA) return this.translate.instant('interaction.assistentAI.title') as string;
    if (origin === IVR) return 'IVR';
    if (origin === Sistema) return 'Sistema';
    if (origin === Proveedor) {
      // With an idProveedor a person has written, and that person is named. Without one the
      // message came from the business account itself, named after its channel.
      if (idProveedor) return fullName(proveedor?.user);
      return BUSINESS[interactionSession?.providerType ?? 0] ?? 'Unknown';
    }
    // A user goes before a persona. Where neither is known, a call can still show its number, but
    // a chat can't.
    const person = interactionSession?.user ?? interactionSession?.persona;
    if (person) return fullName(person);
    const { callerNumber } = parseInteractionData<InteractionSessionData>(interactionSession?.data);
    const isCall = interactionSession?.providerType === VoiceIp;
    return (isCall && callerNumber) || (this.translate.instant('common.unknown') as string);
  }
}

const CLASSES: Readonly<Record<number, string | undefined>> = {
  [Cliente]: 'msg-cliente',
  [IA]: 'msg-interaction-ai-flow',
  [Proveedor]: 'msg-proveedor',
  [Sistema]: 'msg-sistema',
  [IVR]: 'msg-ivr',
};

/** On which side a message stands, and whether somebody else has spoken before it. */
@Pipe({ name: 'interactionMessageCss' })
export class InteractionMessageCssPipe implements PipeTransform {
  transform(
    { origin, idProveedor }: InteractionMessage,
    shown: readonly InteractionMessage[],
    index: number,
  ): Record<string, boolean> {
    const css = CLASSES[origin];
    if (!css) return {};
    const above = shown[index - 1] as InteractionMessage | undefined;
    // Null and undefined both mean nobody in particular, so they are made equal before comparing.
    // Two messages of the same origin but different proveedores count as a change.
    const changed =
      !above || above.origin !== origin || (above.idProveedor ?? null) !== (idProveedor ?? null);
    // The key changed is left out when it doesn't apply, as spreading false adds nothing.
    return { [css]: true, ...(changed && { changed }) };
  }
}

/**
 * A numeric enum also holds its reverse entries, from number to name. The filter drops those,
 * leaving lower-case names that lead to numbers.
 */
const KINDS = new Map(
  Object.entries(InteractionMessageKind)
    .filter(([, kind]) => typeof kind === 'number')
    .map(([name, kind]) => [name.toLowerCase(), kind]),
);

@Pipe({ name: 'interactionMessageKind' })
export class InteractionMessageKindPipe implements PipeTransform {
  transform({ kind }: InteractionMessage, name: string): boolean {
    // A misspelt name in a template would otherwise just be false and hide its part of the message
    // without a word.
    if (!KINDS.has(name)) throw new Error(`MessageKind '${name}' not implemented yet`);
    return kind === KINDS.get(name);
  }
}

@Pipe({ name: 'interactionMessageTime' })
export class InteractionMessageTimePipe implements PipeTransform {
  transform({ updated }: InteractionMessage): string {
    // In a time written as YYYY-MM-DD HH:MM:SS, the characters 11 to 15 are HH:MM. The text is cut
    // as it stands, with no shift of time zone.
    return (updated ?? '').slice(11, 16);
  }
}

export interface DeliveryMark {
  icon: string;
  cssClass: string;
  label: string;
}

const mark = (icon: string, state: string, label: string): DeliveryMark => ({
  icon: `assets/icon/${icon}.svg`,
  cssClass: `delivery-${state}`,
  label,
});
/**
 * Played shares this mark, since a message that was played has been read as well.
 */
const READ = mark('checkmark-done', 'read', 'Llegit');
const { Read, Played, Delivered, Sent } = InteractionMessageDeliveryStatus;
const MARKS: Readonly<Record<number, DeliveryMark | undefined>> = {
  [Read]: READ,
  [Played]: READ,
  [Delivered]: mark('checkmark-done', 'delivered', 'Lliurat'),
  [Sent]: mark('checkmark', 'sent', 'Enviat'),
};

/** In a group nobody can say who has read a message. */
function isOfGroup(data: unknown): boolean {
  const chat = parseInteractionData<ChatInteractionMessageData>(data);
  if (!isChatInteractionMessageData(chat)) return false;
  const { remoteJid, remoteJidAlt, chatId } = chat.providerData ?? {};
  if (chat.providerType === Telegram) return String(chatId ?? '').startsWith('-');
  return [remoteJid, remoteJidAlt].some((address) => String(address ?? '').endsWith('@g.us'));
}

/** How far an outgoing message has come. */
@Pipe({ name: 'interactionMessageDelivery' })
export class InteractionMessageDeliveryPipe implements PipeTransform {
  transform(message: InteractionMessage): DeliveryMark | undefined {
    const { origin, deliveryStatus, data, interactionSession } = message;
    const { providerType } = interactionSession ?? {};
    const isChat = providerType === WhatsApp || providerType === Telegram;
    const isOutgoing = isChat && (origin === Proveedor || origin === IA);
    // A missing status looks up -1, which has no entry, so it gives no mark, just like a status
    // that isn't listed.
    return isOutgoing && !isOfGroup(data) ? MARKS[deliveryStatus ?? -1] : undefined;
  }
}
