import { FLEETS } from '../entities/flotas.ts';
import { fleetOfDriver } from '../entities/users.ts';
import { standsOf, theTown } from '../town/town.ts';
import { toPosition } from '../town/geometry.ts';
import { pressRedButton } from '../tracking.ts';
import { minutes, mover, type Life } from './life.ts';
import { pointOf, Taxi } from './taxi.ts';

/** Minutes between two red buttons among all drivers. */
const [SOON, LATE] = [25, 70];
const ON_DUTY = { fueraServicio: 0, fueraTurno: 0, disponible: 1 };
const OFF_DUTY = { fueraServicio: 1, fueraTurno: 1, disponible: 0 };

const townsOf = ({ store }: Life, taxi: Taxi) =>
  FLEETS[Number(fleetOfDriver(store, taxi.driver)) - 1]?.towns ?? ['Tossa de Mar'];

function goToStand(life: Life, taxi: Taxi): void {
  const [stand] = standsOf(townsOf(life, taxi), life.random);
  if (stand) taxi.driveTo(stand, () => rest(life, taxi));
  else taxi.then(minutes(life.random, 5, 15), () => rest(life, taxi));
}

/** What a driver does whom nobody needs. */
export function rest(life: Life, taxi: Taxi): void {
  const { random } = life;
  const wait = (from: number, to: number, next: () => void) => taxi.then(minutes(random, from, to), next);
  const { fueraServicio, disponible } = taxi.driver;
  if (fueraServicio) {
    wait(40, 400, () => {
      taxi.become(ON_DUTY);
      goToStand(life, taxi);
    });
    return;
  }
  if (disponible !== 1) {
    // Back from a break, or from whatever else kept the driver.
    wait(4, 20, () => {
      taxi.become({ disponible: 1 });
      rest(life, taxi);
    });
    return;
  }
  wait(3, 14, () => {
    const mood = random.next();
    if (mood < 0.1) {
      taxi.become({ disponible: 0 });
      rest(life, taxi);
    } else if (mood < 0.13) {
      taxi.become(OFF_DUTY);
      rest(life, taxi);
    } else if (mood < 0.18) {
      taxi.connect(false);
      wait(2, 6, () => {
        taxi.connect(true);
        rest(life, taxi);
      });
    } else if (mood < 0.45) goToStand(life, taxi);
    else if (mood < 0.6) {
      const { at } = theTown().addresses.any(random, townsOf(life, taxi));
      taxi.driveTo(at, () => goToStand(life, taxi));
    } else rest(life, taxi);
  });
}

/** Every driver with a taxi but those of the sample accounts: they do what the person signed in does. */
export const drivers = mover((life) => {
  const { store, clock, random, sandbox, taxis } = life;
  const trackings = store.table('trackings');
  for (const driver of store.table('proveedores').all()) {
    const isPerson = Number(driver['idUser']) <= 8;
    if (!driver['esConductor'] || !driver['idVehiculo'] || driver['deleted'] || isPerson) continue;
    const at = pointOf(trackings.get(driver.idreg)) ?? pointOf(store.table('ubicaciones').get(1));
    if (!at) continue;
    const taxi = new Taxi(life, driver.idreg, at);
    taxis.set(driver.idreg, taxi);
    // Those who carry somebody go on with it.
    if (driver['disponible'] !== 3) rest(life, taxi);
  }

  const alarm = () => {
    clock.after(minutes(random, SOON, LATE), () => {
      const working = [...taxis.values()].filter(
        ({ driver, isConnected }) => isConnected && !driver['fueraServicio'],
      );
      if (working.length) {
        const { id, at, driver } = random.pick(working);
        pressRedButton(sandbox, {
          eventId: `life-${Math.round(clock.seconds)}`,
          occurredAt: new Date().toISOString(),
          idProveedor: id,
          idVehiculo: Number(driver['idVehiculo']),
          location: toPosition(at),
          background: false,
        });
      }
      alarm();
    });
  };
  alarm();
});
