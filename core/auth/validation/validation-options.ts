import {
  UserValidation,
  VALIDATION_EMAIL,
  VALIDATION_GOOGLE_AUTH,
  VALIDATION_PHONE,
} from '../user-validation';
import type { Requirement } from './requirement';

/** A PIN that the back-end has sent; until it expires no other of its kind is asked for. */
export interface ValidationPin {
  /** 1 phone, 2 e-mail. */
  tipo: number;
  expiration: string;
}

export interface ValidationOptions {
  required: Requirement;
  /** Rows on screen; those of `required` when absent. */
  visible?: readonly number[];
  /** Offers the phone and e-mail PINs in place of the requirement. */
  alternativeValidation?: boolean;
  telefono?: string | null;
  email?: string | null;
  pins?: readonly ValidationPin[] | null;
  /** A PIN request names its target, which the back-end doesn't know yet. */
  sendElement?: boolean;
  /** Once validated, offer to confirm the e-mail address as well. */
  promptEmailValidation?: boolean;
}

export interface ValidationResult {
  status: boolean;
  /** Bits that the back-end confirmed. */
  validated: number;
}

interface ValidationSituation {
  validated: number | null | undefined;
  /** Administrators confirm their e-mail address as well as their phone. */
  staffAdmin: boolean;
  /** This device has been validated before. */
  trusted: boolean;
  twoFactor: boolean;
}

/** What the person at this device still has to prove, or nothing. */
export function pendingValidation(
  situation: ValidationSituation,
): Pick<ValidationOptions, 'required' | 'visible' | 'alternativeValidation'> | null {
  const { staffAdmin, trusted, validated } = situation;
  const authenticator = situation.twoFactor ? [VALIDATION_GOOGLE_AUTH] : [];
  const phone = UserValidation.phone(validated);
  const email = UserValidation.email(validated);

  if (phone && (email || !staffAdmin)) {
    if (!trusted) return { required: [[VALIDATION_PHONE, VALIDATION_EMAIL], ...authenticator] };
    return situation.twoFactor ? { required: authenticator, alternativeValidation: true } : null;
  }
  if (staffAdmin) {
    const missing = [...(phone ? [] : [VALIDATION_PHONE]), ...(email ? [] : [VALIDATION_EMAIL])];
    return { required: [...missing, ...authenticator] };
  }
  return {
    required: [VALIDATION_PHONE, ...authenticator],
    visible: [VALIDATION_PHONE, ...(email ? [] : [VALIDATION_EMAIL]), ...authenticator],
  };
}
