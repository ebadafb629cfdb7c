/*
 * Works out what a list of validation bits demands: how it reads in words, whether typed PINs meet
 * it, and how targets and waiting times are shown. The outer list is an AND, an inner list an OR,
 * and `isGroup` tells the two apart for the other functions. `pinState` judges a single field, and
 * `isMet` combines such states through the callback it is given. Nothing here keeps state; only
 * `secondsLeft` reads a clock, and only when `now` is left out.
 */
import { serverClock } from '@core/util/server-clock';
import { timeOf } from '@core/util/timestamp';
import { VALIDATION_EMAIL, VALIDATION_GOOGLE_AUTH, VALIDATION_PHONE } from '../user-validation';

/** Bits that must all be confirmed; one of a group of them is enough. */
export type Requirement = readonly (number | readonly number[])[];

type Translator = (key: string) => string;

export const isGroup = (entry: number | readonly number[]): entry is readonly number[] =>
  typeof entry !== 'number';

/**
 * Both [] and [[]] ask for nothing.
 */
export const asksNothing = (required: Requirement): boolean =>
  !required.length || (required.length === 1 && isGroup(required[0]) && !required[0].length);

/**
 * Flattens the groups and keeps the first of each bit: [[1, 2], 4, 1] gives [1, 2, 4].
 */
export const requiredBits = (required: Requirement): number[] => [...new Set(required.flat())];

function join(names: string[], word: string): string {
  return names.length < 2
    ? names.join('')
    : `${names.slice(0, -1).join(', ')} ${word} ${names[names.length - 1]}`;
}

function nameOf(bit: number, translate: Translator): string {
  switch (bit) {
    case VALIDATION_PHONE:
      return translate('person.telefono_movil').toLowerCase();
    case VALIDATION_EMAIL:
      return translate('common.email').toLowerCase();
    case VALIDATION_GOOGLE_AUTH:
      return translate('validation.googleAuthenticator');
    default:
      return '';
  }
}

/** The requirement in words: "(teléfono móvil o correo electrónico) y Google Authenticator". */
export function requirementTitle(required: Requirement, translate: Translator): string {
  const entries = required.map((entry) => {
    if (!isGroup(entry)) return nameOf(entry, translate);
    const names = join(
      entry.map((bit) => nameOf(bit, translate)),
      translate('common.OR'),
    );
    // Brackets are needed only where "o" and "y" would meet; a lone group or a group of one goes
    // without.
    return required.length > 1 && entry.length > 1 ? `(${names})` : names;
  });
  return join(entries, translate('common.AND'));
}

type PinState = 'empty' | 'valid' | 'invalid';

/**
 * Six digits or more; shorter input or any other character is invalid, not empty, which matters to
 * `isMet`.
 */
export const pinState = (pin: string | null | undefined): PinState =>
  !pin ? 'empty' : /^\d{6,}$/.test(pin) ? 'valid' : 'invalid';

/** Fields that the requirement doesn't name are not looked at, even when something is typed there. */
export function isMet(required: Requirement, state: (bit: number) => PinState): boolean {
  return required.every((entry) => {
    if (!isGroup(entry)) return state(entry) === 'valid';
    const states = entry.map(state);
    // Empty neighbours are fine, but an invalid one blocks the group even beside a valid PIN.
    return states.includes('valid') && !states.includes('invalid');
  });
}

/** "600***233": enough to recognise one's own number. */
export const maskPhone = (phone: string | null | undefined): string =>
  phone ? `${phone.slice(0, 3)}***${phone.slice(6)}` : '';

export function maskEmail(email: string | null | undefined): string {
  if (!email) return '';
  const at = email.indexOf('@');
  if (at < 0) return `${email.slice(0, 4)}***`;
  return `${email.slice(0, Math.min(4, at))}***${email.slice(at)}`;
}

/** Whole seconds until another PIN may be asked for. */
export function secondsLeft(
  expiration: string | Date | null | undefined,
  now = serverClock.now().getTime(),
): number {
  if (!expiration) return 0;
  const until = typeof expiration === 'string' ? timeOf(expiration) : expiration.getTime();
  const seconds = Math.trunc((until - now) / 1000);
  // An unreadable date that yields NaN also fails this comparison and ends as 0, like a time
  // already past.
  return seconds > 0 ? seconds : 0;
}
