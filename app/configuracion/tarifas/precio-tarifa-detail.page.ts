/*
 * Edits the price between two ends, recogida and destino, each of them a town, a zone or an
 * address. mapping() settles the kind of each end as a row comes in, select() opens the picker
 * that suits the kind, and saving() leaves the final row to priceToSave. When several tariffs are
 * chosen, their ids go along in the params of a save or a delete.
 */
import { Component, inject, type QueryList, ViewChildren } from '@angular/core';
import { MapsService } from '@app/mapas/maps.service';
import {
  TIPO_UBICACION_DIRECCION,
  TIPO_UBICACION_POBLACION,
  TIPO_UBICACION_ZONA,
} from '@core/constants/places';
import type {
  SelectForeignComponent,
  SelectForeignSelectedEvent,
} from '@core/controls/select-foreign.component';
import type { DeleteRowOptions } from '@core/entity/abstract-model.service';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { numberInAddress } from '@core/pages/page-owner';
import { deepClone } from '@core/util/deep';
import { type End, ENDS, type PrecioTarifa, type Tarifa } from './tarifa.model';
import { endKind, endText, type Place, placeKey, PLACES, PRECIO, priceToSave } from './tarifa-rules';
import { preciosTarifaSchema } from './tarifas.schema';
import { TarifasService } from './tarifas.service';

@Component({
  selector: 'app-precio-tarifa-detail',
  imports: [...RecordParts],
  templateUrl: './precio-tarifa-detail.page.html',
})
export class PrecioTarifaDetailPage extends AbstractDetailComponent<PrecioTarifa> {
  override readonly service = inject(TarifasService);
  override readonly schema = preciosTarifaSchema;
  private readonly maps = inject(MapsService);
  /** Several tariffs at once; empty when there is only one. */
  tarifas: Tarifa[] = [];

  /**
   * For each end, the control key and the prompt of every kind of place. The keys come from
   * placeKey, as in selectUbicacion, so both speak of the same control.
   */
  readonly ends = ENDS.map((end) => ({
    end,
    title: end === 'recogida' ? 'generic.origen' : 'generic.destino',
    tipo: `${end}Tipo` as const,
    places: {
      Poblacion: {
        key: placeKey(end, 'Poblacion'),
        ask:
          end === 'recogida' ? 'poblaciones.selectPoblacionRecogida' : 'poblaciones.selectPoblacionDestino',
      },
      Zona: {
        key: placeKey(end, 'Zona'),
        ask: end === 'recogida' ? 'zonas.selectZonaRecogida' : 'zonas.selectZonaDestino',
      },
      Ubicacion: {
        key: placeKey(end, 'Ubicacion'),
        ask:
          end === 'recogida' ? 'reservar.indique_direccion_recogida' : 'reservar.indique_direccion_destino',
      },
    },
  }));
  readonly places = PLACES;
  /**
   * Worked out once, as the page is created. The getter behind it reads service, so that field has
   * to stay above this one.
   */
  readonly tipos = [
    ...(this.useLegacyTarifasByPoblacion
      ? [{ value: TIPO_UBICACION_POBLACION, display: 'common.poblacion' }]
      : []),
    { value: TIPO_UBICACION_ZONA, display: 'common.zona' },
    { value: TIPO_UBICACION_DIRECCION, display: 'generic.direccion' },
  ];

  /** The price of one company, also where its address doesn't say so. */
  get idEmpresa(): number | null {
    // The row's own company goes first, then the number in the address; null when neither has one.
    return this.row.idEmpresa ?? numberInAddress(this, 'idEmpresa') ?? null;
  }

  @ViewChildren('field') private fields!: QueryList<SelectForeignComponent>;

  get useLegacyTarifasByPoblacion(): boolean {
    return this.service.user.hasPermission('preciosTarifa.useLegacyTarifasByPoblacion');
  }

  override readonly rules = new RecordRules(this, {
    fields: PRECIO,
    // What the rules are given to decide by. The company is reduced to whether there is one, so 0
    // counts as none.
    of: (row: PrecioTarifa) => {
      const [ofEmpresa, usesTowns] = [!!this.idEmpresa, this.useLegacyTarifasByPoblacion];
      return { row, ofEmpresa, usesTowns };
    },
  });

  /** Of the kind that shows: the place of the other kind is forgotten with the save. */
  textOf(end: End, place: Place): string {
    return endText(this.row, end, place);
  }

  override mapping(row: PrecioTarifa): PrecioTarifa {
    // A kind that the row already has is kept; endKind is asked only when it is null or undefined.
    const tipos = ENDS.map((end) => [`${end}Tipo`, row[`${end}Tipo`] ?? endKind(row, end)]);
    return { ...row, ...Object.fromEntries(tipos) };
  }

