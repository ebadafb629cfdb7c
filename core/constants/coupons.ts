import type { CodeOption } from './option';

/** `validoTipo` of a coupon: for a number of days, or between two dates. */
export const CUPON_VALIDO_DURACION = 1;
export const CUPON_VALIDO_PERIODO = 2;

/** `tipoValor` of a coupon. */
export const TIPO_VALOR_PERCENTIL = 1;
export const TIPO_VALOR_IMPORTE = 2;

export const tiposValores: CodeOption[] = [
  { value: TIPO_VALOR_PERCENTIL, display: 'generic.tipoValorPercentil' },
  { value: TIPO_VALOR_IMPORTE, display: 'generic.tipoValorImporte' },
];

/** `acumulable` of a coupon: with which others it can be combined. */
export const CUPON_NO_ACUMULABLE = 1;
export const CUPON_ACUMULABLE_DISTINTOS = 2;
export const CUPON_ACUMULABLE_SIMILARES = 3;
export const CUPON_ACUMULABLE_TODOS = 4;

export const tiposCuponAcumulable: CodeOption[] = [
  { value: CUPON_NO_ACUMULABLE, display: 'cupon.noAcumulable' },
  { value: CUPON_ACUMULABLE_DISTINTOS, display: 'cupon.acumulableDistintos' },
  { value: CUPON_ACUMULABLE_SIMILARES, display: 'cupon.acumulableSimilares' },
  { value: CUPON_ACUMULABLE_TODOS, display: 'cupon.acumulableTodos' },
];
