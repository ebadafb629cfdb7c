/*
 * Describes the trips list as data for whatever shows it: how rows are asked for, ordered,
 * grouped, searched and filtered. Rows are asked for by passenger and grouped by vehicle, and
 * `map` then adds the list's fields. The functions that depend on the user or on the page's wishes
 * get both through `Host`, be it a page or a service.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { fullNameForBackend } from '@app/usuarios/usuarios.schema';
import type { UserService } from '@core/auth/user.service';
import { estadosServicio, tiposServicio } from '@core/constants/trips';
import type { EntitySchema } from '@core/entity/entity-schema';
import { optionChoices } from '@core/pages/search/option-choices';
import { serverClock } from '@core/util/server-clock';
import { withListFields } from './list/rows';
import { prestacionesListRelations } from './relations';
import type { PrestacionRow } from './servicio.model';

/** What the schema asks of the page that shows the list, or of the service that reads rows for it. */
interface Host {
  /**
   * One of these two brings the user. With neither, `propios` drops no row.
   */
  user?: UserService;
  service?: { user: UserService };
  /** The driver wants to see his own trips only. */
  propios?: boolean;
  filterRowByTipo?(row: PrestacionRow): boolean;
}

/** The trips list: a row for each vehicle, with its trip inside. */
export const prestacionesSchema: EntitySchema<PrestacionRow> = {
  name: { singular: 'prestacion', plural: 'prestaciones' },
  // Asked by passenger and put together by vehicle.
  backend: { singular: 'pasajero', plural: 'pasajeros' },
  // The trip is read before its page opens.
  preload: true,
  subscribeToRowAction: true,
  rowActionEntityName: 'servicios',
  list: {
    headerTitle: 'servicios.listTitle',
    loadingText: 'servicios.loading',
    relations: prestacionesListRelations,
    params: ['groupBy=prestaciones'],
    orderBy: 'servicio(-recogida),-servicio.tipo,-servicio.idreg',
    groupBy: 'diaRecogida',
    menuId: 'servicios-list',
    map: (row: PrestacionRow, host: object) => withListFields(row, userOf(host)),
    filter: {
      pipe: [
        'servicio.idreg',
        'servicio.cliente?.user?.nombre_apellidos',
        'servicio.cliente?.user?.telefono',
        'servicio.cliente?.user?.email',
        'servicio.cliente?.empresa?.razonSocial',
        'servicio.cliente?.empresa?.codigo',
        'servicio.recogidaUbicacion?.direccion',
        'servicio.destinoUbicacion?.direccion',
        'proveedor?.alias',
        'proveedor?.user?.nombre_apellidos',
        'pasajeros|.persona?.nombre_apellidos',
        'vehiculo?.matricula',
      ],
      // The back-end finds vehicles by their passengers.
      mapFilterBackend: (field) => fullNameForBackend(field.replace('pasajeros|.', '')),
      // Both filters must let a row through. `propios` counts for drivers: a row whose
      // `idProveedor` is not theirs drops out, while for other users it changes nothing.
      preFilter: (row, host) => {
        const page = host as Host;
        if (page.propios) {
          const user = userOf(host);
          if (user?.esConductor && row.idProveedor !== user.proveedor?.idreg) return false;
        }
        // A host without `filterRowByTipo` keeps the row.
        return page.filterRowByTipo?.(row) ?? true;
      },
      // A getter, so that each reading builds a new form: the dates start at the server's today of
      // that moment, and two pages share no controls. Whoever needs the same form over time must
      // keep the one it was given.
      get frm() {
        return new FormGroup({
          recogida: new FormControl(false),
          recogidaDesde: new FormControl(serverClock.today()),
          recogidaHasta: new FormControl(serverClock.today()),
          atributosVehiculo: new FormControl({}),
          requisitosCliente: new FormControl({}),
          requisitosPersona: new FormControl({}),
          requisitosVehiculo: new FormControl({}),
          requisitosConductor: new FormControl({}),
          facturado: new FormControl<string | false>(false, Validators.required),
          eliminado: new FormControl<string | false>(false, Validators.required),
          estado: new FormControl(false),
          estados: optionChoices(estadosServicio),
          tipo: new FormControl(false),
          tipos: optionChoices(tiposServicio),
          entrePoblaciones: new FormControl(false),
          poblacionDesde: new FormControl(null),
          poblacionHasta: new FormControl(null),
          words: new FormControl<string | null>(null),
        });
      },
    },
  },
};

/**
 * Declared below the schema, which works because the schema's functions run after the module has
 * loaded. The host's own user goes before the service's.
 */
const userOf = (host: object): UserService | undefined => (host as Host).user ?? (host as Host).service?.user;