  /** Whoever changes the kind wants to choose the place next. */
  ubicacionTipoChanged(end: End, event: Event): void {
    // Before the page is initialized, a change of kind isn't taken for a choice by the user, so no
    // picker opens.
    if (!this.initialized) return;
    // Put off so that the view can catch up with the new kind before its fields are searched. For
    // 'destino' it opens the first one whose name begins with 'destinoId', and does nothing if
    // there is none.
    this.later(0, () =>
      this.fields.find(({ formControlName }) => formControlName.startsWith(`${end}Id`))?.pickFrom(event),
    );
  }

  select(end: End, place: Place, event: SelectForeignSelectedEvent): void {
    // Addresses are picked on the map, towns and zones from a list. Neither picker is awaited, so
    // the caller can't tell when it is done.
    if (place === 'Ubicacion') return void this.selectUbicacion(end, event);
    void event.pickFrom({
      route: place === 'Zona' ? 'zonas-selector' : 'poblaciones',
      foreignProp: `${end}${place}`,
      requestOnInit: true,
    });
  }

  /** An address is found on the map; one that isn't stored yet goes along with the price. */
  private async selectUbicacion(end: End, event: SelectForeignSelectedEvent): Promise<void> {
    await event.pickFrom({
      foreignProp: `${end}Ubicacion`,
      // Takes the place of the route that the other kinds give: the value comes from the map, not
      // from a list.
      pickValueFn: async () => {
        // The map starts from the present address, as a deep copy, so nothing done there can alter
        // the row's own object.
        const direccion = await this.maps.pick({
          current: {
            idUbicacion: this.frm.get(placeKey(end, 'Ubicacion'))?.value,
            ubicacion: deepClone(this.row[`${end}Ubicacion`]),
          },
          hideDescripcion: true,
          hideDireccion: true,
        });
        // idreg is set after the spread, so the id from the map wins over one inside the address.
        // Undefined means that nothing was picked.
        return direccion ? { ...direccion.ubicacion, idreg: direccion.idUbicacion } : undefined;
      },
    });
  }

  async selectTarifa({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    const { idFlota, row, tarifas } = this;
    // What is checked when the list opens: the several tariffs if there are any, else the row's
    // single one by its id, else none.
    const checkedRows = tarifas.length ? tarifas : row.idTarifa ? [row.idTarifa] : [];
    const picked = await pickFrom({
      pickValueFn: ({ initialize }) =>
        this.service.multiSelectRows<Tarifa>({
          name: 'seleccionar',
          route: 'tarifas',
          mode: 'modal',
          filter: ['idFlota', '=', idFlota],
          initialize,
          checkedRows,
        }),
    });
    // No answer counts as an empty choice. A single tariff empties tarifas, so a save adds no
    // idTarifas and a delete uses the row's idTarifa; two or more are all kept.
    const chosen = (picked ?? []) as Tarifa[];
    // Closing the list changes nothing.
    if (chosen.length) this.tarifas = chosen.length > 1 ? chosen : [];
  }

  /**
   * priceToSave gets the row being saved and also the page's present one, with null for a missing
   * fleet or company.
   */
  override saving(row: PrecioTarifa): PrecioTarifa {
    return priceToSave(row, this.row, { idFlota: this.idFlota ?? null, idEmpresa: this.idEmpresa });
  }

  override saveRow(
    row?: PrecioTarifa | null,
    options: SaveRowOptions = {},
  ): Promise<PrecioTarifa | number | undefined> {
    // Params from the caller win. Otherwise tariffs 4 and 7 give 'idTarifas=4,7', and with tarifas
    // empty there are no params.
    const params = options.params ?? (this.tarifas.length ? `idTarifas=${this.idTarifas}` : undefined);
    return super.saveRow(row, { ...options, params });
  }

  override deleteRow(options: Pick<DeleteRowOptions, 'params'> = {}): Promise<boolean> {
    const { idEmpresa, row, tarifas } = this;
    // Spreading a falsy value adds nothing, so permutar and idEmpresa are left out when unset.
    // Tariffs 4 and 7 with permutar on and no company give idTarifas '4,7' and permutar true.
    const params = {
      ...(tarifas.length ? { idTarifas: this.idTarifas } : { idTarifa: row.idTarifa ?? '' }),
      ...(row.permutar && { permutar: true }),
      ...(idEmpresa && { idEmpresa }),
    };
    // Here params stands after the spread, so it replaces what the caller passed, unlike in
    // saveRow.
    return super.deleteRow({ ...options, params });
  }

  /**
   * An empty string when tarifas is empty, so both callers check the length first.
   */
  private get idTarifas(): string {
    return this.tarifas.map(({ idreg }) => idreg).join(',');
  }
}
