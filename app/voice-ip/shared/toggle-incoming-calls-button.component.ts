/*
 * Draws a button over state that lives in `VoiceIpService`: whether there are calls, and whether
 * their bar is visible. It keeps no copy of its own, so several of these buttons on a screen agree
 * with each other, and a click on one changes them all.
 */
import { Component, inject, Input } from '@angular/core';
import { iconOf } from '@core/util/icon-file';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { VoiceIpService } from '../voice-ip.service';

/** Shows and hides the calls, while there are any; it blinks as long as they are hidden. */
@Component({
  selector: 'toggle-incoming-calls-button',
  imports: [IonButton, IonIcon, TranslatePipe],
  host: { style: 'display: flex' },
  styles: `
    .blinking {
      animation: blink 1s steps(1) infinite;
    }
    @media (prefers-reduced-motion: reduce) {
      .blinking {
        animation: none;
      }
    }
    @keyframes blink {
      50% {
        opacity: var(--tint);
      }
    }
  `,
  template: `
    @if (voiceIp.webRTCSessions.length) {
      <ion-button
        fill="clear"
        [attr.aria-expanded]="voiceIp.isFooterVisible"
        [attr.aria-label]="(voiceIp.isFooterVisible ? 'voiceIp.hide' : 'voiceIp.show') | translate"
        [class.blinking]="!voiceIp.isFooterVisible"
        [color]="color"
        (click)="toggleFooterVisibility()"
      >
        <ion-icon slot="icon-only" aria-hidden="true" [icon]="iconOf(icon)" />
      </ion-button>
    }
  `,
})
export class ToggleIncomingCallsButtonComponent {
  readonly voiceIp = inject(VoiceIpService);
  /**
   * Templates reach members of the class, not imports, hence this field.
   */
  protected readonly iconOf = iconOf;

  /**
   * An icon's name, which the template passes through `iconOf`; the calls bar puts a chevron here.
   */
  @Input() icon = 'call';
  @Input() color?: string;

  /**
   * Passes no wanted state, unlike the call card, which passes false to hide the bar.
   */
  toggleFooterVisibility(): void {
    this.voiceIp.toggleFooterVisibility();
  }
}
