/*
 * Settles the passenger, the telephone number and the client with which a booking form opens. The
 * passenger is resolved first, because a client linked to them goes before all other ways to find
 * one. Then the client is sought through the user, the clients that came with the call, and at
 * last the company. Whatever needs the server or the operator goes through LookUps, and a lookup
 * that fails is reported there while the rest goes on with what is known.
 */
import { type InteractionSessionData, parseInteractionData } from '@app/interactions/interaction.model';
import type { ReservarInitialization } from '@app/reservar/booked-trip';
import type { TripCliente } from '@app/servicios/servicio.model';
import type { WhoIsCallingResult } from '@app/voice-ip/voice-ip.model';
import type { ApiSearchClause } from '@core/entity/clauses';
import type { ReservaRequest } from '../call-center.service';

/** What the back-end and the operator are asked. */
export interface LookUps {
  persona(id: number): Promise<Pasajero>;
  cliente(id: number): Promise<TripCliente>;
  /**
   * May include deleted clients; resolveCliente sorts them out before it counts.
   */
  clientes(clause: ApiSearchClause, idFlota?: number | null): Promise<readonly TripCliente[]>;
  /**
   * Answers undefined when no client was picked, which for a known user means that no booking
   * opens.
   */
  choose(
    clause: ApiSearchClause,
    of: { idUser: number; idFlota?: number | null },
  ): Promise<TripCliente | undefined>;
  /** Something could not be looked up. */
  failed(error: unknown): void;
}

/** Whoever travels, as the booking takes them. */
type Pasajero = NonNullable<ReservarInitialization['persona']> & { idCliente?: number | null };
type Caller = WhoIsCallingResult | undefined | null;
/** As the links of a client come with whoever calls. */
type Candidate = Omit<TripCliente, 'referido'> & {
  referido?: { flotas?: { idreg: number }[] | null } | null;
};

/** The first that is there; 0 and "" are. */
const first = <T>(...values: (T | null | undefined)[]): T | undefined =>
  values.find((value) => value !== undefined && value !== null) ?? undefined;

/**
 * For whom a taxi is booked that is wanted in a conversation; nobody when the caller is known, and no client could be
 * settled for them.
 */
export async function resolveReservarInitialization(
  request: ReservaRequest,
  lookUps: LookUps,
): Promise<ReservarInitialization | undefined> {
  const { tipo, interactionSession: session } = request;
  const caller = parseInteractionData<InteractionSessionData>(session?.data).whoIsCalling;
  const persona = await resolvePersona(request, caller, lookUps);
  // The user may be named by the session or in several places of the caller's data; the session
  // goes first.
  const idUser = first(session?.idUser, caller?.idUser, caller?.user?.idreg, caller?.user?.idUser);
  // From the nearest to the passenger to the most general: their own number first, that of the
  // caller's company last.
  const telefono = first(
    persona?.telefono,
    (caller?.user?.clientes?.[0] as TripCliente | undefined)?.user?.telefono,
    session?.user?.telefono,
    session?.empresa?.telefono,
    caller?.empresa?.telefono,
  );
  let cliente: TripCliente | undefined;
  try {
    // Without a session no client is sought. The idUser found above replaces the session's own, so
    // that a user known only from the caller's data counts too.
    cliente = session && (await resolveCliente({ ...session, idUser }, persona, caller, lookUps));
  } catch (error) {
    // The client stays undefined after a failure. A known user then gets no form, while an unknown
    // caller still gets one without a client.
    lookUps.failed(error);
  }
  if (idUser && !cliente) return undefined;
  return { callCenter: true, tipo, cliente, persona, telefono };
}

async function resolvePersona(
  { persona: chosen, interactionSession: session }: ReservaRequest,
  caller: Caller,
  lookUps: LookUps,
): Promise<Pasajero | undefined> {
  const persona = chosen as Pasajero | undefined;
  // undefined means that the record doesn't say whether there is a client, so it has to be looked
  // up; null says there is none, and the record is complete.
  if (persona?.idCliente !== undefined) return persona;
  if (caller?.persona?.idCliente !== undefined) return caller.persona;
  const id = first(persona?.idreg, session?.idPersona, session?.persona?.idreg, caller?.persona?.idreg);
  if (!id) return persona;
  try {
    return await lookUps.persona(Number(id));
  } catch (error) {
    lookUps.failed(error);
    // Better an incomplete passenger than none: the chosen one, or else the one in the session.
    return persona ?? (session?.persona as Pasajero | undefined);
  }
}

async function resolveCliente(
  { idFlota, idUser, idEmpresa }: { idFlota?: number | null; idUser?: number; idEmpresa?: number | null },
  persona: Pasajero | undefined,
  caller: Caller,
  lookUps: LookUps,
): Promise<TripCliente | undefined> {
  const idCliente = first(persona?.idCliente, caller?.persona?.idCliente);
  // Not awaited here, yet a failure is still caught, because the caller awaits this result within
  // its try.
  if (idCliente) return lookUps.cliente(idCliente);
  const search = async (clause: ApiSearchClause) => {
    // Only a single client that is left is taken without asking. Of two, one deleted, the other is
    // the answer; with two left the result is undefined.
    const found = (await lookUps.clientes(clause, idFlota)).filter(({ deleted }) => !deleted);
    return found.length === 1 ? found[0] : undefined;
  };
  if (idUser) {
    const ofUser: ApiSearchClause = ['idUser', '=', idUser];
    // The operator is asked both when nothing was found and when there are several.
    return (await search(ofUser)) ?? lookUps.choose(ofUser, { idUser, idFlota });
  }
  const known = candidatesOf(caller);
  // One client of the session's fleet settles it even among several. With client 1 of fleet 9,
  // client 2 of fleet 4 and a session for fleet 4, it is client 2.
  const ofFleet = known.filter(({ referido }) => referido?.flotas?.some(({ idreg }) => idreg === idFlota));
  if (ofFleet.length === 1) return ofFleet[0] as TripCliente;
  if (known.length === 1) return known[0] as TripCliente;
  return idEmpresa ? search(['idEmpresa', '=', idEmpresa]) : undefined;
}

/** The clients that come with whoever calls, each once and as it was told last. */
function candidatesOf(caller: Caller): Candidate[] {
  const all = [
    ...(caller?.user?.clientes ?? []),
    ...(caller?.empresa?.clientes ?? []),
    caller?.persona?.cliente,
  ] as (Candidate | null | undefined)[];
  // A later entry replaces an earlier one with the same id, and those without an id fall out.
  // Deleted ones are removed only afterwards, so that a deletion told last also hides the earlier
  // copy.
  const byId = new Map(all.flatMap((cliente) => (cliente?.idreg ? [[cliente.idreg, cliente]] : [])));
  return [...byId.values()].filter(({ deleted }) => !deleted);
}
