/*
 * Turns the queue snapshots of the telephone servers into one card for each extension, with call
 * counters for each server beside them. gatherOperadores flattens gateways into servers and
 * servers into one entry for each membership of a queue, groups those entries, and lets cardOf
 * fold a group into a card. The finished cards are sorted and split into the own card and the
 * others; countOperadores works on such cards afterwards. Nothing is kept between calls, so each
 * result stands for the snapshots it was given.
 */
import {
  parseVoiceIpQueueExtensionName,
  parseVoiceIpUserExtensionName,
} from '@app/interactions/reglas/voice-names';
import type {
  VoiceIpGatewaySnapshot,
  VoiceIpProviderSnapshot,
  VoiceIpQueueMember,
  VoiceIpQueueState,
} from '@app/interactions/exchange.model';

/** A queue in which somebody sits, with what its copies on all servers have counted. */
export interface VoiceIpMemberQueue extends Omit<VoiceIpQueueState, 'members'> {
  key: string;
  servers: string[];
}

/** Somebody at the telephones: one card for each extension, over all servers and queues. */
export interface VoiceIpAggregatedMember extends VoiceIpQueueMember {
  name: string;
  presence: string;
  servers: { key: string; serverId: string; host: string; status: string }[];
  queues: VoiceIpMemberQueue[];
  serverCount: number;
  queueCount: number;
}

/** What a server's queues have counted. */
export interface VoiceIpServerMetrics {
  serverKey: string;
  metrics: { incomingCalls: number; atesesIa: number; atesesOperador: number; missedCalls: number };
}

export interface Operadores {
  /** The operator's own extension, as soon as a server has named it. */
  userExtension?: string | number;
  /** Everybody, the own card first and then by name. */
  members: VoiceIpAggregatedMember[];
  currentMember?: VoiceIpAggregatedMember;
  otherMembers: VoiceIpAggregatedMember[];
  /** In the order in which they show. */
  operadores: VoiceIpAggregatedMember[];
  summaryMetrics: VoiceIpServerMetrics[];
}

interface Entry {
  server: VoiceIpProviderSnapshot;
  serverKey: string;
  queue: VoiceIpQueueState;
  member: VoiceIpQueueMember;
}
type Tally = Record<'total' | 'paused' | 'busy' | 'idle' | 'unavailable', number>;

const STAFF = ['OPR', 'SPV'];
/**
 * A member without a role code is compared as "", which is not in STAFF, and so is no operator.
 */
export const isOperador = ({ abstractRoleCode }: VoiceIpQueueMember) =>
  STAFF.includes(abstractRoleCode ?? '');

/**
 * Compared as numbers, so that "101" and 101 are the same extension. While the own extension is
 * unknown, nobody is own.
 */
export const isOwn = ({ extension }: VoiceIpQueueMember, userExtension?: string | number) =>
  !!userExtension && Number(extension) === Number(userExtension);

export function gatherOperadores(
  gateways: Iterable<VoiceIpGatewaySnapshot>,
  { userExtension, seesAll = false }: { userExtension?: string | number; seesAll?: boolean } = {},
): Operadores {
  // The gateway is part of the key because provider ids are only distinct within one gateway's
  // record: provider "1" of gateway "a" becomes "a:1".
  const servers = [...gateways].flatMap(({ gatewayKey, providers }) =>
    Object.entries(providers ?? {}).map(([id, server]) => ({ server, serverKey: `${gatewayKey}:${id}` })),
  );
  // What a server names wins, and the first that names one decides; the extension passed in is
  // only the fallback.
  const own = servers.find(({ server }) => server.userExtension)?.server.userExtension ?? userExtension;
  const entries = servers.flatMap(({ server, serverKey }) =>
    (server.queues ?? []).flatMap((queue) =>
      (queue.members ?? []).map((member): Entry => ({ server, serverKey, queue, member })),
    ),
  );
  const cards = new Map<string, Entry[]>();
  for (const entry of entries) {
    // Somebody without an extension is grouped by memberKey instead. An extension that sits in
    // three queues gives three entries here and one card below.
    const key = String(entry.member.extension || entry.member.memberKey);
    cards.set(key, [...(cards.get(key) ?? []), entry]);
  }
  // Puts the own card before all others; between equal ranks the difference is 0 and the name
  // decides.
  const rank = (member: VoiceIpQueueMember) => (isOwn(member, own) ? 0 : 1);
  const members = [...cards.values()]
    .map(cardOf)
    .sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name));
  const currentMember = members.find((member) => isOwn(member, own));
  const otherMembers = members.filter((member) => member !== currentMember);
  // The filter makes a new array, so this sort leaves otherMembers in the order of names. Presence
  // sorts as text (busy, idle, paused, unavailable, unknown), and since sorting is stable, names
  // stay in order within each presence.
  const shown = otherMembers
    .filter((member) => seesAll || isOperador(member))
    .sort((a, b) => (a.presence < b.presence ? -1 : a.presence > b.presence ? 1 : 0));
  // A server whose queues have no members is left out of the summary, even if those queues have
  // counted calls.
  const withMembers = new Set(entries.map(({ serverKey }) => serverKey));
  return {
    userExtension: own,
    members,
    currentMember,
    otherMembers,
    operadores: currentMember ? [currentMember, ...shown] : shown,
    summaryMetrics: servers
      .filter(({ serverKey }) => withMembers.has(serverKey))
      .map(({ server, serverKey }) => ({ serverKey, metrics: metricsOf(server) })),
  };
}

