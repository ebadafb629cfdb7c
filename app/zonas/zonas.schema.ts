import type { ActivatedRoute } from '@angular/router';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import type { Zona } from './zona.model';

interface ZonasHost {
  idFlota?: number | null;
  route?: ActivatedRoute;
}

const params = ({ idFlota }: ZonasHost) => `idFlota=${idFlota || ''}`;

export const zonasSchema: EntitySchema<Zona> = {
  name: { singular: 'zona', plural: 'zonas' },
  subscribeToRowAction: true,
  rowActionEntityName: 'zonas',
  detail: {
    params,
    headerTitle: 'zonas.listTitle',
    confirmDelete: false,
    frm: new FormGroup({
      idreg: new FormControl(),
      tipo: new FormControl(null, Validators.required),
      descripcion: new FormControl('', Validators.required),
    }),
  },
  list: {
    params,
    paginate: false,
    requestOnInit: false,
    orderBy: 'descripcion',
    groupBy: 'tipo',
    filter: { pipe: 'descripcion', filterBehavior: 'local' },
    addNewText: 'zonas.listTitle',
    loadingText: 'zonas.listTitle',
    // A fleet's staff work on its own zones, though they see those of everybody.
    search: ({ route }: ZonasHost) =>
      route?.snapshot.queryParams['misZonas'] ? ['idFlota', 'is not', null] : null,
  },
};
