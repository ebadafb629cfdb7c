import type { Row, Seed } from '../engine/entity.ts';
import { Random } from '../engine/random.ts';
import { lastSeen } from '../entities/conductores.ts';
import { FLEETS } from '../entities/flotas.ts';

/** Who asks a fleet for a taxi, from where to where, and who drives: for sample trips and those that life brings. */

const SAMPLE_DRIVER = 'conductor@quendra.test';
const SAMPLE_COLLABORATOR = 'colaborador@quendra.test';

/** The places of each fleet's towns, and those to which people travel from there. */
export class Places {
  private readonly served: readonly Row[][];

  constructor(private readonly seed: Pick<Seed, 'random' | 'rows'>) {
    const towns = new Map(seed.rows('poblaciones').map((town) => [town.idreg, String(town['locality'])]));
    const places = seed.rows('ubicaciones');
    this.served = FLEETS.map((fleet) =>
      places.filter((place) => fleet.towns.includes(towns.get(Number(place['idPoblacion'])) ?? '')),
    );
  }

  ride(fleet: number): [from: Row, to: Row] {
    const { random, rows } = this.seed;
    const own = this.served[fleet - 1];
    const from = random.pick(own);
    const others = random.chance(0.6) ? own : rows('ubicaciones');
    let to = from;
    while (to === from) to = random.pick(others);
    return random.chance(0.7) ? [from, to] : [to, from];
  }
}

/** Clients by the fleet that their referral code leads to, or that took their company in. */
export function clientsByFleet({ rows }: Pick<Seed, 'rows'>): Row[][] {
  const codes = new Map(rows('referidosFlotas').map((link) => [link['idReferido'], Number(link['idFlota'])]));
  const companies = new Map(rows('empresas').map((row) => [row.idreg, Number(row['idFlota'])]));
  const fleets: Row[][] = FLEETS.map(() => []);
  for (const client of rows('clientes')) {
    const fleet = codes.get(client['idReferido']) ?? companies.get(Number(client['idEmpresa'])) ?? 1;
    // Companies send for a taxi more often than people do.
    for (let times = client['idEmpresa'] ? 4 : 1; times > 0; times--) fleets[fleet - 1]?.push(client);
  }
  return fleets.map((own) => (own.length ? own : fleets[0]));
}

/** Who drives for a fleet. */
export class Drivers {
  private readonly byFleet = new Map<number, Row[]>();
  private readonly busy = new Set<number>();
  private readonly collaborator?: Row;

  constructor(private readonly seed: Seed) {
    const companies = new Map(seed.rows('empresas').map((row) => [row.idreg, Number(row['idFlota'])]));
    const emails = new Map(seed.rows('users').map((user) => [user.idreg, user['email']]));
    for (const driver of seed.rows('proveedores')) {
      const email = emails.get(Number(driver['idUser']));
      if (email === SAMPLE_COLLABORATOR) this.collaborator = driver;
      // Tests sign in as this one: nothing may be under way.
      if (email === SAMPLE_DRIVER) this.busy.add(driver.idreg);
      if (!driver['esConductor'] || !driver['idVehiculo']) continue;
      const fleet = companies.get(Number(driver['idEmpresa'])) ?? 0;
      this.byFleet.set(fleet, [...(this.byFleet.get(fleet) ?? []), driver]);
    }
  }

  /** Somebody at work who carries nobody yet, and is busy from now on. */
  free(fleet: number): Row | undefined {
    const all = this.byFleet.get(fleet) ?? [];
    const driver = all.find((one) => !one['fueraServicio'] && !this.busy.has(one.idreg));
    if (!driver) return undefined;
    this.busy.add(driver.idreg);
    const { rows } = this.seed;
    const random = new Random(`busy ${driver.idreg}`);
    this.seed.add('trackings', lastSeen({ random, rows }, driver.idreg, fleet, true));
    return this.seed.add('proveedores', { ...driver, disponible: 3 });
  }

  /** The same one for the same trip. */
  of(fleet: number, idServicio: number): Row | undefined {
    return this.byFleet.get(fleet)?.at(idServicio % 7);
  }

  any(fleet: number): Row | undefined {
    const { random } = this.seed;
    if (fleet === 1 && random.chance(0.06)) return this.collaborator;
    const all = this.byFleet.get(fleet) ?? [];
    return all.length ? random.pick(all) : undefined;
  }
}
