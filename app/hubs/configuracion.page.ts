/*
 * Shows the settings entries and opens them in one of three ways: by their route, on the page of
 * the user's own fleet, or by a path made from the entry's id and a fleet. For the last way, users
 * who choose their fleet need a default one and are asked for it if there is none.
 */
import { Component } from '@angular/core';
import { AbstractHubPage } from './abstract-hub.page';
import { configuracionGroups } from './hub-groups';
import { HubFrameComponent } from './hub-frame.component';
import type { HubEntry } from './hub.model';

/** Targets whose page has another address than their name. */
const PATHS: Record<string, string> = { bloqueos: 'bloqueo-servicios/reservas' };

@Component({
  selector: 'app-configuracion',
  imports: [HubFrameComponent],
  template: `
    <hub-frame
      [hub]="this"
      title="menu.config"
      help="configuracion"
      [choosesFlota]="choosesFlota || user.isOperador"
      [showAll]="false"
      [picksFlota]="choosesFlota"
    />
  `,
})
export class ConfiguracionPage extends AbstractHubPage {
  readonly groups = configuracionGroups;

  get choosesFlota(): boolean {
    return this.user.isSuper || this.user.isSupervisor;
  }

  async open({ id, route, opens }: HubEntry): Promise<void> {
    // `plain` is tested first, so such an entry goes by its route whatever its id is.
    if (opens === 'plain') await this.navigate([route]);
    else if (id === 'flota/:id') await this.goToFlota();
    else await this.goToByFlota(id);
  }

  async goToFlota(): Promise<void> {
    await this.navigate(['/flota', Number(this.user.idFlota)]);
  }

  /** Opens the settings of one fleet: the default one for those who have none of their own. */
  async goToByFlota(target: string): Promise<void> {
    const { user, flotas } = this;
    let idFlota: unknown = user.idFlota;
    if (this.choosesFlota) {
      this.preloading = target;
      const flota = flotas.flotaPredeterminada ?? (await this.selectFlotaPredeterminada());
      // Developers may go on without a fleet; for the others a closed picker ends it here.
      if (!flota && !user.isDeveloper) return;
      idFlota = flota?.idreg;
    }
    // No fleet becomes the text 'null', which stays in the address, whereas an undefined parameter
    // such as `misZonas` is dropped.
    const fleet = String(idFlota || null);
    const misZonas = target === 'zonas' && !user.isDeveloper ? 'true' : undefined;
    // `bloqueos` turns into its path from `PATHS`; a target without an entry there is its own
    // path. With fleet 3, an `:id` in it becomes 3.
    const path = (PATHS[target] ?? target).replace(':id', fleet);
    await this.navigate([`/${path}`], { queryParams: { idFlota: fleet, misZonas } });
  }
}
