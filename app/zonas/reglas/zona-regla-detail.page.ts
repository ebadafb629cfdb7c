/*
 * Edits one zone rule and hands it to whoever listens on the service's streams, instead of storing
 * it. Loading adds a kind of place for each end, which decides whether its town or its zone is
 * kept; saving drops these kinds again and empties the other place. The effect, and the provider
 * if there is one, come from the address. A save or deletion counts only once a listener has
 * marked the report as taken, and only then is the form pristine and the page left.
 */
import { Component, inject, type QueryList, ViewChildren } from '@angular/core';
import type { AbstractControl, ValidationErrors } from '@angular/forms';
import { REGLA_ZONA_ALLOW, TIPO_UBICACION_POBLACION, TIPO_UBICACION_ZONA } from '@core/constants/places';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import type {
  SelectForeignComponent,
  SelectForeignSelectedEvent,
} from '@core/controls/select-foreign.component';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { RecordParts } from '@core/pages/detail/record-parts';
import { numberInAddress } from '@core/pages/page-owner';
import { deepClone } from '@core/util/deep';
import { IonIcon } from '@ionic/angular';
import type { ZonaReglaSummaryToken } from '../regla-resumen';
import { ReglaResumen } from '../shared/regla-resumen.component';
import { type ReglaReport, type ZonaRegla, ZONAS_REGLAS } from '../zona-regla.model';
import { zonasReglasSchema } from '../zonas.schema';
import { ZonasService } from '../zonas.service';

/** The rule while it is edited also says which kind of place each end is. */
interface ReglaForm extends ZonaRegla {
  /**
   * Set on loading and taken off before the rule is handed back.
   */
  recogidaTipo?: number;
  destinoTipo?: number;
}
type End = 'Recogida' | 'Destino';

/**
 * The value of "end" is also the ending of property names: "Recogida" leads to
 * idPoblacionRecogida, zonaRecogida and the like. Renaming it breaks those lookups.
 */
const ENDS = [
  {
    end: 'Recogida',
    tipo: 'recogidaTipo',
    label: 'generic.recogida',
    askZona: 'zonas.selectZonaRecogida',
    askPoblacion: 'poblaciones.selectPoblacionRecogida',
  },
  {
    end: 'Destino',
    tipo: 'destinoTipo',
    label: 'generic.destino',
    askZona: 'zonas.selectZonaDestino',
    askPoblacion: 'poblaciones.selectPoblacionDestino',
  },
] as const;

/** One zone rule. It is no record of its own: the page of its owner takes it back and saves it. */
@Component({
  selector: 'app-zona-regla-detail',
  imports: [...RecordParts, IonIcon, ReglaResumen],
  templateUrl: './zona-regla-detail.page.html',
})
export class ZonaReglaDetailPage extends AbstractDetailComponent<ReglaForm> {
  override readonly service = inject(ZonasService);
  override readonly schema = zonasReglasSchema;
  readonly ends = ENDS;
  readonly servicios = [
    { value: TIPO_SERVICIO_RESERVA, display: 'servicio.tipo.reserva' },
    { value: TIPO_SERVICIO_SOLICITUD, display: 'servicio.tipo.solicitud' },
    { value: null, display: 'zonasReglas.tipoServicioAmbos' },
  ];
  readonly tipos = [
    { value: TIPO_UBICACION_POBLACION, display: 'common.poblacion' },
    { value: TIPO_UBICACION_ZONA, display: 'common.zona' },
  ];

  @ViewChildren('field') private fields!: QueryList<SelectForeignComponent>;

  get idProveedor(): number | null {
    return numberInAddress(this, 'idProveedor') ?? null;
  }
  /**
   * An address that doesn't name the effect means a rule that allows.
   */
  get efecto(): number {
    return Number(this.route.snapshot.queryParams['efecto'] ?? REGLA_ZONA_ALLOW);
  }
  get isAllowed(): boolean {
    return this.efecto === REGLA_ZONA_ALLOW;
  }
  get useLegacyReglasByPoblacion(): boolean {
    return this.service.user.hasPermission('zonasReglas.useLegacyReglasByPoblacion');
  }
  /**
   * The form's values lie over the row, which supplies the places' records that the summary needs
   * for names. The effect from the address wins over both.
   */
  get reglaResumenTokens(): ZonaReglaSummaryToken[] {
    const regla = { ...this.row, ...this.frm.value, efecto: this.efecto };
    return this.service.getZonaReglaSummaryTokens(regla, { includeEffect: true, valid: this.frm.valid });
  }
  isTown(tipo: string): boolean {
    return this.frm.value[tipo] === TIPO_UBICACION_POBLACION;
  }

  // Loading

  override mapping(row: ReglaForm): ReglaForm {
    // An end without a town starts as a zone, even when it has neither.
    const tipoOf = (town: unknown) => (town ? TIPO_UBICACION_POBLACION : TIPO_UBICACION_ZONA);
    return {
      ...row,
      efecto: this.efecto,
      recogidaTipo: tipoOf(row.idPoblacionRecogida),
      destinoTipo: tipoOf(row.idPoblacionDestino),
    };
  }

