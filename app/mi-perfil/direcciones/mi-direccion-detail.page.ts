/*
 * Edits one saved address. A new row first gets its owner in `adding`, from the query parameters
 * or by a question, and then the map opens by itself. The form works with full texts: `opening`
 * fills them in from the place and `saving` takes out those that merely repeat it. `pickMap` puts
 * the chosen place into both the row and the form, and `saving` relies on the row for the town.
 */
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import type { Direccion } from '@app/mapas/direccion.model';
import { MapsService } from '@app/mapas/maps.service';
import { DIRECCION_GUARDADA } from '@core/constants/places';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { deepAssign } from '@core/util/deep';
import { TranslatePipe } from '@ngx-translate/core';
import { MiPerfilService } from '../mi-perfil.service';
import { type MiDireccion, nameAfter, textsOf } from './direccion.model';
import { direccionesSchema } from './direcciones.schema';

/** A saved address: a place from the map, and what its owner calls it. */
@Component({
  selector: 'app-mi-direccion-detail',
  imports: [...FormControlsBarrel, ReactiveFormsModule, RecordFrame, TranslatePipe],
  template: `
    <record-frame [record]="this" help="mis-direcciones">
      <app-input
        formControlName="descripcion"
        icon="bookmark-outline"
        label="common.descripcion"
        autocapitalize="words"
        required
      />
      <app-select-foreign
        formControlName="direccion"
        icon="location-outline"
        label="generic.direccion"
        required
        (selected)="pickMap()"
      >
        {{ frm.value.direccion || ('generic.indiqueDireccion' | translate) + '...' }}
      </app-select-foreign>
      <app-toggle formControlName="favorito" icon="star-outline" label="generic.favorita" />
      <app-textarea
        formControlName="observaciones"
        icon="pencil-outline"
        placeholder="common.aqui_sus_observaciones"
      />
    </record-frame>
  `,
})
export class MiDireccionDetailPage extends AbstractDetailComponent<MiDireccion> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = direccionesSchema;
  private readonly maps = inject(MapsService);
  /**
   * Set at the first entry of the view, so that coming back to it doesn't open the map again.
   */
  private hasOfferedMap = false;

  /**
   * Settles the owner before the row is shown. A client in the query goes before a passenger, and
   * without either the user is asked; query parameters are strings, hence `Number`.
   */
  override async adding(row: MiDireccion): Promise<MiDireccion> {
    const { idCliente, idPersona } = this.route.snapshot.queryParams;
    const added: MiDireccion = { ...row, tipo: DIRECCION_GUARDADA };
    if (idCliente) return { ...added, idCliente: Number(idCliente) };
    if (idPersona) return { ...added, idPersona: Number(idPersona) };
    // Noted before the wait, to be compared with the url once the question is over.
    const here = this.router.url;
    const cliente = await this.service.selectUserCliente();
    if (!cliente) {
      // Whoever has gone elsewhere over the question isn't taken back from there.
      if (this.router.url === here && !this.router.currentNavigation()) await this.close();
      // There is no row to show any more, and nobody to tell.
      return new Promise(() => undefined);
    }
    return { ...added, idCliente: Number(cliente.idreg) };
  }

  /**
   * The form would otherwise show empty required fields for an address that takes its texts from
   * the place. `saving` is the counterpart.
   */
  override opening(row: MiDireccion): MiDireccion {
    return Object.assign(row, textsOf(row));
  }

  /** What the place says anyway isn't kept twice. */
  override saving(row: MiDireccion): MiDireccion {
    const { ubicacion } = row;
    // A name 'Casa' at the place 'Carrer Vell, 2' is kept; if the name is 'Carrer Vell, 2' too,
    // null is stored and `textsOf` finds the text in the place again. Without a place the row's
    // text stays.
    const own = (field: 'descripcion' | 'direccion') =>
      row[field] === ubicacion?.[field] ? null : row[field];
    const saved = { ...row, descripcion: own('descripcion'), direccion: own('direccion') };
    // The town of a new place may be new too, and the form doesn't hold it.
    const poblacion = this.row.ubicacion?.poblacion;
    if (ubicacion?.idPoblacion === NEW && poblacion) saved.ubicacion = { ...ubicacion, poblacion };
    return saved;
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    // An existing record uses up the offer as well. For a new one `tipo`, which `adding` sets,
    // tells that the row has been prepared.
    if (this.hasOfferedMap) return;
    this.hasOfferedMap = true;
    // A new address begins with its place.
    if (this.isNew && this.row.tipo) void this.pickMap();
  }

  async pickMap(): Promise<void> {
    const { row, frm } = this;
    // The map gets what is in the form now, even if unsaved, but `ubicacion` from the row, which
    // may hold more than the form, such as the town. Without a place there is nothing to start
    // from.
    const current = frm.value.idUbicacion
      ? ({ ...this.formValue(), ubicacion: row.ubicacion } as Direccion)
      : undefined;
    const picked = await this.maps.pick({ current });
    // The map may be left without a choice, or this page may be gone by the time it answers.
    if (!picked || this.destroyed) return;
    // Takes the name from the form, where it may have just been typed, and the former place from
    // the row. 'Casa' survives a move to 'Carrer Nou, 7', whereas a name equal to the former
    // place's gives way.
    picked.descripcion = nameAfter(picked, { ...row, descripcion: frm.value.descripcion });
    // The web page of the former place isn't that of another one.
    if (picked.idUbicacion !== row.idUbicacion) picked.ubicacion = { url: null, ...picked.ubicacion };
    // The row is overwritten only now, because the name and the web page above are decided by
    // comparing with the former place.
    deepAssign(row, picked);
    this.takeChoice(picked);
  }
}
