/*
 * Checks how the members of queues on several servers are gathered into one list of operators with
 * sums. Small builders make snapshots from extensions and states, with fixed counts, so that the
 * expected totals can be worked out by hand. The cases cover merged states, sums over servers,
 * sorting and visibility, and the recognition of the own card.
 */
import type { VoiceIpGatewaySnapshot, VoiceIpQueueMember } from '@app/interactions/exchange.model';
import { countOperadores, gatherOperadores } from './operadores';

type Presence = 'idle' | 'busy' | 'paused' | 'unavailable' | 'unknown';
/**
 * The key and name derive from the extension, so the same extension on two servers looks like one
 * operator. More comes last and can override any of it.
 */
const member = (extension: string, presence: Presence, more: Partial<VoiceIpQueueMember> = {}) => ({
  memberKey: `m${extension}`,
  extension,
  name: `Operator ${extension}`,
  presence,
  paused: presence === 'paused',
  inCall: false,
  callsTaken: 3,
  callsMissed: 1,
  abstractRoleCode: 'OPR',
  ...more,
});
/**
 * The counts of one queue add up to 1 + 4 + 2 = 7, on which the incoming calls below rest.
 */
const queue = (number: string, ...members: VoiceIpQueueMember[]) => ({
  queue: { number, name: `F:4-Queue ${number}` },
  metrics: { waitingCount: 1, completedCount: 4, abandonedCount: 2 },
  waitingCalls: [],
  members,
});
/**
 * The own extension is given to all servers of the snapshot alike.
 */
const gateway = (
  servers: Record<string, ReturnType<typeof queue>[]>,
  userExtension = '',
): VoiceIpGatewaySnapshot => ({
  gatewayKey: 'g',
  status: 'connected',
  cluster: { clusterId: 'c' },
  providers: Object.fromEntries(
    Object.entries(servers).map(([serverId, queues]) => [
      serverId,
      { serverId, status: 'ready' as const, host: serverId, port: 1, userExtension, queues },
    ]),
  ),
});

describe('the operators of the exchanges', () => {
  it.each<[Presence[], Presence]>([
    [['paused', 'idle'], 'idle'],
    [['paused', 'paused'], 'paused'],
    [['busy', 'idle'], 'busy'],
    [['unavailable', 'unknown'], 'unknown'],
    [['unavailable', 'unavailable'], 'unavailable'],
  ])('who is %s in their queues is %s', (states, expected) => {
    // One operator sits in queues 600 and 601 with a different state in each, and the card can
    // show just one of them.
    const queues = states.map((state, index) => queue(String(600 + index), member('101', state)));
    expect(gatherOperadores([gateway({ s1: queues })]).members[0].presence).toBe(expected);
  });

  it('has one card for each extension, with what all servers have counted', () => {
    const twice = {
      s1: [queue('600', member('101', 'idle')), queue('610')],
      s2: [queue('600', member('101', 'idle'))],
    };
    // The third server has a queue 600 without members; it must not add to the sums of the other
    // two.
    const { members, summaryMetrics } = gatherOperadores([gateway({ ...twice, s3: [queue('600')] })]);
    const [{ serverCount, queueCount, callsTaken, queues }] = members;
    // One card from 2 servers; queue 600 counts once although both have it, and the calls taken
    // are 3 + 3 = 6.
    expect([members.length, serverCount, queueCount, callsTaken]).toEqual([1, 2, 1, 6]);
    // Twice the counts of one queue, from s1 and s2; with s3 the waiting calls would be 3. Below,
    // s1 has 14 because its queue 610 counts with its 7 although nobody sits there.
    expect(queues[0].metrics).toEqual({ waitingCount: 2, completedCount: 8, abandonedCount: 4 });
    // A server at whose queues nobody sits says nothing of operators.
    expect(summaryMetrics.map(({ serverKey, metrics }) => [serverKey, metrics.incomingCalls])).toEqual([
      ['g:s1', 14],
      ['g:s2', 7],
    ]);
  });

  it('shows the own card first, then by state and name, and drivers to developers alone', () => {
    const members = [
      member('102', 'paused'),
      member('103', 'busy'),
      member('101', 'busy'),
      member('104', 'idle'),
    ];
    const driver = member('105', 'busy', { abstractRoleCode: 'CON' });
    const snapshot = gateway({ s1: [queue('600', ...members, driver)] }, '104');
    const order = (seesAll: boolean) =>
      gatherOperadores([snapshot], { seesAll }).operadores.map(({ extension }) => extension);
    // 104 is idle but the own card, so it leads; 101 and 103 are busy and sorted by name, and the
    // paused 102 is last. For those who see all, the busy driver 105 joins behind 103.
    expect(order(false)).toEqual(['104', '101', '103', '102']);
    expect(order(true)).toEqual(['104', '101', '103', '105', '102']);
    // The paused 102 enters none of the three numbers, and the driver isn't among the busy, who
    // would otherwise be 3.
    expect(countOperadores(gatherOperadores([snapshot]).members)).toEqual({
      availableMembersCount: 1,
      busyMembersCount: 2,
      unavailableMembersCount: 0,
    });
  });

  it('knows nobody before a server has named the own extension', () => {
    const { currentMember } = gatherOperadores([gateway({ s1: [queue('600', member('586101', 'idle'))] })]);
    expect(currentMember).toBeUndefined();
  });
});
