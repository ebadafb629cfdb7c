/*
 * Gives searches by creation date and attribute values a common base, and draws their dialog. A
 * subclass supplies the attribute blocks; from them the base builds one form helper, which loads
 * the definitions when the component starts. The dialog gets the search itself as input and reads
 * the same form and helper, so ticking the creation box shows the date fields at once.
 */
import { Component, Directive, inject, Input, type OnInit } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import type { EntityRow } from '@core/entity/entity-schema';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { isDate } from '@core/pages/search/date-range';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import { AtributosService } from '../atributos.service';
import type { BloqueAtributos } from '../bloque-atributos.model';
import { AtributosForm } from './atributos-form';

/** Finds people by when they came, by what they are, have and need, and by words. */
@Directive()
export abstract class AltaSearch<Row extends EntityRow>
  extends AbstractSearchComponent<Row>
  implements OnInit
{
  /**
   * Each block's name is also the name of the control that its editor in the dialog binds to.
   */
  protected abstract readonly bloques: readonly BloqueAtributos[];
  /** Whose attributes are offered. */
  @Input() idFlota?: number;
  private readonly service = inject(AtributosService);
  private ownAtributos?: AtributosForm;

  /**
   * Built on first use because a subclass's fields get their values only after this class's own
   * initialisers have run. Later reads return the same instance.
   */
  get atributos(): AtributosForm {
    return (this.ownAtributos ??= new AtributosForm(this.service, this.bloques));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Not awaited: the search opens while the definitions load, and a failure is only logged.
    this.atributos
      .resolve(this.idFlota)
      .catch((error: unknown) => console.warn(`${this.selector}: no attributes =>`, error));
  }

  override get isValid(): boolean {
    const { creacion, creacionDesde, creacionHasta } = this.frm.value;
    // Once creacion is ticked, one valid date is enough, so a range may stay open at either end;
    // with neither the form is invalid. Unticked, the dates are not looked at.
    return super.isValid && (!creacion || isDate(creacionDesde) || isDate(creacionHasta));
  }
}

/** The dialog of such a search. */
@Component({
  selector: 'alta-search-frame',
  imports: [...FormControlsBarrel, ReactiveFormsModule, SearchFrame],
  styles: `
    :host {
      display: contents;
    }
  `,
  template: `
    <search-frame [search]="search">
      <app-checkbox formControlName="creacion" label="api.fecha_alta_text" />
      @if (search.frm.value.creacion) {
        <app-datetime formControlName="creacionDesde" label="common.desde" looks="back" />
        <app-datetime
          formControlName="creacionHasta"
          label="common.hasta"
          looks="back"
          [from]="search.frm.value.creacionDesde"
        />
      }
      @for (bloque of search.atributos.bloques; track bloque) {
        <app-json-fields-editor
          [definitions]="search.atributos.of(bloque)"
          [expandedOnInit]="false"
          [formControlName]="bloque.name"
          [omitEmptyFields]="true"
          [stringifyValue]="false"
          [title]="bloque.title"
        />
      }
    </search-frame>
  `,
})
export class AltaSearchFrame {
  @Input({ required: true }) search!: AltaSearch<EntityRow>;
}
