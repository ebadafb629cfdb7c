/*
 * Holds the accounts of everybody who signs in, from the sample people to the rules for changing
 * them. Saving works in two halves: the first checks permissions, role, referral code and address
 * and prepares the values, the second runs on the stored row and deals with sessions, drivers'
 * duty and the client record. The abstract role is derived from the role and decides most of what
 * follows, including which rows a user sees. Sample accounts come from a generator that fixes the
 * number of drivers, and are completed before they are handed over.
 */
import { normalizePhoneNumber } from '../../core/util/phone.ts';
import { person } from '../data/people.ts';
import { apiError } from '../engine/action.ts';
import { entity, isStaff, type Row, type Seed, type Values } from '../engine/entity.ts';
import { hashPassword } from '../engine/password.ts';
import { type Store, timestamp } from '../engine/store.ts';
import { PIN_TYPES } from '../pins.ts';
import { needValues } from './atributos.ts';
import { companiesRunBy, HOTEL } from './empresas.ts';
import { FLEETS } from './flotas.ts';
import { CLIENT, fleetOf, isAbove, usersOfFleet, visibleTo } from './own-fleet.ts';
import { isValidRole, lineage, permissionsOf } from './roles.ts';

/** One account for each role, and a developer's; all with the password "Clave123". */
const ACCOUNTS = [
  { name: 'super', idRole: 9, nombre: 'Sílvia', apellidos: 'Puig Ferrer' },
  { name: 'supervisor', idRole: 11, nombre: 'Sergi', apellidos: 'Vila Romeu' },
  { name: 'operador', idRole: 13, nombre: 'Olga', apellidos: 'Prat Serra' },
  { name: 'flota', idRole: 15, nombre: 'Ferran', apellidos: 'Oliva Torres' },
  { name: 'cliente', idRole: 17, nombre: 'Clara', apellidos: 'Núñez Rey' },
  { name: 'conductor', idRole: 20, nombre: 'Conrad', apellidos: 'Duran Mas' },
  { name: 'colaborador', idRole: 23, nombre: 'Coral', apellidos: 'Bosch Nadal' },
  { name: 'dev', idRole: 9, nombre: 'Diana', apellidos: 'Evans Soler' },
];

/** Roles of the other accounts, as often as they stand here. */
const MIX = [17, 17, 17, 17, 17, 17, 18, 18, 18, 19, 20, 20, 20, 21, 21, 21, 21, 22, 23, 24, 13, 14, 15, 16];

/** How many of each role look after some hundred drivers; the others there ask for taxis. */
const SEATS: Readonly<Record<number, number>> = { 13: 3, 14: 1, 15: 2, 16: 1, 23: 8, 24: 4 };

/**
 * The abstract role of each role, by its key: ABSTRACT[19] is 6. It repeats the tree of sample
 * roles in roles.ts and has to change along with it; the first 0 fills the place of a key that no
 * role has.
 */
const ABSTRACT = [0, 1, 2, 3, 4, 5, 6, 7, 8, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 6, 7, 7, 7, 8, 8];

const [SUPER, DRIVER] = [2, 7];
/**
 * EMPLOYEE is the salaried driver here, role 21, not the company client that has this name in
 * unkind.ts.
 */
const [PRIVATE, SECRETARY, EMPLOYEE] = [17, 19, 21];
/** However few rows are asked for, a dispatch room knows its callers. */
const PRIVATE_PEOPLE = 400;

