import type { EntityRow } from '@core/entity/entity-schema';

/** A language that the console offers or could offer. */
export interface Idioma extends EntityRow {
  /** In English. */
  isoName: string;
  /** As its speakers call it. */
  nativeName: string;
  /** "es"; also names its flag. */
  isoCode: string;
  /** "es-ES" */
  langCode: string;
  /** 1 when the console offers it; empty until somebody has decided. */
  active: number | null;
  phpDateFormat: string;
  phpDateTimeFormat: string;
}
