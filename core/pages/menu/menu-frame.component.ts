/*
 * Draws a menu from the object handed in as `menu` and keeps no copy of its state: entries, busy
 * state, chosen entry and settings are read from it at each check. A click goes to `menu.goTo`,
 * which notes the entry as chosen and waits for the side menu to close before it runs the entry's
 * `do`. While `menu.loading` is truthy, help and entries are disabled, and the chosen entry has a
 * spinner for its icon. The help entry reports its own busy state through `menu.setLoading`, and
 * changed list settings go back through `menu.listSettingsChanged`, which publishes them under
 * `settingsKey`.
 */
import { Component, inject, Input } from '@angular/core';
import { HelpItemComponent } from '@core/help/help-item.component';
import { IonButton, IonIcon, IonItem, IonLabel, IonList, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';
import { ListSettingsComponent } from '../settings/list-settings.component';
import type { AbstractMenuComponent } from './abstract-menu.component';
import { SideMenu } from './side-menu.component';

// Runs once when the module loads, so the name "close" is known to the icon set before the title
// bar's button asks for it.
addIcons({ close });

/** A side menu's title, help entry and actions, then the settings of its list; what stands inside follows them. */
@Component({
  selector: 'menu-frame',
  imports: [
    HelpItemComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSpinner,
    ListSettingsComponent,
    TranslatePipe,
  ],
  styles: `
    :host {
      display: contents;
    }
    .hidden {
      display: none;
    }
    ion-list {
      background: none;
      padding: var(--space-1) 0;
    }
    /* One row for all that stands here: the icon at 16 pixels, the text at 46. */
    .menu-body ::ng-deep ion-item {
      --min-height: var(--control);
      --padding-start: var(--space-4);
      font-size: var(--menu-text, var(--text-label));
    }
    .menu-body ::ng-deep ion-item > [slot='start'][slot='start'] {
      font-size: var(--icon);
      height: var(--icon);
      margin: 0;
      margin-inline-end: var(--space-3);
      width: var(--icon);
    }
    .menu-body ::ng-deep ion-item > ion-label {
      margin-block: var(--space-1);
    }
    .menu-title {
      align-items: center;
      background: var(--head);
      box-shadow: inset 0 -1px var(--head-line);
      color: var(--header-text-color, #fff);
      display: flex;
      flex: none;
      justify-content: space-between;
      min-height: var(--bar);
      padding-inline: var(--space-4) var(--space-1);
    }
    .menu-title ion-button {
      --color: inherit;
    }
    /* As large as the main menu, which is read in the hand, too. */
    @media not ((pointer: fine) and (min-width: 768px)) {
      .menu-body {
        --menu-text: var(--text-body);
      }
    }
    h2 {
      font-size: var(--text-large);
      font-weight: 650;
      margin: 0;
    }
    /* The menu is one card, whatever the kit's lists have in the dark. */
    .menu-body {
      --ion-item-background: transparent;
      flex: 1;
      min-height: 0;
      overflow: auto;
      overscroll-behavior: contain;
    }
  `,
  template: `
    <div class="menu-title">
      <h2>{{ title | translate }}</h2>
      @if (place && !place.isBeside) {
        <ion-button fill="clear" [attr.aria-label]="'buttons.close' | translate" (click)="place.close()">
          <ion-icon slot="icon-only" name="close" aria-hidden="true" />
        </ion-button>
      }
    </div>
    <div class="menu-body">
      <ion-list lines="none" [class.hidden]="!help && !hasActions">
        @if (help) {
          <help-item
            [idx]="help"
            [disabled]="!!menu.loading"
            (loadingChanged)="menu.setLoading($event)"
            (helpOpened)="menu.closeMenu()"
          />
        }
        @for (item of menu.actions; track item) {
          <ion-item
            button
            [detail]="false"
            [class.hidden]="!item.visible"
            [disabled]="!!menu.loading"
            (click)="menu.goTo(item)"
          >
            @if (menu.loading && menu.chosen === item) {
              <ion-spinner slot="start" name="lines-small" />
            } @else {
              <ion-icon slot="start" [icon]="item.icon" aria-hidden="true" />
            }
            <ion-label>{{ item.label | translate }}</ion-label>
          </ion-item>
        }
      </ion-list>
      @if (menu.settingsKey) {
        <list-settings
          [loading]="menu.loading"
          [menuId]="menu.model.list.menuId"
          [service]="menu.service"
          [args]="menu.page?.settingsArgs"
          [estadoColor]="estadoColor"
          [settings]="menu.settings"
          (listSettingsChanged)="menu.listSettingsChanged($event)"
        />
      }
      <ng-content />
    </div>
  `,
})
export class MenuFrame {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the frame serves menus of any row
  @Input({ required: true }) menu!: AbstractMenuComponent<any>;
  /**
   * A translation key, as the template sends it through the `translate` pipe. The default is the
   * key that `SideMenu` uses for the label of its `aside`.
   */
  @Input() title = 'common.opciones';
  /**
   * Null where the frame stands outside a `side-menu`; the template asks for that first and then
   * draws no close button. Inside one, the button is there only while the menu is not beside the
   * page, since `close()` does nothing to a menu that isn't open.
   */
  readonly place = inject(SideMenu, { optional: true });
  /** Topic of the help entry. */
  @Input() help?: string;
  /** The colour of a state by which the list can be searched. */
  @Input() estadoColor?: (estado: unknown) => string;

  /** Without any, no line is drawn under them. */
  get hasActions(): boolean {
    // An undefined `visible` counts as hidden, just as in the template, so an entry without
    // `setVisible` must set `visible: true` itself. With entries of false and undefined this gives
    // false, and without `help` the whole `ion-list` is hidden; the list settings and the
    // projected content lie outside it and stay.
    return this.menu.actions.some(({ visible }) => visible);
  }
}