function* sampleUsers({ random, count, drivers, isDense, at }: Seed): Iterable<Values> {
  // Hashed once and shared by all the sample rows.
  const password = hashPassword('Clave123');
  const common = { password, acceptedPolicy: 1 };
  // The index makes the telephone, the birthday and the times differ: index 7 is born on
  // 1987-08-15. The date pattern holds for nine accounts; a tenth would get the month 010.
  for (const [index, { name, idRole, ...names }] of ACCOUNTS.entries()) {
    yield {
      ...common,
      ...names,
      idRole,
      idAbstractRole: ABSTRACT[idRole],
      telefono: `60011223${index}`,
      email: `${name}@quendra.test`,
      nacimiento: `198${index}-0${index + 1}-15`,
      validated: 3,
      // Nobody types a PIN who doesn't test PINs.
      permanentTrusted: 1,
      created: at(-900 + index),
      lastLogin: at(-1, 480 + index * 7),
    };
  }
  // Starts at 1 for the `cliente` account, which has this role and was yielded above.
  let privates = 1;
  const account = (idRole: number, index: number): Values => {
    if (idRole === PRIVATE) privates++;
    const isClient = ABSTRACT[idRole] === CLIENT;
    // Days since the account was made. Deletion and last sign-in are drawn within it, so neither
    // lies on a day before the account: at age 0 the sign-in falls on the same day, while a driver
    // of age 500 signed in one or two days ago.
    const age = random.int(0, 900);
    // Who drives is there every day.
    const lately = ABSTRACT[idRole] === DRIVER ? 2 : 60;
    // Drawn once, because the date and the reason have to go together.
    const isBanned = random.chance(0.03);
    return {
      ...common,
      ...person(random, index, isClient ? undefined : 'quendra.test'),
      telefono2: random.chance(0.2) ? `97${random.int(2_000_000, 2_999_999)}` : '',
      idRole,
      idAbstractRole: ABSTRACT[idRole],
      idLang: random.pick([1, 1, 1, 2, 2, 3]),
      nacimiento: `${random.int(1950, 2004)}-${String(random.int(1, 12)).padStart(2, '0')}-${random.int(10, 28)}`,
      validated: random.pick([0, 1, 3, 3, 3]),
      banned: isBanned ? at(random.int(5, 90)).slice(0, 10) : null,
      bannedReason: isBanned
        ? random.pick(['Servicios sin pagar', 'No se presenta', 'Trato incorrecto'])
        : null,
      deleted: random.chance(0.02) ? at(-random.int(0, age), 600) : null,
      created: at(-age, random.int(420, 1300)),
      lastLogin: random.chance(0.85)
        ? at(-random.int(Math.min(age, 1), Math.min(age, lately)), random.int(360, 1380))
        : null,
    };
  };
  // One of the accounts above drives as well.
  let left = drivers - 1;
  // Makes room for the drivers even if fewer rows are asked for: a count of 10 with 20 drivers
  // leaves 19 to place after 8 accounts, so 27 in all.
  const total = Math.max(count, ACCOUNTS.length + left);
  // A copy, since seats are counted down and SEATS has to last for another run.
  const seats = { ...SEATS };
  // Asking takes a seat, so it may be called just once for a row. With one seat for role 14 the
  // first call gives true and the second false; roles without an entry have no limit, nor has a
  // dense sample.
  const hasSeat = (idRole: number) => isDense || !(idRole in seats) || seats[idRole]-- > 0;
  for (let index = ACCOUNTS.length; index < total; index++) {
    const wanted = random.pick(MIX);
    const picked = hasSeat(wanted) ? wanted : PRIVATE;
    // A row becomes a driver if a driver's role was picked, or if the rows left are just enough
    // for the drivers still missing. With total 27 and 19 missing, that is so from index 8 on.
    const drives = left > 0 && (ABSTRACT[picked] === DRIVER || total - index <= left);
    if (drives) left--;
    // Keeps the picked role if it fits the decision. Otherwise a forced driver becomes role 21,
    // and a driver too many becomes a private client, so the number of drivers comes out exactly.
    const idRole = drives === (ABSTRACT[picked] === DRIVER) ? picked : drives ? EMPLOYEE : PRIVATE;
    yield account(idRole, index);
  }
  // Goes on from the last index, so that no index is used twice. The count rises inside account,
  // which is what ends the loop.
  for (let index = total; privates < PRIVATE_PEOPLE; index++) yield account(PRIVATE, index);
}

/** Some clients need a special vehicle or driver, and some have told where they live. */
function clientNeeds(seed: Seed): Values {
  const { random, rows } = seed;
  // Takes a function instead of values, because making them may add rows, such as an address, and
  // those should exist just for the clients who were drawn.
  const likely = (values: () => Values, chance: number) => (random.chance(chance) ? values() : {});
  return {
    ...likely(() => ({ idAtributosPersona: needValues(seed, 'Persona') }), 0.15),
    ...likely(() => ({ idRequisitosVehiculo: needValues(seed, 'Vehiculo') }), 0.15),
    ...likely(() => ({ idRequisitosConductor: needValues(seed, 'Conductor') }), 0.1),
    ...likely(() => livesAt(seed, random.pick(rows('ubicaciones'))), 0.3),
  };
}

/**
 * Adds the address row at once and returns the field that links to it, ready to be merged into a
 * user.
 */
const livesAt = (seed: Seed, { idreg: idUbicacion }: Row): Values => ({
  idDireccion: seed.add('direcciones', { tipo: 10, idUbicacion }).idreg,
});

