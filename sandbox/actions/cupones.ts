/*
 * Links coupons to users as rows of cuponesUsers. A typed code is checked against the coupon's
 * conditions, while the staff route checks rights and rows only; both then store the link through
 * give, which works out the expiry. The list and the typed code settle whose coupons are meant in
 * the same way, through holderOf.
 */
import { action, apiError, type Call } from '../engine/action.ts';
import type { Row } from '../engine/entity.ts';
import { mayWrite, refused, seenRow } from '../engine/rights.ts';
import { notify } from '../notify.ts';
import { dayText } from '../../core/util/timestamp.ts';

const TEXTS =
  'cupon,[localize->title{cupon.idLocalizeTitle},[localize_lang->title_lang{title.idreg=localize_lang.idLocalize}],localize->description{cupon.idLocalizeDescription},[localize_lang->description_lang{description.idreg=localize_lang.idLocalize}]]';

/** Whose coupons a trip may use: its client's, also while it is being booked. Without a trip one's own. */
function holderOf(call: Call<unknown>): unknown {
  const { query, store, user, session } = call;
  const { idServicio } = query;
  if (!idServicio) return user?.idreg;
  const idCliente =
    idServicio === 'new'
      ? session?.['booksFor']
      : seenRow(call, store.table('servicios'), idServicio)['idCliente'];
  // A client that is not found or has no user falls back to the signed-in user.
  return store.table('clientes').get(idCliente)?.['idUser'] ?? user?.idreg;
}

export const cuponesUsers = action('GET cuponesUsers', (call) =>
  call.store
    .table('cuponesUsers')
    .by('idUser', holderOf(call))
    .map((row) => call.answer('cuponesUsers', row)),
);

function give({ store }: Call<unknown>, cupon: Row, idUser: unknown): Row {
  const days = Number(cupon['validoDias']);
  // A fixed validoHasta wins over validoDias. With 7 days, a coupon given on the 10th lasts until
  // the 17th at 23:59:59; with neither it has no expiry.
  const last = cupon['validoHasta'] ?? (days ? dayText(new Date(Date.now() + days * 86_400_000)) : null);
  const expira = last ? `${String(last)} 23:59:59` : null;
  return store.table('cuponesUsers').add({ idCupon: cupon.idreg, idUser, expira });
}

/** Somebody has typed a code. */
export const addCupon = action<{ codigo?: string }>('POST cuponesUsers', (call) => {
  const { body, store, answer } = call;
  const codigo = String(body.codigo ?? '').toUpperCase();
  // An empty code finds nothing, even if a coupon has an empty code itself.
  const cupon = store
    .table('cupones')
    .all()
    .find((row) => codigo && String(row['codigo']).toUpperCase() === codigo);
  if (!cupon) throw apiError(400, 470, 'cuponesUsers.noExisteCupon');
  // The trip comes in the body here, but holderOf reads it from the query; a missing one becomes
  // empty and means one's own.
  const idUser = holderOf({ ...call, query: { idServicio: String((body as Row)['idServicio'] ?? '') } });
  const held = store.table('cuponesUsers').by('idCupon', cupon.idreg);
  const today = dayText(new Date());
  // Empty or zero limits do not count. Both end days are still valid, and with a cantidad of 100
  // the 101st is refused.
  const isOver =
    !cupon['disponible'] ||
    (cupon['validoDesde'] && String(cupon['validoDesde']) > today) ||
    (cupon['validoHasta'] && String(cupon['validoHasta']) < today) ||
    (cupon['cantidad'] && held.length >= Number(cupon['cantidad'])) ||
    (cupon['cantidadUsuario'] &&
      held.filter((row) => row['idUser'] === idUser).length >= Number(cupon['cantidadUsuario']));
  if (isOver) throw apiError(400, 471, 'cuponesUsers.noPuedeUsar');
  return answer('cuponesUsers', give(call, cupon, idUser), TEXTS);
});

/** Staff give somebody a coupon, whatever its conditions. */
export const giveCupon = action<{ idCupon: number; idUser: number }>(
  'POST cuponesUsersNoValidation',
  (call) => {
    const { store } = call;
    const held = store.table('cuponesUsers');
    if (!mayWrite(call, held, undefined)) throw refused(held, 'add');
    const cupon = seenRow(call, store.table('cupones'), call.body.idCupon);
    // Called for its check alone; the row itself is not used.
    seenRow(call, store.table('users'), call.body.idUser);
    const { idreg } = give(call, cupon, call.body.idUser);
    notify(call.store, { type: 50, data: { idreg }, to: [call.body.idUser] });
    return { idreg };
  },
);
