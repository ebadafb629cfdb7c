import { serverClock } from '@core/util/server-clock';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { credentialRules } from '@core/auth/fields/credential-rules';
import { UserValidation, VALIDATION_EMAIL, VALIDATION_PHONE } from '@core/auth/user-validation';
import type { UserService } from '@core/auth/user.service';
import { AppConfig } from '@core/config/app-config';
import type { FieldRule } from '@core/pages/detail/field-rules';
import type { Joining } from '@core/pages/detail/rebase';
import { normalizePhoneNumber } from '@core/util/phone';
import { matchValidator } from '@core/util/validators';
import type { Usuario } from '../usuario.model';

/** An account as a record page holds it, by itself or inside the record of somebody who works for a fleet. */
export interface CuentaForm extends Usuario {
  isBanned?: boolean | number | null;
  passwords?: { password?: string | null; confirm?: string | null };
}

const { required } = Validators;
const password = () => new FormControl('', credentialRules.password);

/** What every account can be asked for. */
export const cuentaControls = () => ({
  idreg: new FormControl(),
  idRole: new FormControl(null),
  idAbstractRole: new FormControl(null, required),
  idLang: new FormControl(AppConfig.language?.default.idreg),
  nombre: new FormControl(''),
  apellidos: new FormControl(''),
  telefono: new FormControl(''),
  telefono2: new FormControl(''),
  email: new FormControl(''),
  validated: new FormControl(0),
  passwords: new FormGroup({ password: password(), confirm: password() }, matchValidator),
  isBanned: new FormControl(),
  banned: new FormControl(),
  bannedReason: new FormControl(),
  permanentSession: new FormControl(false),
  permanentTrusted: new FormControl(false),
});

/** Of an account, by itself or inside another record. */
export const joiningOfCuentas: Joining<CuentaForm> = {
  whole: [
    ['isBanned', 'banned', 'bannedReason'],
    ['idRole', 'idAbstractRole', 'role'],
  ],
  // One may have confirmed the telephone while the other confirmed the address: each is a bit.
  follows: (_joined, mine, now, base) => {
    const [own, theirs, before] = [mine, now, base].map(({ validated }) => Number(validated ?? 0));
    return { validated: (own & theirs) | ((own ^ theirs) & ~before) };
  },
};

/** Whose account it is, and what whoever looks at it may do. */
export interface CuentaSituation {
  isNew: boolean;
  isLocked: boolean;
  /** People look at their own account. */
  isOwn?: boolean;
  isBanned: boolean;
  isDeveloper: boolean;
  /** The permission to change other people's passwords; a new account needs its first one, whoever makes it. */
  setsPasswords: boolean;
  bans: boolean;
  seesRole: boolean;
  changesRole: boolean;
}

/** What the permissions of whoever looks at an account of an entity say. */
export const viewerOf = (
  user: Pick<UserService, 'hasPermission' | 'isDeveloper'>,
  entity: 'users' | 'proveedores',
) => ({
  isDeveloper: user.isDeveloper,
  setsPasswords: user.hasPermission(`${entity}.allowChangePassword`),
  bans: user.hasPermission('users.canBan'),
  changesRole: user.hasPermission('users.changeRole'),
});

type Rule = (of: CuentaSituation) => boolean;
const fixed: Rule = ({ isLocked }) => isLocked;
const bans: Rule = (of) => !of.isNew && !of.isOwn && of.bans;
const name = { fixed, required: true } as const;
const firstPassword = {
  shown: (of) => of.isNew && !of.isOwn,
  required: true,
} satisfies FieldRule<CuentaSituation>;
const ofBan = {
  shown: (of) => bans(of) && of.isBanned,
  fixed,
  required: true,
} satisfies FieldRule<CuentaSituation>;
const permanent = { shown: (of) => !of.isNew && of.isDeveloper, fixed } satisfies FieldRule<CuentaSituation>;

/** An account, by itself or inside another record. */
export const CUENTA = {
  nombre: name,
  apellidos: name,
  idRole: { shown: (of) => of.seesRole, fixed: (of) => of.isLocked || !of.changesRole, required: true },
  idLang: { fixed },
  telefono: { fixed, required: true, right: 'phone' },
  telefono2: { fixed, right: 'phone' },
  email: { fixed, required: true, right: 'email' },
  'passwords.password': firstPassword,
  'passwords.confirm': firstPassword,
  changePassword: { shown: (of) => !of.isNew && !of.isOwn && !of.isLocked && of.setsPasswords },
  isBanned: { shown: bans, fixed },
  banned: ofBan,
  bannedReason: ofBan,
  permanentSession: permanent,
  permanentTrusted: permanent,
} satisfies Record<string, FieldRule<CuentaSituation>>;

/** No ban, or one that has ended: at its minute, or as its day begins. */
export const isOver = (banned: unknown): boolean => !banned || String(banned) <= serverClock.at();

export const CONFIRMED_BY = { telefono: VALIDATION_PHONE, email: VALIDATION_EMAIL } as const;
export type Confirmable = keyof typeof CONFIRMED_BY;
const CONFIRMED = Object.entries(CONFIRMED_BY) as [Confirmable, number][];

/** A changed phone number or address is no longer confirmed; typed back to what was stored, it is again. */
export function validatedAfter(before: Usuario, now: Usuario, loaded: Usuario): number {
  let mask = now.validated;
  for (const [field, bit] of CONFIRMED) {
    const isAsIn = (account: Usuario) => sameAs(field, now[field], account[field]);
    if (isAsIn(before)) continue;
    mask = UserValidation.set(bit, isAsIn(loaded) && UserValidation.is(bit, loaded.validated), mask);
  }
  return mask;
}

/** A number is the same however it is written. */
const sameAs = (field: Confirmable, one: unknown, other: unknown): boolean =>
  field === 'telefono' ? normalizePhoneNumber(one) === normalizePhoneNumber(other) : one === other;

/** In the columns of the back-end. */
export function cuentaToSave<Form extends CuentaForm>(
  form: Form,
): Omit<Form, 'passwords' | 'isBanned'> & { password?: string } {
  const { passwords, isBanned, ...columns } = form;
  return {
    ...columns,
    banned: isBanned ? form.banned : null,
    bannedReason: isBanned ? form.bannedReason : null,
    telefono: normalizePhoneNumber(form.telefono) || (null as unknown as string),
    telefono2: normalizePhoneNumber(form.telefono2) || null,
    ...(passwords?.password && { password: passwords.password }),
  };
}
