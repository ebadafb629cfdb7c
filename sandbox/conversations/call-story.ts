/*
 * Follows the calls of the exchange and writes the steps of each outside call into its
 * conversation. A change of state leads to one chapter: menu and queue while it rings, the
 * connection when it is answered, and its end as a finished talk or an abandoned wait. What has
 * been told is remembered per call, which prevents repeats and gives the moments from which
 * durations are counted.
 */
import type { VoiceIpCallStep } from '../../app/interactions/exchange.model.ts';
import { whoIsCalling } from '../actions/telephone.ts';
import type { Row } from '../engine/entity.ts';
import { fleetOf } from '../entities/own-fleet.ts';
import type { Sandbox } from '../sandbox.ts';
import type { Call } from '../telephone/call.ts';
import { CLUSTER, extensionName, GATEWAY, numberOf, SERVERS } from '../telephone/directory.ts';
import { type CallPlace, tellCallStep } from './calls.ts';

/** Numbers of the house are shorter: people who ring from outside tell a story. */
const OUTSIDE = 9;

/**
 * Moments are in milliseconds; without speaksSince nobody has answered yet.
 */
interface Told {
  state: string;
  ringsSince: number;
  speaksSince?: number;
}

const secondsSince = (moment: number) => Math.round((Date.now() - moment) / 1000);

/** Everybody who rings has come through the telephone menu and a queue; their call's conversation says so. */
export function tellCallStories(sandbox: Sandbox): void {
  // Held weakly, so an entry doesn't keep a finished call in memory.
  const told = new WeakMap<Call, Told>();
  sandbox.exchange.follow((call, user) => {
    const known = told.get(call);
    // A call may be reported again without a new state; telling it twice would double its steps.
    if (call.caller.from.length < OUTSIDE || known?.state === call.state) return;
    const tell = (...steps: Omit<VoiceIpCallStep, 'callId'>[]) => {
      const place = placeOf(sandbox, call, user);
      for (const step of steps) tellCallStep(sandbox, place, step);
    };
    const queue = queueOf(sandbox, user);
    const { extension } = call.telephone;
    const member = {
      memberKey: `PJSIP/${extension}`,
      memberName: extensionName(user).replace(/^.*?-/, ''),
      extension,
    };
    // A call first seen when already answered starts counting now, so its waiting time comes out
    // as 0.
    const now = {
      state: call.state,
      ringsSince: known?.ringsSince ?? Date.now(),
      speaksSince: known?.speaksSince,
    };
    // The map holds this very object, so speaksSince, set further down, is there when the call
    // ends.
    told.set(call, now);
    if (call.state === 'ringing') {
      tell(
        ...menu('Hallamado', 'Atendido'),
        { type: 'ivrDigitReceived', direction: 'Received', digit: '2' },
        ...menu('Reserva_cat1', 'Dispo2cat3', 'ConsultaCat2'),
        { type: 'ivrDigitReceived', direction: 'Received', digit: '1' },
        { type: 'callQueued', queue, position: 1, waitingCount: 1 },
        { type: 'agentOfferStarted', queue, ...member },
      );
    } else if (call.state === 'answered') {
      const ringSeconds = secondsSince(now.ringsSince);
      now.speaksSince = Date.now();
      tell({ type: 'agentConnected', queue, ...member, waitSeconds: ringSeconds, ringSeconds });
    } else if (!isTold(sandbox, call)) {
      // The day has begun again meanwhile.
    } else if (now.speaksSince) {
      // Reached in any state other than ringing and answered, which is taken as the end of the
      // call.
      const talkSeconds = secondsSince(now.speaksSince);
      tell({ type: 'agentConversationEnded', queue, ...member, talkSeconds, reason: call.why });
    } else tell({ type: 'callAbandoned', queue, waitSeconds: secondsSince(now.ringsSince) });
  });
}

/**
 * Joins the recordings of one announcement: menu('Hallamado', 'Atendido') gives
 * IVR_MSG=custom/Hallamado&custom/Atendido.
 */
const menu = (...names: string[]): Omit<VoiceIpCallStep, 'callId'>[] => [
  {
    type: 'ivrApplicationEntered',
    application: 'Set',
    context: 'ivr',
    extension: 's',
    priority: 1,
    applicationData: `IVR_MSG=${names.map((name) => `custom/${name}`).join('&')}`,
  },
];

/**
 * The conversation is found by the call's linkedId; once the store no longer has it, the end isn't
 * told.
 */
const isTold = ({ store }: Sandbox, { linkedId }: Call) =>
  store.table('interactionSessions').by('externalId', linkedId).length > 0;

/**
 * Somebody without a fleet is counted to fleet 1.
 */
const fleetFor = ({ store }: Sandbox, user: Row) => fleetOf(store, user) ?? 1;

function queueOf(sandbox: Sandbox, user: Row) {
  const ownerId = fleetFor(sandbox, user);
  const flota = sandbox.store.table('flotas').get(ownerId);
  return { number: numberOf({ kind: 'flota', ownerId }), name: String(flota?.['nombre'] ?? '') };
}

function placeOf(sandbox: Sandbox, { linkedId, caller, telephone }: Call, user: Row): CallPlace {
  // The first digit of the extension picks the server; if none has that digit, the first one
  // serves.
  const { serverId } = SERVERS.find(({ digit }) => digit === telephone.extension[0]) ?? SERVERS[0];
  // The caller is named by account or, failing that, as a person, not both; for an unknown number
  // the two stay undefined.
  const known = whoIsCalling(sandbox.store, { telephone: caller.from });
  return {
    gatewayKey: GATEWAY,
    clusterId: CLUSTER,
    serverId,
    linkedId,
    callerNumber: caller.from,
    idFlota: fleetFor(sandbox, user),
    idCallCenter: 1,
    caller: {
      idUser: known?.user?.idreg,
      idPersona: known?.user ? undefined : known?.persona?.idreg,
      whoIsCalling: known,
    },
  };
}
