import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { LinkListComponent } from '@core/pages/detail/link-list.component';
import { linksToSave, notLinked, removeLink, shownLinks } from '@core/pages/detail/links';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import type { IonItemSliding } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { locationOutline, lockClosed } from 'ionicons/icons';
import type { Area, AreaFlota, AreaPoblacion } from '../area.model';
import { AreasService } from '../areas.service';

addIcons({ locationOutline, lockClosed });

interface Unlinking<Link> {
  link: Link;
  sliding: IonItemSliding;
}

@Component({
  selector: 'app-area-detail',
  imports: [...FormControlsBarrel, LinkListComponent, ReactiveFormsModule, RecordFrame],
  template: `
    <record-frame
      [record]="this"
      help="areas"
      [locked]="!isDeveloper && !isSuperGlobal"
      [canDelete]="isDeveloper"
    >
      <app-input formControlName="nombre" label="common.descripcion" required [enabled]="isDeveloper" />
      <app-toggle
        formControlName="precioCerrado"
        icon="lock-closed"
        label="reservar.esPrecioCerrado"
        [enabled]="isDeveloper"
      />
      @if (!isNew && loaded) {
        <link-list
          title="flotas.listTitle"
          icon="assets/icon/flota.svg"
          [links]="areasFlotas"
          [text]="flotaText"
          [(expanded)]="ui.flotas.expanded"
          [canAdd]="isSuperGlobal"
          [canRemove]="isSuperGlobal"
          (add)="vincularFlota()"
          (remove)="desvincularFlota($event)"
        />
        <link-list
          title="common.poblaciones"
          icon="location-outline"
          [links]="areasPoblaciones"
          [text]="poblacionText"
          [(expanded)]="ui.poblaciones.expanded"
          [canAdd]="isDeveloper"
          [canRemove]="isDeveloper"
          (add)="vincularPoblacion()"
          (remove)="desvincularPoblacion($event)"
        />
      }
    </record-frame>
  `,
})
export class AreaDetailPage extends AbstractDetailComponent<Area> {
  override readonly service = inject(AreasService);
  readonly ui = { flotas: { expanded: true }, poblaciones: { expanded: true } };
  readonly flotaText = ({ flota }: AreaFlota) => flota?.nombre;
  readonly poblacionText = ({ poblacion }: AreaPoblacion) => poblacion?.locality;

  get isDeveloper(): boolean {
    return this.service.user.isDeveloper;
  }
  get isSuperGlobal(): boolean {
    return this.service.user.isSuperGlobal;
  }
  get areasFlotas(): AreaFlota[] {
    return shownLinks(this.row.areasFlotas);
  }
  get areasPoblaciones(): AreaPoblacion[] {
    return shownLinks(this.row.areasPoblaciones);
  }

  async vincularFlota(): Promise<void> {
    const links = (this.row.areasFlotas ??= []);
    const flota = await this.service.pickRow<EntityRow & { nombre: string }>({
      route: 'flotas',
      filter: notLinked(links, 'idFlota'),
    });
    if (!flota) return;
    links.push({ idreg: NEW, idFlota: Number(flota.idreg), flota });
    this.markAsDirty();
  }

  async vincularPoblacion(): Promise<void> {
    const links = (this.row.areasPoblaciones ??= []);
    const poblacion = await this.service.pickRow<EntityRow & { locality: string }>({
      route: 'poblaciones',
      filter: notLinked(links, 'idPoblacion'),
    });
    if (!poblacion) return;
    links.push({ idreg: NEW, idPoblacion: Number(poblacion.idreg), poblacion });
    this.markAsDirty();
  }

  desvincularFlota({ link, sliding }: Unlinking<AreaFlota>): Promise<void> {
    const texts = ['generic.vincularFlota.desvincularHeader', 'areas.vincularFlota.desvincularQuestion'];
    return this.unlink(texts, sliding, () => removeLink(this.row.areasFlotas!, link, 'idFlota'));
  }

  desvincularPoblacion({ link, sliding }: Unlinking<AreaPoblacion>): Promise<void> {
    const texts = [
      'areas.vincularPoblacion.desvincularHeader',
      'areas.vincularPoblacion.desvincularQuestion',
    ];
    return this.unlink(texts, sliding, () => removeLink(this.row.areasPoblaciones!, link, 'idPoblacion'));
  }

  private async unlink([header, message]: string[], sliding: IonItemSliding, remove: () => void) {
    const agreed = await this.showAlert({ header, message, YesNo: true });
    await sliding.close();
    if (!agreed) return;
    remove();
    this.markAsDirty();
  }

  override async saving(area: Area): Promise<Area> {
    const { areasFlotas, areasPoblaciones } = this.row;
    return {
      ...area,
      areasFlotas: linksToSave(areasFlotas, 'flota'),
      areasPoblaciones: linksToSave(areasPoblaciones, 'poblacion'),
    };
  }
}
