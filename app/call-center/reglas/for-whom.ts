import {
  type InteractionSession,
  type InteractionSessionData,
  parseInteractionData,
} from '@app/interactions/interaction.model';
import { normalizePhoneNumber, numberOf } from '@app/interactions/reglas/voice-names';
import type { ReservarInitialization } from '@app/reservar/booked-trip';
import type { TripCliente } from '@app/servicios/servicio.model';
import { withoutNeighbours } from '@app/voice-ip/reglas/caller';
import type { WhoIsCallingResult } from '@app/voice-ip/voice-ip.model';
import { ROLE_CLIENTE } from '@core/constants/roles';
import type { ApiSearchClause } from '@core/entity/clauses';
import type { ReservaRequest } from '../call-center.service';

/** What the back-end and the operator are asked. */
export interface LookUps {
  persona(id: number): Promise<Pasajero>;
  cliente(id: number): Promise<TripCliente>;
  clientes(clause: ApiSearchClause, idFlota?: number | null): Promise<readonly TripCliente[]>;
  choose(
    clause: ApiSearchClause,
    of: { idUser: number; idFlota?: number | null },
  ): Promise<TripCliente | undefined>;
  /** Something could not be looked up. */
  failed(error: unknown): void;
}

/** Whoever travels, as the booking takes them. */
type Pasajero = NonNullable<ReservarInitialization['persona']> & { idCliente?: number | null };
type Known = { nombre?: string | null; apellidos?: string | null };
type Caller = WhoIsCallingResult | undefined | null;
/** As the links of a client come with whoever calls. */
type Candidate = Omit<TripCliente, 'referido'> & {
  referido?: { flotas?: { idreg: number }[] | null } | null;
};

/** The first that is there; 0 and "" are. */
const first = <T>(...values: (T | null | undefined)[]): T | undefined =>
  values.find((value) => value !== undefined && value !== null) ?? undefined;

/**
 * For whom a taxi is booked that is wanted in a conversation or a call; nobody when it is for a client, and none was
 * chosen or could be asked for.
 */
export async function resolveReservarInitialization(
  request: ReservaRequest,
  lookUps: LookUps,
): Promise<ReservarInitialization | undefined> {
  const { tipo, interactionSession: session } = request;
  const { whoIsCalling } = parseInteractionData<InteractionSessionData>(session?.data);
  let caller: Caller;
  try {
    caller = whoIsCalling ?? (await request.whoIsCalling);
  } catch (error) {
    // Somebody who is known would travel as a stranger, and pay themselves.
    lookUps.failed(error);
    return undefined;
  }
  const found = caller;
  // Nobody pays for whoever shares their number, unless the operator has said who travels.
  if (found && !request.persona) caller = withoutNeighbours(found);
  const isNeighbour = !!found?.user && !caller?.user && session?.idUser === found.user.idreg;
  const persona = await resolvePersona(request, caller, lookUps);
  const idUser = first(
    isNeighbour ? undefined : session?.idUser,
    ...[caller?.idUser, caller?.user?.idreg, caller?.user?.idUser],
  );
  let cliente: TripCliente | null | undefined;
  try {
    const isSomebody = session ?? caller;
    cliente = isSomebody && (await resolveCliente({ ...session, idUser }, persona, caller, lookUps));
  } catch (error) {
    lookUps.failed(error);
  }
  if (idUser && cliente === undefined) return undefined;
  const telefono =
    knownNumberOf(persona, caller, session) ||
    numberOf(session) ||
    normalizePhoneNumber(request.telefono) ||
    undefined;
  const isStranger = !persona && !cliente && telefono;
  return {
    tipo,
    cliente: cliente ?? undefined,
    telefono,
    persona: isStranger ? asPassenger(session?.user ?? caller?.user, telefono) : persona,
  };
}

/** The number in the records of whoever travels, asks or pays. */
const knownNumberOf = (persona: Pasajero | undefined, caller: Caller, session?: InteractionSession | null) =>
  first(
    persona?.telefono,
    (caller?.user?.clientes?.[0] as TripCliente | undefined)?.user?.telefono,
    session?.user?.telefono,
    session?.empresa?.telefono,
    caller?.empresa?.telefono,
    caller?.user?.telefono,
  );

/** Drivers and colleagues travel under their name; of whoever has none, the booking knows the number. */
const asPassenger = (user: Known | null | undefined, telefono: string): Pasajero | undefined =>
  user?.nombre ? { nombre: user.nombre, apellidos: user.apellidos ?? '', telefono } : undefined;

async function resolvePersona(
  { persona: chosen, interactionSession: session }: ReservaRequest,
  caller: Caller,
  lookUps: LookUps,
): Promise<Pasajero | undefined> {
  const persona = chosen as Pasajero | undefined;
  if (persona?.idCliente !== undefined) return persona;
  if (caller?.persona?.idCliente !== undefined) return caller.persona;
  const id = first(persona?.idreg, session?.idPersona, session?.persona?.idreg, caller?.persona?.idreg);
  if (!id) return persona;
  try {
    return await lookUps.persona(Number(id));
  } catch (error) {
    lookUps.failed(error);
    return persona ?? (session?.persona as Pasajero | undefined);
  }
}

/** Drivers and colleagues have no clients among whom one could choose. */
const isCliente = (user: InteractionSession['user'], caller: Caller) =>
  user?.idAbstractRole ? user.idAbstractRole === ROLE_CLIENTE : !caller?.user || !!caller.esCliente;

/** Null when they are no client, as drivers and colleagues; nothing when none was chosen. */
async function resolveCliente(
  { idFlota, idUser, idEmpresa, user }: Partial<InteractionSession> & { idUser?: number },
  persona: Pasajero | undefined,
  caller: Caller,
  lookUps: LookUps,
): Promise<TripCliente | null | undefined> {
  const idCliente = first(persona?.idCliente, caller?.persona?.idCliente);
  if (idCliente) return lookUps.cliente(idCliente);
  const search = async (clause: ApiSearchClause) =>
    (await lookUps.clientes(clause, idFlota)).filter(({ deleted }) => !deleted);
  if (idUser) {
    const ofUser: ApiSearchClause = ['idUser', '=', idUser];
    const own = await search(ofUser);
    if (own.length === 1) return own[0];
    if (own.length || isCliente(user, caller)) return lookUps.choose(ofUser, { idUser, idFlota });
  }
  const known = candidatesOf(caller);
  const ofFleet = known.filter(({ referido }) => referido?.flotas?.some(({ idreg }) => idreg === idFlota));
  if (ofFleet.length === 1) return ofFleet[0] as TripCliente;
  if (known.length === 1) return known[0] as TripCliente;
  const ofEmpresa = idEmpresa ? await search(['idEmpresa', '=', idEmpresa]) : [];
  return ofEmpresa.length === 1 ? ofEmpresa[0] : null;
}

/** The clients that come with whoever calls, each once and as it was told last. */
function candidatesOf(caller: Caller): Candidate[] {
  const all = [
    ...(caller?.user?.clientes ?? []),
    ...(caller?.empresa?.clientes ?? []),
    caller?.persona?.cliente,
  ] as (Candidate | null | undefined)[];
  const byId = new Map(all.flatMap((cliente) => (cliente?.idreg ? [[cliente.idreg, cliente]] : [])));
  return [...byId.values()].filter(({ deleted }) => !deleted);
}
