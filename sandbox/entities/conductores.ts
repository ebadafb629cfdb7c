/*
 * Declares a fleet's vehicles with their paired devices, its workers, where each was last seen,
 * the fleets they operate and their shifts. The seed rows build on one another: vehicles come from
 * the companies, workers take cars from that pool, and a worker who is at work gets a tracking row
 * under the same number. Shifts are then drawn to agree with the worker's fueraTurno. Later writes
 * to a worker pass through saving, which refuses or corrects values, while also and saved carry
 * the outcome to trips, listeners and managers. Visibility is built from the user's fleet or their
 * own worker record.
 */
import { inShift, type ShiftTimes } from '../../core/auth/shifts.ts';
import { driverLists } from '../data/driver-lists.ts';
import { apiError } from '../engine/action.ts';
import { entity, isStaff, type Row, type Seed, type Values } from '../engine/entity.ts';
import { type Store, timestamp } from '../engine/store.ts';
import { staysAt } from '../life/zones.ts';
import { toPosition } from '../town/geometry.ts';
import { standsOf, theTown } from '../town/town.ts';
import { attributeValues } from './atributos.ts';
import { notify } from '../notify.ts';
import { followShifts, isOffShift } from '../shifts.ts';
import { stateOf, tellTracking } from '../tracking.ts';
import { ownsItsFleet } from './empresas.ts';
import { ALONE, FLEETS } from './flotas.ts';
import {
  fleetOf,
  fleetOfDriver,
  isAbove,
  managersOf,
  ownRows,
  seenWith,
  setsOfWorker,
  type Sight,
  visibleTo,
} from './own-fleet.ts';
import { isBanned, OFF_DUTY } from './users.ts';
import { DAYS } from './configuracion.ts';

/** With their seats, the driver's not counted, and whether they run on electricity. */
const MODELS: readonly (readonly [string, number, boolean?])[] = [
  ['Seat León', 4],
  ['Škoda Octavia', 4],
  ['Toyota Prius+', 6],
  ['Toyota Corolla', 4],
  ['Dacia Lodgy', 6],
  ['Mercedes Vito', 8],
  ['Volkswagen Caddy', 4],
  ['Ford Tourneo', 8],
  ['Tesla Model 3', 4, true],
  ['Kia Niro', 4, true],
  ['Hyundai Ioniq', 4, true],
  ['Peugeot Rifter', 6],
];
/**
 * Consonants without Q. They give the last two letters of a plate and the first comes from J to M,
 * as in 0042 KBC.
 */
const PLATE_LETTERS = 'BCDFGHJKLMNPRSTVWXYZ';

/**
 * The value may come as text from a request parameter, hence Number. Text that is no number
 * becomes NaN, which equals nothing, so the filter then lets no row through.
 */
const ofFleet = (store: Store, value: string) => (row: Row) => fleetOfDriver(store, row) === Number(value);

/**
 * A user without a fleet sees nothing here: null or undefined turns into a word, then into NaN.
 * Comparing the raw values instead could match rows that have no fleet either.
 */
const inOwnFleet: Sight = (user, store) => ofFleet(store, String(fleetOf(store, user)));

