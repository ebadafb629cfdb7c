/** Of zones that have none of their own. */
export const DEFAULT_ZONE_COLOR = '#16A085';
