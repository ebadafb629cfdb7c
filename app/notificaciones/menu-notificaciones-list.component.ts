/*
 * Offers the two actions of the notifications list and passes each on by its name. The work is
 * done in the list page, whose `executeMenuAction` compares these same names, so a name changed
 * here has to change there.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import { NotificationsService } from '@core/realtime/notifications.service';
import type { CachedNotification } from '@core/realtime/notification-data';

/** The side menu of the notifications list. */
@Component({
  selector: 'app-menu-notificaciones-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="notificaciones" />`,
})
export class MenuNotificacionesListComponent extends AbstractMenuComponent<CachedNotification> {
  override readonly service = inject(NotificationsService);
  override actions: MenuActionItem[] = [
    {
      label: 'notificaciones.toggleUnattended',
      icon: 'funnel-outline',
      do: () => this.executeAction('toggleUnattended'),
      visible: true,
    },
    {
      label: 'notificaciones.markAllAsAttended',
      icon: 'checkmark-circle-outline',
      do: () => this.executeAction('markAllAsAttended'),
      // Asked as a function since the count moves while the menu exists; at zero there is nothing
      // left to mark.
      setVisible: () => this.service.unattendedCount > 0,
    },
  ];

  override ngOnInit(): void {
    super.ngOnInit();
    // A new count alters which actions apply, so they are worked out again.
    this.follow(this.service.unattendedCountChanged, () => this.refreshMenuActions());
  }
}
