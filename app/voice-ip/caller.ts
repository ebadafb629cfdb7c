import { fullName } from '@core/util/text';
import type { WhoIsCallingResult } from './voice-ip.model';

interface KnownCaller {
  name: string;
  /** Whose trips are theirs; nobody's where they are found by their number. */
  clientes: readonly number[];
  company?: string;
}

const idsOf = (clientes?: readonly { idreg: number }[]) => (clientes ?? []).map(({ idreg }) => idreg);

/**
 * Who is on the telephone, and as which clients; nobody when it's neither passenger nor client. What is known by a
 * number may be of several people: those of one household share it.
 */
export function callerOf({ persona, esCliente, user, empresa }: WhoIsCallingResult): KnownCaller | undefined {
  const [ofUser, ofEmpresa] = [idsOf(user?.clientes), idsOf(empresa?.clientes)];
  const company = empresa?.razonSocial;
  const isOf = (clientes: readonly number[]) => ofEmpresa.some((one) => clientes.includes(one));
  if (persona) {
    const { idCliente } = persona;
    const own = idCliente ? [idCliente] : [];
    const isUser = !!user && (ofUser.includes(idCliente!) || fullName(user) === fullName(persona));
    // Who travels for a company is found by number: the company has other passengers too.
    const alone = persona.cliente && !persona.cliente.idEmpresa ? own : [];
    const isTheirs = isOf(isUser ? [...own, ...ofUser] : own) || (!idCliente && !isOf(ofUser));
    return {
      name: fullName(persona),
      clientes: isUser && idCliente ? [...new Set([...own, ...ofUser])] : alone,
      company: isTheirs ? company : undefined,
    };
  }
  if (!esCliente) return undefined;
  if (user) return { name: fullName(user), clientes: ofUser, company: isOf(ofUser) ? company : undefined };
  return empresa ? { name: company ?? '', clientes: ofEmpresa } : undefined;
}
