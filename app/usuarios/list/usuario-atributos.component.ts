/*
 * Draws one viewer for each attribute block that holds a value in the given row, pairing those
 * values with the field definitions that `AtributosService` returns for the block's entity. A
 * block whose value is null or missing draws nothing; an empty object still gets its viewer.
 */
import { Component, inject, Input } from '@angular/core';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import { AtributosService } from '../../atributos/atributos.service';
import { BLOQUES_ATRIBUTOS, type BloqueAtributos, type ValoresAtributos } from '../usuario-atributos';

/** What a client is and needs, as chips. */
@Component({
  selector: 'usuario-atributos',
  imports: [JsonFieldsViewerComponent],
  template: `
    @for (bloque of bloques; track bloque) {
      @if (row[bloque.name]; as valores) {
        <app-json-fields-viewer size="small" [definitions]="definitions(bloque)" [jsonValue]="valores" />
      }
    }
  `,
})
export class UsuarioAtributosComponent {
  @Input({ required: true }) row!: ValoresAtributos;
  readonly bloques = BLOQUES_ATRIBUTOS;
  private readonly atributos = inject(AtributosService);

  /** Those that hold without a fleet. */
  definitions({ entidad }: BloqueAtributos): JsonFieldDefinition[] {
    // The template calls this, so it runs again with each change detection of the component.
    return this.atributos.getAtributosJsonFields(entidad);
  }
}
