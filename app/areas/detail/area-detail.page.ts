/*
 * Shows one area for editing, with the fleets and towns linked to it. The form comes from the
 * schema through the service, while loading and saving are inherited. Developers may edit the
 * fields and the town links, super-global users the fleet links. Both link lists wait until the
 * area is stored.
 */
import { Component, inject } from '@angular/core';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import type { Area } from '../area.model';
import { areaLinks } from '../areas.schema';
import { AreasService } from '../areas.service';

@Component({
  selector: 'app-area-detail',
  imports: [...RecordParts],
  template: `
    @let user = service.user;
    <record-frame
      [record]="this"
      help="areas"
      [locked]="!user.isDeveloper && !user.isSuperGlobal"
      [canDelete]="user.isDeveloper"
    >
      <app-input formControlName="nombre" label="common.descripcion" required [enabled]="user.isDeveloper" />
      <app-toggle
        formControlName="precioCerrado"
        icon="lock-closed"
        label="reservar.esPrecioCerrado"
        [enabled]="user.isDeveloper"
      />
      @if (!isNew) {
        <link-list [record]="this" [of]="links.flotas" [enabled]="user.isSuperGlobal" />
      }
      @if (!isNew) {
        <link-list [record]="this" [of]="links.poblaciones" [enabled]="user.isDeveloper" />
      }
    </record-frame>
  `,
})
export class AreaDetailPage extends AbstractDetailComponent<Area> {
  override readonly service = inject(AreasService);
  /**
   * Kept as a member because a template reaches only the members of its class, not the imports.
   */
  override readonly links = areaLinks;
}
