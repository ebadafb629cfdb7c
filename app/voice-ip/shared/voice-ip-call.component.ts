import {
  booleanAttribute,
  Component,
  EventEmitter,
  inject,
  Input,
  type OnChanges,
  Output,
  type SimpleChanges,
} from '@angular/core';
import { CallCenterService } from '@app/call-center/call-center.service';
import {
  normalizeVoiceIpExtensionName,
  parseVoiceIpUserExtensionName,
} from '@app/interactions/reglas/voice-names';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { ARRIVAL_MS, whenSettled } from '@core/base/arrival';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { goOnWith } from '@core/util/told';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { Subscription } from 'rxjs';
import { callerOf } from '../reglas/caller';
import type { VoiceIpSession } from '../voice-ip-session';
import type { VoiceIpReservarRequest, WhoIsCallingResult } from '../voice-ip.model';
import { VoiceIpService } from '../voice-ip.service';

/** Milliseconds in which a card that has just come takes no click: it was meant for what lay there before. */
const GLANCE_MS = 400;

/** Milliseconds after an answer in which a hand that rests on it may press again: on a slow line voices take as long. */
const NO_VOICE_MS = 3_000;

/** Milliseconds until a look-up that has failed is tried again. */
const LOOK_AGAIN_MS = 3_000;

/**
 * One call: who it is, what can be done with it, and a taxi for them. Nothing here takes the keyboard from where
 * somebody is typing.
 */
@Component({
  selector: 'voice-ip-call',
  imports: [RowIcon, TranslatePipe],
  styleUrl: './voice-ip-call.component.css',
  templateUrl: './voice-ip-call.component.html',
  host: {
    '[attr.data-call]': 'webRTCSessionId',
    '[class.arriving]': 'isArriving',
    '[class.held]': '!!session?.isEstablished && !!session?.isHold',
    '[class.ringing]': 'isRinging',
    '[class.running]': '!!session?.isEstablished',
    '(mousedown)': '$event.preventDefault()',
  },
})
export class VoiceIpCallComponent extends AbstractComponent implements OnChanges {
  readonly voiceIp = inject(VoiceIpService);
  readonly user = inject(UserService);
  protected readonly console = inject(CallCenterService);
  readonly TIPO_SERVICIO_RESERVA = TIPO_SERVICIO_RESERVA;
  readonly TIPO_SERVICIO_SOLICITUD = TIPO_SERVICIO_SOLICITUD;

  @Input() webRTCSessionId?: string;
  /** Who it is, where that is known already. */
  @Input() whoIsCalling?: WhoIsCallingResult;
  /** The card stands below every page, as long as no other shows the call. */
  @Input({ transform: booleanAttribute }) inFooter = false;

  /** Asked in place of the service: a conversation knows more of whom the taxi is for. */
  @Output() readonly reservarRequested = new EventEmitter<VoiceIpReservarRequest>();

  session?: VoiceIpSession;
  usernameOrPhone = '';
  extensionOrPhone?: string;
  company?: string;
  /** The caller's clients. */
  clientes: readonly number[] = [];
  /** What keeps all buttons waiting. */
  preloading: string | false = false;
  isArriving = true;
  isEndResting = true;
  private resting?: ReturnType<typeof setTimeout>;
  private stopArriving?: () => void;
  private bound = new Subscription();
  private nextLookUp?: ReturnType<typeof setTimeout>;

  ngOnChanges({ webRTCSessionId, whoIsCalling }: SimpleChanges): void {
    if (webRTCSessionId) this.setSession(this.webRTCSessionId);
    else if (whoIsCalling && this.session && this.whoIsCalling) this.apply(this.whoIsCalling);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.restEnd();
    this.later(GLANCE_MS, () => (this.isArriving = false));
  }

  override ngOnDestroy(): void {
    this.stopArriving?.();
    this.bound.unsubscribe();
    super.ngOnDestroy();
  }

  get isRinging(): boolean {
    return this.session?.originator === 'remote' && !!this.session.isInProgress;
  }