/** Fields that only some may set; somebody who signs up sets their own, and a new account needs the first ones. */
const GUARDED: Readonly<Record<string, readonly string[]>> = {
  idRole: ['users.changeRole', 'users.transmuteRole'],
  password: ['users.allowChangePassword', 'proveedores.allowChangePassword'],
  banned: ['users.canBan'],
};
/**
 * A new account can't do without these two, so giving them isn't taken for a change that needs a
 * permission; `banned` on a new account is.
 */
const NEEDED = ['idRole', 'password'];

/** The referral code that somebody typed; an unknown one is refused before anything is stored. */
function referralOf(store: Store, typed: unknown): Row | undefined {
  if (!typed) return undefined;
  // Spaces around the code don't matter. Nothing typed is no error and gives undefined.
  const [code] = store.table('referidos').by('codigoReferido', String(typed).trim());
  if (!code) throw apiError(400, 474, 'No existe ningún proveedor con este código de referido.');
  return code;
}

/**
 * What is confirmed after somebody saves their own account: a PIN alone adds to it, and another number or address has
 * to be confirmed anew.
 */
function stillProved(values: Values, before: Row): number {
  // A field that wasn't sent counts as kept. Both sides are read in the same way first, so another
  // spelling of the same number or address doesn't undo its confirmation.
  const isKept = (name: 'telefono' | 'email', readAs: (value: unknown) => string) =>
    values[name] === undefined || readAs(values[name]) === readAs(before[name]);
  const open =
    (isKept('telefono', normalizePhoneNumber) ? 0 : PIN_TYPES.phone) |
    (isKept('email', (email) => String(email).trim().toLowerCase()) ? 0 : PIN_TYPES.email);
  const stored = Number(before['validated']);
  // Bits can be lost here but not won: stored 1 with 3 sent along stays 1, stored 3 with 1 sent
  // becomes 1. A changed number or address takes its own bit away as well.
  return stored & Number(values['validated'] ?? stored) & ~open;
}

/** Until the minute that was named, or until the day begins. */
export const isBanned = (user: Row | undefined): boolean =>
  !!user?.['banned'] && String(user['banned']) > timestamp();

/** Ends a person's sessions; the device that they have in their hands may stay signed in. */
export function signOut(store: Store, { idreg: idUser }: Row, but?: Row | null): void {
  const sessions = store.table('sessions');
  // The list is copied first because sessions are removed while it is walked. What stays is judged
  // by device, not by session, and without `but` every session goes.
  for (const { idreg, idDevice } of [...sessions.by('idUser', idUser)])
    if (!but || idDevice !== but['idDevice']) sessions.remove(idreg);
}

/** Whoever no longer works for anybody is out, also when only their record was deleted. */
export function isGone(store: Store, user: Row): boolean {
  const work = store.table('proveedores').by('idUser', user.idreg);
  // The length has to be tested, as `every` is true for an empty list and people who never had
  // such a record would count as dismissed. Clients are spared this rule, though not the deletion
  // of their own account.
  const isDismissed = work.length > 0 && work.every((row) => row['deleted']);
  return !!user['deleted'] || (isDismissed && user['idAbstractRole'] !== CLIENT);
}

export const OFF_DUTY = { fueraServicio: 1, fueraTurno: 1, disponible: 0 };

const oneselfAnd =
  (user: Row, others: ReadonlySet<unknown> = new Set()) =>
  (row: Row) =>
    row.idreg === user.idreg || others.has(row.idreg);

/**
 * Keeps idRole beside the idAbstractRole that follows from it. Much of the code tests the abstract
 * one, so the two have to change together; saving sees to that.
 */
