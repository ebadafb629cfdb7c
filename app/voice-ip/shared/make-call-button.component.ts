/*
 * Offers the ways to reach a person from a single button. The getters decide from the user's role
 * and permissions whether it is rendered at all. A click then opens a sheet of the ways that
 * apply, or asks for confirmation where neither the system's telephone nor messages are offered.
 * Calls on the console go through `VoiceIpService`; the others click hidden `tel:` and `sms:`
 * links in the template.
 */
import { Component, inject, Input } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import type { Callee } from '../voice-ip.model';
import { VoiceIpService } from '../voice-ip.service';

/** Reaches a person that a screen shows: on the console's own telephone, or with what the system calls and writes. */
@Component({
  selector: 'make-call-button',
  imports: [RowIcon, TranslatePipe],
  host: { style: 'display: contents' },
  template: `
    @if (canMakeCall) {
      <button
        type="button"
        class="tool framed"
        [attr.aria-label]="('common.llamar' | translate) + ' ' + telefono"
        (click)="makeCall()"
      >
        <i rowIcon="call"></i>
      </button>
      <a hidden [href]="'tel:' + telefono" [id]="'call_' + id">Llamada</a>
      <a hidden [href]="'sms:' + telefono" [id]="'sms_' + id">SMS</a>
    }
  `,
})
export class MakeCallButtonComponent extends AbstractComponent {
  readonly voiceIp = inject(VoiceIpService);
  readonly user = inject(UserService);

  /**
   * Whom the console's telephone calls; without it the sheet leaves the internal call out.
   */
  @Input() to?: Callee | null;
  /** Sets apart the links of several buttons on a screen. */
  @Input() id?: string | number;
  /** Ways to reach them: on the console's telephone, on the system's, by a message. */
  @Input() interna = true;
  @Input() troncal = true;
  @Input() sms = true;
  @Input() telefono?: string | null;

  get esProveedorAutoritzado(): boolean {
    return this.user.isStaff;
  }
  /**
   * Drivers and collaborators need the permission besides their role, whereas staff need none.
   */
  get conductorPuedeLlamarAlPasajero(): boolean {
    const { isConductor, isColaborador } = this.user;
    return (
      (isConductor || isColaborador) && this.user.hasPermission('servicios.conductorPuedeLlamarAlPasajero')
    );
  }
  get clientePuedeLlamarAlConductor(): boolean {
    return this.user.isCliente && this.user.hasPermission('servicios.clientePuedeLlamarAlConductor');
  }
  get canMakeCall(): boolean {
    const mayCall =
      this.esProveedorAutoritzado ||
      this.conductorPuedeLlamarAlPasajero ||
      this.clientePuedeLlamarAlConductor;
    // The hidden links depend on this as well: without a number, or until `voiceIp` is ready,
    // there is nothing to click.
    return this.voiceIp.ready && !!this.telefono && mayCall;
  }

  async makeCall(): Promise<void> {
    const { interna, troncal, sms, voiceIp, to } = this;
    if (troncal || sms) {
      // Each way carries its own condition. With `interna` and `sms` on, `troncal` off and no
      // `to`, staff are left with the message alone.
      const ways = [
        {
          when: interna && voiceIp.ready && !!to,
          text: 'common.llamadaInterna',
          icon: 'headset-outline',
          handler: () => voiceIp.makeCall(to),
        },
        {
          when: troncal || this.clientePuedeLlamarAlConductor,
          text: 'common.llamar',
          icon: 'call-outline',
          // Must match the ids in the template: with `id` 12 this clicks `call_12`. Buttons that
          // share an id on one screen would all reach the first one's link.
          handler: () => this.navigateByProtocol(`call_${this.id}`),
        },
        {
          when: sms,
          text: 'common.sendSms',
          icon: 'chatbubble-outline',
          handler: () => this.navigateByProtocol(`sms_${this.id}`),
        },
      ];
      // `when` has done its work here and is not passed on to the sheet.
      const buttons = ways
        .filter(({ when }) => when)
        .map(({ text, icon, handler }) => ({ text, icon, handler }));
      await this.showActionSheet<unknown>(buttons, {
        header: 'common.contactar',
        cancelHandler: () => undefined,
      });
    } else if (interna && (await this.showAlert({ header: 'common.llamadaInterna', YesNo: true }))) {
      await voiceIp.makeCall(to);
    }
  }

  /** The system takes it from here. */
  navigateByProtocol(id: string): void {
    // Clicking a real link leaves it to the system to choose what handles `tel:` or `sms:`. If the
    // link is no longer rendered, nothing happens.
    document.getElementById(id)?.click();
  }
}
