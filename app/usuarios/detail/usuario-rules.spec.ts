/*
 * Checks the rules for an account's record: what its form opens with, what is sent back, who may
 * change it and what must be confirmed first. The cases start from one complete account and state
 * only what differs, mostly as tables with a sentence per row. The last test covers the end of a
 * ban under a fixed clock.
 */
import { serverClock } from '@core/util/server-clock';
import { isOver, validatedAfter } from '../shared/cuenta-rules';
import type { Usuario, UsuarioCliente } from '../usuario.model';
import { companyLinks, isLocked, missingValidation, toForm, toSave, type UsuarioForm } from './usuario-rules';

/**
 * The base account has validated at 3, so phone and email both count as confirmed. Members given
 * later override these.
 */
const user = (members: Partial<UsuarioForm> = {}): UsuarioForm => ({
  idreg: 7,
  idRole: 17,
  idAbstractRole: 6,
  nombre: 'Ana',
  apellidos: 'Prat',
  email: 'ana@flota.test',
  telefono: '600112233',
  validated: 3,
  ...members,
});
/**
 * By default a link in person: it has no company and no referral code, so privateLinks keeps it
 * and companyLinks drops it.
 */
const link = (members: Partial<UsuarioCliente>): UsuarioCliente => ({ idreg: 1, idUser: 7, ...members });

