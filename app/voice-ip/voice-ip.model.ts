import type { UserCliente } from '@core/auth/signed-in-user';
import type { RowId } from '@core/util/rows';

/** Somebody with a telephone of the house. */
export interface Callee {
  idreg?: RowId | null;
  nombre?: string | null;
  apellidos?: string | null;
}

/** A session that came, took the place of an older one, or went. */
export interface VoiceIpSessionChange {
  action: 'add' | 'update' | 'remove';
  sessionId: string;
  callId: string | undefined;
  linkedId: string | undefined;
  uniqueId: string | undefined;
}

/** Somebody on the telephone wants a taxi. */
export interface VoiceIpReservarRequest {
  tipo: number;
  /** The call card, marked as busy while the booking is being opened. */
  host?: { preloading: unknown };
  /** Whoever is quicker than the look-up books for the same person. */
  whoIsCalling?: WhoIsCallingResult | Promise<WhoIsCallingResult | undefined>;
  /** From which they call. */
  telefono?: string;
  /** The booking has gone, and the hands were on it: they go on where the taxi was asked for. */
  goOn?: () => void;
}

type Caller = { idreg: number; nombre?: string; apellidos?: string };
type CallerCliente = Partial<UserCliente> & { idreg: number; esAdminEmpresa?: boolean | number };

/** Who has a telephone number, or an extension of the house. */
export interface WhoIsCallingResult {
  persona?:
    | (Caller & {
        telefono?: string;
        idCliente?: number | null;
        cliente?: { idEmpresa?: number | null } | null;
      })
    | null;
  esCliente?: boolean | number;
  user?: (Caller & { idUser?: number; telefono?: string; clientes?: CallerCliente[] }) | null;
  empresa?: { razonSocial?: string; telefono?: string; clientes?: CallerCliente[] } | null;
  idUser?: number | null;
}
