/*
 * Holds the record page of a supplier company. Rows become a form through toProveedorForm and go
 * back through toProveedor, while the rules decide field by field from the row and the viewer's
 * rights. A new record gets its fleet when it is resolved, and a fleet picked by hand is read
 * again in the same way, so both arrive with their owner. When the signed-in user's own company is
 * saved, the copy kept with the user is brought up to date too.
 */
import { Component, inject } from '@angular/core';
import type { Flota } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { AppConfig } from '@core/config/app-config';
import { TIPO_AUTONOMO, TIPO_EMPRESA_PROVEEDOR, tipoEntidad, tiposEmpresa } from '@core/constants/companies';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import type { SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { type LoadRowOptions } from '@core/pages/detail/detail-row';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { numberInAddress } from '@core/pages/page-owner';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { deepMerge } from '@core/util/deep';
import { now } from '@core/util/wall-clock';
import { IonIcon } from '@ionic/angular';
import { type EmpresaProveedor, usersOf } from '../empresa.model';
import { empresasProveedorSchema } from '../empresas.schema';
import {
  isLocked,
  numFacturaExample,
  PROVEEDOR,
  proveedorConsequences,
  type ProveedorForm,
  type ProveedorSituation,
  REPARTO_COMISION_EQUITATIVO,
  REPARTO_COMISION_ESPECIFICO,
  REPARTO_COMISION_EXCLUIDO,
  toProveedor,
  toProveedorForm,
} from '../reglas/proveedor';
import { EmpresaContactoComponent } from '../shared/empresa-contacto.component';
import { EmpresaDetailComponent } from '../shared/empresa-detail.component';

/** A company that drives or works for the platform, and the terms on which it does. */
@Component({
  selector: 'app-empresa-proveedor-detail',
  imports: [...RecordParts, EmpresaContactoComponent, IonIcon],
  templateUrl: './empresa-proveedor-detail.page.html',
})
export class EmpresaProveedorDetailPage extends EmpresaDetailComponent<ProveedorForm> {
  override readonly schema = empresasProveedorSchema;
  readonly idEmpresaApp = AppConfig.idEmpresa;
  override readonly rules = new RecordRules(this, {
    fields: PROVEEDOR,
    // Called through an arrow, so rights and row are read whenever the rules ask and not once at
    // construction.
    of: (row: ProveedorForm) => this.situation(row),
    locked: isLocked,
    following: proveedorConsequences,
  });
  /**
   * The values are turned into numbers because includes compares strictly: a type held as "3"
   * would not equal 3.
   */
  readonly tipos = tiposEmpresa.filter(({ value }) =>
    [TIPO_AUTONOMO, TIPO_EMPRESA_PROVEEDOR].includes(Number(value)),
  );
  readonly tiposEntidad = tipoEntidad;
  readonly tiposReparto = [
    { value: REPARTO_COMISION_EXCLUIDO, display: 'comisiones.tipoRepartoComision.excluido' },
    { value: REPARTO_COMISION_EQUITATIVO, display: 'comisiones.tipoRepartoComision.equitativo' },
    { value: REPARTO_COMISION_ESPECIFICO, display: 'comisiones.tipoRepartoComision.especifico' },
  ];
  /**
   * The stored value is the position plus one: semanal 1, quincenal 2, mensual 3. Reordering the
   * names would change the meaning of saved records.
   */
  readonly periodos = ['semanal', 'quincenal', 'mensual'].map((name, index) => ({
    value: index + 1,
    display: `generic.${name}`,
  }));
  private readonly flotas = inject(FlotasService);
  /**
   * The idreg of the person whose page is being opened; undefined while none is.
   */
  openingUser?: unknown;

  /**
   * Staff rights and the choice of fleet are separate: an administrator who is neither super nor
   * supervisor doesn't choose, and resolveRow proposes their own fleet instead.
   */
  private situation(row: ProveedorForm): ProveedorSituation {
    const { user } = this;
    return {
      row,
      isStaff: user.isAdminOrSuper || user.isSupervisor,
      choosesFleet: user.isSuper || user.isSupervisor,
      editsAppFees: user.isDeveloper || user.hasPermission('empresas.editarCuotasApp'),
      canFacturar: user.canFacturar,
    };
  }
  get numFactura(): string {
    return numFacturaExample(this.row, now().year());
  }
  get users() {
    return usersOf(this.row.proveedores);
  }

  override mapping = toProveedorForm;
  override saving = toProveedor;

  /** A new supplier belongs to the fleet of the list or record behind it, or to the administrator's own. */
  override async resolveRow(options?: LoadRowOptions): Promise<ProveedorForm> {
    const row = await super.resolveRow(options);
    const { user } = this;
    const flota = this.flotas.flotaPredeterminada ?? (user.isAdmin ? user.flota : null);
    // A fleet in the address wins over the default one, and that over the administrator's: 12 in
    // the address and 5 as default gives 12. With none of them Number(undefined) is NaN, which the
    // next line treats as no fleet.
    const idFlota = numberInAddress(this, 'idFlota') ?? Number(flota?.idreg);
    // Stored records leave here untouched, so a fleet in the address or a default one can't move
    // them.
    if (row.idreg !== 'new' || !idFlota) return row;
    return { ...row, idFlota, flota: await this.withOwner(idFlota) };
  }

  selectFlota({ pickFrom }: SelectForeignSelectedEvent): void {
    const pickValueFn = async (wishes: PickRowWishes) => {
      const flota = await this.service.pickRow<Flota>({ ...wishes, route: 'flotas' });
      // Leaving the picker without a fleet returns that empty result as it is, and nothing is
      // read.
      return flota && this.withOwner(flota.idreg);
    };
    pickFrom({ pickValueFn }).catch((error: unknown) => this.tellFailure(error));
  }

  /** Whoever owns the fleet has its fees: no list of fleets says who. */
  private async withOwner(idFlota: unknown): Promise<NonNullable<ProveedorForm['flota']>> {
    // Reads the fleet anew by its id and keeps just four fields, with idreg as a number and
    // singular as a boolean, so 1 becomes true.
    const { idreg, nombre, idEmpresa, singular } = await this.flotas.read(Number(idFlota));
    return { idreg: Number(idreg), nombre, idEmpresa, singular: !!singular };
  }

  override async saveRow(
    row?: ProveedorForm | null,
    options?: SaveRowOptions,
  ): Promise<ProveedorForm | number | undefined> {
    const saved = await super.saveRow(row, options);
    const own = this.user.instant as { proveedor?: { empresa?: object } } | undefined;
    // The user's copy changes only if the save gave a result, that copy has a supplier company,
    // and the record is the user's own company. In other cases the saved value is simply returned.
    if (saved !== undefined && own?.proveedor?.empresa && this.user.idEmpresa === this.row.idreg) {
      // The people and the kind of commission split are left out of the merge, so the user's copy
      // keeps what it had for them.
      const { proveedores: _people, tipoRepartoComision: _kind, ...terms } = this.row;
      own.proveedor.empresa = deepMerge(own.proveedor.empresa, terms);
      // The merge above changed the object held in user.instant; handing it to set passes the new
      // terms on.
      await this.user.set(this.user.instant!);
    }
    return saved;
  }

  async navigateUser({ idreg, idUser, esConductor }: EmpresaProveedor): Promise<void> {
    this.openingUser = idreg;
    try {
      // Drivers are opened by the idreg of their link, other people by their idUser. The finally
      // clears the mark even when navigation fails.
      await this.navigate(esConductor ? ['/conductor', idreg] : ['/usuario', idUser]);
    } finally {
      this.openingUser = undefined;
    }
  }
}
