import type { Flag } from '@core/auth/driver-state';
import { CUPON_VALIDO_PERIODO, TIPO_VALOR_IMPORTE } from '@core/constants/coupons';
import type { EntityRow } from '@core/entity/entity-schema';

/** A text that is kept with its translations. */
export interface Localized {
  path: string;
  key: string;
}

export interface Translation {
  idLang: number;
  description: string;
}

/** A discount that the platform offers to whoever has its code. */
export interface Cupon extends EntityRow {
  /** For those who keep the catalogue; users read `title`. */
  nombre: string;
  codigo?: string;
  idLocalizeTitle?: number | null;
  idLocalizeDescription?: number | null;
  interpolateParams?: unknown;
  validoTipo: number;
  /** From the day on which somebody gets it; 0 until it is used. */
  validoDias?: number | null;
  validoDesde?: string | null;
  validoHasta?: string | null;
  /** How often it can be had, by all and by one user; 0 without end. */
  cantidad?: number;
  cantidadUsuario?: number;
  tipoValor: number;
  /** A fraction or an amount, by `tipoValor`. */
  valor?: number | null;
  activado?: Flag;
  desactivable?: Flag;
  disponible?: Flag;
  acumulable?: number | null;
  accion?: string | null;
  fichero?: string | null;
  title?: (Localized & { title_lang?: Translation[] }) | null;
  description?: (Localized & { description_lang?: Translation[] }) | null;
}

/** A coupon that somebody holds. */
export interface CuponUser extends EntityRow {
  idCupon: number;
  idUser?: number;
  /** The trip that it is used on. */
  idServicio?: number | null;
  /** Nothing while it holds for ever. */
  expira?: string | null;
  cupon?: Cupon | null;
  /** Whether it is wanted for the trip, in the answer of whoever chose. */
  checked?: boolean;
  /** Title and description in the user's language. */
  titulo?: string;
  texto?: string;
}

export const isImporte = (cupon?: Pick<Cupon, 'tipoValor'> | null): boolean =>
  cupon?.tipoValor === TIPO_VALOR_IMPORTE;

/** What the record of a coupon shows in place of `validoTipo`. */
export type Validez = 'duracion' | 'periodo';
export const validezOf = ({ validoTipo }: Cupon): Validez =>
  validoTipo === CUPON_VALIDO_PERIODO ? 'periodo' : 'duracion';

/** The same figure as the other kind of value: 5 % is stored as 0.05, 5 € as 5. */
export function asTipoValor(tipoValor: number, valor: number | null | undefined): number | null | undefined {
  if (typeof valor !== 'number') return valor;
  // 0.07 * 100 is 7.000000000000001.
  return Number((tipoValor === TIPO_VALOR_IMPORTE ? valor * 100 : valor / 100).toFixed(8));
}
