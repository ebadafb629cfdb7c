import { Component, inject, Input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import { AtributosService } from '../../atributos/atributos.service';
import { AtributosForm } from '../../atributos/shared/atributos-form';
import { ATRIBUTOS_CLIENTE, type Usuario } from '../usuario.model';
import { usuariosSchema } from '../usuarios.schema';
import { isDate } from '@core/pages/search/date-range';

/** Finds accounts on the server by their creation, by what clients are and need, and by words. */
@Component({
  selector: 'app-usuarios-search',
  imports: [...FormControlsBarrel, ReactiveFormsModule, SearchFrame],
  template: `
    <search-frame [search]="this">
      <app-checkbox formControlName="creacion" label="api.fecha_alta_text" />
      @if (frm.value.creacion) {
        <app-datetime formControlName="creacionDesde" label="common.desde" />
        <app-datetime formControlName="creacionHasta" label="common.hasta" />
      }
      @for (bloque of atributos.bloques; track bloque) {
        <app-json-fields-editor
          [definitions]="atributos.of(bloque)"
          [expandedOnInit]="false"
          [formControlName]="bloque.name"
          [omitEmptyFields]="true"
          [stringifyValue]="false"
          [title]="bloque.title"
        />
      }
      <app-input
        formControlName="words"
        enterkeyhint="search"
        label="common.searchEntitiesByWords"
        labelPlacement="stacked"
        placeholder="common.searchEntitiesByWordsPlaceholder"
      />
    </search-frame>
  `,
})
export class UsuariosSearchComponent extends AbstractSearchComponent<Usuario> {
  override readonly schema = usuariosSchema;
  /** Whose attributes are offered. */
  @Input() idFlota?: number;
  readonly atributos = new AtributosForm(inject(AtributosService), ATRIBUTOS_CLIENTE);

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos
      .resolve(this.idFlota)
      .catch((error: unknown) => console.warn('UsuariosSearchComponent: no attributes =>', error));
  }

  override get isValid(): boolean {
    const { creacion, creacionDesde, creacionHasta } = this.frm.value;
    return !creacion || isDate(creacionDesde) || isDate(creacionHasta);
  }
}
