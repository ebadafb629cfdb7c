/*
 * Manages which users belong to a company through the rows of clientes that join the two. Each
 * change first fetches the company through managed, then alters the links and ends with tell, so
 * that open screens follow. The last action only reads, and lists the companies the signed-in user
 * is billed as.
 */
import { action, apiError, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { removeRow } from '../engine/removal.ts';
import { ownRow } from '../engine/rights.ts';
import { companiesOf } from '../entities/empresas.ts';

/** The company, for its administrators and the staff. */
const managed = (call: Call<unknown>, id: unknown): Row => ownRow(call, 'empresas', id);

/**
 * Links marked as deleted do not count, so somebody unlinked that way can be linked again.
 */
const linksWith = ({ store }: Call<unknown>, empresa: Row) =>
  store
    .table('clientes')
    .by('idEmpresa', empresa.idreg)
    .filter((link) => !link['deleted']);

/** Whoever has the company on screen hears that its people have changed. */
const tell = ({ store }: Call<unknown>, empresa: Row) => store.table('empresas').change(empresa.idreg, {});

export const vincularUsuario = action<{ email: string; idEmpresa: number }>(
  'POST empresas.vincularUsuario',
  (call) => {
    const { store, body } = call;
    const empresa = managed(call, body.idEmpresa);
    // Both sides are compared in lower case, and spaces around the typed address are dropped.
    const email = String(body.email).trim().toLowerCase();
    const user = store
      .table('users')
      .by('idAbstractRole', 6)
      .find((one) => !one['deleted'] && String(one['email']).toLowerCase() === email);
    if (!user) throw apiError(400, 474, 'empresas.vincularUsuario.esteUsuarioNoExiste');
    const links = linksWith(call, empresa);
    if (links.some((link) => link['idUser'] === user.idreg)) {
      throw apiError(409, 474, 'empresas.vincularUsuario.esteUsuarioYaVinculado');
    }
    // A new link takes over the idReferido that another link of the company has; with none, the
    // field is left out altogether.
    const idReferido = links.find((link) => link['idReferido'])?.['idReferido'];
    const link = store
      .table('clientes')
      .add({ idUser: user.idreg, idEmpresa: empresa.idreg, ...(idReferido ? { idReferido } : {}) });
    tell(call, empresa);
    return { idreg: link.idreg };
  },
);

export const desvincularUsuario = action<{ idUser: number; idEmpresa: number }>(
  'POST empresas.desvincularUsuario',
  (call) => {
    const { store, body } = call;
    const empresa = managed(call, body.idEmpresa);
    const link = linksWith(call, empresa).find((one) => one['idUser'] === Number(body.idUser));
    if (!link) throw apiError(400, 474, 'empresas.vincularUsuario.esteUsuarioNoEstaVinculado');
    removeRow(call, store.table('clientes'), link);
    tell(call, empresa);
    return { idreg: link.idreg };
  },
);

export const desvincularCodigoReferido = action('PUT empresas.desvincularCodigoReferido', (call) => {
  const empresa = managed(call, call.query['id']);
  // Every link is cleared, since a single one left would hand its idReferido on to the next user
  // linked.
  for (const link of linksWith(call, empresa))
    call.store.table('clientes').change(link.idreg, { idReferido: null });
  tell(call, empresa);
  return { idreg: empresa.idreg };
});

export const toggleAdminEmpresa = action<{ esAdminEmpresa: boolean }>('PUT clientes/*', (call) => {
  const { store, path, body } = call;
  // The id is the second part of the path: clientes/12 gives 12.
  const link = ownRow(call, 'clientes', path.split('/')[1]);
  // A right to the link is not enough; the company behind it must be the caller's to manage too.
  const empresa = managed(call, link['idEmpresa']);
  store.table('clientes').change(link.idreg, { esAdminEmpresa: Number(body.esAdminEmpresa) });
  tell(call, empresa);
  return { idreg: link.idreg };
});

/** The companies in whose name the signed-in user is billed. */
export const misDatosFacturacion = action('GET misDatosFacturacion', ({ store, user, query, answer }) => {
  const own = user ? companiesOf(store, user) : new Set<unknown>();
  const rows = store
    .table('empresas')
    .all()
    .filter((row) => own.has(row.idreg) && !row['deleted']);
  const shown = (row: Row): Values => answer('empresas', row, '', query['fields']);
  // With an id the answer is one company or null, not a list.
  if (query['id']) return rows.filter((row) => row.idreg === Number(query['id'])).map(shown)[0] ?? null;
  const first = Number(query['offset']) || 0;
  // The filter above has made a new array, so sorting leaves the table's order alone. Offset 20
  // and limit 10 give rows 20 to 29; without a limit the rest follows.
  return rows
    .sort((a, b) => String(a['razonSocial']).localeCompare(String(b['razonSocial'])))
    .slice(first, first + (Number(query['limit']) || Infinity))
    .map(shown);
});
