/*
 * Checks that a user record loses the `auth` of its fleets' channels but keeps `enabled`, both
 * inside an object and inside a list.
 */
import { dropChannelCredentials } from './channel-credentials';

it('a user record says whether a fleet’s channels are on, and not with which credentials', () => {
  const auth = { apiId: 7, apiHash: 'secret' };
  const telegram = JSON.stringify({ enabled: true, auth });
  const flota = { idreg: 4, telegram, whatsApp: null, nombre: 'Centre' };
  const user = {
    proveedor: { empresa: { flota }, flotasOperadas: [{ flota: { telegram: { enabled: 1, auth } } }] },
  };
  expect(dropChannelCredentials(user)).toBe(user);
  expect(JSON.stringify(user)).not.toContain('secret');
  // The JSON text has been replaced by a plain record.
  expect(user.proveedor.empresa.flota).toEqual({ ...flota, telegram: { enabled: true } });
});
