import type { Conductor } from '../conductor.model';
import {
  type ConductorSituation,
  conductorToSave,
  type ConductorView,
  conductorView,
  drivesAs,
  vehiculoText,
} from './conductor-rules';

const [SUPER, SUPERVISOR, OPERADOR, ADMIN, CONDUCTOR] = [2, 3, 4, 5, 7];

/** Who looks at the record. */
const nobody = {
  ...{ isLocked: false, isDeveloper: false, isSuper: false, isSuperGlobal: false, isSupervisor: false },
  ...{ setsPasswords: false, bans: false, changesRole: false, isSelfEmployed: false, isValidated: true },
};
const administrator = { ...nobody, setsPasswords: true, bans: true, changesRole: true };
const supervisor = { ...nobody, isSupervisor: true, bans: true };
const superUser = { ...administrator, isSuper: true, isSuperGlobal: true };
const developer = { ...superUser, isDeveloper: true };

const ACCOUNT = 'editCuenta';
const MANAGED = `${ACCOUNT} editRole changePassword ban`;
const DRIVES = 'driver editDriver zones';

describe('the record of somebody who works for a fleet', () => {
  it.each<[string, Partial<ConductorSituation> & typeof nobody, string]>([
    ['a driver, to an administrator', administrator, `${MANAGED} validated company ${DRIVES}`],
    [
      'one with a taxi of their own',
      { ...administrator, isSelfEmployed: true },
      `${MANAGED} validated company ${DRIVES} ownVehicle`,
    ],
    ['a driver, to a super user', superUser, `${MANAGED} validated editValidated company ${DRIVES}`],
    [
      'a driver, to a developer',
      developer,
      `${MANAGED} permanentSession validated editValidated company ${DRIVES}`,
    ],
    [
      'a driver, to somebody who may only look',
      { ...nobody, isLocked: true },
      'validated company driver zones',
    ],
    [
      'a new driver',
      { ...administrator, isNew: true },
      `${ACCOUNT} editRole newPassword company driver editDriver`,
    ],
    [
      'a new driver, of an operator',
      { ...nobody, isNew: true },
      `${ACCOUNT} newPassword company driver editDriver`,
    ],
    [
      'a new driver, of a super user',
      { ...superUser, isNew: true },
      `${ACCOUNT} editRole newPassword validated editValidated company driver editDriver`,
    ],
    [
      'an administrator who drives',
      { ...administrator, role: ADMIN },
      `${MANAGED} validated enable company ${DRIVES}`,
    ],
    [
      'one who does not',
      { ...administrator, role: ADMIN, drives: false },
      `${MANAGED} validated enable company`,
    ],
    [
      'an operator, to an administrator',
      { ...administrator, role: OPERADOR, drives: false },
      `${MANAGED} validated company fleets`,
    ],
    [
      'a supervisor, to another one',
      { ...supervisor, role: SUPERVISOR, drives: false },
      `${ACCOUNT} ban validated company fleets editFleets`,
    ],
    ['a super user, to one for all areas', { ...superUser, role: SUPER, drives: false }, `${MANAGED} areas`],
    [
      'a super user, to one for some',
      { ...superUser, isSuperGlobal: false, role: SUPER, drives: false },
      MANAGED,
    ],
  ])('%s', (_, viewer, expected) => {
    const view = conductorView({ isNew: false, role: CONDUCTOR, drives: true, ...viewer });
    const shown = (Object.keys(view) as (keyof ConductorView)[]).filter((name) => view[name]);
    expect(shown.sort()).toEqual(expected.split(' ').sort());
  });

  it.each([
    [CONDUCTOR, false, true],
    [SUPERVISOR, true, false],
    [OPERADOR, true, false],
    [ADMIN, true, true],
    [ADMIN, false, false],
  ])('role %i, driving before: %s, drives: %s', (role, before, drives) =>
    expect(drivesAs(role, before)).toBe(drives),
  );

  it('is sent without what was joined, and links marked for removal go along', () => {
    const form = {
      idreg: 7,
      user: { nombre: 'Ana', telefono: '+34 600-11.22 33', isBanned: false, banned: '2030-01-01 10:00' },
    } as unknown as Conductor;
    const row = {
      ...form,
      user: { ...form.user, role: { name: 'Titular' }, areasUsers: [{ idreg: -3, idArea: 1, area: {} }] },
      flotasOperadas: [{ idreg: 'new', idFlota: 2, flota: { nombre: 'Garbí' } }],
    } as unknown as Conductor;
    expect(conductorToSave(form, row)).toEqual({
      idreg: 7,
      flotasOperadas: [{ idreg: 'new', idFlota: 2 }],
      user: {
        ...{ nombre: 'Ana', telefono: '600112233', telefono2: null, banned: null, bannedReason: null },
        areasUsers: [{ idreg: -3, idArea: 1 }],
      },
    });
  });

  it('names the taxi by what is known of it', () => {
    const vehiculo = { matricula: '4821 MKL', descripcion: '' };
    expect(vehiculoText({ idVehiculo: 3, vehiculo })).toBe('4821 MKL');
    expect(vehiculoText({ idVehiculo: null, vehiculo })).toBe('');
  });
});
