import { Component, ElementRef, inject, NgZone, type OnDestroy, type OnInit } from '@angular/core';
import { CallCenterService } from '@app/call-center/call-center.service';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { TranslatePipe } from '@ngx-translate/core';
import { actionOf } from '../call-keys';
import { VoiceIpService } from '../voice-ip.service';
import { CallSound } from './call-sound.component';
import { ToggleIncomingCallsButtonComponent } from './toggle-incoming-calls-button.component';
import { VoiceIpCallComponent } from './voice-ip-call.component';

/** Pages that have the button of the calls in their own header. */
const WITH_BUTTON = [
  'app-call-center',
  'app-home',
  'app-reservar',
  'app-servicio-detail',
  'app-servicios-list',
];

/** Milliseconds in which a second press still means the first call. */
const SAME_CALL_MS = 1_500;

/** All calls, below every page and above every window. */
@Component({
  selector: 'calls-bar',
  imports: [CallSound, ToggleIncomingCallsButtonComponent, TranslatePipe, VoiceIpCallComponent],
  styleUrl: './calls-bar.component.css',
  template: `
    @for (session of voiceIp.webRTCSessions; track session) {
      <call-sound [session]="session" />
    }
    @let shown = voiceIp.sessionsBelow;
    @if (shown.length && !callCenter.showsCalls) {
      <section
        [attr.aria-label]="'voiceIp.calls' | translate"
        [class.open]="voiceIp.isFooterVisible"
        [inert]="!voiceIp.isFooterVisible"
      >
        <div class="calls">
          <toggle-incoming-calls-button color="medium" icon="chevron-down-circle" />
          @for (session of shown; track session) {
            <voice-ip-call inFooter [webRTCSessionId]="session.id" />
          }
        </div>
      </section>
      @if (!voiceIp.isFooterVisible && !hasButton) {
        <toggle-incoming-calls-button class="alone" color="dark" />
      }
    }
  `,
})
export class CallsBar implements OnInit, OnDestroy {
  protected readonly voiceIp = inject(VoiceIpService);
  protected readonly callCenter = inject(CallCenterService);
  private readonly active = inject(ActiveComponentsService);
  private readonly zone = inject(NgZone);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** An update, or a window closed by mistake, cuts nobody off. */
  private readonly protection = inject(UnsavedChangesGuard).protect({
    isOn: () => this.voiceIp.webRTCSessions.some(({ isEstablished }) => isEstablished),
    question: 'voiceIp.leave',
  });

  constructor() {
    this.zone.runOutsideAngular(() => window.addEventListener('keydown', this.press, { capture: true }));
  }

  /** Windows end above the calls, and keep their last buttons in sight. */
  private readonly size = new ResizeObserver(([{ contentRect }]) => this.tellHeight(contentRect.height));

  ngOnInit(): void {
    this.size.observe(this.element);
  }

  ngOnDestroy(): void {
    this.size.disconnect();
    this.tellHeight(0);
    this.protection.unsubscribe();
    window.removeEventListener('keydown', this.press, { capture: true });
  }

  protected get hasButton(): boolean {
    return WITH_BUTTON.includes(this.active.activeRoutedComponent?.selector ?? '');
  }

  private tellHeight(height: number): void {
    document.documentElement.style.setProperty('--calls', `${height}px`);
  }

  /** The hands stay on the keyboard, wherever they type. */
  private readonly press = (event: KeyboardEvent): void => {
    if (!this.voiceIp.webRTCSessions.length || event.ctrlKey || event.altKey || event.metaKey) return;
    const act = actionOf(event, this.voiceIp);
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    // Whoever presses once more to be sure answers nobody else, and hangs up on nobody else.
    const what = event.shiftKey ? 'hangUp' : 'answer';
    const isOnce = event.key === 'F8';
    if (event.repeat || (isOnce && performance.now() - this.pressedAt[what] < SAME_CALL_MS)) return;
    if (isOnce) this.pressedAt[what] = performance.now();
    this.zone.run(act);
  };
  private readonly pressedAt = { answer: -Infinity, hangUp: -Infinity };
}
