import { normalizeText } from '../../core/util/text.ts';
import { createHash } from 'node:crypto';
import type {
  VoiceIpGatewaySnapshot,
  VoiceIpOwner,
  VoiceIpProviderSnapshot,
  VoiceIpQueueMember,
} from '../../core/realtime/channel-contract.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { fleetOf } from '../entities/own-fleet.ts';

/** Two exchanges: calls go through the first as long as it works. A person's numbers begin with their digit. */
export const SERVERS = [
  { serverId: 'centralita-1', digit: '1' },
  { serverId: 'centralita-2', digit: '2' },
] as const;
const GATEWAY = 'pasarela';
const CLUSTER = 'costa';
/** First digit of the numbers that belong to no person. */
const QUEUES = { flota: '5', referidos: '6' } as const;

/** Three letters of each abstract role, as the names of extensions have them. */
const ROLES = ['', 'SRV', 'SUP', 'SPV', 'OPR', 'ADM', 'CLI', 'CON', 'COL'];
const [CLIENT, DRIVER] = [6, 7];

export const extensionOf = (idUser: number, digit: string = SERVERS[0].digit) =>
  digit + String(idUser).padStart(3, '0');

/** Whose extension it is. */
export function ownerOf(extension: string): Pick<VoiceIpOwner, 'kind' | 'ownerId'> | null {
  const [digit, ownerId] = [extension[0], Number(extension.slice(1))];
  if (!ownerId) return null;
  if (SERVERS.some((server) => server.digit === digit)) return { kind: 'user', ownerId };
  const kind = (['flota', 'referidos'] as const).find((one) => QUEUES[one] === digit);
  return kind ? { kind, ownerId } : null;
}

export const numberOf = ({ kind, ownerId }: VoiceIpOwner) =>
  kind === 'user' ? extensionOf(ownerId) : QUEUES[kind] + String(ownerId).padStart(3, '0');

/** With it a user's telephone signs in. */
export const telephonePassword = ({ idreg, email }: Row) =>
  createHash('sha256')
    .update(`${idreg} ${String(email)}`)
    .digest('hex')
    .slice(0, 24);

/** The name of a person's extension: role, key and name. */
export const extensionName = (user: Row) =>
  `${ROLES[Number(user['idAbstractRole'])]}:${user.idreg}-${normalizeText(
    `${user['nombre']} ${String(user['apellidos']).split(' ')[0]}`,
  ).replace(/[^A-Za-z0-9]+/g, '-')}`;

/** Who answers for a fleet: the people of the call center, then its administrators. */
export const answersFor = (store: Store, idFlota: number): Row[] =>
  [4, 3, 5].flatMap((role) =>
    store
      .table('users')
      .by('idAbstractRole', role)
      .filter((user) => !user['deleted'] && (role !== 5 || fleetOf(store, user) === idFlota))
      .slice(0, 4),
  );

/** What is known of somebody at a telephone. */
export interface Desk {
  isThere: boolean;
  isPaused: boolean;
  isSpeaking: boolean;
  taken: number;
  missed: number;
  lastCallAt: number | null;
  lastPauseAt: number | null;
  since: number | null;
}

export interface Desks {
  of(serverId: string, user: Row): Desk;
  waiting(serverId: string, queue: string): { waiting: number; completed: number; abandoned: number };
  statusOf(serverId: string): VoiceIpProviderSnapshot['status'];
}

/** People are known by their first number on every server. */
function memberOf(user: Row, desk: Desk): VoiceIpQueueMember {
  const presence = !desk.isThere
    ? 'unavailable'
    : desk.isSpeaking
      ? 'busy'
      : desk.isPaused
        ? 'paused'
        : 'idle';
  return {
    memberKey: `PJSIP/${extensionOf(user.idreg)}`,
    extension: extensionOf(user.idreg),
    name: extensionName(user),
    presence,
    deviceState: desk.isThere ? (desk.isSpeaking ? 'inuse' : 'not_inuse') : 'unavailable',
    paused: desk.isPaused,
    inCall: desk.isSpeaking,
    callsTaken: desk.taken,
    callsMissed: desk.missed,
    callsRescued: 0,
    lastCallAt: desk.lastCallAt,
    lastPauseAt: desk.lastPauseAt,
    activeSince: desk.since,
    abstractRoleCode: ROLES[Number(user['idAbstractRole'])],
  };
}

/** Each queue counts what came through it, and the second server stands by. */
function ofQueue(desk: Desk, index: number, queues: number, { serverId }: (typeof SERVERS)[number]): Desk {
  const own = (count: number) =>
    serverId === SERVERS[0].serverId ? Math.floor((count + queues - 1 - index) / queues) : 0;
  return { ...desk, taken: own(desk.taken), missed: own(desk.missed) };
}

/** The queues of the fleets that somebody may see. */
export function queuesFor(store: Store, user: Row, desks: Desks, server: (typeof SERVERS)[number]) {
  const role = Number(user['idAbstractRole']);
  if (role === CLIENT || role >= DRIVER) return [];
  const own = role === 5 ? fleetOf(store, user) : null;
  const fleets = store
    .table('flotas')
    .all()
    .filter((flota) => !flota['deleted'] && (role !== 5 || flota.idreg === own));
  return fleets.map((flota, index) => {
    const number = numberOf({ kind: 'flota', ownerId: flota.idreg });
    const name = `F:${flota.idreg}-${String(flota['nombre'])}`;
    const { waiting, completed, abandoned } = desks.waiting(server.serverId, number);
    return {
      queue: { number, name },
      metrics: { waitingCount: waiting, completedCount: completed, abandonedCount: abandoned },
      waitingCalls: [],
      members: answersFor(store, flota.idreg).map((member) =>
        memberOf(member, ofQueue(desks.of(server.serverId, member), index, fleets.length, server)),
      ),
    };
  });
}

/** What a console is told of the exchanges: `host` is the name by which it has found this one. */
export function gatewayFor(store: Store, user: Row, desks: Desks, host: string): VoiceIpGatewaySnapshot {
  const { hostname, port } = new URL(`http://${host}`);
  const providers = SERVERS.map((server): [string, VoiceIpProviderSnapshot] => [
    server.serverId,
    {
      serverId: server.serverId,
      status: desks.statusOf(server.serverId),
      host: hostname,
      port: Number(port) || 80,
      userExtension: extensionOf(user.idreg, server.digit),
      queues: queuesFor(store, user, desks, server),
    },
  ]);
  const flotas = store.table('flotas').all();
  return {
    gatewayKey: GATEWAY,
    status: 'connected',
    cluster: {
      clusterId: CLUSTER,
      primaryServerId: SERVERS[0].serverId,
      callCenters: [
        {
          idreg: 1,
          aiEnabled: false,
          flotas: flotas.map(({ idreg }) => ({
            idreg,
            inboundNumbers: [`97231${String(idreg).padStart(4, '0')}`],
          })),
        },
      ],
    },
    providers: Object.fromEntries(providers),
  };
}

export { CLUSTER, GATEWAY };
