/** `needToSolve` of a notified user: nothing to solve, may be solved, must be solved. */
export const NEED_TO_SOLVE_NO = 1;
export const NEED_TO_SOLVE_OPTIONAL = 2;
export const NEED_TO_SOLVE_REQUIRED = 3;

/**
 * `idNotificationType` of a push notification; 1, 33 to 35, 42 and 45 do not exist. Where nothing else is
 * said they are about trips: 6, 16 and 23 must be answered, 23 to 27 concern the payment.
 */
export const ALERTA_TIPO_2 = 2;
export const ALERTA_TIPO_3 = 3;
export const ALERTA_TIPO_4 = 4;
export const ALERTA_TIPO_5 = 5;
export const ALERTA_TIPO_6 = 6;
export const ALERTA_TIPO_7 = 7;
export const ALERTA_TIPO_8 = 8;
export const ALERTA_TIPO_9 = 9;
export const ALERTA_TIPO_10 = 10;
export const ALERTA_TIPO_11 = 11;
export const ALERTA_TIPO_12 = 12;
export const ALERTA_TIPO_13 = 13;
export const ALERTA_TIPO_14 = 14;
export const ALERTA_SERVICIO_LLEGANDO = 15;
export const ALERTA_TIPO_16 = 16;
export const ALERTA_TIPO_17 = 17;
export const ALERTA_TIPO_18 = 18;
export const ALERTA_TIPO_19 = 19;
export const ALERTA_TIPO_20 = 20;
export const ALERTA_TIPO_21 = 21;
export const ALERTA_TIPO_22 = 22;
export const ALERTA_TIPO_23 = 23;
export const ALERTA_TIPO_24 = 24;
export const ALERTA_TIPO_25 = 25;
export const ALERTA_TIPO_26 = 26;
export const ALERTA_TIPO_27 = 27;
export const ALERTA_TIPO_28 = 28;
/** A trip's payment, for its payment screen alone. */
export const ALERTA_TIPO_29 = 29;
export const ALERTA_SERVICIO_EDITADO = 30;
export const ALERTA_TIPO_31 = 31;
/** Quotes. */
export const ALERTA_TIPO_32 = 32;
export const ALERTA_TIPO_36 = 36;
export const ALERTA_TIPO_37 = 37;
export const ALERTA_TIPO_38 = 38;
export const ALERTA_TIPO_39 = 39;
export const ALERTA_TIPO_40 = 40;
export const ALERTA_TIPO_41 = 41;
/** A login device, a company. */
export const ALERTA_TIPO_43 = 43;
export const ALERTA_TIPO_44 = 44;
export const ALERTA_TIPO_46 = 46;
/** A driver. */
export const ALERTA_TIPO_47 = 47;
export const ALERTA_TIPO_48 = 48;
/** The user's billing data, a coupon. */
export const ALERTA_TIPO_49 = 49;
export const ALERTA_TIPO_50 = 50;
/** Derivations between fleets. */
export const ALERTA_TIPO_51 = 51;
export const ALERTA_TIPO_52 = 52;
export const ALERTA_TIPO_53 = 53;
/** The driver payment of a trip, which then can no longer be annulled. */
export const ALERTA_TIPO_54 = 54;
export const ALERTA_TIPO_55 = 55;
export const ALERTA_TIPO_56 = 56;
/** A vehicle's in-car device; shows as an alert. */
export const ALERTA_TIPO_57 = 57;
