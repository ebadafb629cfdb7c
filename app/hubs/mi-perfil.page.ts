/*
 * Shows the profile hub and decides where each of its entries leads. The user's own record is put
 * before the fixed `perfilGroups`, and the list is then narrowed to what suits the device. Opening
 * an entry goes by its `opens`: some first ask for a client, billing data depends on what kind of
 * user it is, and the rest navigate directly. `preloading` holds the id of the entry being opened
 * and blocks others meanwhile.
 */
import { Component, inject } from '@angular/core';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import { NEW } from '@core/entity/entity-schema';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { fullName } from '@core/util/text';
import { MiPerfilService } from '../mi-perfil/mi-perfil.service';
import { AbstractHubPage } from './abstract-hub.page';
import { HubFrameComponent } from './hub-frame.component';
import { hubEntry, type HubEntry, type HubGroup } from './hub.model';
import { perfilGroups } from './perfil-groups';

/** Everything that belongs to the signed-in user. */
@Component({
  selector: 'app-mi-perfil',
  imports: [HubFrameComponent],
  template: `<hub-frame [hub]="this" title="menu.miperfil" help="mi-perfil" />`,
})
export class MiPerfilPage extends AbstractHubPage {
  private readonly service = inject(MiPerfilService);
  private readonly isPhone = inject(DevicePlugin).instant.isRealPhone;

  /** First of all the user's own record. */
  get groups(): readonly HubGroup[] {
    const { email, telefono, idreg } = this.user.user ?? {};
    // A missing or empty email or phone leaves no blank line below the name.
    const notes = [email, telefono].filter(Boolean) as string[];
    const own = hubEntry('detail', fullName(this.user.user), 'person-circle-outline', {
      route: `/mi-perfil/detail/${idreg}`,
      notes,
    });
    return [{ entries: [own] }, ...perfilGroups];
  }

  override get offered(): HubEntry[][] {
    const groups = super.offered.map((entries) =>
      entries.filter(({ onPhones }) => !onPhones || this.isPhone),
    );
    // Runs after the phone filter, since that may have emptied a group that had entries before.
    return groups.filter((entries) => entries.length);
  }

  async open({ id, route, opens }: HubEntry): Promise<void> {
    // A second tap is ignored until the first has finished; the `finally` below frees the hub even
    // when navigation fails.
    if (this.preloading) return;
    this.preloading = id;
    try {
      if (opens === 'cliente') await this.goToByCliente(route);
      else if (opens === 'facturacion') await this.goToMisDatosFacturacion();
      else await this.navigate([route], { queryParams: id === 'detail' ? { miPerfil: true } : undefined });
    } finally {
      this.preloading = false;
    }
  }

  /** Most of it is kept for each client that somebody is: in person, and for each company. */
  async goToByCliente(path: string): Promise<void> {
    // `/mi-perfil/personas` gets its own origin for the selection; other paths pass none.
    const origin = path.endsWith('personas') ? 'select-cliente-pasajeros' : undefined;
    const cliente = await this.service.selectUserCliente(origin);
    // No client was selected, so the user stays on the hub.
    if (!cliente) return;
    const { idreg: idCliente, idEmpresa } = cliente;
    await this.navigate([path], { queryParams: { idCliente, idEmpresa, miPerfil: true } });
  }

  /** The company in whose name one is billed; who has none begins one, who has several chooses. */
  async goToMisDatosFacturacion(): Promise<void> {
    const { user } = this;
    // Drivers come first: they go to their company's supplier page, whatever the later checks
    // would say.
    if (user.esConductor) return void (await this.navigate(['/proveedor', user.idEmpresa]));
    const list = '/mi-perfil/mis-datos-facturacion';
    const queryParams = { miPerfil: true };
    if (user.esParticular) {
      const extras = { queryParams: { ...queryParams, entidad: ENTIDAD_FISICA } };
      await this.navigate([list, NEW], extras);
    } else {
      // With `monoEmpresa` the list is skipped for the first company's record, so `empresas` must
      // not be empty then.
      await this.navigate(user.monoEmpresa ? [list, user.empresas[0].idreg] : [list], { queryParams });
    }
  }
}
