/*
 * Shows the administration entries and opens them either directly or with the fleet they are
 * about. Users who choose their fleet get the default one, which some entries have them pick
 * first; the others get their own. The id travels in the query, and the row, where it is at hand,
 * through `openWith`.
 */
import { Component } from '@angular/core';
import { AbstractHubPage } from './abstract-hub.page';
import { administracionGroups } from './hub-groups';
import { HubFrameComponent } from './hub-frame.component';
import type { HubEntry } from './hub.model';

@Component({
  selector: 'app-administracion',
  imports: [HubFrameComponent],
  template: `
    <hub-frame [hub]="this" title="menu.administracion" help="administracion" [choosesFlota]="choosesFlota" />
  `,
})
export class AdministracionPage extends AbstractHubPage {
  readonly groups = administracionGroups;

  get choosesFlota(): boolean {
    return this.user.isSuper || this.user.isCallCenter;
  }

  async open({ id, route, opens }: HubEntry): Promise<void> {
    if (opens === 'plain') await this.navigate([route]);
    else await this.goToSection(id, opens === 'choose');
  }

  /** Opens a section with the fleet it is about; `select` asks for one where none is set. */
  async goToSection(section: string, select = false): Promise<void> {
    const { flotas, user } = this;
    let idFlota = user.idFlota;
    let preloadedRow: typeof flotas.preloadedRow;
    if (this.choosesFlota) {
      this.preloading = section;
      if (select) {
        const flota = await flotas.selectFlota({ host: this });
        // Without a choice nothing opens, and the default fleet stays as it was.
        if (!flota) return;
        flotas.setFlotaPredeterminada(flota);
        preloadedRow = flota;
      }
      // Read after the picker, so a fleet chosen just now already counts.
      idFlota = flotas.flotaPredeterminada?.idreg as number | undefined;
    } else {
      preloadedRow = user.user?.proveedor?.empresa?.flota ?? null;
    }
    // An id that is null or 0 becomes undefined too, and the router leaves undefined parameters
    // out of the address.
    const queryParams = { idFlota: idFlota || undefined };
    await this.openWith(flotas, { preloadedRow }, () => this.navigate([`/${section}`], { queryParams }));
  }
}
