import { FormControl, FormGroup } from '@angular/forms';
import { credentialRules } from '@core/auth/fields/credential-rules';
import { NEW } from '@core/entity/entity-schema';
import { matchValidator } from '@core/util/validators';

/** Not an entity of its own: a form in which somebody types a new password. */
export const passwordSchema = {
  name: 'users',
  detail: {
    frm: new FormGroup({
      idreg: new FormControl(NEW),
      passwords: new FormGroup(
        {
          password: new FormControl(null, credentialRules.password),
          confirm: new FormControl(null, credentialRules.password),
        },
        matchValidator,
      ),
    }),
  },
};
