/*
 * Shows and edits one fleet with its areas, referrals and zone rules. A row passes through
 * mapping, which makes sure that its three lists are arrays, and through saving, which puts the
 * links and rules back into the record and settles whether it belongs to a company. RecordRules
 * gets the facts it judges the fields by from the current row, the pristine one and the user.
 * Saving is held back until the fleet has an area.
 */
import { UpperCasePipe } from '@angular/common';
import { Component, inject } from '@angular/core';
import { EmpresasService } from '@app/empresas/empresas.service';
import { ZonasReglasOwner } from '@app/zonas/shared/zonas-reglas-owner';
import { ZonasReglas } from '@app/zonas/shared/zonas-reglas.component';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { linksToSave } from '@core/pages/detail/links';
import { shownRows } from '@core/pages/detail/own-rows';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import type { Flota } from '../flota.model';
import { flotaLinks } from '../flotas.schema';
import { FlotasService } from '../flotas.service';
import { FLOTA } from './flota-rules';

/** A fleet: whose it is, what it pays, where it works and which trips it takes. */
@Component({
  selector: 'app-flota-detail',
  imports: [...RecordParts, UpperCasePipe, ZonasReglas],
  templateUrl: './flota-detail.page.html',
})
export class FlotaDetailPage extends ZonasReglasOwner<Flota> {
  override readonly service = inject(FlotasService);
  override readonly links = flotaLinks;
  override readonly reglaOwner = 'idFlota';
  private readonly empresas = inject(EmpresasService);

  override readonly rules = new RecordRules(this, {
    fields: FLOTA,
    // hasEmpresa follows what is being edited, hadEmpresa what the record held before, so a rule
    // can tell a company just chosen from one that was there already.
    of: (row: Flota) => ({
      isNew: this.isNew,
      isSuper: this.service.user.isSuper,
      singular: !!row.singular,
      hasEmpresa: !!row.idEmpresa,
      hadEmpresa: !!this.pristine?.idEmpresa,
    }),
  });

  get canLink(): boolean {
    const { isSuper, isSupervisor } = this.service.user;
    return isSuper || isSupervisor;
  }
  get empresaIcon(): string {
    // Without a company, or with one of any other kind, the icon for legal entities is shown.
    const isPerson = this.row.empresa?.entidad === ENTIDAD_FISICA;
    return `assets/icon/entidad-${isPerson ? 'fisica' : 'juridica'}.svg`;
  }
  selectEmpresa({ pickFrom }: SelectForeignSelectedEvent): void {
    // The picker is given the choice of a supplier's company as its way to find a value.
    void pickFrom({ pickValueFn: (options) => this.empresas.selectEmpresaProveedor(options) });
  }

  /** A fleet works somewhere. */
  get hasAreas(): boolean {
    return shownRows(this.row.areasFlotas).length > 0;
  }

  /** The default fleet, which others hand over too, is no whole record. */
  protected override isRowOf(row: Flota, id: number | string | null | undefined): boolean {
    // An empty array still passes: what is refused is a row whose areas are missing altogether.
    return !!row.areasFlotas && super.isRowOf(row, id);
  }

  override mapping(row: Flota): Flota {
    const { areasFlotas, referidosFlotas, zonasReglas } = row;
    // Null, undefined or anything else that is no array becomes an empty list, so the lists can be
    // read without a check.
    const list = <T>(value?: T[] | null) => (Array.isArray(value) ? value : []);
    return {
      ...row,
      areasFlotas: list(areasFlotas),
      referidosFlotas: list(referidosFlotas),
      zonasReglas: list(zonasReglas),
    };
  }

  override canSaveChanges(): boolean {
    return this.hasAreas && super.canSaveChanges();
  }

  override saving(row: Flota): Flota {
    // Being singular excludes a company, and singular is looked at first: true with company 12 is
    // saved as true with null, false with company 12 as false with 12. Without a company singular
    // stays as it is.
    const idEmpresa = row.singular ? null : row.idEmpresa;
    return {
      ...row,
      ...linksToSave(this.row, Object.values(this.links)),
      zonasReglas: this.zonasReglasToSave(),
      idEmpresa,
      singular: idEmpresa ? false : row.singular,
    };
  }
}
