import type { VoiceIpCallStep } from '../../app/interactions/exchange.model.ts';
import type { Row, Values } from '../engine/entity.ts';
import { isOutside } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { timestamp } from '../engine/store.ts';
import { fleetOf } from '../entities/own-fleet.ts';
import type { Sandbox } from '../sandbox.ts';
import { messageOf, MENU, SYSTEM, VOICE } from './chat.ts';

const EVENT = 9;
const TRUNK_LINE = 3;
const ENDINGS: readonly string[] = ['callAbandoned', 'agentConversationEnded', 'callLegEnded'];

/** Where a call runs, and what is known of whoever calls. */
export interface CallPlace {
  gatewayKey: string;
  clusterId: string;
  serverId: string;
  /** The exchange's linked id: `<clusterId>:<serverId>:<linkedId>` is the call that rings in the console. */
  linkedId: string;
  idFlota: number;
  idCallCenter: number;
  callerNumber: string;
  /** `idUser`, `idPersona` or `idEmpresa`, and `whoIsCalling` as the look-up answers it. */
  caller?: { idUser?: number; idPersona?: number; idEmpresa?: number; whoIsCalling?: unknown };
}

/** Who follows calls: the platform's people those of all fleets, others their own. */
export const callRoom = (store: Store, user: Row) =>
  `calls:${isOutside(user) ? fleetOf(store, user) : 'all'}`;
const callRooms = (idFlota: unknown) => ['calls:all', `calls:${String(idFlota)}`];

/**
 * Tells one step of a call: it stands in the call's conversation, which begins with the first step and closes with the
 * last, and whoever follows calls hears of it.
 */
export function tellCallStep(sandbox: Sandbox, call: CallPlace, step: Omit<VoiceIpCallStep, 'callId'>): void {
  const { store, channel } = sandbox;
  const { gatewayKey, serverId, idFlota, idCallCenter, linkedId } = call;
  const sessions = store.table('interactionSessions');
  const known = sessions.by('externalId', linkedId).find((row) => row['providerType'] === VOICE);
  const { idreg } = known ?? sessions.add(sessionOf(call));
  const event = { callId: linkedId, callerId: call.callerNumber, ...step } as VoiceIpCallStep;
  const seen = { serverId, observedAt: Date.now(), event };
  const message = store.table('interactionMessages').add({
    idInteractionSession: idreg,
    origin: step.type.startsWith('ivr') ? MENU : SYSTEM,
    kind: EVENT,
    mode: 3,
    externalId: `${linkedId}-${seen.observedAt}`,
    body: step.type,
    data: JSON.stringify(seen),
  });
  if (ENDINGS.includes(step.type)) sessions.change(idreg, { closed: timestamp().slice(0, 16) });
  const interactionMessage = messageOf(store, message);
  const { interactionSession } = interactionMessage as { interactionSession: Row };
  channel.emitTo(callRooms(idFlota), 'voiceIpCallEvent', {
    gatewayKey,
    ...seen,
    idFlota,
    idCallCenter,
    interactionSession: { ...interactionSession, created: sessions.get(idreg)?.['created'] },
    interactionMessage,
  });
}

function sessionOf({
  clusterId,
  serverId,
  linkedId,
  idFlota,
  idCallCenter,
  callerNumber,
  caller,
}: CallPlace): Values {
  const { whoIsCalling, ...who } = caller ?? {};
  return {
    externalId: linkedId,
    providerType: VOICE,
    channelType: TRUNK_LINE,
    serverKey: `${clusterId}:${serverId}`,
    idFlota,
    idCallCenter,
    ...who,
    data: JSON.stringify({ callerNumber, whoIsCalling }),
  };
}
