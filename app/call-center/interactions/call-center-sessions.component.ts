import { booleanAttribute, Component, inject, Input, ViewChild } from '@angular/core';
import type { InteractionSession } from '@app/interactions/interaction.model';
import type { InteractionMessagesPage } from '@app/interactions/messages/interaction-messages.page';
import type { InteractionSessionsPage } from '@app/interactions/sessions/interaction-sessions.page';
import type { ShortcutPressedEvent } from '@app/keyboard-shortcuts/keyboard-shortcut.model';
import { KeyboardShortcutsService } from '@app/keyboard-shortcuts/keyboard-shortcuts.service';
import { VoiceIpCallComponent } from '@app/voice-ip/shared/voice-ip-call.component';
import type { VoiceIpSession } from '@app/voice-ip/voice-ip-session';
import type { VoiceIpSessionChange } from '@app/voice-ip/voice-ip.model';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { mayTakeFocus } from '@core/base/panel-window';
import { forgetKeys, isExpected, keepKeysUntil, takeKeys } from '@core/base/type-ahead';
import { HANDS_REST_AFTER_MS, Typing } from '@core/base/typing';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { PagePanel } from '@core/pages/panels/page-panel.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { CallCenterService, type ReservaRequest } from '../call-center.service';
import { type Figure, MetricsBlock } from './metrics-block.component';

const LIST = 'app-interaction-sessions';
const CHAT = 'app-interaction-messages';
/** Milliseconds between two looks at whether somebody's hands rest. */
const LOOK_EVERY_MS = 150;
const ACCEPT = '.accept';
const BOOK = '.book button';

/** Nobody counts calls yet: these figures are samples, to show what will stand here. */
const FIGURES: readonly Figure[] = [
  { value: 68, share: '85%', text: 'ateses', color: 'var(--green)' },
  { value: 12, share: '15%', text: 'perdudes', color: 'var(--red)' },
  { value: 33, share: '41%', text: 'IVR', color: 'var(--blue)' },
];
const AVERAGES = [
  { icon: 'incoming-arrow', text: 'Entrants : ', value: '294' },
  { icon: 'outcoming-arrow', text: 'Sortints : ', value: '31' },
  { icon: 'accepted', text: 'Repic : ', value: '21s' },
  { icon: 'accepted', text: 'Trucada : ', value: '25s' },
];
const fleet = (
  idreg: number,
  nombre: string,
  [incomingCalls, atesesIa, ring, call, missedCalls]: number[],
) => ({
  idreg,
  nombre,
  metrics: { incomingCalls, atesesIa, AvgRingTime: ring, AvgCallTime: call, missedCalls },
});

/** The calls and chats that are going on, the conversation that somebody has opened, and a taxi for either. */
@Component({
  selector: 'app-call-center-sessions',
  imports: [MetricsBlock, PagePanel, RowIcon, TranslatePipe, VoiceIpCallComponent],
  styleUrl: './call-center-sessions.component.css',
  templateUrl: './call-center-sessions.component.html',
})
export class CallCenterSessionsComponent extends AbstractComponent {
  private readonly service = inject(CallCenterService);
  readonly user = inject(UserService);
  private readonly typing = inject(Typing);
  @ViewChild(PagePanel, { static: true }) private panel!: PagePanel;

  @Input({ transform: booleanAttribute }) mostrarMetricas = true;

  readonly RESERVA = TIPO_SERVICIO_RESERVA;
  readonly SOLICITUD = TIPO_SERVICIO_SOLICITUD;
  readonly figures = FIGURES;
  readonly averages = AVERAGES;
  readonly mockupMetricasFlotas = [
    fleet(5, 'Pelmora', [294, 275, 21, 25, 2]),
    fleet(6, 'Castellmar', [14, 12, 19, 21, 1]),
    fleet(2, 'Port Garbí', [6, 6, 20, 34, 0]),
  ];

  constructor() {
    super();
    this.follow(inject(KeyboardShortcutsService).shortcutPressed, (event) => this.onShortcutPressed(event));
    const { voiceIp } = this.service;
    this.follow(voiceIp.webRTCSessionChangedSubject, (change) => this.onCall(change));
    this.follow(voiceIp.answering, (session) => void this.goOnWith(session));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.service.calls = this;
  }
  override ngOnDestroy(): void {
    if (this.service.calls === this) this.service.calls = undefined;
    super.ngOnDestroy();
  }

  /** The console may lie under another page, or have put this panel away. */
  isShown(): boolean {
    return this.elementRef.nativeElement.checkVisibility({ visibilityProperty: true });
  }

  /** The calls of this console that no open conversation shows. */
  get unseenCalls(): readonly VoiceIpSession[] {
    // Another one comes on top: the buttons under the hand stay where they are.
    return this.service.voiceIp.sessionsBelow.toReversed();
  }

  get noTelephone() {
    return this.service.voiceIp.noTelephone;
  }

  get interactionMessagesOpened(): boolean {
    return this.panel.isCovered;
  }

