/*
 * Gives company records their shared service, header and address picker, on top of the general
 * detail page. Subclasses supply the concrete row type.
 */
import { Directive, inject } from '@angular/core';
import { MapsService } from '@app/mapas/maps.service';
import type { UserService } from '@core/auth/user.service';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { withAccessoryBar } from '@core/plugins/keyboard.plugin';
import { type Empresa, entidadIcon } from '../empresa.model';
import { EmpresasService } from '../empresas.service';

/** What the records of client companies and suppliers have in common. */
@Directive()
export abstract class EmpresaDetailComponent<Row extends Empresa> extends AbstractDetailComponent<Row> {
  override readonly service = inject(EmpresasService);
  readonly entidadIcon = entidadIcon;

  constructor() {
    super();
    withAccessoryBar();
  }

  get user(): UserService {
    return this.service.user;
  }
  override get headerName(): string {
    // Empty until there is a pristine row, so the header never shows undefined.
    return this.pristine?.razonSocial ?? '';
  }

  async pickDireccionFiscal(): Promise<void> {
    const picked = await this.injector.get(MapsService).pick({ hideDescripcion: true });
    // A picked place may carry its address directly or inside its location; the direct one wins.
    const direccionFiscal = picked && (picked.direccion || picked.ubicacion?.direccion);
    // A cancelled pick, or a place without an address, leaves the field as it was.
    if (direccionFiscal) this.takeChoice({ direccionFiscal });
  }
}