export const vehiculos = entity({
  plural: 'vehiculos',
  singular: 'vehiculo',
  columns: {
    idArea: null,
    idEmpresa: null,
    tipo: null,
    propio: null,
    autonomo: null,
    descripcion: '',
    matricula: '',
    licencia: null,
    suplemento: null,
    idAtributosVehiculo: null,
    idRequisitosCliente: null,
    idRequisitosPersona: null,
    deleted: null,
  },
  relations: [
    'atributosCliente->requisitosCliente{idRequisitosCliente}',
    'atributosPersona->requisitosPersona{idRequisitosPersona}',
  ],
  computed: {
    countDispositivos: (row, store) => store.table('vehiculoDispositivo').by('idVehiculo', row.idreg).length,
  },
  params: { idFlota: ofFleet },
  visible: visibleTo({
    fleet: inOwnFleet,
    driver: inOwnFleet,
    // The hotel's worker record is looked up once and each vehicle is compared with it. Without a
    // record, or without a car on it, no vehicle matches.
    hotel: (user, store) => {
      const [own] = store.table('proveedores').by('idUser', user.idreg);
      return (row) => row.idreg === own?.['idVehiculo'];
    },
  }),
  brings: ['idEmpresa', 'descripcion', 'matricula', 'licencia', 'suplemento', 'idAtributosVehiculo'],
  // Past trips keep their plate.
  softDelete: true,
  heldBy: ['prestaciones', 'proveedores'],
  // A company of tipo 3 gets one car, and one that owns its fleet gets a share worked out from the
  // number of employees.
  rows: (seed) => {
    const { random, rows } = seed;
    const owners = rows('empresas').filter((row) => row['tipo'] === 3 || ownsItsFleet(row));
    const areas = rows('areasFlotas');
    // With 40 such users and two fleets, each fleet would get ceil(40 / 2 * 0.85) = 17 cars for
    // its 20 people.
    const employees = rows('users').filter((row) => row['idRole'] === 21 || row['idRole'] === 22).length;
    // Some drive the same taxi, one by day and one by night.
    const each = Math.ceil((employees / FLEETS.length) * 0.85);
    return owners.flatMap((empresa) =>
      Array.from({ length: empresa['tipo'] === 3 ? 1 : each }, () => {
        // The third element is missing for cars that aren't electric, so the default turns it into
        // false rather than undefined.
        const [descripcion, plazas, electrico = false] = random.pick(MODELS);
        const letters = `${random.pick(['J', 'K', 'L', 'M'])}${random.pick([...PLATE_LETTERS])}${random.pick([...PLATE_LETTERS])}`;
        return {
          idArea: areas.find((link) => link['idFlota'] === empresa['idFlota'])?.['idArea'] ?? 1,
          idEmpresa: empresa.idreg,
          descripcion,
          matricula: `${String(random.int(0, 9999)).padStart(4, '0')} ${letters}`,
          licencia: String(random.int(1, 980)),
          suplemento: random.chance(0.1) ? random.int(2, 12) : null,
          idAtributosVehiculo: attributeValues(seed, 'Vehiculo', 0.3, {
            plazas,
            electrico,
            maleteroGrande: plazas > 4,
            aireAcondicionado: true,
            modelo: descripcion,
            itv: seed.at(random.int(10, 600)).slice(0, 10),
          }),
          created: seed.at(-random.int(10, 1400), 600),
        };
      }),
    );
  },
});

export const vehiculoDispositivo = entity({
  plural: 'vehiculoDispositivo',
  singular: 'vehiculoDispositivo',
  names: ['vehiculosDispositivos'],
  // Whoever drives the vehicle pairs its devices.
  writers: (user, row, store) => {
    // Without a row to compare only staff pass. Anybody else needs a worker record whose
    // idVehiculo is the one on the device.
    const [driver] = store.table('proveedores').by('idUser', user.idreg);
    return isStaff(user) || (!!row && driver?.['idVehiculo'] === row['idVehiculo']);
  },
  visible: seenWith('vehiculos', 'idVehiculo'),
  columns: { idVehiculo: null, nombre: null, address: null, model: 1, data: null, deleted: null },
  rows: ({ random, rows }) => {
    // Starting at 16 keeps each part at two hexadecimal digits without padding: 16 gives 10 and
    // 255 gives FF.
    const address = () =>
      Array.from({ length: 6 }, () => random.int(16, 255).toString(16).toUpperCase()).join(':');
    // Outside a telephone nothing answers: whoever drives with a sample account isn't asked about it every time.
    const samples = rows('proveedores').filter((row) => Number(row['idUser']) < 9);
    const isSample = new Set(samples.map((row) => row['idVehiculo']));
    // About a quarter of the vehicles get a named device, and a fifth of those also a second row
    // of model 2 without name or address. The chance is drawn before the sample check, so a
    // sample's car uses up a draw as well.
    return rows('vehiculos')
      .filter(({ idreg }) => random.chance(0.25) && !isSample.has(idreg))
      .flatMap(({ idreg: idVehiculo }) => [
        { idVehiculo, nombre: `CAB-${random.int(1000, 9999)}`, address: address() },
        ...(random.chance(0.2) ? [{ idVehiculo, model: 2 }] : []),
      ]);
  },
});

