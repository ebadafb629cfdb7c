/*
 * Shows one conversation at a time and lets an operator answer it, search it, book from it and
 * close it. The session comes in through the input, as a preloaded row or from a read by route id,
 * and its idreg names the query that holds its messages. Socket events and page requests change
 * that query or replace the session object. The change check then lays the rows out oldest first,
 * and Reading notes the scroll place before the new rows are drawn and puts it back after. Drafts
 * and texts on their way live in the service's outbox by session id, so they outlast a turn to
 * another conversation.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  type AfterViewChecked,
  Component,
  EventEmitter,
  inject,
  Input,
  Output,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { FlotasService } from '@app/flotas/flotas.service';
import type { Persona } from '@app/personas/persona.model';
import { VoiceIpCallComponent } from '@app/voice-ip/shared/voice-ip-call.component';
import type { VoiceIpReservarRequest, WhoIsCallingResult } from '@app/voice-ip/voice-ip.model';
import { apiErrorMessage, answered } from '@core/api/api-error';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import { PageHeader } from '@core/pages/header/page-header.component';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListFailure } from '@core/pages/list/list-failure.component';
import { rowActionsOf } from '@core/realtime/row-actions';
import { untilAnswered } from '@core/api/until-answered';
import { serverClock } from '@core/util/server-clock';
import type { ChatProviderEventMessage } from '@core/realtime/websocket.service';
import { whenSettled } from '@core/base/arrival';
import { focusOn } from '@core/base/page-focus';
import { hasMouse } from '@core/util/breakpoint';
import { safeJsonStringify } from '@core/util/json';
import { goOnWith } from '@core/util/told';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { SearchText } from '@core/widgets/search-text.directive';
import { IonButton, IonContent, IonFooter, IonProgressBar, IonSearchbar, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import {
  interactionFailureText,
  type InteractionFailure,
  InteractionError,
  type InteractionMessage,
  InteractionMessageKind,
  type InteractionSession,
  type InteractionSessionData,
  parseInteractionData,
} from '../interaction.model';
import { isVoiceIpFrontendCallEvent } from '../exchange.model';
import { interactionMessagesEntitySchema, interactionSessionsEntitySchema } from '../interactions.schema';
import { InteractionsService } from '../interactions.service';
import type { SentText } from '../reglas/outbox';
import { numberOf } from '../reglas/voice-names';
import { closingData, isChannelOn, outgoingText } from '../reglas/outgoing';
import { interactionSessionsRelations } from '../relations';
import { InteractionMessageBodyPipe } from '../shared/message.pipes';
import { InteractionSessionTitlePipe } from '../shared/session.pipes';
import { ChatBubbles } from './chat-bubbles.component';
import { ChatComposer } from './chat-composer.component';
import { Reading } from './reading';

/** A taxi is wanted for the conversation that shows: now, or at another time. */
export interface ReservaFromChat extends VoiceIpReservarRequest {
  interactionSession: InteractionSession;
  persona?: Persona;
}

/** Pixels above the first message at which the older ones are asked for. */
const EARLY = 300;

