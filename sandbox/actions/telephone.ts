import { action, apiError, channelAction } from '../engine/action.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { CLIENT } from '../entities/own-fleet.ts';
import { numberOf, ownerOf } from '../telephone/directory.ts';

/** The telephone of a person or a queue, or whose telephone a number is. */
export const resolveVoiceIpExtension = channelAction(
  'resolveVoiceIpExtension',
  ({ sandbox, socket }, owner) => {
    const { ownerId, kind, extension } = owner as { ownerId?: number; kind?: 'user'; extension?: number };
    if (extension !== undefined) {
      const found = ownerOf(String(extension));
      // Numbers from outside begin with the same digits.
      const isThere = found && (found.kind !== 'user' || sandbox.store.table('users').get(found.ownerId));
      return isThere ? found : {};
    }
    if (!ownerId || !kind) throw apiError(400, 400, 'Falta el propietario de la extensión.');
    const state = kind === 'user' && sandbox.exchange.isSpeaking(ownerId) ? 'inuse' : 'idle';
    const host = (socket.handshake.headers.host ?? '').replace(/:\d+$/, '');
    return { host, extension: numberOf({ kind, ownerId }), state, kind, ownerId };
  },
);

export const voiceIpProviderCommand = channelAction('voiceIpProviderCommand', ({ sandbox }, command) => {
  const owner = ownerOf(String(command['extension'] ?? ''));
  const isPause = command.type === 'pauseMember';
  if (!isPause && command.type !== 'unpauseMember') return {};
  if (owner?.kind !== 'user') throw apiError(404, 404, 'No existe esta extensión.');
  sandbox.exchange.pause(owner.ownerId, isPause);
  return {};
});

/** A deleted person's telephone goes with them: the directory asks the users. */
export const deleteVoiceIpUserExtension = channelAction('deleteVoiceIpUserExtension', () => ({}));

const digits = (telephone: unknown) =>
  String(telephone ?? '')
    .replace(/\D/g, '')
    .slice(-9);

function companyOf(store: Store, empresa: Row) {
  const links = store.table('clientes').by('idEmpresa', empresa.idreg);
  return {
    razonSocial: empresa['razonSocial'],
    telefono: empresa['telefono'],
    clientes: links.map(({ idreg, esAdminEmpresa }) => ({ idreg, esAdminEmpresa })),
  };
}

/** Who rings: a passenger, a client or a company with this number, or a user of the house. */
export const resolveWhoIsCalling = action('GET resolveWhoIsCalling', ({ query, store, user }) =>
  user ? whoIsCalling(store, query) : null,
);

export function whoIsCalling(store: Store, query: { telephone?: string; idUser?: string }) {
  const number = digits(query['telephone']);
  const isTheirs = (row: Row) =>
    !row['deleted'] && !!number && [row['telefono'], row['telefono2']].some((one) => digits(one) === number);
  const found = query['idUser']
    ? store.table('users').get(query['idUser'])
    : store.table('users').all().find(isTheirs);
  const persona = number ? store.table('personas').all().find(isTheirs) : undefined;
  const empresa = number ? store.table('empresas').all().find(isTheirs) : undefined;
  if (!found && !persona && !empresa) return null;
  const cliente = persona && store.table('clientes').get(persona['idCliente']);
  const links = found ? store.table('clientes').by('idUser', found.idreg) : [];
  return {
    idUser: found?.idreg ?? null,
    esCliente: found ? found['idAbstractRole'] === CLIENT : Boolean(empresa),
    user: found && {
      idreg: found.idreg,
      idUser: found.idreg,
      nombre: found['nombre'],
      apellidos: found['apellidos'],
      clientes: links.map(({ idreg, deleted, esAdminEmpresa, idReferido }) => ({
        idreg,
        deleted,
        esAdminEmpresa,
        user: { telefono: found['telefono'] },
        referido: store.table('referidos').get(idReferido) ?? null,
      })),
    },
    persona: persona && {
      idreg: persona.idreg,
      nombre: persona['nombre'],
      apellidos: persona['apellidos'],
      telefono: persona['telefono'],
      idCliente: persona['idCliente'],
      cliente: cliente ? { idEmpresa: cliente['idEmpresa'] } : null,
    },
    empresa: empresa && companyOf(store, empresa),
  };
}