  setSession(id?: string): void {
    this.bound.unsubscribe();
    this.bound = new Subscription();
    this.clientes = [];
    this.company = undefined;
    this.preloading = false;
    const session = this.voiceIp.webRTCSessions.find((one) => one.id === id);
    this.session = session;
    const name = session?.usernameOrPhone ?? '';
    this.usernameOrPhone = session?.originator === 'remote' ? shownName(name) : name;
    this.extensionOrPhone = session?.extensionOrPhone;
    if (!session) return;
    if (!this.inFooter) this.bound.add(this.voiceIp.showElsewhere(session));
    this.bound.add(
      session.statusChanged.subscribe((status) => {
        if (status && ['accepted', 'failed', 'ended'].includes(status.type)) this.preloading = false;
        if (status?.type === 'accepted') this.arrive();
      }),
    );
    void this.identify(session);
  }

  async acceptCall(): Promise<void> {
    const { session } = this;
    if (this.preloading || !session?.isInProgress || session.isEstablished) return;
    this.preloading = 'acceptCall';
    try {
      await this.voiceIp.accept(session);
    } catch (error) {
      console.warn('VoiceIpCallComponent.acceptCall()', error);
      if (this.session !== session) return;
      this.preloading = false;
      if (session.isInProgress) await this.voiceIp.sayNoMicrophone(error);
    }
  }

  toggleMute(): void {
    this.session?.toggleMute();
  }
  toggleHold(): void {
    if (this.session) this.voiceIp.toggleHold(this.session);
  }
  endCall(): void {
    this.session?.endCall();
  }

  /** Hands the caller over to a booking. */
  reservar(tipo: number): void {
    const { session, extensionOrPhone: telefono, reservarRequested } = this;
    if (!session || this.preloading) return;
    const whoIsCalling = this.whoIsCalling ?? this.voiceIp.whoIsCalling(session);
    this.stepAside();
    // Whoever has answered somebody else meanwhile goes on with them.
    const goOn = () => {
      const { id } = (session.isHold && this.voiceIp.current) || session;
      const card = `voice-ip-call[data-call="${CSS.escape(id)}"]`;
      document.querySelector<HTMLElement>(`${card} .book button`)?.focus({ preventScroll: true });
    };
    const request = { tipo, host: this, whoIsCalling, telefono, goOn };
    if (reservarRequested.observed) reservarRequested.emit(request);
    else this.voiceIp.reservar.next(request);
  }

  /** Shows the caller's trips. */
  async navigateServicios(): Promise<void> {
    const { session, extensionOrPhone: telefono } = this;
    if (!session || this.preloading) return;
    this.preloading = 'servicios';
    const isNewest = this.console.wanted.begin();
    // Whoever is quicker than the look-up is shown the same list.
    await this.identify(session);
    if (this.session !== session) return;
    this.preloading = false;
    if (!isNewest()) return;
    this.stepAside();
    const { clientes, usernameOrPhone: empresa } = this;
    const queryParams = clientes.length ? { idCliente: clientes.join(), empresa, telefono } : { telefono };
    await this.console.showTripsOf(queryParams);
  }

  /** Who hears no voice yet presses "answer" once more, where the other buttons are by now. */
  private arrive(): void {
    this.stopArriving?.();
    this.isArriving = true;
    this.stopArriving = whenSettled(() => (this.isArriving = false), NO_VOICE_MS);
    this.restEnd();
  }

  /** Who has just been refused or cut off doesn't come back: that button waits longest, whatever the hand does. */
  private restEnd(): void {
    clearTimeout(this.resting);
    this.isEndResting = true;
    this.resting = this.later(ARRIVAL_MS, () => (this.isEndResting = false));
  }

  /** The bar makes room for what opens. In the console the card and its buttons stay. */
  private stepAside(): void {
    if (this.console.showsCalls) return;
    this.voiceIp.toggleFooterVisibility(false);
    this.voiceIp.visibleButtons = false;
  }

  private async identify(session: VoiceIpSession): Promise<void> {
    try {
      const found = this.whoIsCalling ?? (await this.voiceIp.whoIsCalling(session));
      if (found && this.session === session) this.apply(found);
    } catch (error) {
      goOnWith()(error);
      clearTimeout(this.nextLookUp);
      this.nextLookUp = this.later(LOOK_AGAIN_MS, () => {
        if (this.session === session && !session.isEnded) void this.identify(session);
      });
    }
  }

  private apply(found: WhoIsCallingResult): void {
    const caller = callerOf(found);
    if (!caller) return;
    this.usernameOrPhone = caller.name || this.usernameOrPhone;
    this.clientes = caller.clientes;
    this.company = caller.company;
  }
}

const shownName = (name: string) =>
  parseVoiceIpUserExtensionName(name)?.name.replace('-', ' ') ?? normalizeVoiceIpExtensionName(name);
