/*
 * Builds the entity schema for one half of a fleet's daily blocking. The half serves as the prefix
 * of the field names, so one factory describes both pages while the fleet's record stays the same.
 * The record is looked up by the fleet in the page's query string and not by an id.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { ActivatedRoute } from '@angular/router';
import { BLOQUEO_DIARIO_ABSOLUTO } from '@core/constants/fleets';
import type { EntitySchema } from '@core/entity/entity-schema';
import type { BloqueoDiario, PeriodoBloqueo } from './bloqueo.model';

/**
 * Each value is also a field prefix: 'reservas' gives reservasActivo, reservasInicio,
 * reservasFinal and so on. Renaming one breaks the match with the record's fields.
 */
export type Half = 'reservas' | 'solicitudes';

/** One record for a fleet, found by the fleet; each half is edited and saved by itself. */
export const bloqueosDiariosSchema = (half: Half): EntitySchema<BloqueoDiario> => ({
  name: { singular: 'bloqueoDiario', plural: 'bloqueosDiarios' },
  friendly:
    half === 'reservas'
      ? { singular: 'bloqueo de reserva', plural: 'bloqueos de reservas' }
      : { singular: 'bloqueo de solicitud', plural: 'bloqueos de solicitudes' },
  detail: {
    // Gives no id, because the record is found through the params below.
    id: () => undefined as never,
    // A page opened with idFlota 12 asks for "idFlota=12"; without the parameter the value is left
    // empty.
    params: ({ route }: { route: ActivatedRoute }) =>
      `idFlota=${route.snapshot.queryParams['idFlota'] ?? ''}`,
    navigateBackOnSave: false,
    checkChangesComparingPristineRow: false,
    joining: {
      whole: [[`${half}Inicio`, `${half}Final`]],
      within: {
        periodos: {
          whole: [['inicio', 'final']],
          written: {
            // Names a period by its two moments, start first, joined by an arrow.
            title: ({ inicio, final }: PeriodoBloqueo, _say, write) =>
              [inicio, final].map((moment) => write.mediumDateHour(moment)).join(' → '),
          },
        },
      },
    },
    frm: new FormGroup({
      idreg: new FormControl(),
      idFlota: new FormControl(),
      [`${half}Activo`]: new FormControl(false),
      [`${half}TipoBloqueo`]: new FormControl(BLOQUEO_DIARIO_ABSOLUTO, Validators.required),
      [`${half}Final`]: new FormControl('00:00'),
      [`${half}Inicio`]: new FormControl('00:00'),
      [`${half}MensajeDiario`]: new FormControl(''),
    }),
  },
});