  /** The list says which conversation is wanted; the conversation, that somebody in it wants a taxi. */
  followPage(page: AbstractComponent): void {
    const { localName } = page.elementRef.nativeElement;
    if (localName === LIST) {
      const list = page as unknown as InteractionSessionsPage;
      list.preloadedRowOpened.subscribe((session) => void this.onPreloadedRowOpened(session));
    } else if (localName === CHAT) {
      const chat = page as unknown as InteractionMessagesPage;
      chat.closeWindow.subscribe(() => void this.panel.leave(chat));
      const goOn = () => void chat.focusToDo();
      chat.reservarRequested.subscribe(({ tipo, ...rest }) => this.reservar(tipo, { ...rest, goOn }));
    }
  }

  async onPreloadedRowOpened(interactionSession: InteractionSession): Promise<void> {
    const address = this.router.createUrlTree(['/interaction-messages', interactionSession.idreg]);
    const chat = await this.panel.open(address, { inputs: { interactionSession } });
    // Enter answers the call that was opened; in a chat one begins to write.
    if (chat) this.later(0, () => this.focusIn(chat.elementRef.nativeElement));
  }

  private focusIn(place: HTMLElement) {
    if (!mayTakeFocus(this.panel.element)) return;
    const [call, text] = [`voice-ip-call ${ACCEPT}`, 'textarea, input:not([type=search])'].map((one) =>
      place.querySelector<HTMLElement>(one),
    );
    (call ?? text)?.focus({ preventScroll: true });
  }

  /**
   * Somebody rings: free hands answer whoever has waited longest with Enter, and book for them with the next one. Who is
   * in a call is left in peace.
   */
  private onCall({ action, sessionId }: VoiceIpSessionChange) {
    const { voiceIp } = this.service;
    const session = voiceIp.webRTCSessions.find(({ id }) => id === sessionId);
    if (action !== 'add' || !session) return;
    // Whoever has just confirmed something may press once more to be sure.
    const isNext = () =>
      !voiceIp.current && voiceIp.ringing[0] === session && this.typing.idle > HANDS_REST_AFTER_MS;
    this.offer(session, ACCEPT, () => !!session.isInProgress, isNext);
    // The call takes its listener along when it ends.
    session.statusChanged.subscribe((status) => {
      if (this.destroyed) return;
      // Going on with somebody moves only the hands that lay on another caller's booking.
      const isBack = status?.type === 'unhold' && document.activeElement?.matches(`voice-ip-call ${BOOK}`);
      if (!isBack && (status?.type !== 'accepted' || this.next === session)) return;
      const isCurrent = () => voiceIp.current === session;
      this.offer(session, BOOK, () => !!session.isEstablished, isCurrent);
    });
  }

  /** Whoever answers books next: their keys wait for that, unless they have begun something elsewhere. */
  private async goOnWith(session: VoiceIpSession): Promise<void> {
    if (this.next === session || !this.isShown() || this.typing.hasBegun) return;
    this.next = session;
    const book = () => (session.isEstablished ? this.buttonOf(session, BOOK) : undefined);
    const isWanted = await keepKeysUntil(() => !!book() || !!session.isEnded);
    if (this.next === session) this.next = undefined;
    if (!isWanted) return;
    const found = book();
    if (!found) return forgetKeys();
    found.focus({ preventScroll: true });
    void takeKeys(this.elementRef.nativeElement);
  }
  /** Who is being answered by hands that go on with them. */
  private next?: VoiceIpSession;

  /** Where it can be pressed. */
  private buttonOf(session: VoiceIpSession, button: string): HTMLElement | null {
    const card = `voice-ip-call[data-call="${CSS.escape(session.id)}"]`;
    return this.elementRef.nativeElement.querySelector(`${card} ${button}:enabled`);
  }

  /** Focuses a button of a call as soon as its turn has come and nobody's hands are elsewhere. */
  private offer(
    session: VoiceIpSession,
    button: string,
    isWanted: () => boolean,
    isItsTurn: () => boolean,
  ): void {
    this.zone.runOutsideAngular(() =>
      this.later(LOOK_EVERY_MS, () => {
        if (!isWanted()) return;
        const found = this.buttonOf(session, button);
        // The hands have found it by themselves, and may have gone on from there.
        if (found && found === document.activeElement) return;
        const isFree = this.typing.isResting && !isExpected();
        if (found && isItsTurn() && isFree) found.focus({ preventScroll: true });
        else this.offer(session, button, isWanted, isItsTurn);
      }),
    );
  }

  reservar(tipo: number, extra?: Omit<ReservaRequest, 'tipo'>): void {
    this.service.reservaRequested.next({ ...extra, tipo });
  }

  onShortcutPressed({ shortcut, validContexts }: ShortcutPressedEvent): void {
    if (!validContexts.includes('callCenter') || this.interactionMessagesOpened) return;
    if (shortcut.command !== 'callCenterServicios.reservar') return;
    if (this.user.hasPermission('servicios.reservar')) this.reservar(TIPO_SERVICIO_RESERVA);
  }
}
