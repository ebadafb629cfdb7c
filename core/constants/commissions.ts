/*
 * Numbers the kinds of commission and the ways of sharing one out, and pairs each code with its
 * display string in an option list.
 */
import type { CodeOption } from './option';

/**
 * Codes 3, 6 and 7 have no constant here and stand as bare numbers in the list below.
 */
export const COMISION_PRESTACION = 1;
export const COMISION_VARIABLE_APP = 2;
export const COMISION_COLABORACION = 4;
export const COMISION_PENALIZACION = 5;

export const tiposComision: CodeOption[] = [
  { value: COMISION_PRESTACION, display: 'comision.tipo.prestacion' },
  { value: COMISION_VARIABLE_APP, display: 'comision.tipo.variableApp' },
  { value: 3, display: 'comision.tipo.variableFlota' },
  { value: COMISION_COLABORACION, display: 'comision.tipo.colaboracion' },
  { value: COMISION_PENALIZACION, display: 'comision.tipo.penalizacion' },
  { value: 6, display: 'comision.tipo.cliente' },
  { value: 7, display: 'comision.tipo.comercial' },
];

/**
 * Counts from 1 again: 2 is COMISION_VARIABLE_APP above but EQUITATIVO here, and the compiler
 * accepts one for the other.
 */
export const REPARTO_COMISION_EXCLUIDO = 1;
export const REPARTO_COMISION_EQUITATIVO = 2;
export const REPARTO_COMISION_ESPECIFICO = 3;

export const tipoRepartoComision: CodeOption[] = [
  { value: REPARTO_COMISION_EXCLUIDO, display: 'comisiones.tipoRepartoComision.excluido' },
  { value: REPARTO_COMISION_EQUITATIVO, display: 'comisiones.tipoRepartoComision.equitativo' },
  { value: REPARTO_COMISION_ESPECIFICO, display: 'comisiones.tipoRepartoComision.especifico' },
];
