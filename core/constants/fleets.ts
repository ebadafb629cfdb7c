/** `tipo` of a collaboration between fleets: a trip handed on, or given up. */
export const COLABORACION_DERIVACION = 1;
export const COLABORACION_LIBERACION = 2;

/** `autoDerivar` and `autoLiberar` of a referral between fleets. */
export const DERIVAR_MANUAL = 0;
export const DERIVAR_AUTO = 1;
export const DERIVAR_SIEMPRE = 2;
export const LIBERAR_MANUAL = 0;
export const LIBERAR_AUTO = 1;
export const LIBERAR_SIEMPRE = 2;

/** Daily block of a fleet. */
export const BLOQUEO_DIARIO_ABSOLUTO = 1;
export const BLOQUEO_DIARIO_RELATIVO = 2;
/** Columns of the days on which a shift or a tariff holds, from Monday on. */
export const DIAS = ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'] as const;
/** `horario`: a range of hours, or the whole day. */
export const FRANJA_HORARIA = 0;
export const TODO_EL_DIA = 1;