/** What the fleet decides of its people; they choose their vehicle, and say whether they work. */
const OF_FLEET = ['idUser', 'idEmpresa', 'esConductor', 'validated'];

/** Everybody who works for a fleet; `esConductor` tells who drives. */
export const proveedores = entity({
  plural: 'proveedores',
  singular: 'proveedor',
  // People write their own record, and staff write those of others unless isAbove puts that
  // account over them. Which fields may change is settled later, in saving.
  writers: (user, row, store) =>
    row?.['idUser'] === user.idreg ||
    (isStaff(user) && !isAbove(store.table('users').get(row?.['idUser']), user)),
  names: ['conductor', 'conductores'],
  columns: {
    idUser: null,
    idEmpresa: null,
    idVehiculo: null,
    esConductor: 1,
    vehiculoPropio: 1,
    alias: '',
    fueraServicio: 1,
    fueraTurno: 1,
    disponible: 0,
    validated: 0,
    idAtributosConductor: null,
    idRequisitosCliente: null,
    idRequisitosPersona: null,
    deleted: null,
  },
  relations: [
    'atributosCliente->requisitosCliente{idRequisitosCliente}',
    'atributosPersona->requisitosPersona{idRequisitosPersona}',
  ],
  owns: ['user'],
  // Whose company it may be is asked with the whole record.
  leadsAnywhere: ['idEmpresa'],
  // Runs before the record is stored, and the order counts: forbidden fields are refused first,
  // then a ban overrides everything sent, and only then is the shift looked at.
  saving: (values, before, { store, user }) => {
    // Compared as numbers, so a form that sends back '1' where 1 is stored changes nothing. With
    // no earlier record the right side is NaN, and each of these fields that is sent counts as
    // changed.
    const changed = OF_FLEET.find(
      (name) => name in values && Number(values[name]) !== Number(before?.[name]),
    );
    // Writes without a user aren't held to this rule, nor are those of staff.
    if (changed && user && !isStaff(user))
      throw apiError(400, 485, `No tiene permisos para establecer el campo '${changed}'.`);
    // A write that leaves idUser out still has to find the account, so the stored record fills in.
    const account = store.table('users').get(values['idUser'] ?? before?.['idUser']);
    // OFF_DUTY is spread last so that a banned account can't put itself back to work with the same
    // write.
    if (isBanned(account)) return { ...values, ...OFF_DUTY };
    // A new record has no number yet under which shifts could be found, so its fueraTurno stays as
    // sent.
    if (!before || !('fueraTurno' in values)) return values;
    return { ...values, fueraTurno: isOffShift(store, before.idreg, values['fueraTurno']) };
  },
  softDelete: true,
  cascade: ['users'],
  heldBy: ['prestaciones'],
  computed: {
    // Tracking rows share the worker's number, so this is a direct lookup. The fields are picked
    // by name, which leaves zonas and redButton out of the answer; somebody without a tracking row
    // gets null.
    trackingCurrent: (row, store) => {
      const tracking = store.table('trackings').get(row.idreg);
      if (!tracking) return null;
      const { idreg, lat, lng, occurredAt, dispositivoConectado, luzEncendida } = tracking;
      return { idreg, lat, lng, occurredAt, dispositivoConectado, luzEncendida };
    },
    // 1 when there is no tracking row at all; an existing row with empty coordinates still gives
    // 0.
    missingCoords: (row, store) => Number(!store.table('trackings').get(row.idreg)),
    background: () => 0,
    dispositivoConectado: (row, store) =>
      Number(store.table('trackings').get(row.idreg)?.['dispositivoConectado'] ?? 0),
    luzEncendida: (row, store) => Number(store.table('trackings').get(row.idreg)?.['luzEncendida'] ?? 0),
    lastLogin: (row, store) => store.table('users').get(row['idUser'])?.['lastLogin'] ?? null,
  },
  params: { idFlota: ofFleet },
  userSettings: driverLists,
  visible: visibleTo({
    // One's own record is let through separately, so that it stays visible even if its fleet
    // doesn't match.
    fleet: (user, store) => {
      const ofTheirs = inOwnFleet(user, store);
      return (row) => row['idUser'] === user.idreg || !!ofTheirs?.(row);
    },
    // Narrower than the fleet's view: of their colleagues, drivers see only those who drive, but
    // themselves in any case.
    driver: (user, store) => {
      const ofTheirs = inOwnFleet(user, store);
      return (row) => row['idUser'] === user.idreg || (!!row['esConductor'] && !!ofTheirs?.(row));
    },
    hotel: ownRows,
  }),
  brings: ['idUser', 'idEmpresa', 'idVehiculo', 'esConductor', 'vehiculoPropio', 'alias'],
  // The car is dealt with before the early return below, because a new car may leave the state as
  // it was and the waiting trips must still learn of it.
  also: (row, before, sandbox) => {
    if (row['idVehiculo'] !== before['idVehiculo']) changeCar(sandbox.store, row);
    const estado = stateOf(row);
    // The states are compared by content, as two separately built objects would never be equal by
    // identity. Without this return each save would send messages, even one that only touches the
    // alias.
    if (JSON.stringify(estado) === JSON.stringify(stateOf(before))) return;
    // Whoever has the account open elsewhere hears of it, and whoever watches the fleet.
    sandbox.channel.emit('conductorCambioEstado', [{ estado }], Number(row['idUser']));
    tellTracking(sandbox, { idProveedor: row.idreg, estado });
  },
  // Type 47 goes out when a driver's record is created, type 48 when an existing record turns from
  // not validated to validated. A driver created as already validated therefore causes only the
  // first.
  saved: (row, before, { store, user: author }) => {
    const user = store.table('users').get(row['idUser']);
    const data = { idProveedor: row.idreg, nombre: `${user?.['nombre']} ${user?.['apellidos']}` };
    // Whoever did it knows.
    const to = managersOf(store, fleetOfDriver(store, row)).filter((idreg) => idreg !== author?.idreg);
    if (!before && row['esConductor']) notify(store, { type: 47, data, to });
    if (before && !before['validated'] && row['validated']) notify(store, { type: 48, data, to });
  },
  // Makes one worker for each user whose idAbstractRole isn't 6, and the tracking rows along with
  // them.
  rows: (seed) => {
    const { random, rows, add } = seed;
    const withCompany = rows('empresas').filter((row) => Number(row['tipo']) > 2 && !ownsItsFleet(row));
    // The free cars of each company. The lists are used up while the people are gone through
    // below.
    const vehicles = new Map<unknown, number[]>();
    for (const { idEmpresa, idreg } of rows('vehiculos') as readonly (Row & { idEmpresa: number })[]) {
      vehicles.set(idEmpresa, [...(vehicles.get(idEmpresa) ?? []), idreg]);
    }
    // An account belongs to one of these companies when both have the same email. Such a driver
    // also counts as owning the vehicle.
    const companyOf = new Map(withCompany.map((row) => [row['email'], row.idreg]));
    const people = rows('users').filter((user) => user['idAbstractRole'] !== 6);
    return people.map((user, index) => {
      const drives = user['idAbstractRole'] === 7;
      // The sample accounts work for the first fleet, the hotel's through a company of its own.
      const company = companyOf.get(user['email']) ?? (user.idreg < 9 ? 1 : random.int(1, FLEETS.length));
      // Taking the car off the list hands it out once. If a company has 17 cars, its 18th driver
      // gets null and so can't be at work.
      const idVehiculo = drives ? (vehicles.get(company)?.shift() ?? null) : null;
      const atWork = idVehiculo !== null && !user['deleted'] && !user['banned'] && random.chance(0.72);
      if (atWork) {
        // Reads the company by position, which holds only while the companies are numbered from 1
        // without gaps.
        const fleet = Number(rows('empresas')[company - 1]['idFlota']);
        // The tracking row must carry the number that this worker will get, which is index + 1.
        // Dropping or reordering people after this point would give them each other's positions.
        add('trackings', lastSeen(seed, index + 1, fleet));
      }
      // Whoever isn't at work is out of service, off shift and has disponible 0. Of those at work
      // about one in eight is off shift all the same, and six of the eight values to pick from are
      // 1.
      return {
        idUser: user.idreg,
        idEmpresa: company,
        idVehiculo,
        esConductor: Number(drives),
        vehiculoPropio: Number(drives && companyOf.has(user['email'])),
        // On the radio.
        alias: drives ? `${user['nombre']} ${index + 1}` : '',
        fueraServicio: Number(!atWork),
        fueraTurno: Number(!atWork || random.chance(0.12)),
        disponible: atWork ? random.pick([1, 1, 1, 1, 1, 1, 0, 2]) : 0,
        validated: Number(random.chance(0.95)),
        idAtributosConductor: drives ? attributeValues(seed, 'Conductor', 0.6) : null,
        // Everybody drives for subscribers; with a dog it takes the right one.
        idRequisitosCliente: drives
          ? add('atributosCliente', { usaTarifas: true, requiereAlbaran: true, vip: true }).idreg
          : null,
        idRequisitosPersona: drives
          ? add('atributosPersona', {
              movilidadReducida: true,
              menorNoAcompanado: true,
              viajaConMascota: index % 4 < 2,
            }).idreg
          : null,
        deleted: user['deleted'],
        created: user['created'],
      };
    });
  },
});

