/*
 * Checks that `keepCredentials` replaces the stored sign-in data only after a successful save of
 * the viewer's own account, with the account as the whole record or under `user`. Plain objects
 * stand in for page, store and service.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { ApiUserStore } from '@core/api/api-user-store';
import { AuthService } from '@core/auth/auth.service';
import { Cuenta, type CuentaOptions } from './cuenta';

// In the second case the record has id 3 and its account id 7: the account's id is the one
// compared with the store's.
it.each<[string, CuentaOptions['at'], number, unknown, boolean]>([
  ['of one’s own', undefined, 7, { idreg: 7 }, true],
  ['of one’s own, inside the record of who works for a fleet', 'user', 7, { idreg: 3 }, true],
  ['of somebody else', undefined, 8, { idreg: 8 }, false],
  ['that was not stored', undefined, 7, undefined, false],
])('a new address and password %s', async (_case, at, idreg, answer, isKept) => {
  const account = new FormGroup({
    email: new FormControl('ana@quendra.test'),
    passwords: new FormGroup({ password: new FormControl('Nueva4567') }),
  });
  const store = { idreg: 7, instant: { email: 'ana@antes.test' }, replaceCredentials: vi.fn() };
  const auth = { password: 'Clave123' };
  const services = new Map<unknown, unknown>([
    [ApiUserStore, store],
    [AuthService, auth],
  ]);
  const page = {
    frm: at ? new FormGroup({ user: account }) : account,
    row: at ? { idreg: 3, user: { idreg } } : { idreg },
    injector: { get: (service: unknown) => services.get(service) },
  };
  const cuenta = new Cuenta(page as never, { at } as CuentaOptions);
  const save = async () => {
    // A saved form holds no password any more.
    account.reset();
    return answer;
  };
  expect(await cuenta.keepCredentials(save)).toBe(answer);
  // First the address used until now, then the new pair, which must have been read before the save
  // emptied the form.
  const kept = ['ana@antes.test', { email: 'ana@quendra.test', password: 'Nueva4567' }];
  expect(store.replaceCredentials.mock.calls).toEqual(isKept ? [kept] : []);
  expect(auth.password).toBe(isKept ? 'Nueva4567' : 'Clave123');
});
