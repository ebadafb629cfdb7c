import { fullName } from '@core/util/text';
import type { WhoIsCallingResult } from '../voice-ip.model';

interface KnownCaller {
  name: string;
  /** Whose trips are theirs; nobody's where they are found by their number. */
  clientes: readonly number[];
  company?: string;
}

const idsOf = (clientes?: readonly { idreg: number }[]) => (clientes ?? []).map(({ idreg }) => idreg);

/**
 * What is known by a number may be of several people: those of one household share it. Whoever travels is known as they
 * are, without the account and the company of the others.
 */
export function withoutNeighbours(found: WhoIsCallingResult): WhoIsCallingResult {
  const { persona, user, empresa } = found;
  if (!persona) return found;
  const { idCliente } = persona;
  const [ofUser, ofEmpresa] = [idsOf(user?.clientes), idsOf(empresa?.clientes)];
  const isOf = (clientes: readonly number[]) => ofEmpresa.some((one) => clientes.includes(one));
  const own = idCliente ? [idCliente] : [];
  const isUser = !!user && (ofUser.includes(idCliente!) || fullName(user) === fullName(persona));
  const isTheirs = isOf(isUser ? [...own, ...ofUser] : own) || (!idCliente && !isOf(ofUser));
  return {
    ...found,
    ...(!isUser && { user: undefined, idUser: undefined }),
    ...(!isTheirs && { empresa: undefined }),
  };
}

/** Who is on the telephone, and as which clients; nobody when it's neither passenger nor client. */
export function callerOf(found: WhoIsCallingResult): KnownCaller | undefined {
  const { persona, esCliente, user, empresa } = withoutNeighbours(found);
  const [ofUser, ofEmpresa] = [idsOf(user?.clientes), idsOf(empresa?.clientes)];
  const company = empresa?.razonSocial;
  if (persona) {
    const { idCliente, cliente } = persona;
    // Who travels for a company is found by number: the company has other passengers too.
    const alone = idCliente && cliente && !cliente.idEmpresa ? [idCliente] : [];
    const clientes = user && idCliente ? [...new Set([idCliente, ...ofUser])] : alone;
    return { name: fullName(persona), clientes, company };
  }
  if (!esCliente) return undefined;
  const isOfUser = ofEmpresa.some((one) => ofUser.includes(one));
  if (user) return { name: fullName(user), clientes: ofUser, company: isOfUser ? company : undefined };
  return empresa ? { name: company ?? '', clientes: ofEmpresa } : undefined;
}
