import { Component } from '@angular/core';
import { AltaSearch, AltaSearchFrame } from '@app/atributos/shared/alta-search';
import { CONDUCTOR_ATRIBUTOS, VEHICULO_ATRIBUTOS } from '../conductor-needs';
import type { ConductorRow } from '../conductor.model';
import { conductoresSchema } from '../conductores.schema';

/** Finds whoever works for a fleet, also by what they and their vehicles offer. */
@Component({
  selector: 'app-conductores-search',
  imports: [AltaSearchFrame],
  template: `<alta-search-frame [search]="this" />`,
})
export class ConductoresSearchComponent extends AltaSearch<ConductorRow> {
  override readonly schema = conductoresSchema;
  protected override readonly bloques = [...CONDUCTOR_ATRIBUTOS, ...VEHICULO_ATRIBUTOS];
}
