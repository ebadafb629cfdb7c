/*
 * Shows the advanced search form for trips and closes with its value, which the caller can turn
 * into clauses. On opening it requests the attribute definitions that the four groups of
 * requirements are drawn from; towns are chosen through a separate picker. Clients get fewer
 * states to filter by, and submitting fills in the hidden ones from their choice of "confirmed".
 */
import { Component, inject, Input } from '@angular/core';
import { type FormArray, ReactiveFormsModule, type UntypedFormGroup } from '@angular/forms';
import { AtributosService } from '@app/atributos/atributos.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { SERVICIO_ASIGNADO, SERVICIO_CONFIRMADO, SERVICIO_EN_CAMINO } from '@core/constants/trips';
import type { EntityRow } from '@core/entity/entity-schema';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { AbstractSearchComponent } from '@core/pages/search/abstract-search.component';
import { SearchFrame } from '@core/pages/search/search-frame.component';
import { goOnWith } from '@core/util/told';
import { TranslatePipe } from '@ngx-translate/core';
import { prestacionesSchema } from '../../prestaciones.schema';
import type { PrestacionRow } from '../../servicio.model';
import { ServiciosService } from '../../servicios.service';
import type { BusquedaServicios } from '../searches';

type Town = EntityRow & { locality: string };
const TOWNS = {
  poblacionDesde: 'search_servicio.selectRecogida',
  poblacionHasta: 'search_servicio.selectDestino',
};
type TownName = keyof typeof TOWNS;

/** Finds trips on the server, or says which ones to export. */
@Component({
  selector: 'app-servicios-search',
  imports: [...FormControlsBarrel, ReactiveFormsModule, SearchFrame, TranslatePipe],
  styles: `
    .search-choices {
      display: grid;
      grid-template-columns: repeat(2, minmax(0, 1fr));
      padding-inline-start: var(--space-5);
    }
  `,
  templateUrl: './servicios-search.component.html',
})
export class ServiciosSearchComponent extends AbstractSearchComponent<PrestacionRow> {
  override readonly schema = prestacionesSchema;
  @Input() title = 'common.busquedaAvanzada';
  @Input() buttonText = 'buttons.search';

  readonly requisitos = [
    { name: 'requisitosCliente', entidad: ATTR_ENTIDAD.Cliente },
    { name: 'requisitosPersona', entidad: ATTR_ENTIDAD.Persona },
    { name: 'requisitosVehiculo', entidad: ATTR_ENTIDAD.Vehiculo },
    { name: 'requisitosConductor', entidad: ATTR_ENTIDAD.Conductor },
  ];
  /**
   * The value false means no preference: billingClauses() tests for truth and adds nothing for it.
   * The other values are compared as text there, so both places have to change together.
   */
  readonly facturado = [
    { value: false, display: 'search_servicio.indiferente' },
    { value: 'pendiente', display: 'search_servicio.pendiente_facturar' },
    { value: 'facturado', display: 'search_servicio.facturado' },
  ];
  readonly eliminado = [
    { value: false, display: 'search_servicio.indiferente' },
    { value: 'usuario', display: 'search_servicio.cancelado_por_mi' },
    { value: 'admin', display: 'search_servicio.cancelado_por_admin' },
  ];
  /**
   * Object.entries() types its keys as plain strings; the cast gives back the names that townOf()
   * and selectPoblacion() accept.
   */
  readonly towns = Object.entries(TOWNS) as [TownName, string][];

  private readonly servicios = inject(ServiciosService);
  private readonly atributos = inject(AtributosService);

  override ngOnInit(): void {
    super.ngOnInit();
    const entidades = this.requisitos.map(({ entidad }) => entidad);
    // Not awaited, so the form opens before the definitions are there. A failure goes to
    // goOnWith() and does not hold up the form.
    this.atributos.requestAtributosJsonFields(entidades, this.idFlota).catch(goOnWith());
  }

  private get idFlota(): number | undefined {
    return this.servicios.user.idFlota ?? undefined;
  }
  /**
   * Looks at the mismatch error of the end date alone; errors of other controls do not count here.
   */
  override get isValid(): boolean {
    return !this.frm.hasError('mismatch', 'recogidaHasta');
  }

  /**
   * Has to ask with the same fleet as the request in ngOnInit().
   */
  definitions(entidad: ATTR_ENTIDAD) {
    return this.atributos.getAtributosJsonFields(entidad, this.idFlota);
  }
  choices(name: 'estados' | 'tipos'): UntypedFormGroup[] {
    return (this.frm.get(name) as FormArray<UntypedFormGroup>).controls;
  }
  townOf(name: TownName): Town | null {
    return this.frm.value[name] as Town | null;
  }

  /** To a client a trip is confirmed until somebody is on the way. */
  canFilterEstados(value: number): boolean {
    // Both ends belong to the hidden range: a client can filter neither by SERVICIO_ASIGNADO nor
    // by SERVICIO_EN_CAMINO.
    return !this.servicios.user.isCliente || value < SERVICIO_ASIGNADO || value > SERVICIO_EN_CAMINO;
  }

  async selectPoblacion(name: TownName): Promise<void> {
    const selected = this.townOf(name)?.idreg;
    const town = await this.servicios.pickRow<Town>({ route: 'poblaciones', selected, canCreate: false });
    const control = this.frm.get(name)!;
    // A pick that brings nothing is stored as null, replacing the town that was there.
    control.setValue(town ?? null);
    // Setting a value from code does not make an Angular control dirty, as typing would.
    control.markAsDirty();
  }

  override onSubmit(): void {
    const value = this.frm.value as BusquedaServicios;
    // A client who ticks "confirmed" means the hidden states as well, so each of them takes over
    // that tick, or its absence. Otherwise an assigned trip, which the client sees as confirmed,
    // would be missing from the result.
    const isConfirmed = value.estados?.find((one) => one.value === SERVICIO_CONFIRMADO)?.selected;
    const estados = value.estados?.map((one) =>
      this.canFilterEstados(one.value) ? one : { ...one, selected: isConfirmed },
    );
    // The changed states are copies, so the form's own value stays as the user left it.
    void this.close({ ...value, estados });
  }
}
