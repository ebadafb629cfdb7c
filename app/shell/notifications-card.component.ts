import { Component, type ElementRef, inject, ViewChild } from '@angular/core';
import { NavigationEnd } from '@angular/router';
import { AbstractComponent } from '@core/base/abstract-component';
import { NotificationsService } from '@core/realtime/notifications.service';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { filter } from 'rxjs';
import { VoiceIpService } from '../voice-ip/voice-ip.service';

/**
 * Says in the corner that notifications have come, and how many wait. Whoever works goes on working: it takes no focus,
 * moves nothing and stays until it is answered, or all are attended to. While somebody rings it makes way.
 */
@Component({
  selector: 'notifications-card',
  imports: [RowIcon, TranslatePipe],
  styleUrl: './notifications-card.component.css',
  // Whoever answers it by mouse goes on typing where they were.
  host: { '(mousedown)': '$event.preventDefault()', '(keydown.escape)': 'goBack($event)' },
  template: `
    <div role="status">
      @if (push.alertActive && !voiceIp.ringing.length) {
        <section [class.in-bar]="isInBar">
          <div class="news">
            <h2>
              <i rowIcon="notifications"></i>
              <span>{{ 'notifications.deseaAtenderlas' | translate }}</span>&ngsp;
              <b>{{ push.unattendedCount }}</b>
            </h2>
            @if (push.newest?.notified?.alert; as alert) {
              <p class="newest">{{ alert }}</p>
            }
          </div>
          <p>{{ 'notifications.deseaAtenderlasMessage' | translate: { count: push.unattendedCount } }}</p>
          <footer>
            <button type="button" id="NotificationAttendButtonNo" (click)="push.answerQuestion(false)">
              {{ 'buttons.no' | translate }}
            </button>
            <button
              #yes
              type="button"
              id="NotificationAttendButtonYes"
              aria-keyshortcuts="F4"
              [title]="('buttons.yes' | translate) + ' (F4)'"
              (click)="push.answerQuestion(true)"
            >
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
  readonly voiceIp = inject(VoiceIpService);

  /** A page that fills the window has no corner where nobody works, but an empty bar. */
  get isInBar(): boolean {
    return !!(this.activeComponents.activeRoutedComponent as Partial<AbstractComponent>)?.fillsWindow;
  }

  @ViewChild('yes') private yes?: ElementRef<HTMLButtonElement>;
  /** Where somebody was typing when the key led here. */
  private from?: Element | null;
  private readonly press = (event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
    if (key !== 'F4' || altKey || ctrlKey || metaKey || shiftKey || !this.yes) return;
    event.preventDefault();
    const { activeElement } = document;
    if (activeElement !== this.yes.nativeElement) this.from = activeElement;
    this.yes.nativeElement.focus();
  };

  override ngOnDestroy(): void {
    window.removeEventListener('keydown', this.press);
    super.ngOnDestroy();
  }

  protected goBack(event: Event): void {
    event.stopPropagation();
    (this.from as HTMLElement | null)?.focus?.();
  }

  constructor() {
    super();
    this.zone.runOutsideAngular(() => window.addEventListener('keydown', this.press));
    const arrived = this.router.events.pipe(filter((event) => event instanceof NavigationEnd));
    this.follow(arrived, ({ url }) => {
      if (url.includes('notificaciones')) void this.push.answerQuestion(false);
    });
  }
}
