/*
 * Lists tariff prices, for a fleet or, when the address carries `idEmpresa`, for one company. The
 * template names both ends of the trip through `endText`, then the tariff and the amount. Entering
 * and leaving the page switch the main menu off and on as a pair, and choosing a row hands the
 * fleet and the company on as query parameters.
 */
import { Component, inject } from '@angular/core';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { numberInAddress } from '@core/pages/page-owner';
import { MenuController } from '@ionic/angular';
import type { PrecioTarifa } from './tarifa.model';
import { endText } from './tarifa-rules';
import { preciosTarifaSchema } from './tarifas.schema';
import { TarifasService } from './tarifas.service';

@Component({
  selector: 'app-precios-tarifas-list',
  imports: [...ListParts, LocalizePipe],
  template: `
    <list-frame [list]="this" help="precios-tarifas" [showAdd]="!isModal">
      <ng-template [listRow]="this" let-precio>
        <i start rowIcon="assets/icon/caja.svg"></i>
        <h3 [colorized]="filter">{{ endText(precio, 'recogida') }} → {{ endText(precio, 'destino') }}</h3>
        <p [colorized]="filter">{{ precio.tarifa?.descripcion }}</p>
        <span end class="row-amount">{{ precio.precio | localize: 'currency' }}</span>
      </ng-template>
    </list-frame>
  `,
})
export class PreciosTarifasListPage extends AbstractListComponent<PrecioTarifa> {
  override readonly service = inject(TarifasService);
  /**
   * Named here because the schema that `TarifasService` carries is the one for tariffs.
   */
  override readonly schema = preciosTarifaSchema;
  idEmpresa = numberInAddress(this, 'idEmpresa');
  readonly endText = endText;

  private readonly menus = inject(MenuController);

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    // A company's prices are a part of its record, which is where they lead back to.
    if (this.idEmpresa) void this.menus.enable(false, 'main');
    // One save may have written several prices.
    if (this.initialized) this.retry();
  }

  /**
   * Undoes what entering did, under the same condition; without it the menu would stay disabled on
   * the pages that follow.
   */
  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    if (this.idEmpresa) void this.menus.enable(true, 'main');
  }

  override selectRow(row?: PrecioTarifa | 'new' | null, options: SelectRowOptions = {}): void {
    const { idEmpresa } = this;
    const idFlota = this.idFlota ?? 1;
    // Without a company the spread adds nothing, so the key is left out. With no fleet and company
    // 7 the result is `{ idFlota: 1, idEmpresa: 7 }`.
    const queryParams = { idFlota, ...(idEmpresa && { idEmpresa }) };
    // `extras` comes after the spread, so it replaces any that the caller gave.
    super.selectRow(row, { ...options, extras: { queryParams } });
  }
}
