/*
 * Defines the registration form and the name under which the page sends it. The referral code has
 * no rule here because the page sets one at start, and acceptance of the conditions is checked in
 * the page's canSave.
 */
import { FormControl, FormGroup, type ValidatorFn, Validators } from '@angular/forms';
import { credentialRules } from '@core/auth/fields/credential-rules';
import { ROLE_CLIENTE } from '@core/constants/roles';
import { matchValidator } from '@core/util/validators';

const { required } = Validators;
const { email, phone, password } = credentialRules;
/**
 * Being non-nullable, these controls go back to an empty string on reset, not to null, so their
 * values remain strings.
 */
const text = (...validators: ValidatorFn[]) => new FormControl('', { nonNullable: true, validators });

/** One form for the whole run: whoever looks up the conditions finds everything as it was. */
export const registerSchema = {
  name: 'register',
  detail: {
    id: 'new',
    route: 'register',
    flatRow: true,
    frm: new FormGroup({
      nombre: text(required),
      apellidos: text(required),
      telefono: text(required, phone),
      telefono2: text(phone),
      email: text(required, email),
      codigoReferido: text(),
      passwords: new FormGroup(
        { password: text(required, password), confirm: text(required, password) },
        matchValidator,
      ),
      aceptoCondiciones: new FormControl<boolean | number>(false, { nonNullable: true }),
      idAbstractRole: new FormControl(ROLE_CLIENTE, { nonNullable: true }),
      idLang: new FormControl<number | null>(null),
    }),
  },
};
