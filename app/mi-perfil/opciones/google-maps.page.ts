/*
 * Shows the map options of the signed-in user, a zoom from 8 to 20 and two toggles, as a form on
 * the user's own record. There is no logic here: the schema takes the key from `service.user`, and
 * the base class does the rest.
 */
import { Component, inject } from '@angular/core';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { MiPerfilService } from '../mi-perfil.service';
import { miPerfilGoogleMapsSchema, type OpcionesMapa } from './opciones.schema';

@Component({
  selector: 'app-mi-perfil-google-maps',
  imports: [...RecordParts],
  template: `
    <record-frame saveText="buttons.modify" [record]="this" [showDelete]="false">
      <record-section title="usuario.opciones_maps_txt">
        <app-range formControlName="maps_zoom" [max]="20" [min]="8" />
      </record-section>
      <record-section title="usuario.mostar_maps_txt">
        <app-toggle formControlName="maps_trafic" label="usuario.maps_trafic" />
        <app-toggle formControlName="maps_point" label="usuario.maps_point" />
      </record-section>
    </record-frame>
  `,
})
export class MiPerfilGoogleMapsPage extends AbstractDetailComponent<OpcionesMapa> {
  override readonly service = inject(MiPerfilService);
  /**
   * Its plural name is `users`, by which `MiPerfilService.saveRow` knows to merge an answered row
   * into the user of the session.
   */
  override readonly schema = miPerfilGoogleMapsSchema;
}