export const users = entity({
  plural: 'users',
  singular: 'user',
  // Nobody changes the account of somebody above them.
  writers: (user, row) => row?.idreg === user.idreg || (isStaff(user) && !isAbove(row, user)),
  seenLater: true,
  // Who may give away which role is asked below.
  leadsAnywhere: ['idRole'],
  required: ['nombre', 'email', 'idRole'],
  columns: {
    idRole: null,
    idAbstractRole: null,
    idLang: 1,
    nombre: '',
    apellidos: '',
    telefono: '',
    telefono2: '',
    email: '',
    nacimiento: null,
    idDireccion: null,
    password: '',
    pin: null,
    validated: 0,
    acceptedPolicy: 0,
    banned: null,
    bannedReason: null,
    permanentSession: 0,
    permanentTrusted: 0,
    idAtributosPersona: null,
    idRequisitosVehiculo: null,
    idRequisitosConductor: null,
    permissions: null,
    googleSecret: null,
    maps_zoom: 15,
    maps_trafic: 0,
    maps_point: 1,
    lastLogin: null,
    deleted: null,
  },
  hidden: ['password', 'pin', 'permissions', 'googleSecret'],
  relations: [
    'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
    'atributosConductor->requisitosConductor{idRequisitosConductor}',
    'userPins->pins',
  ],
  softDelete: true,
  cascade: ['proveedores', 'clientes'],
  heldBy: [],
  // Whoever asks for taxis goes on doing so when they no longer drive one.
  stays: (row) => row['idAbstractRole'] === CLIENT,
  computed: { lastLogin: (row) => row['lastLogin'] },
  params: {
    idFlota: (store, value) => {
      // Worked out once, so that each row costs one lookup in the set.
      const known = usersOfFleet(store, value);
      return (row) => known.has(row.idreg);
    },
  },
  visible: visibleTo({
    // A fleet sees itself, its own users and whoever has a client record that the clients table
    // would show it. That table's rule is borrowed, so a change to it reaches here too; if there
    // is none, the first two groups remain.
    fleet: (user, store) => {
      const isKnown = oneselfAnd(user, usersOfFleet(store, fleetOf(store, user)));
      const sees = store.table('clientes').declaration.visible?.(user, store);
      const links = (row: Row) => store.table('clientes').by('idUser', row.idreg);
      return (row) => isKnown(row) || links(row).some((link) => !!sees?.(link));
    },
    // Whoever runs a company also sees the users behind its client records. Without a company the
    // set is empty and leaves them their own account.
    client: (user, store) => {
      const companies = [...companiesRunBy(store, user)];
      const links = companies.flatMap((id) => store.table('clientes').by('idEmpresa', id));
      return oneselfAnd(user, new Set(links.map((link) => link['idUser'])));
    },
    driver: (user) => oneselfAnd(user),
    hotel: (user) => oneselfAnd(user),
  }),
  brings: ['idRole', 'idAbstractRole', 'nombre', 'apellidos', 'telefono', 'telefono2'],
  // The checks come before anything is prepared, so a refusal leaves the account as it was.
  // Without a user, as at sign-up, the permission and role checks are passed over.
  saving: (values, before, { store, user }) => {
    const allowed = user ? permissionsOf(store, user) : [];
    for (const [field, permissions] of Object.entries(GUARDED)) {
      const isKept = before ? values[field] === before[field] : NEEDED.includes(field);
      // One of the listed permissions is enough, and an empty value isn't asked about, so lifting
      // a ban needs none of them. A password that was typed is compared with the stored hash and
      // thus counts as a change.
      if (user && values[field] && !isKept && !permissions.some((name) => allowed.includes(name))) {
        throw apiError(400, 485, `No tiene permisos para establecer el campo '${field}'.`);
      }
    }
    // Unlike keepsRole, this allows sibling roles as well as one's own. Somebody with role 13 may
    // give 14 or 15, but not 11, which ranks higher.
    const { idRole } = values;
    if (
      user &&
      idRole &&
      idRole !== before?.['idRole'] &&
      !isValidRole(store, idRole, user['idRole'], 1, 1)
    ) {
      throw apiError(400, 485, "No tiene permisos para establecer el campo 'idRole'.");
    }
    // Called for its error alone; the code is looked up again once the row is stored.
    referralOf(store, values['codigoReferido']);
    // Falls back to the stored address, so a change that doesn't mention it is still checked.
    // Capitals don't count in the comparison, and a deleted account leaves its address free.
    const email = String(values['email'] ?? before?.['email'] ?? '').trim();
    const isTaken = (row: Row) =>
      row.idreg !== before?.idreg &&
      !row['deleted'] &&
      String(row['email']).toLowerCase() === email.toLowerCase();
    if (email && store.table('users').all().some(isTaken)) {
      throw apiError(409, 492, 'API_ERR_DUPLICATED_EMAIL');
    }
    const saved: Values = { ...values, email };
    // A value sent from outside is thrown away, and a new one is read from the top of the role's
    // line: role 19 leads over 18 to 6.
    delete saved['idAbstractRole'];
    if (values['idRole']) saved['idAbstractRole'] = lineage(store, values['idRole']).at(-1)?.idreg;
    // Applies to people who save their own account, except those of abstract role 2; for others
    // the value sent is taken.
    if (before && before.idreg === user?.idreg && user['idAbstractRole'] !== SUPER)
      saved['validated'] = stillProved(values, before);
    const { password } = values;
    // An empty password field is dropped, so it leaves the stored hash alone.
    if (typeof password === 'string' && password) saved['password'] = hashPassword(password);
    else delete saved['password'];
    // Neither field can be set by saving an account, whoever does it.
    delete saved['permissions'];
    delete saved['lastLogin'];
    return saved;
  },
  removing: (row, { store }) => signOut(store, row),
  saved: (row, before, { store, body, session }) => {
    // The session in use keeps its device signed in, while the person's other devices have to sign
    // in with the new password.
    if (before && row['password'] !== before['password']) signOut(store, row, session);
    // Nobody is sent to a driver who may not work, and who may not sign in is out.
    if (isBanned(row) && !isBanned(before)) {
      // Runs when a ban begins, not on later saves of a banned account. Nothing here puts the
      // drivers back on duty when it ends.
      for (const { idreg } of store.table('proveedores').by('idUser', row.idreg))
        store.table('proveedores').change(idreg, OFF_DUTY);
      signOut(store, row);
    }
    if (row['idAbstractRole'] !== CLIENT) return;
    const clientes = store.table('clientes');
    // The record without a company is preferred, then the first one, and a new one is made if
    // there is none. A referral code is put on whichever was chosen.
    const links = clientes.by('idUser', row.idreg);
    // A client books in their own name until a company takes them in.
    const own = links.find((link) => !link['idEmpresa']) ?? links[0] ?? clientes.add({ idUser: row.idreg });
    // Read from the request, since the code isn't a column of the account. An unknown one was
    // refused in saving, before the row was stored.
    const code = referralOf(store, body?.['codigoReferido']);
    if (code) clientes.change(own.idreg, { idReferido: code.idreg });
  },
  rows: (seed) => {
    // Collected into a list so that the accounts can still be completed before they are returned.
    const people = [...sampleUsers(seed)];
    const clients = people.filter((user) => user['idAbstractRole'] === CLIENT);
    for (const client of clients) Object.assign(client, clientNeeds(seed));
    // Whoever tries out a client's account can send for a taxi at once, and so can the company's secretary.
    const secretary = clients.find((user) => user['idRole'] === SECRETARY);
    // The secretary is whichever one was drawn first and may have come out banned or deleted, so
    // both are cleared. A small sample may have none, hence the test below.
    const tried = {
      email: 'secretaria@quendra.test',
      validated: 3,
      permanentTrusted: 1,
      banned: null,
      deleted: null,
    };
    if (secretary) Object.assign(secretary, tried);
    // The first client is the `cliente` account, as the fixed accounts are yielded first and it is
    // the one client among them.
    for (const client of [clients[0], secretary]) {
      if (client && !client['idDireccion'])
        Object.assign(client, livesAt(seed, seed.rows('ubicaciones').at(-1)!));
    }
    const reception = people.find(({ email }) => email === 'colaborador@quendra.test')!;
    // Has to match the text of a sample place exactly. If it doesn't, no place is found and
    // livesAt fails on the missing row.
    const address = `${HOTEL}, ${FLEETS[0].towns[0]}`;
    const hotel = seed.rows('ubicaciones').find(({ direccion }) => direccion === address)!;
    Object.assign(reception, livesAt(seed, hotel));
    return people;
  },
  userSettings: {
    usuariosListSettings: {
      search: {
        current: 'cache',
        toggleable: true,
        values: {
          bloqueados: {
            name: 'bloqueados',
            label: 'listSettings.bloqueados',
            icon: { tipo: 'icono', value: 'ban', color: 'danger' },
            search: { clauses: ['banned', 'is not', null], info: 'listSettings.infoBloqueados' },
          },
        },
        filter: {
          itemsPerPage: 100,
          splitPipeWords: true,
          concatPipeWords: 'AND',
          ignoreCase: true,
          pipe: {
            nombre: { label: 'generic.nombreApellidos', fields: 'nombre_apellidos', value: true },
            contacto: { label: 'listSettings.contacto', fields: 'email,telefono,telefono2', value: true },
            role: { label: 'generic.role', fields: 'role.name', value: true },
          },
        },
      },
      view: {
        current: 'list-items',
        visible: true,
        values: {
          items: { name: 'list-items', label: 'listSettings.vistaLista' },
          tabla: { name: 'list-table', label: 'listSettings.vistaTabla' },
        },
      },
      group: {
        current: 'role',
        visible: true,
        values: {
          role: { name: 'role', label: 'generic.role', fields: 'role.name', orderBy: 'idRole' },
          mesCreacion: {
            name: 'mesCreacion',
            label: 'generic.alta',
            fields: 'mesCreacion',
            orderBy: 'created',
          },
        },
      },
      print: { visible: false, values: {} },
    },
  },
});
