import { ROLE_SUPER } from '@core/constants/roles';
import type { WalkieSubscriptorPayload } from '@core/realtime/channel-contract';
import { compare } from '@core/util/compare';

/** Somebody who listens. */
export interface WalkieSubscriptor extends WalkieSubscriptorPayload {
  /** What they have said is being played. */
  isTransmitting?: boolean;
}

export interface WalkieFlotaGroup {
  flotaNombre: string;
  /** -1 for those of no fleet. */
  idFlota: number;
  users: WalkieSubscriptor[];
}

/** To whom somebody speaks: a person, a fleet, or everybody. */
export interface WalkieTarget {
  idUser?: number;
  idFlota?: number;
}

/** Words that have arrived, and who has said them. */
export interface WalkieClip {
  /** A data address. */
  audio: unknown;
  idUser?: number;
}

const NO_FLEET = { flotaNombre: '(General)', idFlota: -1 };

/** Whom somebody of this fleet speaks with: their own people, and whoever is above all fleets. */
export const speakableWith = (
  users: readonly WalkieSubscriptor[],
  idFlota?: number | null,
): WalkieSubscriptor[] =>
  users.filter((user) => !idFlota || user.idAbstractRole === ROLE_SUPER || user.idFlota === idFlota);

const rank = ({ idAbstractRole, idRole }: WalkieSubscriptor) =>
  Number(String(idAbstractRole).padStart(2, '0') + String(idRole).padStart(3, '0'));

export function groupByFlota(users: readonly WalkieSubscriptor[]): WalkieFlotaGroup[] {
  const groups = new Map<number, WalkieFlotaGroup>();
  for (const user of users) {
    const idFlota = user.idFlota || NO_FLEET.idFlota;
    const flotaNombre = user.flotaNombre || (user.idFlota ? String(idFlota) : NO_FLEET.flotaNombre);
    const group = groups.get(idFlota) ?? { flotaNombre, idFlota, users: [] };
    groups.set(idFlota, group);
    group.users.push(user);
  }
  for (const group of groups.values()) group.users.sort((a, b) => rank(a) - rank(b));
  return [...groups.values()].sort((a, b) => compare(a.flotaNombre, b.flotaNombre));
}