/**
 * Sums over the queues of one server; a counter that is absent adds 0. With 4 and 3 completed, 1
 * abandoned and 2 waiting, there are 7 + 1 + 2 = 10 incoming calls.
 */
function metricsOf({ queues = [] }: VoiceIpProviderSnapshot): VoiceIpServerMetrics['metrics'] {
  const sum = (read: (metrics: VoiceIpQueueState['metrics']) => number | undefined) =>
    queues.reduce((total, { metrics }) => total + (read(metrics) ?? 0), 0);
  const atesesOperador = sum(({ completedCount }) => completedCount);
  const missedCalls = sum(({ abandonedCount }) => abandonedCount);
  const waiting = sum(({ waitingCount }) => waitingCount);
  // Nobody counts yet what the assistant answers.
  return { incomingCalls: atesesOperador + missedCalls + waiting, atesesIa: 0, atesesOperador, missedCalls };
}

/**
 * Needs at least one entry, which the grouping guarantees. Whatever is not worked out below comes
 * from the first entry.
 */
function cardOf(entries: readonly Entry[]): VoiceIpAggregatedMember {
  const [{ member }] = entries;
  const tally: Tally = { total: 0, paused: 0, busy: 0, idle: 0, unavailable: 0 };
  const servers = new Map<string, VoiceIpAggregatedMember['servers'][number]>();
  const queues = new Map<string, VoiceIpMemberQueue>();
  for (const { server, serverKey, queue, member: entry } of entries) {
    tally.total++;
    const state = stateOf(entry);
    // A presence that stateOf doesn't know raises only the total, which is how a card can end up
    // as "unknown".
    if (state) tally[state]++;
    const { serverId, host, status } = server;
    servers.set(serverKey, { key: serverKey, serverId, host, status });
    addQueue(queues, queue, serverKey);
  }
  // Each membership counts its own calls, so the card shows their sum.
  const sum = (name: 'callsTaken' | 'callsMissed') =>
    entries.reduce((total, { member: entry }) => total + (entry[name] ?? 0), 0);
  // Paused means paused in each membership. Paused in one queue and idle in another gives 1 of 2,
  // so the card shows "idle".
  const paused = tally.paused === tally.total;
  return {
    ...member,
    name: nameOf(member.name),
    callsTaken: sum('callsTaken'),
    callsMissed: sum('callsMissed'),
    inCall: entries.some(({ member: entry }) => entry.inCall),
    paused,
    presence: paused
      ? 'paused'
      : tally.busy
        ? 'busy'
        : tally.idle
          ? 'idle'
          : tally.unavailable === tally.total
            ? 'unavailable'
            : 'unknown',
    servers: [...servers.values()],
    queues: [...queues.values()],
    serverCount: servers.size,
    queueCount: queues.size,
  };
}

/**
 * The order matters: a pause outranks a call, and a call outranks whatever presence says.
 */
function stateOf({ paused, inCall, presence }: VoiceIpQueueMember): keyof Tally | undefined {
  if (paused || presence === 'paused') return 'paused';
  if (inCall || presence === 'busy') return 'busy';
  return presence === 'idle' || presence === 'unavailable' ? presence : undefined;
}

/**
 * Adds one queue to a card's queues, merging its copies on several servers by queue number. The
 * members are dropped, as the card doesn't need them.
 */
function addQueue(
  queues: Map<string, VoiceIpMemberQueue>,
  { members: _members, ...queue }: VoiceIpQueueState,
  serverKey: string,
): void {
  const key = String(queue.queue.number);
  const known = queues.get(key);
  if (!known) {
    // The metrics are copied because the loop below adds to them; without the copy the snapshot
    // itself would change.
    queues.set(key, { ...queue, metrics: { ...queue.metrics }, key, servers: [serverKey] });
    return;
  }
  // A second membership in the same queue on the same server must not count that queue's calls
  // twice.
  if (known.servers.includes(serverKey)) return;
  known.servers.push(serverKey);
  // Only these three counters are added up; other metrics stay as the first server told them.
  for (const name of ['completedCount', 'abandonedCount', 'waitingCount'] as const) {
    known.metrics[name] = (known.metrics[name] ?? 0) + (queue.metrics[name] ?? 0);
  }
}

/** The exchanges write role and key before a name. */
export const nameOf = (name = ''): string =>
  parseVoiceIpUserExtensionName(name)?.name.replaceAll('-', ' ') ??
  parseVoiceIpQueueExtensionName(name)?.name ??
  name;

/**
 * The counts need not add up to the number of operators: one who is paused without a call may be
 * in none of them, and one in a call whose device is unavailable is in two.
 */
export function countOperadores(members: readonly VoiceIpAggregatedMember[]) {
  const staff = members.filter(isOperador);
  const count = (is: (member: VoiceIpAggregatedMember) => boolean) => staff.filter(is).length;
  return {
    availableMembersCount: count(({ presence, paused, inCall }) => presence === 'idle' && !paused && !inCall),
    busyMembersCount: count(({ presence, inCall }) => presence === 'busy' || !!inCall),
    unavailableMembersCount: count(
      ({ presence, deviceState }) => presence === 'unavailable' || deviceState === 'unavailable',
    ),
  };
}
