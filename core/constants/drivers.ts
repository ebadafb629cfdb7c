/** `fueraServicio` and `fueraTurno` of a driver. */
export const FUERA_SERVICIO = true;
export const EN_SERVICIO = false;
export const FUERA_TURNO = true;
export const EN_TURNO = false;

/** `disponible` of a driver. */
export const CONDUCTOR_NO_DISPONIBLE = 0;
export const CONDUCTOR_DISPONIBLE = 1;
export const CONDUCTOR_PENDIENTE = 2;
export const CONDUCTOR_OCUPADO = 3;
