import { Component, inject, Input } from '@angular/core';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import type { AtributosMode, FlotaIds } from '../atributo.model';
import { AtributosService } from '../atributos.service';
import type { BloqueAtributos } from '../bloque-atributos.model';

/** What a row of a list offers and requires, as chips. The list loads the definitions. */
@Component({
  selector: 'atributos-chips',
  imports: [JsonFieldsViewerComponent],
  template: `
    @for (bloque of bloques; track bloque) {
      @if (valuesOf(bloque); as values) {
        <app-json-fields-viewer
          size="small"
          [asked]="asked && (asked[bloque.name] ?? null)"
          [definitions]="definitions(bloque)"
          [jsonValue]="values"
        />
      }
    }
  `,
})
export class AtributosChipsComponent {
  @Input({ required: true }) bloques!: readonly BloqueAtributos[];
  @Input({ required: true }) row!: object;
  /** Whose attributes they are; without a fleet only those that every fleet has are shown. */
  @Input() idFlota?: FlotaIds;
  /** Of several fleets: what one of them has, or all. */
  @Input() mode?: AtributosMode;
  /** What somebody asks for, by the names that a row has: only that speaks up. */
  @Input() asked?: Record<string, unknown>;
  private readonly atributos = inject(AtributosService);

  valuesOf({ name }: BloqueAtributos): unknown {
    return (this.row as Record<string, unknown>)[name];
  }
  definitions({ entidad }: BloqueAtributos): JsonFieldDefinition[] {
    return this.atributos.getAtributosJsonFields(entidad, this.idFlota, this.mode);
  }
}
