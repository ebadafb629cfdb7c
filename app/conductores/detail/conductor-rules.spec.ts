/*
 * Checks the rules of the person's record without rendering the page: which fields a viewer sees
 * and may change, who counts as a driver, what is sent on saving, which fleets an operator looks
 * after and how the taxi is named. The field cases run `fieldStates` over `CONDUCTOR` with a
 * made-up situation and turn the outcome into one string, with read-only fields in brackets. The
 * others call the rule functions directly and compare what they return.
 */
import { fieldStates } from '@core/pages/detail/field-rules';
import type { Link } from '@core/pages/detail/links';
import type { Conductor } from '../conductor.model';
import {
  CONDUCTOR,
  type ConductorSituation,
  conductorToSave,
  drivesAs,
  flotasOperadasOf,
  vehiculoText,
} from './conductor-rules';

/**
 * Role numbers as they are passed in `role`; the position in the array ties each name to its
 * number.
 */
const [SUPER, SUPERVISOR, OPERADOR, ADMIN, DRIVER] = [2, 3, 4, 5, 7];

/** Who looks at the record. */
const nobody = {
  isLocked: false,
  isDeveloper: false,
  isSuper: false,
  isSuperGlobal: false,
  isSupervisor: false,
  setsPasswords: false,
  bans: false,
  changesRole: false,
  isAutonomo: false,
  isValidated: true,
  isBanned: false,
  seesRole: true,
  isConfirmed: true,
};
/**
 * Viewers build on one another: a developer has what a super user has, who in turn has what an
 * administrator has. A supervisor starts from `nobody` instead and may ban, but neither sets
 * passwords nor changes roles.
 */
const administrator = { ...nobody, setsPasswords: true, bans: true, changesRole: true };
const supervisor = { ...nobody, isSupervisor: true, bans: true };
const superUser = { ...administrator, isSuper: true, isSuperGlobal: true };
const developer = { ...superUser, isDeveloper: true };

/** One field of each kind. */
const LOOKED_AT = [
  ...(['user.nombre', 'user.idRole', 'user.passwords.password', 'user.changePassword'] as const),
  ...(['user.isBanned', 'user.bannedReason', 'user.permanentSession'] as const),
  ...([
    'validated',
    'awaitsValidation',
    'awaitsConfirmation',
    'esConductor',
    'alias',
    'vehiculoPropio',
  ] as const),
  ...(['idEmpresa', 'zonasReglas', 'areas', 'flotasOperadas'] as const),
];
/**
 * Written in the order of `LOOKED_AT` and separated by single spaces, because it becomes part of a
 * string that is compared as a whole.
 */
const ACCOUNT = 'user.nombre user.idRole user.changePassword user.isBanned';