/** A conversation, its newest words at the bottom, and where an operator answers. */
@Component({
  selector: 'app-interaction-messages',
  imports: [
    ChatBubbles,
    ChatComposer,
    InteractionSessionTitlePipe,
    IonButton,
    IonContent,
    IonFooter,
    IonProgressBar,
    IonSearchbar,
    IonSpinner,
    ListFailure,
    NgTemplateOutlet,
    PageHeader,
    RowIcon,
    SearchText,
    TranslatePipe,
    VoiceIpCallComponent,
  ],
  providers: [InteractionMessageBodyPipe],
  encapsulation: ViewEncapsulation.None,
  styleUrls: ['../../../core/pages/list/list-search.css', './interaction-messages.page.css'],
  templateUrl: './interaction-messages.page.html',
})
export class InteractionMessagesPage
  extends AbstractListComponent<InteractionMessage>
  implements AfterViewChecked
{
  override readonly service = inject(InteractionsService);
  override readonly schema = interactionMessagesEntitySchema;
  private readonly flotas = inject(FlotasService);
  private readonly bodies = inject(InteractionMessageBodyPipe);
  override canCreate = false;

  /** The screen around it may put the conversation away. */
  @Output() readonly closeWindow = new EventEmitter<void>();
  @Output() readonly reservarRequested = new EventEmitter<ReservaFromChat>();
  @ViewChild(ChatComposer) composer?: ChatComposer;
  @ViewChild(IonSearchbar) private searchField?: IonSearchbar;

  idInteractionSession?: number;
  /**
   * Set while one of this console's calls belongs to the session, undefined otherwise;
   * setWebRTCSessionId alone writes it.
   */
  webRTCSessionId?: string;
  /** Who is to travel. */
  persona?: Persona;
  /**
   * True while the request to close is running, so that a second press does nothing.
   */
  closing = false;
  isArriving = false;
  /** The oldest first. */
  displayRows: readonly InteractionMessage[] = [];

  readonly RESERVA = TIPO_SERVICIO_RESERVA;
  readonly SOLICITUD = TIPO_SERVICIO_SOLICITUD;

  private session?: InteractionSession;
  /**
   * Calls readOlder whenever the scroll position is less than EARLY pixels from the top.
   */
  private readonly reading = new Reading(() => this.readOlder(), EARLY);
  /**
   * The `shown` object that displayRows was last built from; it is compared by identity.
   */
  private arranged?: object;
  private hasMoved = false;

  /**
   * An undefined session is ignored, so the last one stays. Before the list has a query only the
   * fields are filled, and ngOnInit does the rest. A new object with the same idreg replaces the
   * session without reading its messages again.
   */
  @Input() set interactionSession(session: InteractionSession | undefined) {
    if (!session) return;
    const isOther = !!this.query && this.idInteractionSession !== Number(session.idreg);
    this.session = session;
    this.idInteractionSession = Number(session.idreg);
    // Needs the new session already in place, as it builds the call's id from it. In the same way
    // turnTo, just below, takes its query key from the new idInteractionSession.
    this.setWebRTCSessionId();
    if (isOther) this.turnTo();
    if (this.isOnScreen) this.showFlota();
  }
  get interactionSession(): InteractionSession | undefined {
    return this.session;
  }

  get whoIsCalling(): WhoIsCallingResult | undefined {
    return parseInteractionData<InteractionSessionData>(this.session?.data).whoIsCalling ?? undefined;
  }
  get wsConnected(): boolean {
    return this.service.ws.wsConnected;
  }

  override ngOnInit(): void {
    const { service } = this;
    const preloadedRow = this.takeFrom(service, 'preloadedRow');
    if (this.isRouted && !this.session) {
      // A missing or unreadable parameter gives NaN, which becomes undefined here.
      this.idInteractionSession = Number(this.route.snapshot.params['idInteractionSession']) || undefined;
      const chosen = preloadedRow as InteractionSession | null | undefined;
      // Somebody else's, as after a step back in the browser, would mix two conversations.
      if (chosen && Number(chosen.idreg) === this.idInteractionSession) this.interactionSession = chosen;
    }
    // The key contains the session id, so it can only be made once the input, the route or the
    // preloaded row has given one.
    this.queryKey = this.ownKey;
    this.followEvents();
    super.ngOnInit();
    this.live.redrawDelay = 80;
    service.followChannels();
    // Only a page that got its session neither from the input nor from a preloaded row has to
    // fetch it. The messages don't wait for it, since the id is enough to ask for them.
    if (!this.session) void this.readSession();
  }

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    // The scroll area comes through a promise, and the page may be gone by then. Starting after
    // ngOnDestroy would leave a listener and an observer that nobody removes.
    void this.content?.getScrollElement().then((area) => this.destroyed || this.reading.start(area));
  }

  /** An operator answers at once: the call that rings, else the words. */
  override focusToDo(): boolean {
    // Without a mouse the focus stays where it is, and the answer is still true.
    if (!hasMouse()) return true;
    const call = this.elementRef.nativeElement.querySelector<HTMLElement>('voice-ip-call .accept');
    return focusOn(call ?? this.composer?.box.nativeElement) || super.focusToDo();
  }

  /** A folded search shows as long as somebody is in it, or has found something. */
  toggleSearch(): void {
    void this.searchField?.setFocus();
  }
  endSearch(): void {
    this.search.match = '';
    this.focusToDo();
  }

  /** Half a sentence waits for whoever has looked at another conversation. */
  get draft(): string {
    return this.service.outbox.drafts.get(this.idInteractionSession!) ?? '';
  }
  set draft(text: string) {
    this.service.outbox.drafts.set(this.idInteractionSession!, text);
  }

  // In the console the others follow the fleet of the conversation, for as long as that is on the screen.

  private isOnScreen = false;
  /**
   * Runs on entering, on leaving and when a session is set on screen. Off screen it passes
   * undefined, which is why both view hooks change isOnScreen first. Outside the call center it
   * does nothing.
   */
  private showFlota() {
    if (this.callCenter) this.flotas.showFlota(this.isOnScreen ? Number(this.session?.idFlota) : undefined);
  }
  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.isOnScreen = true;
    this.showFlota();
  }
  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.isOnScreen = false;
    this.showFlota();
  }

  override ngOnDestroy(): void {
    // A page can be destroyed while it is still on screen; going through the leave hook here lets
    // go of the fleet in that case too.
    if (this.isOnScreen) this.ionViewWillLeave();
    this.reading.end();
    super.ngOnDestroy();
    this.service.forgetQuery(this.query);
    this.service.followChannels();
  }

  /** Each conversation has rows of its own: those of another one can never come among them. */
  private get ownKey(): string {
    return `interactionMessages ${this.idInteractionSession}`;
  }
  protected override get hasOwnRows(): boolean {
    return false;
  }

  /**
   * Swaps the query for one under the new key; idInteractionSession must already be the new one.
   * The old query is emptied first and forgotten once its successor is registered. Going to the
   * end marks the reader as at the end, so no scroll place of the old conversation is carried over
   * to the new rows.
   */
  private turnTo() {
    const { service, query } = this;
    query?.clear();
    this.query = service.registerQuery(this.model, this.ownKey);
    service.forgetQuery(query);
    // These belong to the conversation that was left: its traveller must not be booked for the
    // next one, and a `closing` still true would make closeInteraction return at once.
    Object.assign(this, { answered: false, persona: undefined, closing: false });
    this.reading.goToEnd();
    this.rowsChanged();
    this.letRun(this.request({ now: true }));
  }

  private async readSession() {
    const query = new EntityQuery(interactionSessionsEntitySchema);
    try {
      const session = await firstValueFrom(this.service.getRow(query, this.idInteractionSession));
      // The input may have brought a session while this read was under way; that one wins.
      if (!this.destroyed && !this.session) this.interactionSession = session;
    } catch (error) {
      if (this.destroyed) return;
      // Not awaited: the page goes away while the alert still stands.
      void this.showAlert({ message: apiErrorMessage(error) ?? 'common.unexpectedError' });
      await this.leave();
    }
  }

  private leave(): Promise<void> | void {
    return this.callCenter ? this.closeWindow.emit() : this.close();
  }

  // What shows, and where one reads

  override ngDoCheck(): void {
    super.ngDoCheck();
    // The check runs very often, so the rows are laid out again only when `shown` is another
    // object. Changing the same object in place would go unseen here.
    if (this.shown === this.arranged) return;
    this.arranged = this.shown;
    this.service.outbox.findSent(this.idInteractionSession!, this.rows);
    const rows = this.shown.groups.flatMap((group) => group.rows);
    // The groups hold the newest first, so the filtered list is turned round for reading
    // downwards.
    this.displayRows = rows.filter((message) => this.saysSomething(message)).reverse();
    // At this point the page still shows the old rows, because the template is updated after
    // ngDoCheck. Measured any later, the place to hold would already have moved.
    this.reading.remember();
    this.hasMoved = true;
  }

  ngAfterViewChecked(): void {
    // Without this flag restore would run after every check and pull the reader back to the held
    // message each time they scroll away from it.
    if (!this.hasMoved) return;
    this.hasMoved = false;
    // The new rows are drawn by now. If the held message stood 40 pixels below the top and now
    // stands at 540 because older ones came above, scrollTop grows by 500 and the message is back
    // in its place.
    this.reading.restore();
  }

  /** Many steps of a call are the exchange's own affair. */
  private saysSomething(message: InteractionMessage): boolean {
    // Any other kind shows even without words. An event shows only if the pipe finds text for it;
    // until the session has been read, the provider type comes from the message's own session.
    if (message.kind !== InteractionMessageKind.Event) return true;
    return !!this.bodies.transform(
      message,
      this.session?.providerType ?? message.interactionSession?.providerType,
    );
  }

  override get allowScrollToTop(): boolean {
    return false;
  }
  override get allowScrollToBottom(): boolean {
    return true;
  }
  override get scrollToBottomVerticalPosition(): 'bottom' {
    return 'bottom';
  }
  /** One begins at the end. */
  override scrollToTop(): undefined {
    return undefined;
  }

  get hasOlder(): boolean {
    return !!this.query?.page && !this.query.completed;
  }

  private readOlder() {
    const { query } = this;
    // Scrolling can call this many times in a row; `loading` keeps a second request from starting
    // beside the first. A query without a page has nothing to go on from yet.
    if (!query?.page || query.completed || this.loading || this.destroyed) return;
    this.zone.run(() => this.letRun(this.request({ event: {} })));
  }

  /**
   * After each answer the scroll place is looked at again, which may ask for the next page. With
   * an area 600 pixels high and 800 of messages, the end lies at scrollTop 200, under EARLY, so
   * more is read; with 1000 it lies at 400 and the chain stops. It also stops once the query is
   * completed.
   */
  override async request(options: ListRequest = {}): Promise<InteractionMessage[]> {
    const rows = await super.request(options);
    // A few short messages leave room for more.
    this.later(0, () => this.reading.look());
    return rows;
  }

  // What happens elsewhere

  private followEvents() {
    const { ws, voiceIp, hearsCalls } = this.service;
    this.follow(ws.chatMessagesReceivedSubject, ({ message, isCallback }) =>
      this.onChatMessagesReceived(message as unknown as InteractionMessage, isCallback),
    );
    this.follow(ws.chatProviderEventSubject, (event) => this.onChatProviderEvent(event));
    this.follow(ws.voiceIpCallEventSubject, (event) => this.onVoiceIpCallEvent(event));
    this.follow(voiceIp.webRTCSessionChangedSubject, () => this.setWebRTCSessionId());
    this.follow(this.service.queriesRenewed, () => this.live.redrawSoon());
    // The service reads again what is shown to those who follow calls.
    if (!hearsCalls)
      this.follow(ws.reconnectedSecurlySubject, () => void untilAnswered(this, () => this.renew()));
    this.follow(rowActionsOf(ws, 'interactionSessions'), ({ data, isIncomplete }) => {
      // The data may be one row or several. A negative idreg stands for a row that is gone, so
      // -812 still matches conversation 812.
      const row = [data].flat().find(({ idreg }) => Math.abs(idreg) === this.idInteractionSession);
      if (row && this.session) this.takeSession(row);
      if (isIncomplete) void this.catchUpSession();
    });
  }

  /** Somebody closed it, or the assistant came or went. */
  private takeSession({ idreg, closed, aiEnabled }: Partial<InteractionSession>) {
    const session = this.session!;
    const isGone = Number(idreg) < 0;
    // Only `closed` and `aiEnabled` are taken over; the rest, the positive idreg included, stays
    // as it was. A row without a closing time doesn't reopen a closed session, and a row that is
    // gone gets the server's present time if it brings none.
    this.session = {
      ...session,
      closed: closed ?? (isGone ? serverClock.at() : session.closed),
      aiEnabled: aiEnabled ?? session.aiEnabled,
    };
  }

  /** It may have been closed while nothing could be heard. */
  private async catchUpSession(): Promise<void> {
    // Kept from before the wait: if the page has turned to another conversation meanwhile, the
    // answer no longer fits and is dropped.
    const id = this.idInteractionSession;
    const query = new EntityQuery(interactionSessionsEntitySchema);
    const read = id && (await untilAnswered(this, () => firstValueFrom(this.service.getRow(query, id))));
    if (read && this.session && id === this.idInteractionSession) this.takeSession(read);
  }

  /**
   * sendText passes the query it started with, so a late answer renews the conversation the text
   * was written in, not the one that shows by then.
   */
  private async renew(query = this.query): Promise<void> {
    if (!query) return;
    await this.service.renewRows(query, { host: this });
    this.live.redrawSoon();
  }

  onChatMessagesReceived(message: InteractionMessage, isCallback = false): void {
    const { query } = this;
    if (!this.session || !query || Number(message.idInteractionSession) !== this.idInteractionSession) return;
    const isKnown = query.indexOf(message.idreg) >= 0;
    // Taken before the message goes in, so `newest` is the newest one until now. With 500 as the
    // oldest row read, news of 420 is dropped, since taking it in would leave a gap between the
    // two; it comes when that page is read.
    const [oldest, newest] = this.ends;
    // What became of a message that was never read here is no news.
    if (!isKnown && !query.completed && oldest && Number(message.idreg) < Number(oldest.idreg)) return;
    query.take([{ ...message, data: parseInteractionData(message.data) }]);
    // In an empty list the newest counts as 0, so the first message is new.
    const isNew = !isKnown && Number(message.idreg) > Number(newest?.idreg ?? 0);
    const { itemsPerPage } = this.list;
    // A conversation that stays open all day doesn't grow; whoever reads further up keeps what they read.
    const isLong = !query.completed && this.rows.length > itemsPerPage;
    // With 30 to a page and 40 rows read, each new message drops the one with the lowest idreg,
    // and 40 remain.
    if (isNew && isLong && this.reading.isAtEnd && oldest) query.remove(oldest.idreg);
    // Takes the reader down even from further up. It comes before the redraw, so that restore goes
    // to the end once more when the new message is drawn.
    if (isCallback) this.reading.goToEnd();
    this.rowsChanged();
  }

  private get ends(): [oldest?: InteractionMessage, newest?: InteractionMessage] {
    // Sorted as a copy, so the shown order stays untouched, and by number, since as text "1000"
    // would come before "999". Without rows both ends are undefined.
    const rows = [...this.rows].sort((a, b) => Number(a.idreg) - Number(b.idreg));
    return [rows[0], rows.at(-1)];
  }

  onVoiceIpCallEvent(event: unknown): void {
    if (isVoiceIpFrontendCallEvent(event)) this.onChatMessagesReceived(event.interactionMessage);
  }

  onChatProviderEvent({ providerType, idFlota, event, data }: ChatProviderEventMessage): void {
    const { session } = this;
    // Another fleet's channel is not this conversation's.
    const isOwn = session?.providerType === providerType && Number(session.idFlota) === Number(idFlota);
    if (event !== 'commandExecuted' || !isOwn) return;
    const { type, enabled, idInteractionSession } = (data ?? {}) as Record<string, unknown>;
    // A stop concerns the whole channel, so no conversation is compared and the page leaves at
    // once. The assistant's switch names one conversation and counts only for that.
    if (type === 'stop') {
      void this.showAlert({ header: 'common.Atencion', message: 'interaction.provider.botAturat' });
      void this.leave();
    } else if (type === 'setAiEnabled' && Number(idInteractionSession) === this.idInteractionSession) {
      this.session = { ...session, aiEnabled: !!enabled };
    }
  }

  /** The call that this console holds, if it is the one that shows. */
  setWebRTCSessionId(): void {
    const { session, service } = this;
    // Outside the call center, or without a session, this is no string and matches no call, so
    // webRTCSessionId becomes undefined.
    const id = this.callCenter && session && `${session.serverKey}:${session.externalId}`;
    const hadCall = !!this.webRTCSessionId;
    this.webRTCSessionId = service.voiceIp.webRTCSessions.find((call) => call.id === id)?.id;
    if (hadCall && !this.webRTCSessionId) this.arrive();
  }

  /** Buttons slide to where the call was: a second press there was meant to hang up. */
  private arrive(): void {
    // An earlier wait is called off first; its end would otherwise clear isArriving too soon for
    // this one.
    this.stopArriving?.();
    this.isArriving = true;
    this.stopArriving = whenSettled(() => (this.isArriving = false));
  }
  private stopArriving?: () => void;

  // Writing

  get isChannelOn(): boolean {
    return !!this.session && !this.session.closed && isChannelOn(this.session, this.service.user);
  }
  get isOpen(): boolean {
    return this.wsConnected && this.isChannelOn && !!this.service.user.proveedor;
  }
  get hint(): string {
    // The order matters: isChannelOn is false for a closed session too, so closing has to be asked
    // about first. Before the session is there, only the connection decides.
    const { session } = this;
    if (session?.closed) return 'interactionMessages.closed';
    if (session && !this.service.user.proveedor) return 'interaction.error.AccessDenied';
    if (session && !this.isChannelOn) return 'interactionMessages.disabled';
    return this.wsConnected ? 'interactionMessages.write' : 'interactionMessages.offline';
  }

  /** Texts on their way, also those of somebody who has looked at another conversation since. */
  get onTheWay(): readonly SentText[] {
    return this.service.outbox.onTheWay(this.idInteractionSession!);
  }

  async sendText(body: string): Promise<void> {
    // Held for the whole sending, so a turn to another conversation meanwhile doesn't redirect the
    // text.
    const { session, service, query } = this;
    if (!session) return;
    const idProveedor = service.user.proveedor?.idreg;
    if (!idProveedor) {
      // ChatComposer empties its box before it emits the text, so the words are put back as a
      // draft here or they would be lost.
      this.draft = body;
      return this.showFailedError({ code: InteractionError.AccessDenied });
    }
    const id = Number(session.idreg);
    const deliver = async (text: SentText) => {
      // The list knew the newest ones before they are read here.
      const known = [...(query?.rows ?? []), ...(session.interactionMessages ?? [])];
      // The highest idreg known before sending: with 410 and 415 known it is 415, with none it is
      // 0. Any message above it came later than this text was begun.
      text.after = Math.max(0, ...known.map(({ idreg }) => Number(idreg) || 0));
      const message = outgoingText(session, text.body, service.user);
      const failed = await new Promise<InteractionFailure | undefined>((resolve) => {
        void service.ws.sendChatMessage(message as never, (answer) => resolve(answer.failed));
      });
      // Without an answer the text may still be there: one looks before somebody sends it again.
      if (failed?.code === InteractionError.Timeout) {
        // If this read fails too, the timeout is still what gets reported.
        await this.renew(query).catch(goOnWith());
        service.outbox.findSent(id, query?.rows ?? []);
      }
      return failed;
    };
    const failed = await service.outbox.send(id, { body, idProveedor }, deliver);
    this.zone.run(() => failed && void this.showFailedError(failed));
  }

  async showFailedError(failed: InteractionFailure): Promise<void> {
    await this.showAlert({ header: 'common.error', message: interactionFailureText(failed) });
    if (!this.service.user.isDeveloper || !failed.data) return;
    const message = safeJsonStringify(failed.data).replaceAll('\n', '<br>');
    await this.showAlert({ header: "Detalls de l'error", message });
  }

  // What an operator does with a conversation

  async addPersona(): Promise<void> {
    const { session, whoIsCalling } = this;
    const idFlota = this.flotas.flotaPredeterminada?.idreg;
    const people = [this.persona, whoIsCalling?.persona, session?.persona, session?.user];
    // The first number that isn't empty wins: the traveller already chosen, then who is calling,
    // then the session's own persona and user. Only after them come the number of the session and
    // the company's.
    const known = people.map((one) => one?.telefono).find(Boolean);
    const telefono = known || numberOf(session) || session?.empresa?.telefono;
    this.persona = await this.service.pickRow<Persona>({
      route: 'mi-perfil/personas',
      selected: null,
      canCreate: true,
      initialize: { idFlota },
      queryParamsForDetail: { idFlota, telefono },
    });
  }

  reservar(tipo: number, call?: VoiceIpReservarRequest): void {
    const { session: interactionSession, persona } = this;
    // The call's details are spread first, so the type, session and traveller given here win over
    // fields of the same name. Without a session nothing is asked for.
    if (interactionSession) this.reservarRequested.emit({ ...call, tipo, interactionSession, persona });
  }

  /** Only the back-end's word closes a conversation; until then nothing of it is lost. */
  async closeInteraction(): Promise<void> {
    // This stays the session as it was when closing began. The catch below looks at this.session
    // instead, because takeSession puts a new object there when news of the closing arrives during
    // the request.
    const { session, service } = this;
    const { proveedor } = service.user;
    if (this.closing || !session) return;
    // Already closed, there is nothing to send, and only the window is put away.
    if (session.closed) return this.closeWindow.emit();
    if (!proveedor) return this.showFailedError({ code: InteractionError.AccessDenied });
    this.closing = true;
    try {
      const url = await EntityModel.resolveUrl({
        entityName: 'interactionSessions',
        id: Number(session.idreg),
        relations: interactionSessionsRelations,
        host: this,
      });
      const body = { closed: serverClock.at().slice(0, 16), data: closingData(session, proveedor.idreg) };
      await answered(service.api.put(url, body));
      this.closeWindow.emit();
    } catch (error) {
      // Its answer got lost, or a colleague was quicker.
      if (this.session?.closed) this.closeWindow.emit();
      else void this.showError({ error });
    } finally {
      // Also after a failure, so that closing can be tried again.
      this.closing = false;
    }
  }
}