/** From the trip asked for to the taxi at the door. */
const AHEAD = [2, 3, 4, 5, 6];

/** Whoever waits for this driver looks out for the car that is really coming. */
function changeCar(store: Store, { idreg, idVehiculo }: Row): void {
  // These are rows of prestaciones, in spite of the variable's name. Those with an estado from 2
  // to 6 take over the new car, or null when the driver gives it up; the others keep the one they
  // had.
  const vehicles = store.table('prestaciones');
  for (const vehicle of vehicles.by('idProveedor', idreg))
    if (AHEAD.includes(Number(vehicle['estado']))) vehicles.change(vehicle.idreg, { idVehiculo });
}

/** Most of those who are free wait at a stand, the others are somewhere in town. */
export function lastSeen(
  { random, rows }: Pick<Seed, 'random' | 'rows'>,
  idreg: number,
  fleet: number,
  isBusy = false,
): Values {
  // Fleets count from 1 and the list from 0. A company without a fleet arrives as 0, finds nothing
  // at -1 and falls back to ALONE.
  const { towns } = FLEETS[fleet - 1] ?? ALONE;
  const { addresses, roads } = theTown();
  // A busy driver never gets a stand. An empty list leaves stand undefined, and the next line then
  // takes a place on the roads near some address.
  const [stand] = random.chance(0.55) && !isBusy ? standsOf(towns, random) : [];
  const at = stand ?? roads.nearest(addresses.any(random, towns).at).at;
  const ago = (minutes: number) => timestamp(new Date(Date.now() - minutes * 60_000));
  // The stay in the zones may have begun up to 45 minutes ago at a stand, but at most 12
  // elsewhere.
  return {
    idreg,
    idProveedor: idreg,
    ...toPosition(at),
    occurredAt: ago(random.next()),
    dispositivoConectado: Number(random.chance(0.3)),
    luzEncendida: Number(random.chance(0.3)),
    zonas: staysAt(rows('zonas'), at, fleet, ago(random.int(1, stand ? 45 : 12))),
  };
}

