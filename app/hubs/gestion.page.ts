/*
 * Shows the management entries and opens them by `route` alone: no fleet is chosen or sent along,
 * and `opens` isn't looked at.
 */
import { Component } from '@angular/core';
import { AbstractHubPage } from './abstract-hub.page';
import { gestionGroups } from './hub-groups';
import { HubFrameComponent } from './hub-frame.component';
import type { HubEntry } from './hub.model';

@Component({
  selector: 'app-gestion',
  imports: [HubFrameComponent],
  template: `<hub-frame [hub]="this" title="menu.gestion" />`,
})
export class GestionPage extends AbstractHubPage {
  readonly groups = gestionGroups;

  async open({ route }: HubEntry): Promise<void> {
    await this.navigate([route]);
  }
}
