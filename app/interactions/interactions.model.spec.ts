/*
 * Feeds the guards, readers and reducer of the conversations' model with sample values and
 * compares what comes back. The first tables take one value at a time: a guard answers yes or no,
 * a reader gives a normal form, a parsed name or undefined. The last block folds events over one
 * starting snapshot and looks at the queues that result. Its events share the server and the
 * call's key, so that they concern the same call and the same queues.
 */
import {
  applyVoiceIpProviderEvent,
  isAuthFailureEvent,
  isChatInteractionMessageData,
  isChatProviderEvent,
  isChatProviderSnapshot,
  isCloseEventData,
  isVoiceIpCallEvent,
  isVoiceIpFrontendCallEvent,
  isVoiceIpProviderStatusEvent,
  isVoiceIpResourceChangedEvent,
  normalizePhoneNumber,
  normalizeVoiceIpExtensionName,
  parseVoiceIpQueueExtensionName,
  parseVoiceIpUserExtensionName,
  resolveVoiceIpCalledNumberFromIvrEvent,
  resolveVoiceIpFlotaByCalledNumber,
  type VoiceIpProviderSnapshot,
} from './interactions.model';

/**
 * The part common to the gateway's events here. Its serverId must equal that of the starting
 * snapshot below, since the folded events are spread over it.
 */
const seen = { gatewayKey: 'g1', serverId: 's1', observedAt: 1 };
const call = { ...seen, event: { callId: 'c1', type: 'callQueued' } };
const close = { reason: 'gone', code: 3, data: {} };

describe('what comes from outside', () => {
  // The refused calls differ from the accepted one in a single field, so a wrong answer points at
  // that field. Infinity passes a typeof check for numbers and still has to be refused. The type
  // toString is a name that plain objects inherit, so looking types up with "in" would let it
  // through.
  it.each<[boolean, (value: unknown) => boolean, unknown]>([
    [true, isChatInteractionMessageData, { schemaVersion: 1, providerType: 2 }],
    [false, isChatInteractionMessageData, null],
    [false, isChatInteractionMessageData, { schemaVersion: '1', providerType: 1 }],
    [false, isChatInteractionMessageData, { schemaVersion: 1, providerType: 3 }],
    [false, isChatProviderEvent, 'Ready'],
    [false, isChatProviderSnapshot, { status: 'ready', aiEnabled: true }],
    [false, isAuthFailureEvent, close],
    [true, isCloseEventData, close],
    [true, isVoiceIpCallEvent, call],
    [false, isVoiceIpCallEvent, { ...call, observedAt: '1' }],
    [false, isVoiceIpCallEvent, { ...call, observedAt: Infinity }],
    [false, isVoiceIpCallEvent, { ...call, serverId: '' }],
    [false, isVoiceIpCallEvent, { ...call, event: { callId: '', type: 'callQueued' } }],
    [false, isVoiceIpCallEvent, { ...call, event: { callId: 'c1', type: 'toString' } }],
    [false, isVoiceIpFrontendCallEvent, call],
    [true, isVoiceIpProviderStatusEvent, { ...seen, status: 'ready' }],
    [false, isVoiceIpProviderStatusEvent, { ...seen, status: 'connected' }],
    [false, isVoiceIpResourceChangedEvent, { ...seen, change: { type: 'queueMemberMetricsChanged' } }],
  ])('is %s for %o', (expected, check, value) => expect(check(value)).toBe(expected));
});

// A prefix of 34 goes only when a whole number of nine digits follows: "34 612 345 67" has eight
// after it and keeps all ten. Names are cut at the first hyphen after the id, so "Nom-Cognom"
// stays in one piece, and "02" is read as the number 2.
it.each([
  [normalizePhoneNumber, '+34 612 345 678', '612345678'],
  [normalizePhoneNumber, '0034612345678', '612345678'],
  [normalizePhoneNumber, '34 612 345 67', '3461234567'],
  [normalizePhoneNumber, '(93) 123-45-67', '931234567'],
  [normalizePhoneNumber, undefined, ''],
  [normalizeVoiceIpExtensionName, ' Recepció  Nord ', 'Recepcio-Nord'],
  [normalizeVoiceIpExtensionName, "Cua d'espera nº 2", 'Cua-d-espera-n-2'],
  [parseVoiceIpUserExtensionName, ' opr:12-Nom-Cognom ', { role: 'OPR', idUser: 12, name: 'Nom-Cognom' }],
  [parseVoiceIpUserExtensionName, 'OP:12-x', undefined],
  [parseVoiceIpUserExtensionName, 'OPR:12x-y', undefined],
  [parseVoiceIpUserExtensionName, 'OPR:12-', undefined],
  [parseVoiceIpQueueExtensionName, 'W:02-Entrada', { kind: 'callCenterEntry', id: 2, name: 'Entrada' }],
  [parseVoiceIpQueueExtensionName, 'X:2-Entrada', undefined],
])('%o reads %j as %j', (read: (value: unknown) => unknown, value, expected) =>
  expect(read(value)).toEqual(expected),
);

