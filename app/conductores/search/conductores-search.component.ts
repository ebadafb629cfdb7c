import { Component } from '@angular/core';
import { AltaSearch, AltaSearchFrame } from '@app/atributos/shared/alta-search';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { CONDUCTOR_ATRIBUTOS, VEHICULO_ATRIBUTOS } from '../conductor-needs';
import type { ConductorRow } from '../conductor.model';
import { conductoresSchema } from '../conductores.schema';

const { Conductor, Vehiculo, Cliente, Persona } = ATTR_ENTIDAD;
/** What driver and vehicle are comes before what they do for others. */
const BUSCADOS = [Conductor, Vehiculo, Cliente, Persona].flatMap((entidad) =>
  [...CONDUCTOR_ATRIBUTOS, ...VEHICULO_ATRIBUTOS].filter((bloque) => bloque.entidad === entidad),
);

/** Finds whoever works for a fleet, also by what they and their vehicles offer. */
@Component({
  selector: 'app-conductores-search',
  imports: [AltaSearchFrame],
  template: `<alta-search-frame [search]="this" />`,
})
export class ConductoresSearchComponent extends AltaSearch<ConductorRow> {
  override readonly schema = conductoresSchema;
  protected override readonly bloques = BUSCADOS;
}
