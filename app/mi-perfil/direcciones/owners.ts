import type { ApiSearchClause } from '@core/entity/clauses';

/** Rows with this bit are the back-end's own. */
const HIDDEN = ['tipo & 1', '=', 0] as unknown as ApiSearchClause;

export interface AddressOwners {
  idCliente?: number;
  idPersona?: number;
  /** The home address of the user whose list it is. */
  idDomicilio?: number;
  /** The clauses of whoever asks for an address. */
  filter?: unknown;
}

/** Whether the asker says already whose addresses are wanted. */
function namesOwners(filter: unknown): boolean {
  const either = (filter as { OR?: unknown } | null | undefined)?.OR;
  return Array.isArray(either) && either.some((clause) => /^id(Cliente|Persona)$/.test(String(clause?.[0])));
}

/** The addresses of these owners, together with the home of the user. The asker's clauses are added by the list. */
export function ownersClause({ idCliente, idPersona, idDomicilio, filter }: AddressOwners): ApiSearchClause {
  const owners = (
    [
      ['idCliente', idCliente],
      ['idPersona', idPersona],
      ['idreg', idDomicilio],
    ] as const
  )
    .filter(([, id]) => id)
    .map(([field, id]) => [field, '=', id]);
  const anyOfThem = owners.length && !namesOwners(filter) ? [{ OR: owners }] : [];
  return { AND: [HIDDEN, ...anyOfThem] } as ApiSearchClause;
}
