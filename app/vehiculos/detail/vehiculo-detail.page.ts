import { Component, inject } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosForm } from '@app/atributos/shared/atributos-form';
import { EmpresasService } from '@app/empresas/empresas.service';
import { AppConfig } from '@core/config/app-config';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { withAccessoryBar } from '@core/plugins/keyboard.plugin';
import { flotaOf, VEHICULO_BLOQUES, type Vehiculo } from '../vehiculo.model';
import { VehiculosService } from '../vehiculos.service';

/** A vehicle: whose it is, how it is recognised, and what it offers under the attributes of its company's fleet. */
@Component({
  selector: 'app-vehiculo-detail',
  imports: [...RecordParts],
  templateUrl: './vehiculo-detail.page.html',
})
export class VehiculoDetailPage extends AbstractDetailComponent<Vehiculo> {
  override readonly service = inject(VehiculosService);
  readonly atributos = new AtributosForm(inject(AtributosService), VEHICULO_BLOQUES);
  private readonly empresas = inject(EmpresasService);

  protected override readonly menuActions = {
    goToVehiculosDispositivos: ({ idreg }: Vehiculo) =>
      this.navigate(['/dispositivos'], { queryParams: { idVehiculo: idreg } }),
  };

  override get menuId(): string {
    return 'vehiculo-detail';
  }
  override get headerName(): string {
    const { descripcion = '', matricula = '' } = this.pristine ?? {};
    return [matricula, descripcion].filter(Boolean).join(' · ');
  }
  /** Where there are several fleets, a vehicle has to say where it belongs. */
  override readonly rules = new RecordRules(this, {
    fields: {
      idArea: {
        shown: (user) => AppConfig.multiFlota && (user.isAdminOrSuper || user.isSupervisor),
        required: true,
      },
      idEmpresa: { required: () => AppConfig.multiFlota },
    },
    of: () => this.service.user,
  });

  constructor() {
    super();
    withAccessoryBar();
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos.keep(this, () => this.resolveFlotaAtributos(this.row));
  }

  // Attributes

  override async mapping(row: Vehiculo): Promise<Vehiculo> {
    await this.atributos.complete(row, this.resolveFlotaAtributos(row), this);
    return row;
  }

  override saving(row: Vehiculo): Vehiculo {
    this.atributos.dropEmpty(row);
    return row;
  }

  /** The fleet of the company that was just chosen comes without the list of what it uses. */
  private async resolveFlotaAtributos(row: Vehiculo, chosen?: number): Promise<void> {
    const own = flotaOf(row);
    const known = !chosen || chosen === own ? row.empresa?.flota?.flotasAtributos : undefined;
    // The list's, while the vehicle has no company.
    const idFlota = chosen ?? own ?? this.idFlota ?? null;
    await this.atributos.resolve(idFlota, known, chosen !== undefined);
  }

  // Pickers

  async selectEmpresa({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    const empresa = (await pickFrom({
      canCreate: true,
      ofFleet: false,
      queryParamsForDetail: { idFlota: this.idFlota },
      pickValueFn: (options) => this.empresas.selectEmpresaProveedor(options),
    })) as Vehiculo['empresa'];
    if (!empresa) return;
    await this.resolveFlotaAtributos(this.row, flotaOf({ empresa }));
    this.atributos.refill(this.row, this.frm);
  }
}
