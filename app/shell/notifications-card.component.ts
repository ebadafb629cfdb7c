import { Component, inject } from '@angular/core';
import { NavigationEnd } from '@angular/router';
import { AbstractComponent } from '@core/base/abstract-component';
import { NotificationsService } from '@core/realtime/notifications.service';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { filter } from 'rxjs';

/**
 * Says in the corner that notifications have come, and how many wait. Whoever works goes on working: it takes no focus,
 * moves nothing and stays until it is answered, or all are attended to.
 */
@Component({
  selector: 'notifications-card',
  imports: [RowIcon, TranslatePipe],
  styleUrl: './notifications-card.component.css',
  // Whoever answers it by mouse goes on typing where they were.
  host: { '(mousedown)': '$event.preventDefault()' },
  template: `
    <div role="status">
      @if (push.alertActive) {
        <section [class.in-bar]="isInBar">
          <h2>
            <i rowIcon="notifications"></i>
            <span>{{ 'notifications.deseaAtenderlas' | translate }}</span>&ngsp;
            <b>{{ push.unattendedCount }}</b>
          </h2>
          <p>{{ 'notifications.deseaAtenderlasMessage' | translate: { count: push.unattendedCount } }}</p>
          <footer>
            <button type="button" id="NotificationAttendButtonNo" (click)="push.answerQuestion(false)">
              {{ 'buttons.no' | translate }}
            </button>
            <button type="button" id="NotificationAttendButtonYes" (click)="push.answerQuestion(true)">
              {{ 'buttons.yes' | translate }}
            </button>
          </footer>
        </section>
      }
    </div>
  `,
})
export class NotificationsCard extends AbstractComponent {
  readonly push = inject(NotificationsService);

  /** A page that fills the window has no corner where nobody works, but an empty bar. */
  get isInBar(): boolean {
    return !!(this.activeComponents.activeRoutedComponent as Partial<AbstractComponent>)?.fillsWindow;
  }

  constructor() {
    super();
    const arrived = this.router.events.pipe(filter((event) => event instanceof NavigationEnd));
    this.follow(arrived, ({ url }) => {
      if (url.includes('notificaciones')) void this.push.answerQuestion(false);
    });
  }
}