  override async getRow(options?: LoadRowOptions): Promise<ReglaForm> {
    const row = await super.getRow(options);
    this.updateValidators();
    return row;
  }

  updateValidators(): void {
    // Angular doesn't check again when validators are set, hence the explicit update after it.
    this.frm.setValidators((form) => this.atLeastOneUbicacionValidator(form));
    this.frm.updateValueAndValidity();
  }
  /**
   * One place at either end is enough. The error belongs to the whole form, not to a single field.
   */
  atLeastOneUbicacionValidator({ value }: AbstractControl): ValidationErrors | null {
    const isSet = ENDS.some(({ end }) => value[`idPoblacion${end}`] || value[`idZona${end}`]);
    return isSet ? null : { zonaReglaUbicacionRequired: true };
  }

  // Places

  selectPoblacion(end: End, event: SelectForeignSelectedEvent): void {
    this.select(event, 'poblaciones', `poblacion${end}`);
  }
  selectZona(end: End, event: SelectForeignSelectedEvent): void {
    this.select(event, 'zonas-selector', `zona${end}`);
  }
  private select({ pickFrom }: SelectForeignSelectedEvent, route: string, foreignProp: string) {
    // Without a fleet of its own the page takes that of the provider's company, if the row has
    // one.
    const idFlota = this.idFlota ?? this.row.proveedor?.empresa?.idFlota;
    void pickFrom({ route, foreignProp, requestOnInit: true, initialize: { idFlota } });
  }

  /** Whoever changes the kind of place wants to choose the place next. */
  ubicacionTipoChanged(end: End, event: Event): void {
    // Changes that come before the page is initialized must not empty the places just loaded.
    if (!this.initialized) return;
    // Both row and form are emptied, because the summary and the saving merge the two and an old
    // place would otherwise come back.
    this.row[`poblacion${end}`] = this.row[`zona${end}`] = null;
    this.frm.patchValue({ [`idPoblacion${end}`]: null, [`idZona${end}`]: null });
    // The field is looked up in the deferred call, by the ending of its control's name; if none
    // matches, nothing opens.
    this.later(0, () =>
      this.fields.find(({ formControlName }) => formControlName.endsWith(end))?.pickFrom(event),
    );
  }

  // Handing back

  override saving(row: ReglaForm): ZonaRegla {
    // Works on a clone, so that emptying places doesn't touch the row still being edited.
    const { recogidaTipo, destinoTipo, ...regla } = deepClone({ ...this.row, ...row });
    // With a town as destination "other" is "Zona", so idZonaDestino and zonaDestino become null.
    // They are assigned last and thus win over what the row still holds.
    const places = ENDS.map(({ end, tipo }) => {
      const other = { ...this.frm.value, ...row }[tipo] === TIPO_UBICACION_POBLACION ? 'Zona' : 'Poblacion';
      return { [`id${other}${end}`]: null, [`${other.toLowerCase()}${end}`]: null };
    });
    const { idFlota = null, idProveedor, efecto } = this;
    return Object.assign(regla, { idFlota, idProveedor, efecto }, ...places) as ZonaRegla;
  }

  override async saveRow(
    row?: ReglaForm | null,
    { navigateBackOnSave = true }: SaveRowOptions = {},
  ): Promise<ReglaForm | undefined> {
    // With nothing changed no report goes out, and the page stays where it is.
    if (!this.hasChanges || this.frm.pristine) return this.row;
    const regla = this.saving(row ?? this.frm.value);
    const stream = regla.idreg === NEW ? this.service.created : this.service.modified;
    // If nobody takes the rule, row and form keep their state, so the changes aren't lost and
    // saving can be tried again.
    if (!(await this.handBack(stream, regla))) return undefined;
    this.row = regla;
    this.frm.markAsPristine();
    this.setPristineRow(regla);
    if (navigateBackOnSave) void this.goBack(regla);
    return regla;
  }

  override async deleteRow(): Promise<boolean> {
    const isHandedBack = await this.handBack(this.service.deleted, deepClone(this.row));
    if (!isHandedBack) return false;
    // Marked pristine before leaving, as the deleted rule has no changes left to keep.
    this.frm.markAsPristine();
    this.setPristineRow(null);
    void this.goBack();
    return true;
  }

  /** Without its owner's page nobody would ever save the rule. One that never was any is simply left. */
  private async handBack(stream: ZonasService['created'], row: ZonaRegla): Promise<boolean> {
    // The listener answers by setting "taken" on this very object, and it must do so
    // synchronously: the flag is read right after the report is sent. "before" carries the last
    // pristine row, so this has to run before the callers replace it.
    const report: ReglaReport = { entity: ZONAS_REGLAS, row, before: this.pristine };
    stream.next(report);
    if (report.taken || (stream === this.service.deleted && this.isNew)) return true;
    await this.showAlert({ header: 'common.Atencion', message: 'zonasReglas.sinFicha' });
    return false;
  }
}
