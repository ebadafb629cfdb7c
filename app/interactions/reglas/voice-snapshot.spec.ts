/*
 * Checks how the state of an exchange follows its events. Each case folds a row of events over the
 * same starting snapshot with applyVoiceIpProviderEvent and looks at the queues that result. One
 * member sits in two queues, which shows what belongs to the person and what to a single queue.
 */
import { applyVoiceIpProviderEvent } from './voice-snapshot';
import type { VoiceIpProviderSnapshot } from '../exchange.model';

const seen = { gatewayKey: 'g1', serverId: 's1', observedAt: 1 };

describe('the state of an exchange', () => {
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
  // Every event gets the same `observedAt`, so a repeated step is identical to the one before it.
  const after = (...events: object[]) =>
    events.reduce<VoiceIpProviderSnapshot>(
      (snapshot, event) => applyVoiceIpProviderEvent(snapshot, { ...seen, ...event }),
      start,
    ).queues;
  const step = (type: string, values = {}) => ({ event: { callId: 'c1', type, ...values } });
  const queued = step('callQueued', { queue, position: 1, waitingCount: 1 });
  const connected = step('agentConnected', { memberKey: 'm1', queue });

  it('follows a call from the queue to its end, each step once', () => {
    const [waiting, other] = after(queued, queued);
    expect([waiting.metrics.waitingCount, waiting.waitingCalls.length, other.waitingCalls.length]).toEqual([
      1, 1, 0,
    ]);
    // The connection is told twice but counts once: callsTaken goes from 3 to 4 in the queue of
    // the call and stays 3 in the other, while `inCall` is true in both.
    const [busy, busyToo] = after(queued, connected, connected);
    expect(busy.metrics.waitingCount).toBe(0);
    expect(busy.members[0]).toMatchObject({ inCall: true, presence: 'busy', callsTaken: 4 });
    expect(busyToo.members[0]).toMatchObject({ inCall: true, callsTaken: 3 });
    const [free, elsewhere] = after(
      queued,
      connected,
      step('agentConversationEnded', { memberKey: 'm1', queue }),
    );
    expect(free.members[0]).toMatchObject({ inCall: false, presence: 'idle' });
    // Completed calls rise from 4 to 5 only where the call was waiting.
    expect([free.metrics.completedCount, elsewhere.metrics.completedCount]).toEqual([5, 0]);
    const [left] = after(queued, step('callAbandoned', { queue }));
    expect(left).toMatchObject({ waitingCalls: [], metrics: { waitingCount: 0, abandonedCount: 2 } });
  });

  it('follows who comes, pauses and goes', () => {
    const change = (type: string, values = {}) => ({ change: { type, memberKey: 'm1', ...values } });
    expect(after(change('queueMemberPauseChanged', { paused: true }))[0].members[0].presence).toBe('paused');
    // Removal names a queue, so the same member remains in the other one.
    const [first, second] = after(change('queueMemberRemoved', { queue }));
    expect([first.members.length, second.members.length]).toEqual([0, 1]);
    const added = { memberKey: 'm2', extension: '102' };
    expect(after(change('queueMemberAdded', { queue, ...added }))[0].members).toEqual([member, added]);
    // The starting snapshot must stay untouched, because the other cases begin from this same
    // object and changes made in place would leak into them.
    expect(start.queues[0].members).toEqual([member]);
  });
});