/** Where each driver was seen last, under the driver's own key. */
export const trackings = entity({
  plural: 'trackings',
  singular: 'tracking',
  internal: true,
  columns: {
    idProveedor: null,
    lat: null,
    lng: null,
    occurredAt: null,
    dispositivoConectado: 0,
    luzEncendida: 0,
    zonas: [],
    /** The alarm that stands since the driver pressed the red button. */
    redButton: null,
  },
});

/**
 * Finds the user's worker record once for all rows. Without one the comparison is with undefined,
 * which a stored null doesn't equal, so nothing shows.
 */
function ofOneself(user: Row, store: Store) {
  const [own] = store.table('proveedores').by('idUser', user.idreg);
  return (row: Row) => row['idProveedor'] === own?.idreg;
}

/** Everybody sees what is set of them, and a fleet what is set of its people. */
const ofWorker = visibleTo({
  fleet: seenWith('proveedores', 'idProveedor'),
  driver: ofOneself,
  hotel: ofOneself,
});

export const flotasOperadas = entity({
  plural: 'flotasOperadas',
  singular: 'flotaOperada',
  writers: setsOfWorker,
  visible: ofWorker,
  columns: { idProveedor: null, idFlota: null },
  // Only workers whose account has idAbstractRole 3 or 4 get fleets to operate.
  rows: ({ random, rows }) => {
    const roles = new Map(rows('users').map((user) => [user.idreg, user['idAbstractRole']]));
    return rows('proveedores')
      .filter((row) => [3, 4].includes(Number(roles.get(Number(row['idUser'])))))
      .flatMap((row) =>
        // The sample accounts see every driver, and so their trips.
        (Number(row['idUser']) < 9
          ? rows('flotas')
          : random.some(rows('flotas').slice(0, FLEETS.length), 2)
        ).map((flota) => ({ idProveedor: row.idreg, idFlota: flota.idreg })),
      );
  },
});

