/*
 * Describes agreements between fleets for the shared list and detail pages: what is loaded, how
 * the form validates, and how rows are grouped. The list passes each row through seenFrom, which
 * adds the tipo that it is grouped by and the flota that it is filtered by.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { DerivadoRow } from './derivado.model';

const { required } = Validators;

/** The agreement from the side of one of its fleets: the other one's part, and name. */
function seenFrom(idFlota: number | null | undefined, row: DerivadoRow): DerivadoRow {
  // Without a fleet to look from, this is false and the row counts as coming from its giver.
  const gives = !!idFlota && row.idFlotaEmisora === idFlota;
  const other = gives ? row.flotaReceptora : row.flotaEmisora;
  // Writes on the row itself. With giver 3 and receiver 8, fleet 3 sees 'receptora' and the name
  // of 8; fleet 8 sees 'emisora' and the name of 3.
  return Object.assign(row, { tipo: gives ? 'receptora' : 'emisora', flota: other?.nombre } as const);
}

export const derivadosSchema: EntitySchema<DerivadoRow> = {
  name: { singular: 'derivado', plural: 'derivados' },
  subscribeToRowAction: true,
  detail: {
    relations: ['flotas->flotaEmisora{idFlotaEmisora}', 'flotas->flotaReceptora{idFlotaReceptora}'],
    joining: { whole: [['idFlotaEmisora', 'idFlotaReceptora']] },
    frm: new FormGroup({
      idreg: new FormControl<number | typeof NEW>(NEW),
      idFlotaEmisora: new FormControl<number | null>(null, required),
      idFlotaReceptora: new FormControl<number | null>(null, required),
      comision: new FormControl(0.5, [required, Validators.min(0), Validators.max(1)]),
      automatica: new FormControl<boolean | number>(false, required),
    }),
  },
  list: {
    ofFleet: true,
    params: () => undefined,
    relations: [
      'flotas->flotaEmisora{idFlotaEmisora}(nombre)',
      'flotas->flotaReceptora{idFlotaReceptora}(nombre)',
    ],
    // The fleet is taken from the list page, which must know it before rows are mapped.
    map: (row: DerivadoRow, page: object) => seenFrom((page as { idFlota?: number }).idFlota, row),
    groupBy: 'tipo',
    orderBy: 'flotaEmisora.nombre',
    filter: { pipe: 'flota', filterBehavior: 'local' },
  },
};