it('finds the fleet by the number that was called', () => {
  // The empty inbound number stands first on purpose: a call without a number must not match it.
  // The first call centre has no fleets at all, and the search has to pass over it.
  const centre = { idreg: 4, inboundNumbers: ['', '+34 931 234 567'] };
  const cluster = { callCenters: [{ idreg: 1 }, { idreg: 3, flotas: [centre] }] };
  expect(resolveVoiceIpFlotaByCalledNumber(cluster, '931234567')).toBe(centre);
  expect(resolveVoiceIpFlotaByCalledNumber(cluster, '')).toBeUndefined();
  expect(resolveVoiceIpFlotaByCalledNumber(undefined, '931234567')).toBeUndefined();
  // Three notations give the same nine digits. The fourth data names no number, and the result is
  // undefined although the extension holds one, so the extension is no substitute.
  const type = 'ivrApplicationEntered';
  const told = ['__DIRECTION = inbound', '__FROM_DID=+34 (931) 234-567 ', 'cdr(DID) = 931234567', 'Atendido'];
  const numbers = told.map((applicationData) =>
    resolveVoiceIpCalledNumberFromIvrEvent({ type, applicationData, extension: '931234567' }),
  );
  expect(numbers).toEqual(['931234567', '931234567', '931234567', undefined]);
});

describe('the state of an exchange', () => {
  // One member serves both queues. Being in a call is expected to show in both, while the calls
  // taken are counted for each queue apart.
  const member = { memberKey: 'm1', extension: '101', presence: 'idle', callsTaken: 3 };
  const queue = { number: '10', name: 'F:4-Centre' };
  const start = {
    serverId: 's1',
    status: 'ready',
    queues: [
      {
        queue,
        metrics: { waitingCount: 0, completedCount: 4, abandonedCount: 1 },
        waitingCalls: [],
        members: [member],
      },
      {
        queue: { number: '20' },
        metrics: { waitingCount: 0, completedCount: 0, abandonedCount: 0 },
        waitingCalls: [],
        members: [member],
      },
    ],
  } as unknown as VoiceIpProviderSnapshot;
  // Each use begins again from the same start, so the cases stay independent only as long as the
  // reducer leaves its input unchanged.
  const after = (...events: object[]) =>
    events.reduce<VoiceIpProviderSnapshot>(
      (snapshot, event) => applyVoiceIpProviderEvent(snapshot, { ...seen, ...event }),
      start,
    ).queues;
  const step = (type: string, values = {}) => ({ event: { callId: 'c1', type, ...values } });
  const queued = step('callQueued', { queue, position: 1, waitingCount: 1 });
  const connected = step('agentConnected', { memberKey: 'm1', queue });

  it('follows a call from the queue to its end, each step once', () => {
    // The same event twice still gives one waiting call and a count of 1, and the queue that was
    // not named stays empty.
    const [waiting, other] = after(queued, queued);
    expect([waiting.metrics.waitingCount, waiting.waitingCalls.length, other.waitingCalls.length]).toEqual([
      1, 1, 0,
    ]);
    // The repeated connection counts once: callsTaken goes from 3 to 4 in the queue of the call
    // and stays 3 in the other.
    const [busy, busyToo] = after(queued, connected, connected);
    expect(busy.metrics.waitingCount).toBe(0);
    expect(busy.members[0]).toMatchObject({ inCall: true, presence: 'busy', callsTaken: 4 });
    expect(busyToo.members[0]).toMatchObject({ inCall: true, callsTaken: 3 });
    // The end of the conversation frees the member and completes the call in its own queue only: 4
    // becomes 5, and the other stays at 0.
    const [free, elsewhere] = after(
      queued,
      connected,
      step('agentConversationEnded', { memberKey: 'm1', queue }),
    );
    expect(free.members[0]).toMatchObject({ inCall: false, presence: 'idle' });
    expect([free.metrics.completedCount, elsewhere.metrics.completedCount]).toEqual([5, 0]);
    const [left] = after(queued, step('callAbandoned', { queue }));
    expect(left).toMatchObject({ waitingCalls: [], metrics: { waitingCount: 0, abandonedCount: 2 } });
  });

  it('follows who comes, pauses and goes', () => {
    // The values are spread last, so a case can replace the member m1 by another one.
    const change = (type: string, values = {}) => ({ change: { type, memberKey: 'm1', ...values } });
    expect(after(change('queueMemberPauseChanged', { paused: true }))[0].members[0].presence).toBe('paused');
    const [first, second] = after(change('queueMemberRemoved', { queue }));
    expect([first.members.length, second.members.length]).toEqual([0, 1]);
    const added = { memberKey: 'm2', extension: '102' };
    expect(after(change('queueMemberAdded', { queue, ...added }))[0].members).toEqual([member, added]);
    // The shared start must come out of all the folds above as it went in.
    expect(start.queues[0].members).toEqual([member]);
  });
});
