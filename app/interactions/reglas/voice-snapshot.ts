/*
 * Folds the events of an exchange into a snapshot of its queues, one event at a time and without
 * touching the old objects. A queue list or a status replaces what was there, while a resource
 * change or a call step is offered to each queue in turn, which decides whether it is meant. A
 * queue that isn't concerned is returned as the same object. Events of no known shape leave the
 * snapshot as it is. The waiting list, the members and the counters of a queue are kept in step
 * here.
 */
import {
  isVoiceIpCallEvent,
  isVoiceIpProviderStatusEvent,
  isVoiceIpQueueSnapshotEvent,
  isVoiceIpResourceChangedEvent,
  type VoiceIpCallStep,
  type VoiceIpProviderSnapshot,
  type VoiceIpQueueMember,
  type VoiceIpQueueRef,
  type VoiceIpQueueState,
  type VoiceIpResourceChange,
} from '../exchange.model';

/** What one event of an exchange does to the state that is kept of it. Records are replaced, never changed. */
export function applyVoiceIpProviderEvent(
  snapshot: VoiceIpProviderSnapshot,
  event: unknown,
): VoiceIpProviderSnapshot {
  if (isVoiceIpQueueSnapshotEvent(event)) return { ...snapshot, queues: event.queues };
  if (isVoiceIpProviderStatusEvent(event)) return { ...snapshot, status: event.status };
  const queues = snapshot.queues ?? [];
  if (isVoiceIpResourceChangedEvent(event)) {
    return { ...snapshot, queues: queues.map((queue) => withChange(queue, event.change)) };
  }
  if (isVoiceIpCallEvent(event)) {
    return { ...snapshot, queues: queues.map((queue) => withStep(queue, event.event, event.observedAt)) };
  }
  return snapshot;
}

/** Without a queue all of them are meant. */
const isQueue = ({ queue }: VoiceIpQueueState, wanted?: VoiceIpQueueRef) =>
  !wanted || (wanted.number ? wanted.number === queue.number : wanted.name === queue.name);

/**
 * An extension may come as a number or as text, so 201 and '201' are the same. A missing one
 * matches nobody, not even another missing one.
 */
const sameExtension = (a?: unknown, b?: unknown) => a !== undefined && String(a) === String(b);

function withChange(queue: VoiceIpQueueState, change: VoiceIpResourceChange): VoiceIpQueueState {
  const { type, queue: wanted, member, ...values } = change;
  if (!isQueue(queue, wanted)) return queue;
  const { memberKey = member?.memberKey, extension } = values;
  // Taking out the member's old entry first means that an addition told twice replaces it instead
  // of doubling it.
  const others = () => queue.members.filter((one) => one.memberKey !== memberKey);
  if (type === 'queueMemberAdded') {
    const added = member ?? (values as VoiceIpQueueMember);
    return memberKey ? { ...queue, members: [...others(), added] } : queue;
  }
  if (type === 'queueMemberRemoved') return { ...queue, members: others() };
  const isMeant = (one: VoiceIpQueueMember) =>
    memberKey ? one.memberKey === memberKey : sameExtension(extension, one.extension);
  // Values that stand directly in the change win over those of its member record.
  const news = { ...member, ...values };
  return {
    ...queue,
    members: queue.members.map((one) => (isMeant(one) ? withPresence(one, news) : one)),
  };
}

/** Whoever pauses or comes back is that also where only the pause itself was told. */
function withPresence(member: VoiceIpQueueMember, news: Partial<VoiceIpQueueMember>): VoiceIpQueueMember {
  const next = { ...member, ...news };
  // A presence that was told is kept, and so is that of a member in a call: a pause during a call
  // sets paused but leaves 'busy' standing.
  if (news.presence !== undefined || news.paused === undefined || next.inCall) return next;
  return { ...next, presence: next.paused ? 'paused' : 'idle' };
}

function withStep(queue: VoiceIpQueueState, step: VoiceIpCallStep, at: number): VoiceIpQueueState {
  const { callId, type } = step;
  const waits = queue.waitingCalls.some((call) => call.callId === callId);
  if (type === 'callQueued') {
    // Without a queue, isQueue() would accept all of them and the call would wait everywhere. The
    // empty reference matches only a queue that has no name.
    if (!isQueue(queue, step.queue ?? {})) return queue;
    const { position, callerId, callerName } = step;
    const call = { callId, position, callerId, callerName, since: at };
    // A call queued again moves to the end with a new start time. The count told by the exchange
    // is taken if there is one, otherwise the length of the list.
    return withWaiting(
      queue,
      [...queue.waitingCalls.filter((one) => one.callId !== callId), call],
      step.waitingCount,
    );
  }
  let next = queue;
  if (waits && ['callDequeued', 'callAbandoned', 'agentConnected', 'callLegEnded'].includes(type)) {
    next = withWaiting(
      queue,
      queue.waitingCalls.filter((one) => one.callId !== callId),
    );
  }
  // With a queue named, the loss counts there even if the call was never seen waiting. Without one
  // it counts only where the call waited, which is why waits is worked out before the call is
  // removed.
  if (type === 'callAbandoned' && (step.queue ? isQueue(queue, step.queue) : waits)) {
    return withCount(next, 'abandonedCount');
  }
  if (type !== 'agentConnected' && type !== 'agentConversationEnded') return next;
  const isMeant = (one: VoiceIpQueueMember) =>
    step.memberKey ? one.memberKey === step.memberKey : sameExtension(step.extension, one.extension);
  // Told twice, it still is one call.
  const isNews = (one: VoiceIpQueueMember) => isMeant(one) && !!one.inCall !== (type === 'agentConnected');
  // A repeated end finds nobody still in a call and stops here, so completedCount isn't raised
  // twice.
  if (!next.members.some(isNews)) return next;
  // Whoever speaks does so for all queues; the call is one of this queue alone.
  const isHere = !step.queue || isQueue(queue, step.queue);
  const members = next.members.map((one) => (isNews(one) ? withCall(one, type, at, isHere) : one));
  next = { ...next, members };
  return type === 'agentConversationEnded' && isHere ? withCount(next, 'completedCount') : next;
}

function withCall(member: VoiceIpQueueMember, type: string, at: number, isHere: boolean): VoiceIpQueueMember {
  if (type === 'agentConnected') {
    // With 4 calls taken, the queue of the call goes to 5 and the member's other queues stay at 4,
    // though all of them show the member as busy.
    const callsTaken = (member.callsTaken ?? 0) + Number(isHere);
    return { ...member, inCall: true, presence: 'busy', deviceState: 'inuse', callsTaken, activeSince: at };
  }
  const presence = member.paused ? 'paused' : 'idle';
  return { ...member, inCall: false, presence, deviceState: 'not_inuse', lastCallAt: at };
}

const withWaiting = (
  queue: VoiceIpQueueState,
  waitingCalls: VoiceIpQueueState['waitingCalls'],
  waitingCount = waitingCalls.length,
): VoiceIpQueueState => ({ ...queue, waitingCalls, metrics: { ...queue.metrics, waitingCount } });

const withCount = (queue: VoiceIpQueueState, count: 'abandonedCount' | 'completedCount') => ({
  ...queue,
  metrics: { ...queue.metrics, [count]: (queue.metrics[count] ?? 0) + 1 },
});
