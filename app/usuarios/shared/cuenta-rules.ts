import { serverClock } from '@core/util/server-clock';
import { FormControl, FormGroup, type ValidatorFn, Validators } from '@angular/forms';
import { credentialRules } from '@core/auth/fields/credential-rules';
import { UserValidation, VALIDATION_EMAIL, VALIDATION_PHONE } from '@core/auth/user-validation';
import { AppConfig } from '@core/config/app-config';
import { normalizePhoneNumber } from '@core/util/phone';
import { matchValidator } from '@core/util/validators';
import type { Usuario } from '../usuario.model';

/** An account as a record page holds it, by itself or inside the record of somebody who works for a fleet. */
export interface CuentaForm extends Usuario {
  isBanned?: boolean | number | null;
  passwords?: { password?: string | null; confirm?: string | null };
}

const { required } = Validators;
const { email, phone, password } = credentialRules;
const text = (...validators: ValidatorFn[]) => new FormControl('', validators);

/** What every account can be asked for. */
export const cuentaControls = () => ({
  idreg: new FormControl(),
  idRole: new FormControl(null, required),
  idAbstractRole: new FormControl(null, required),
  idLang: new FormControl(AppConfig.language?.default.idreg),
  nombre: text(required),
  apellidos: text(required),
  telefono: text(required, phone),
  telefono2: text(phone),
  email: text(required, email),
  validated: new FormControl(0),
  passwords: new FormGroup({ password: text(password), confirm: text(password) }, matchValidator),
  isBanned: new FormControl(),
  banned: new FormControl(),
  bannedReason: new FormControl(),
  permanentSession: new FormControl(false),
  permanentTrusted: new FormControl(false),
});

/** Whose account it is, and what whoever looks at it may do. */
export interface CuentaSituation {
  isNew: boolean;
  isLocked: boolean;
  /** People look at their own account. */
  isOwn?: boolean;
  isDeveloper: boolean;
  /** The permission to change other people's passwords; a new account needs its first one, whoever makes it. */
  setsPasswords: boolean;
  bans: boolean;
  changesRole: boolean;
}

/** What the fields of an account show and let be changed. */
export const CUENTA = {
  editCuenta: (of: CuentaSituation) => !of.isLocked,
  editRole: (of: CuentaSituation) => !of.isLocked && of.changesRole,
  newPassword: (of: CuentaSituation) => of.isNew && !of.isOwn,
  changePassword: (of: CuentaSituation) => !of.isNew && !of.isOwn && !of.isLocked && of.setsPasswords,
  ban: (of: CuentaSituation) => !of.isNew && !of.isOwn && of.bans,
  permanentSession: (of: CuentaSituation) => !of.isNew && of.isDeveloper,
};
export type CuentaView = Record<keyof typeof CUENTA, boolean>;

/** The answers of a table of rules, worked out once for each change. */
export const answersOf = <Name extends string, Situation>(
  rules: Record<Name, (of: Situation) => boolean>,
  situation: Situation,
) =>
  Object.fromEntries(
    Object.entries<(of: Situation) => boolean>(rules).map(([name, rule]) => [name, rule(situation)]),
  ) as Record<Name, boolean>;

/** A ban without an end, or with one that has passed: a day or a minute, as it is written. */
export const isOver = (banned: unknown): boolean =>
  !banned || String(banned) < serverClock.at().slice(0, String(banned).length);

export const CONFIRMED_BY = { telefono: VALIDATION_PHONE, email: VALIDATION_EMAIL } as const;
export type Confirmable = keyof typeof CONFIRMED_BY;
const CONFIRMED = Object.entries(CONFIRMED_BY) as [Confirmable, number][];

/** A changed phone number or address is no longer confirmed; typed back to what was stored, it is again. */
export function validatedAfter(before: Usuario, now: Usuario, loaded: Usuario): number {
  let mask = now.validated;
  for (const [field, bit] of CONFIRMED) {
    if (now[field] === before[field]) continue;
    mask = UserValidation.set(
      bit,
      now[field] === loaded[field] && UserValidation.is(bit, loaded.validated),
      mask,
    );
  }
  return mask;
}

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
