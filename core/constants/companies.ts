import type { CodeOption } from './option';

/** `tipo` of a company. */
export const TIPO_CLIENTE = 1;
export const TIPO_AUTONOMO = 3;
export const TIPO_EMPRESA_PROVEEDOR = 4;
export const TIPO_ACREEDOR = 5;

export const tiposEmpresa: CodeOption[] = [
  { value: TIPO_CLIENTE, display: 'empresas.cliente' },
  { value: TIPO_AUTONOMO, display: 'empresas.autonomo' },
  { value: TIPO_EMPRESA_PROVEEDOR, display: 'empresas.empresaProveedor' },
  { value: TIPO_ACREEDOR, display: 'empresas.acreedor' },
];

/** `entidad` of a company: a natural or a legal person. */
export const ENTIDAD_FISICA = 1;
export const ENTIDAD_JURIDICA = 2;

export const tipoEntidad: CodeOption[] = [
  { value: ENTIDAD_FISICA, display: 'empresas.fisica' },
  { value: ENTIDAD_JURIDICA, display: 'empresas.juridica' },
];

/**
 * Separator of traceability lists: a company's `trazabilidad` names its fields, a trip's gives their values
 * in the same order.
 */
export const TRAZABILIDAD_SEPARATOR = '#';
/** Prefix of the form controls that hold a trip's traceability fields. */
export const metaFieldPrefix = 'meta_';