/** Together they cover day and night; everybody has two days off. */
const SHIFTS = [
  { descripcion: 'Mañanas', horaInicio: '06:00', horaFin: '16:00' },
  { descripcion: 'Tardes y noches', horaInicio: '16:00', horaFin: '02:00' },
  { descripcion: 'Madrugadas', horaInicio: '22:00', horaFin: '06:00' },
];

/**
 * The two days off follow each other and may wrap around the week. A free of 0 gives lunes and
 * martes, 3 gives viernes and sabado, and 1 gives domingo and lunes.
 */
function weeklyShift({ random }: Seed): ShiftTimes {
  const free = random.int(0, 6);
  const days = DAYS.map((day, index) => [day, Number((index + free) % 7 > 1)]);
  return { ...random.pick(SHIFTS), horario: 0, ...Object.fromEntries(days) };
}

/**
 * Holds two sorts of row: weekly ones with horario 0, hours and day columns, and dated ones with
 * horario 1, inicio and final.
 */
export const turnos = entity({
  plural: 'turnos',
  singular: 'turno',
  writers: setsOfWorker,
  columns: {
    idProveedor: null,
    descripcion: '',
    horario: 0,
    horaInicio: null,
    horaFin: null,
    inicio: null,
    final: null,
    ...Object.fromEntries(DAYS.map((day) => [day, 0])),
  },
  params: {
    // A shift has no fleet of its own, so the filter goes through its worker.
    idFlota: (store, value) => (row) =>
      fleetOfDriver(store, store.table('proveedores').get(row['idProveedor'])) === Number(value),
    // Sent for the page's title only.
    userName: () => () => true,
  },
  visible: ofWorker,
  // A changed shift can put its driver on or off duty at once, so the driver is followed up on
  // each save.
  saved: ({ idProveedor }, _before, { store, sandbox }) => {
    const driver = store.table('proveedores').get(idProveedor);
    if (driver) followShifts(sandbox, driver);
  },
  rows: (seed) => {
    const { random, rows, at } = seed;
    // Taken once, so that all drivers are measured against the same moment.
    const now = new Date();
    return rows('proveedores')
      .filter((row) => row['esConductor'])
      .flatMap((row) => {
        // Some come and go as they like.
        if (Number(row['idUser']) > 8 && random.chance(0.1)) return [];
        // Whoever is at work when the sandbox starts works at that hour.
        let weekly = weeklyShift(seed);
        // Draws again while the two contradict each other: in shift with fueraTurno 1, or out of
        // it with 0. SHIFTS and the days off must leave both outcomes possible at any hour, or
        // this would never end.
        while (inShift([weekly], now) === Boolean(row['fueraTurno'])) weekly = weeklyShift(seed);
        const shift = { idProveedor: row.idreg, ...weekly };
        // One driver in ten also gets a dated row whose final lies two days after its inicio.
        if (!random.chance(0.1)) return [shift];
        const day = random.int(1, 20);
        const holiday = { idProveedor: row.idreg, descripcion: 'Guardia', horario: 1 };
        return [
          shift,
          { ...holiday, inicio: at(day, 480).slice(0, 16), final: at(day + 2, 480).slice(0, 16) },
        ];
      });
  },
});
