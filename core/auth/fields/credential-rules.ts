import { Validators } from '@angular/forms';
import { patterns } from '@core/util/patterns';

/** What makes a text an address, a phone number, a password; `Validators.required` says where it must be given. */
export const credentialRules = {
  email: Validators.email,
  phone: Validators.pattern(patterns.phoneNumber),
  password: Validators.pattern(patterns.password),
};