describe('the record of an account', () => {
  it('opens with its live links, its code, and a date to offer for a ban', () => {
    const referido = { idreg: 3, codigoReferido: 'GIRONA90' };
    // The deleted link comes first and has no code, so the expected GIRONA90 also shows that
    // dropped links are gone before the code is looked up.
    const clientes = [link({ deleted: '2024-01-01' }), link({ idreg: 2, idReferido: 3, referido })];
    const form = toForm(user({ clientes }), { multiFlota: true });
    expect(form).toMatchObject({ isBanned: false, codigoReferido: 'GIRONA90', clientes: [{ idreg: 2 }] });
    // Only the shape is checked, because the offered day depends on when the test runs.
    expect(form.banned).toMatch(/^\d{4}-\d\d-\d\d$/);
    expect(toForm(user({ banned: '2024-05-01' }), { multiFlota: false })).toMatchObject({
      isBanned: true,
      banned: '2024-05-01',
      codigoReferido: '',
    });
  });

  // A known place without text of its own: the street stands in ubicacion, and direccion is
  // missing.
  const home = { idreg: 4, idUbicacion: 9, ubicacion: { idreg: 9, direccion: 'Calle Mayor 1' } };
  // Each row gives its name, what was typed, what had been loaded, and the part of the result that
  // matters; toMatchObject lets further columns pass.
  it.each<[string, Partial<UsuarioForm>, Partial<UsuarioForm>, object]>([
    [
      'phones are plain numbers, and none is null',
      { telefono: '+34 600.11 22-33', telefono2: ' ' },
      {},
      { telefono: '600112233', telefono2: null },
    ],
    [
      'without a ban there is no date',
      { isBanned: false, banned: '2030-01-01', bannedReason: 'x' },
      {},
      { banned: null, bannedReason: null },
    ],
    [
      'a ban goes as it is',
      { isBanned: 1, banned: '2030-01-01', bannedReason: 'x' },
      {},
      { banned: '2030-01-01', bannedReason: 'x' },
    ],
    [
      'a typed password is sent',
      { passwords: { password: 'Nueva123', confirm: 'Nueva123' } },
      {},
      { password: 'Nueva123' },
    ],
    [
      'a new code is sent',
      { codigoReferido: ' VIC12 ' },
      { codigoReferido: 'GIRONA90' },
      { codigoReferido: 'VIC12' },
    ],
    [
      'a new place goes along whole',
      { idDireccion: 'new', direccion: { ...home, idUbicacion: 'new' } },
      {},
      { direccion: { ...home, idUbicacion: 'new' } },
    ],
    [
      'a known place by its key',
      { idDireccion: 4, direccion: home },
      { idDireccion: 4 },
      { direccion: { idreg: 4, idUbicacion: 9 } },
    ],
    [
      'so does what was added to its text',
      { idDireccion: 4, direccion: { ...home, direccion: 'Calle Mayor 1, 3º 2ª' } },
      { idDireccion: 4, direccion: home },
      { direccion: { idreg: 4, idUbicacion: 9, direccion: 'Calle Mayor 1, 3º 2ª' } },
    ],
    [
      'and that it was taken away again',
      { idDireccion: 4, direccion: { ...home, direccion: null } },
      { idDireccion: 4, direccion: { ...home, direccion: 'Calle Mayor 1, 3º 2ª' } },
      { direccion: { idreg: 4, idUbicacion: 9, direccion: null } },
    ],
  ])('%s', (_, typed, loaded, expected) => {
    const form = user(typed);
    // The same object serves as form and as row, since toSave takes the address from the row and
    // the rest from the form.
    expect(toSave(form, { row: form, loaded: user(loaded) })).toMatchObject(expected);
  });

  it("sends nothing that is only the form's, nor what didn't change", () => {
    const form = user({
      isBanned: false,
      passwords: { password: '', confirm: '' },
      codigoReferido: 'A',
      direccion: home,
    });
    // Loaded and typed are one object, so neither code nor address can differ. Absence has to be
    // checked by name, because toMatchObject would overlook an extra column.
    const saved = toSave(form, { row: form, loaded: form });
    for (const name of ['isBanned', 'passwords', 'password', 'codigoReferido', 'direccion']) {
      expect(saved).not.toHaveProperty(name);
    }
  });

  // The rows give the account as it is now, as it was before, and the expected mask, in which 1
  // stands for the phone and 2 for the email. A new phone takes 3 down to 2, a new email takes it
  // down to 1.
  it.each<[string, Partial<Usuario>, Partial<Usuario>, number]>([
    ['a new phone number is not confirmed', { telefono: '1' }, {}, 2],
    ['the old one again is', {}, { telefono: '1', validated: 2 }, 3],
    ['the same one is, however it is written', { telefono: '+34 600 112 233' }, {}, 3],
    ['nor is a new address', { email: 'b@b.test' }, {}, 1],
    ['other fields change nothing', { nombre: 'Eva' }, {}, 3],
    ['what a super user says stays while others type', { validated: 0, nombre: 'Eva' }, { validated: 0 }, 0],
  ])('%s', (_, now, before, mask) => {
    const validated = now.validated ?? before.validated ?? 3;
    // The third account holds the contacts that were confirmed. So going from phone '1' back to
    // 600112233 raises 2 to 3 again.
    expect(validatedAfter(user(before), user({ ...now, validated }), user())).toBe(mask);
  });

  const viewer = (role: 'isAdmin' | 'isConductor' | 'isSuper') => ({
    isAdmin: role === 'isAdmin',
    isConductor: role === 'isConductor',
    isReferido: (id?: number | null) => id === 3,
    // A lower number ranks higher. For a fleet the limit is 5: an account with 4 is above it, one
    // with 6 isn't. A missing role gives NaN, which is below no limit.
    isBelow: (account?: { idAbstractRole?: number | null } | null) =>
      Number(account?.idAbstractRole) < { isSuper: 2, isAdmin: 5, isConductor: 7 }[role],
  });
  // The two flags are whether the record is the viewer's own and whether it must be locked. One
  // link with code 3 is enough to open a client to the fleet, but not an account of rank 4, as
  // rank is checked before links. The driver's case is also settled by rank, since 6 is less than
  // 7.
  it.each<[string, Partial<Usuario>, 'isAdmin' | 'isConductor' | 'isSuper', boolean, boolean]>([
    ['a fleet reads the clients of others', { clientes: [link({ idReferido: 8 })] }, 'isAdmin', false, true],
    [
      'and edits those of its own codes',
      { clientes: [link({}), link({ idReferido: 3 })] },
      'isAdmin',
      false,
      false,
    ],
    ['drivers are no exception', {}, 'isConductor', false, true],
    [
      'nobody edits somebody above them',
      { idAbstractRole: 4, clientes: [link({ idReferido: 3 })] },
      'isAdmin',
      false,
      true,
    ],
    ['everybody edits their own', {}, 'isConductor', true, false],
    ['a new account is open', { idreg: 'new' }, 'isAdmin', false, false],
    ['staff edit all', {}, 'isSuper', false, false],
  ])('%s', (_, row, role, isOwn, locked) => expect(isLocked(user(row), viewer(role), isOwn)).toBe(locked));

  // The phone is asked for first, so 0 names the phone; with 1 only the fleet side is still asked
  // for its email.
  it.each([
    [0, false, 'validation.phoneValidationRequired'],
    [1, false, null],
    [1, true, 'validation.emailValidationRequired'],
    [3, true, null],
  ])('mask %i, fleet side %s: %s', (validated, isFlota, missing) =>
    expect(missingValidation({ validated }, isFlota)).toBe(missing),
  );

  it('lists companies by name', () => {
    const company = (razonSocial: string) => link({ idEmpresa: 1, empresa: { idreg: 1, razonSocial } });
    // The link in the middle has no company and must drop out, or sorting would fail on its
    // missing name.
    const links = companyLinks({ clientes: [company('Óptica'), link({}), company('Banco')] });
    expect(links.map(({ empresa }) => empresa?.razonSocial)).toEqual(['Banco', 'Óptica']);
  });
});

it('a ban ends at its minute, or as its day begins', () => {
  // At 11:46:20 a ban until 11:46 is over and one until 12:00 isn't. A bare date counts from the
  // start of its day, so the 3rd is over and the 4th isn't; null means no ban is left.
  vi.spyOn(serverClock, 'at').mockReturnValue('2027-01-03 11:46:20');
  const bans = ['2027-01-03 11:46', '2027-01-03 12:00', '2027-01-03', '2027-01-04', null];
  expect(bans.map(isOver)).toEqual([true, false, true, false, true]);
  vi.restoreAllMocks();
});