describe('the record of somebody who works for a fleet', () => {
  /** Fields in brackets can only be read. */
  it.each<[string, Partial<ConductorSituation> & typeof nobody, string]>([
    ['a driver, to an administrator', administrator, `${ACCOUNT} (validated) alias idEmpresa zonasReglas`],
    [
      'one with a taxi of their own',
      { ...administrator, isAutonomo: true },
      `${ACCOUNT} (validated) alias vehiculoPropio idEmpresa zonasReglas`,
    ],
    [
      'one who is banned and waits for the platform, with nothing confirmed',
      { ...administrator, isBanned: true, isValidated: false, isConfirmed: false },
      `${ACCOUNT} user.bannedReason (validated) awaitsValidation awaitsConfirmation alias idEmpresa zonasReglas`,
    ],
    ['a driver, to a super user', superUser, `${ACCOUNT} validated alias idEmpresa zonasReglas`],
    [
      'a driver, to a developer',
      developer,
      `${ACCOUNT} user.permanentSession validated alias idEmpresa zonasReglas`,
    ],
    [
      'a driver, to somebody who may only look',
      { ...nobody, isLocked: true },
      '(user.nombre) (user.idRole) (validated) (alias) idEmpresa zonasReglas',
    ],
    [
      'a new driver',
      { ...administrator, isNew: true },
      'user.nombre user.idRole user.passwords.password alias idEmpresa',
    ],
    [
      'a new driver, of an operator',
      { ...nobody, isNew: true },
      'user.nombre (user.idRole) user.passwords.password alias idEmpresa',
    ],
    [
      'a new driver, of a super user',
      { ...superUser, isNew: true },
      'user.nombre user.idRole user.passwords.password validated alias idEmpresa',
    ],
    [
      'an administrator who drives',
      { ...administrator, role: ADMIN },
      `${ACCOUNT} (validated) esConductor alias idEmpresa zonasReglas`,
    ],
    [
      'one who does not',
      { ...administrator, role: ADMIN, drives: false },
      `${ACCOUNT} (validated) esConductor idEmpresa`,
    ],
    [
      'an operator, to an administrator',
      { ...administrator, role: OPERADOR, drives: false },
      `${ACCOUNT} (validated) idEmpresa (flotasOperadas)`,
    ],
    [
      'a new operator, to a supervisor',
      { ...supervisor, isNew: true, role: OPERADOR, drives: false },
      'user.nombre (user.idRole) user.passwords.password idEmpresa flotasOperadas',
    ],
    [
      'a supervisor, to another one',
      { ...supervisor, role: SUPERVISOR, drives: false },
      'user.nombre (user.idRole) user.isBanned (validated) idEmpresa flotasOperadas',
    ],
    ['a super user, to one for all areas', { ...superUser, role: SUPER, drives: false }, `${ACCOUNT} areas`],
    [
      'a super user, to one for some',
      { ...superUser, isSuperGlobal: false, role: SUPER, drives: false },
      ACCOUNT,
    ],
  ])('%s', (_, viewer, expected) => {
    // The viewer is spread last and so overrides the defaults. A case that names no role is about
    // a stored driver who drives; `isNew: true` or `role: ADMIN` in a case replaces the default.
    const states = fieldStates(CONDUCTOR, { isNew: false, role: DRIVER, drives: true, ...viewer });
    // Filtering `LOOKED_AT` fixes the order of the names, so an expected string follows that list
    // and not the order in `CONDUCTOR`. A field outside the list doesn't show up here.
    const shown = LOOKED_AT.filter((name) => states[name].shown);
    expect(shown.map((name) => (states[name].fixed ? `(${name})` : name)).join(' ')).toBe(expected);
    // Runs over the whole of `CONDUCTOR`, not just the fields looked at: a field that is required
    // but hidden would demand a value that nobody could enter.
    expect(Object.values(states).filter((state) => state.required && !state.shown)).toEqual([]);
  });

  // The driver role drives even if the person didn't before, and supervisor and operator don't
  // even if they did. For an administrator the earlier answer stands, in both directions.
  it.each([
    [DRIVER, false, true],
    [SUPERVISOR, true, false],
    [OPERADOR, true, false],
    [ADMIN, true, true],
    [ADMIN, false, false],
  ])('role %i, driving before: %s, drives: %s', (role, before, drives) =>
    expect(drivesAs(role, before)).toBe(drives),
  );

  it('is sent without what was joined, and links marked for removal go along', () => {
    // The telephone number loses its +34 prefix, blanks, dash and dot, which leaves 600112233. The
    // end date goes although the form has one, because `isBanned` is false.
    const form = {
      idreg: 7,
      user: { nombre: 'Ana', telefono: '+34 600-11.22 33', isBanned: false, banned: '2030-01-01 10:00' },
    } as unknown as Conductor;
    // `role`, `area` and `flota` are joined records and are dropped, while the ids beside them
    // stay. The area link keeps its negative `idreg` of -3, and the fleet link keeps `new`. The
    // second telephone number, absent here, is sent as null.
    const row = {
      ...form,
      user: { ...form.user, role: { name: 'Titular' }, areasUsers: [{ idreg: -3, idArea: 1, area: {} }] },
      flotasOperadas: [{ idreg: 'new', idFlota: 2, flota: { nombre: 'Garbí' } }],
    } as unknown as Conductor;
    expect(conductorToSave(form, row)).toEqual({
      idreg: 7,
      flotasOperadas: [{ idreg: 'new', idFlota: 2 }],
      user: {
        nombre: 'Ana',
        telefono: '600112233',
        telefono2: null,
        banned: null,
        bannedReason: null,
        areasUsers: [{ idreg: -3, idArea: 1 }],
      },
    });
  });

  it('looks after the fleet of the company, and of another one in its place', () => {
    const [first, own, second] = [1, 2, 3].map((idreg) => ({ idreg, nombre: `Flota ${idreg}` }));
    const chosen = flotasOperadasOf([], { flota: first });
    expect(chosen).toEqual([{ idreg: 'new', idProveedor: 'new', idFlota: 1, flota: first }]);
    // The list now holds fleets 1 and 2, with 1 coming from the company. Changing to fleet 3
    // removes 1 and puts 3 in front, giving 3, 2. Changing to fleet 2 removes 1 as well, but 2 is
    // already there and isn't added twice.
    const added = [...chosen, { idreg: 'new' as const, idFlota: own.idreg }];
    const keys = (links: Link[]) => links.map(({ idFlota }) => idFlota);
    expect(keys(flotasOperadasOf(added, { before: 1, flota: second }))).toEqual([3, 2]);
    expect(keys(flotasOperadasOf(added, { before: 1, flota: own }))).toEqual([2]);
  });

  // The three state fields go together: changing `disponible` from 1 to 3 sends the other two as
  // well, even though they are still 0. A new taxi is sent without the state, and an alias takes
  // none of the four along.
  it.each([
    ['an alias alone', { alias: 'B' }, []],
    ['a taxi', { idVehiculo: 5 }, ['idVehiculo']],
    ['a state', { disponible: 3 }, ['disponible', 'fueraServicio', 'fueraTurno']],
  ])('leaves a driver where he is, unless the office has changed it: %s', (_, change, sent) => {
    const stored = { idreg: 7, idVehiculo: 4, fueraServicio: 0, fueraTurno: 0, disponible: 1 } as Conductor;
    // The stored record is passed as row and as the state to compare with, so the form's change is
    // the sole difference.
    const names = Object.keys(conductorToSave({ ...stored, ...change }, stored, stored));
    const ofDriver = ['disponible', 'fueraServicio', 'fueraTurno', 'idVehiculo'];
    // Filtering the fixed list of names keeps the result independent of the order of keys in what
    // is sent.
    expect(ofDriver.filter((name) => names.includes(name))).toEqual(sent);
  });

  it('names the taxi by what is known of it', () => {
    const vehiculo = { matricula: '4821 MKL', descripcion: '' };
    // An empty description adds nothing to the plate, not even a separator. Without `idVehiculo`
    // the text is empty, even while the joined vehicle is still on the row.
    expect(vehiculoText({ idVehiculo: 3, vehiculo })).toBe('4821 MKL');
    expect(vehiculoText({ idVehiculo: null, vehiculo })).toBe('');
  });
});
