/*
 * Binds the general entity service to the schema of this entity, and turns the `tipo` of a row
 * into an icon path and a translation key. Both come from one table, so a further kind needs a
 * single entry.
 */
import { Injectable } from '@angular/core';
import { COLABORACION_DERIVACION, COLABORACION_LIBERACION } from '@core/constants/fleets';
import { AppEntityService } from '@core/entity/app-entity.service';
import { colaboracionesSchema } from './colaboraciones.schema';

type Typed = { tipo?: number } | null | undefined;

/**
 * Icon and text are named apart because they differ: a liberation has the icon `liberado` but the
 * text `liberacion`.
 */
const KINDS = new Map<number | undefined, readonly [icon: string, text: string]>([
  [COLABORACION_DERIVACION, ['derivacion', 'derivacion']],
  [COLABORACION_LIBERACION, ['liberado', 'liberacion']],
]);
/**
 * A missing row or an unlisted `tipo` falls back to the general pair.
 */
const kindOf = (row: Typed) => KINDS.get(row?.tipo) ?? ['colaboracion', 'colaboracion'];

/** Trips that went through the hands of several fleets. */
@Injectable({ providedIn: 'root' })
export class ColaboracionesService extends AppEntityService {
  override readonly schema = colaboracionesSchema;

  colaboracionIcon(row?: Typed): string {
    return `assets/icon/${kindOf(row)[0]}.svg`;
  }
  /** Translation key. */
  colaboracionText(row?: Typed): string {
    return `colaboraciones.${kindOf(row)[1]}`;
  }
}
