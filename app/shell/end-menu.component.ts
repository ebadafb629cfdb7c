import { NgComponentOutlet } from '@angular/common';
import { booleanAttribute, Component, Input, signal, type Type } from '@angular/core';
import { IonMenu } from '@ionic/angular/ion-menu';
import type { EndMenu } from './end-menu.model';

/** The place of a page's side menu. The page switches it on while it shows. */
@Component({
  selector: 'end-menu',
  imports: [IonMenu, NgComponentOutlet],
  styles: `
    :host {
      display: contents;
    }
  `,
  template: `
    <ion-menu
      side="end"
      type="overlay"
      contentId="main-content"
      [menuId]="menu.id"
      [disabled]="true"
      (ionWillOpen)="fill()"
    >
      <ng-container *ngComponentOutlet="content()" />
    </ion-menu>
  `,
})
export class EndMenuComponent {
  @Input({ required: true }) menu!: EndMenu;
  /** The place is there from the start; what stands in it comes with the first user. */
  @Input({ transform: booleanAttribute }) set inUse(inUse: boolean) {
    // Nobody has asked for it yet: without network it comes when the menu opens.
    if (inUse) this.fill().catch(() => undefined);
  }
  readonly content = signal<Type<unknown> | null>(null);

  async fill(): Promise<void> {
    if (!this.content()) this.content.set(await this.menu.load());
  }
}
