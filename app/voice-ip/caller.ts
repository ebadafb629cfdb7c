import { fullName } from '@core/util/text';
import type { WhoIsCallingResult } from './voice-ip.model';

interface KnownCaller {
  name: string;
  /** For whom a taxi is booked. */
  idCliente?: number;
  company?: string;
}

/** Who is on the telephone, as a taxi is booked for them; nobody when it's neither passenger nor client. */
export function callerOf({ persona, esCliente, user, empresa }: WhoIsCallingResult): KnownCaller | undefined {
  const company = empresa?.razonSocial;
  if (persona) {
    // Who travels for a company is booked by number: the company has other passengers too.
    const isOwnClient = !!persona.cliente && !persona.cliente.idEmpresa;
    const idCliente = (isOwnClient && persona.idCliente) || undefined;
    return { name: fullName(persona), idCliente, company };
  }
  if (!esCliente) return undefined;
  if (user) return { name: fullName(user), idCliente: user.clientes?.[0]?.idreg, company };
  if (!empresa) return undefined;
  return {
    name: company ?? '',
    idCliente: empresa.clientes?.find(({ esAdminEmpresa }) => esAdminEmpresa)?.idreg,
  };
}
