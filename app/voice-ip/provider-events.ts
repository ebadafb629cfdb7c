/*
 * Turns an event about a queue member's figures into a new provider snapshot. One function
 * recognises the event by its type and hands it on as a metrics change; the other copies the
 * snapshot with the new figures, leaving its input untouched.
 */
import type {
  VoiceIpProviderPayload,
  VoiceIpProviderSnapshot,
  VoiceIpQueueRef,
  VoiceIpQueueState,
} from '@core/realtime/channel-contract';

interface MetricsChange {
  type: string;
  queue?: VoiceIpQueueRef;
  memberKey: string;
  callsMissed: number;
  callsRescued?: number;
}

const METRICS = ['queueMemberCallsMissedChanged', 'queueMemberMetricsChanged'];

/** The change of a member's own figures that an event tells, if it does. */
export function metricsChangeOf({ change }: VoiceIpProviderPayload): MetricsChange | undefined {
  const told = change as MetricsChange | undefined;
  return told && METRICS.includes(told.type) ? told : undefined;
}

/**
 * A number or a name is enough, and an empty one matches nothing, so an event without a queue
 * changes no member.
 */
const isMeant = ({ queue }: VoiceIpQueueState, { number, name }: VoiceIpQueueRef = {}) =>
  (!!number && queue.number === number) || (!!name && queue.name === name);

export function withMetrics(
  provider: VoiceIpProviderSnapshot,
  { queue, memberKey, callsMissed, callsRescued }: MetricsChange,
): VoiceIpProviderSnapshot {
  // Missing rescued calls keep the former figure, while 0 replaces it.
  const queues = provider.queues?.map((state) =>
    isMeant(state, queue)
      ? {
          ...state,
          members: state.members.map((member) =>
            member.memberKey === memberKey
              ? { ...member, callsMissed, callsRescued: callsRescued ?? member.callsRescued }
              : member,
          ),
        }
      : state,
  );
  return { ...provider, queues };
}
