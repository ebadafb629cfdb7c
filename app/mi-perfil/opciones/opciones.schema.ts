import { FormControl, FormGroup } from '@angular/forms';
import type { UserService } from '@core/auth/user.service';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';
import type { DisplayMode } from '@core/themes/theme.service';

/** How the console looks on this machine. No back-end knows of it. */
export interface Visualizacion extends EntityRow {
  mode: DisplayMode;
  /** In per cent. */
  textZoom: number;
}

export const visualizacionSchema: EntitySchema<Visualizacion> = {
  name: 'visualizacion',
  preload: true,
  detail: {
    // The page brings its row itself.
    id: '',
    headerTitle: 'menu.visualizacion',
    confirmDelete: false,
    frm: new FormGroup({ mode: new FormControl(), textZoom: new FormControl() }),
  },
};

/** What the signed-in user wants to see on maps. */
export interface OpcionesMapa extends EntityRow {
  maps_zoom?: number;
  maps_trafic?: boolean | number;
  maps_point?: boolean | number;
}

export const miPerfilGoogleMapsSchema: EntitySchema<OpcionesMapa> = {
  name: { singular: 'user', plural: 'users' },
  detail: {
    id: ({ service }: { service: { user: UserService } }) => Number(service.user.idreg),
    fields: 'idreg,maps_zoom,maps_trafic,maps_point',
    headerTitle: 'Google Maps',
    confirmDelete: false,
    frm: new FormGroup({
      idreg: new FormControl(),
      maps_zoom: new FormControl(false),
      maps_trafic: new FormControl(false),
      maps_point: new FormControl(false),
    }),
  },
};
