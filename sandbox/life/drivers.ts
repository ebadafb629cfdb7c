import type { Row } from '../engine/entity.ts';
import { FLEETS } from '../entities/flotas.ts';
import { fleetOfDriver } from '../entities/own-fleet.ts';
import { standsOf, theTown } from '../town/town.ts';
import { distance, toPosition, type Point } from '../town/geometry.ts';
import { pressRedButton } from '../tracking.ts';
import { minutes, mover, type Life } from './life.ts';
import { pointOf, Taxi } from './taxi.ts';
import { followShifts, isOffShift } from '../shifts.ts';

/** Minutes between two red buttons among all drivers. */
const [SOON_MINUTES, LATE_MINUTES] = [25, 70];
const ON_DUTY = { fueraServicio: 0, disponible: 1 } as const;
const OFF_DUTY = { fueraServicio: 1, disponible: 0 } as const;
/** How likely somebody calls it a day while waiting, within the shift and after it. */
const [LEAVES, LEAVES_LATE] = [0.03, 0.3];

const townsOf = ({ store }: Life, { driver }: Pick<Taxi, 'driver'>) =>
  FLEETS[Number(fleetOfDriver(store, driver)) - 1]?.towns ?? ['Tossa de Mar'];

/** Whom nobody has seen yet is somewhere in town, each elsewhere. */
function firstPlace(life: Life, driver: Row): Point {
  const { addresses, roads } = theTown();
  const towns = townsOf(life, { driver });
  const sites = addresses.sites.filter(({ town }) => towns.includes(town.name));
  return roads.nearest(sites[driver.idreg % sites.length].at).at;
}

/** To the nearer of two stands, so that every stand has its queue. */
function goToStand(life: Life, taxi: Taxi): void {
  const { at } = taxi;
  const [stand] = standsOf(townsOf(life, taxi), life.random)
    .slice(0, 2)
    .sort((a, b) => distance(a, at) - distance(b, at));
  if (stand) taxi.driveTo(stand, () => wait(life, taxi));
  else taxi.then(minutes(life.random, 5, 15), () => wait(life, taxi));
}

/** What a driver does whom nobody needs any more, or not yet. */
export function rest(life: Life, taxi: Taxi): void {
  const { random, store } = life;
  const { fueraServicio, disponible } = taxi.driver;
  if (fueraServicio) {
    taxi.then(minutes(random, 10, 120), () => {
      if (isOffShift(store, taxi.id, false)) return rest(life, taxi);
      taxi.become(ON_DUTY);
      goToStand(life, taxi);
    });
  } else if (disponible === 1) {
    taxi.then(minutes(random, 0.2, 2), () => goToStand(life, taxi));
  } else {
    // Back from a break, or from whatever else kept the driver.
    taxi.then(minutes(random, 4, 20), () => {
      taxi.become({ disponible: 1 });
      rest(life, taxi);
    });
  }
}

/** In the queue of a stand, until somebody gets in or the driver has had enough. */
function wait(life: Life, taxi: Taxi): void {
  const { random } = life;
  taxi.then(minutes(random, 4, 16), () => {
    const mood = random.next();
    if (mood < 0.1) {
      taxi.become({ disponible: 0 });
      rest(life, taxi);
    } else if (mood < 0.1 + (taxi.driver['fueraTurno'] ? LEAVES_LATE : LEAVES)) {
      taxi.become(OFF_DUTY);
      rest(life, taxi);
    } else if (mood > 0.95) {
      taxi.connect(false);
      taxi.then(minutes(random, 2, 6), () => {
        taxi.connect(true);
        wait(life, taxi);
      });
    } else if (mood > 0.78) {
      const { at } = theTown().addresses.any(random, townsOf(life, taxi));
      taxi.driveTo(at, () => goToStand(life, taxi));
    } else wait(life, taxi);
  });
}

/** Shifts begin and end. */
export const shifts = mover(({ clock, sandbox, store }) => {
  const look = () => {
    for (const driver of store.table('proveedores').all()) followShifts(sandbox, driver);
    clock.after(60, look);
  };
  look();
});

/** Every driver with a taxi but those of the sample accounts: they do what the person signed in does. */
export const drivers = mover((life) => {
  const { store, clock, random, sandbox, taxis } = life;
  const trackings = store.table('trackings');
  for (const driver of store.table('proveedores').all()) {
    const isPerson = Number(driver['idUser']) <= 8;
    if (!driver['esConductor'] || !driver['idVehiculo'] || driver['deleted'] || isPerson) continue;
    const at = pointOf(trackings.get(driver.idreg)) ?? firstPlace(life, driver);
    const taxi = new Taxi(life, driver.idreg, at);
    taxis.set(driver.idreg, taxi);
    // Those who carry somebody go on with it.
    if (driver['disponible'] === 1) wait(life, taxi);
    else if (driver['disponible'] !== 3) rest(life, taxi);
  }

  const alarm = () => {
    clock.after(minutes(random, SOON_MINUTES, LATE_MINUTES), () => {
      const working = [...taxis.values()].filter(
        ({ driver, isConnected }) => isConnected && !driver['fueraServicio'],
      );
      if (working.length) {
        const { at, driver } = random.pick(working);
        pressRedButton(sandbox, driver, toPosition(at));
      }
      alarm();
    });
  };
  alarm();
});
