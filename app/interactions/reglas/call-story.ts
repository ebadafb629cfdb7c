import {
  CALL_ENDINGS,
  isVoiceIpCallEvent,
  type VoiceIpCallEvent,
  type VoiceIpCallStep,
} from '../exchange.model';
import {
  type InteractionMessage,
  InteractionMessageKind,
  InteractionProviderType,
  type InteractionSession,
  parseInteractionData,
} from '../interaction.model';

/** The event of a call that a message records. */
export function callEventOf(message?: InteractionMessage | null): VoiceIpCallEvent | undefined {
  const data = parseInteractionData(message?.data);
  return isVoiceIpCallEvent(data) ? data : undefined;
}

const isCall = ({ providerType }: InteractionSession) => providerType === InteractionProviderType.VoiceIp;

/** The call rings at an operator's. */
export const isRinging = (session: InteractionSession): boolean =>
  isCall(session) && callEventOf(session.interactionMessages?.[0])?.event.type === 'agentOfferStarted';

export const isCallInProgress = (session: InteractionSession): boolean =>
  isCall(session) &&
  !session.closed &&
  !(session.interactionMessages ?? []).some((message) =>
    CALL_ENDINGS.includes(callEventOf(message)?.event.type ?? ''),
  );

/**
 * A session as it is told now, beside what was known of it: its clock goes on, and its newest words stay where none
 * came. One that begins with a message has begun with it.
 */
export function laterState(
  known: InteractionSession | undefined,
  now: InteractionSession,
): InteractionSession {
  const secondOf = (created?: string) => created?.split('.')[0];
  const interactionMessages = now.interactionMessages ?? known?.interactionMessages;
  const isSame = !now.created || secondOf(now.created) === secondOf(known?.created);
  const created =
    (isSame ? known?.created : undefined) ?? now.created ?? interactionMessages?.at(-1)?.created;
  return { ...now, created, interactionMessages };
}

/** Where the event itself can't be read. */
const STEPS = new Map(
  Object.entries({
    callQueued: 'Trucada entrant en cua',
    ivrApplicationEntered: 'Execució d’un pas de l’IVR',
    ivrDigitReceived: 'Dígit DTMF rebut',
    agentOfferStarted: 'Trucada oferta a un operador',
    callAbandoned: 'Trucada abandonada',
    agentConnected: 'Trucada atesa per un operador',
    agentConversationEnded: 'Conversa amb l’operador finalitzada',
    callLegEnded: 'Trucada finalitzada durant l’IVR',
  }),
);

type Said = string | number | undefined;

/** Words around values; nothing where one of them is missing. */
const say = (words: TemplateStringsArray, ...values: Said[]): Said =>
  values.some((value) => value === undefined || value === '')
    ? undefined
    : String.raw({ raw: words }, ...values);

const LABELS: Readonly<
  Record<string, ((step: VoiceIpCallStep, queue: Said, member: Said) => Said[]) | undefined>
> = {
  callQueued: ({ position, waitingCount }, queue) => [
    say`Trucada en cua ${queue}`,
    say`posició ${position}`,
    say`${waitingCount} en espera`,
  ],
  ivrApplicationEntered: ({ application, applicationData = '', context, extension, priority }) => [
    application && `IVR ${application}(${applicationData})`,
    say`${context}/${extension}`,
    say`prioritat ${priority}`,
  ],
  ivrDigitReceived: ({ direction, digit }) => [say`DTMF ${direction}: ${digit}`],
  agentOfferStarted: (_step, queue, member) => [say`Trucada oferta a ${member}`, say`cua ${queue}`],
  callAbandoned: ({ waitSeconds }, queue) => [
    say`Trucada abandonada a la cua ${queue}`,
    say`espera ${waitSeconds}s`,
  ],
  agentConnected: ({ waitSeconds, ringSeconds }, _queue, member) => [
    say`${member} ha atès la trucada`,
    say`espera ${waitSeconds}s`,
    say`repic ${ringSeconds}s`,
  ],
  agentConversationEnded: ({ talkSeconds, reason }, _queue, member) => [
    say`Conversa amb ${member} finalitzada`,
    say`durada ${talkSeconds}s`,
    say`motiu ${reason}`,
  ],
  callLegEnded: ({ channel, cause, reason }) => [
    'Trucada finalitzada',
    say`canal ${channel}`,
    say`causa ${cause}: ${reason}`,
  ],
};

/** "Trucada oferta a Anna-Puig · cua 10": an event in one line. What it doesn't tell is left out. */
export function formatVoiceIpEvent({ event }: VoiceIpCallEvent): string {
  const queue = event.queue?.name || event.queue?.number;
  const member = event.memberName || event.extension || event.memberKey;
  const [first, ...more] = LABELS[event.type]?.(event, queue, event.memberKey && member) ?? [event.type];
  return [first ?? STEPS.get(event.type), ...more].filter((part) => part !== undefined).join(' · ');
}

/** A message in one line, as lists show the newest one; of a picture or a place without words, what it is. */
export function lineOf(message: InteractionMessage, nameOf: (kind: string) => string): string {
  const { kind, body } = message;
  const event = kind === InteractionMessageKind.Event && callEventOf(message);
  if (event) return formatVoiceIpEvent(event);
  if (!body && kind > InteractionMessageKind.Text && kind < InteractionMessageKind.Event) {
    return nameOf(InteractionMessageKind[kind].toLowerCase());
  }
  return STEPS.get(body ?? '') ?? body ?? '';
}
