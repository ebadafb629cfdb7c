/*
 * Shows conversations and calls as a live list, either as a page of its own or embedded in the
 * call centre console, where only open ones are asked for. Chat messages, call events and row
 * changes arrive over the socket and are worked into the rows already held by the query. Whatever
 * comes complete is taken over directly, and the rest goes to the base class. Each row keeps just
 * its newest message, from which its text, time and colour are drawn. Choosing a row emits it in
 * the console and navigates elsewhere.
 */
import { Component, EventEmitter, inject, Output, ViewEncapsulation } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { MinuteClock } from '@core/base/minute-clock';
import { expectKeys } from '@core/base/type-ahead';
import type { ApiSearchClause } from '@core/entity/clauses';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListParts } from '@core/pages/list/list-parts';
import type { RowTone } from '@core/pages/list/list-view';
import type { RowAction } from '@core/realtime/row-actions';
import { merge } from 'rxjs';
import {
  type InteractionMessage,
  InteractionMessageOrigin,
  type InteractionSession,
} from '../interaction.model';
import { isVoiceIpFrontendCallEvent } from '../exchange.model';
import { InteractionsService } from '../interactions.service';
import { isCallInProgress, isRinging, laterState, lineOf } from '../reglas/call-story';
import { isChannelOn } from '../reglas/outgoing';
import {
  InteractionProviderTypeIconPipe,
  InteractionSessionTimePipe,
  InteractionSessionTitlePipe,
  InteractionStatusColorPipe,
} from '../shared/session.pipes';
import { CallClock } from './call-clock.directive';

/**
 * Turns the names given by interactionStatusColor into CSS values; a name that isn't listed gets
 * no colour.
 */
const COLORS: Readonly<Record<string, string | undefined>> = {
  highlighted: 'var(--accent)',
  warning: 'var(--orange)',
  danger: 'var(--red)',
  dark: 'var(--ion-text-color)',
};
const OPEN: ApiSearchClause = ['closed', 'is', null];

/** The conversations and calls that are going on: who, how long, and the newest words. */
@Component({
  selector: 'app-interaction-sessions',
  imports: [
    ...ListParts,
    CallClock,
    InteractionProviderTypeIconPipe,
    InteractionSessionTimePipe,
    InteractionSessionTitlePipe,
    InteractionStatusColorPipe,
  ],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './interaction-sessions.page.css',
  template: `
    <list-frame
      [list]="this"
      help="call-center"
      tracks="'icon title text ai time' / 20px clamp(13rem, 26cqi, 22rem) minmax(0, 1fr) 18px 4rem"
      smallTracks="'icon title ai time' 'icon text ai time' / 20px minmax(0, 1fr) auto auto"
      [showAdd]="false"
    >
      <ng-template [listRow]="this" let-session>
        @let newest = session.interactionMessages?.[0];
        <i
          track="icon"
          [rowIcon]="session | interactionProviderTypeIcon"
          [class.interaction-provider-stopped]="!isActive(session)"
          [class.ringing]="isRinging(session)"
          [style.color]="colorOf(session | interactionStatusColor)"
        ></i>
        <b track="title">{{ session | interactionSessionTitle }}</b>
        <small track="text" [class.waits]="isWaiting(newest)">{{
          newest ? interactionMessageBody(newest) : ''
        }}</small>
        @if (session.aiEnabled) {
          <i track="ai" rowIcon="assets/icon/robot.svg" label="interaction.assistentAI.title"></i>
        }
        @if (newest) {
          @if (isCallInProgress(session)) {
            <span track="time" class="session-time" [callClock]="session"></span>
          } @else {
            <span track="time" class="session-time">{{ newest | interactionSessionTime: now() }}</span>
          }
        }
      </ng-template>
    </list-frame>
  `,
})
export class InteractionSessionsPage extends AbstractListComponent<InteractionSession> {
  override readonly service = inject(InteractionsService);
  override canCreate = false;

  /** The conversation that was chosen, for the screen around the list. */
  @Output() readonly preloadedRowOpened = new EventEmitter<InteractionSession>();

  protected readonly now = inject(MinuteClock).now;
  /**
   * toObservable() needs an injection context, so it is called in a field initialiser and not in
   * ngOnInit().
   */
  private readonly minutes = toObservable(this.now);
  /**
   * The template reaches only members of the class, so the imported functions are held as fields.
   */
  readonly isRinging = isRinging;
  readonly isCallInProgress = isCallInProgress;

  override ngOnInit(): void {
    // Inside the console there is nothing but the rows, and they are a list of their own.
    if (this.callCenter) {
      this.embeded = true;
      // Both values are set before super.ngOnInit() runs. A key that was given from outside is
      // kept.
      this.queryKey ??= 'callCenterInteractionSessions';
    }
    super.ngOnInit();
    // Somebody waits at the other end.
    this.live.redrawDelay = 80;
    const { service } = this;
    const { ws } = service;
    // Neither of these brings new rows. The passing minute alone changes the times shown, so
    // drawing again is enough.
    this.follow(merge(service.queriesRenewed, this.minutes), () => this.live.redrawSoon());
    this.follow(ws.chatMessagesReceivedSubject, ({ message }) =>
      this.onChatMessageReceived(message as unknown as InteractionMessage),
    );
    this.follow(ws.voiceIpCallEventSubject, (event) => this.onVoiceIpCallEvent(event));
    service.followChannels();
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.service.followChannels();
  }

  /** Messages reach the rows of both kinds of list through the service. */
  protected override get hasOwnRows(): boolean {
    return false;
  }

  override request(options: ListRequest = {}): Promise<InteractionSession[]> {
    // In the console this clause takes the place of any search given in the options.
    return super.request(this.callCenter ? { ...options, search: OPEN } : options);
  }

  // What happens elsewhere

  /** Who has closed a conversation takes it out of every list. */
  override onWsRowAction(action: RowAction): void {
    const rows = [action.data].flat() as unknown as InteractionSession[];
    // A closed session 57 is passed on as -57. Math.abs() keeps an id that is already negative
    // from turning positive again.
    const data = rows.map((row) => (row.closed ? { ...row, idreg: -Math.abs(Number(row.idreg)) } : row));
    super.onWsRowAction({ ...action, data: data as unknown as RowAction['data'] });
  }

  /** What is told whole is shown at once, without asking for it. */
  override refreshRows(changed: readonly InteractionSession[]): void {
    const { query } = this;
    if (!query) return;
    // Only a row with a positive id and both relations present can stand in for a loaded one.
    // Closed sessions, negative by now, fail this test and go to the base class.
    const isWhole = (row: InteractionSession) => Number(row.idreg) > 0 && 'user' in row && 'flota' in row;
    const whole = changed.filter(isWhole);
    // laterState() gets the row on hand next to the one told, so that it can settle which state
    // holds.
    query.take(whole.map((row) => laterState(query.rows[query.indexOf(row.idreg)], row)));
    super.refreshRows(changed.filter((row) => !isWhole(row)));
    this.live.redrawSoon();
  }

  private onChatMessageReceived(message: InteractionMessage) {
    const { query } = this;
    // The session is split off because the message is about to be placed inside it; kept whole,
    // each would contain the other's data again.
    const { interactionSession, ...own } = message;
    if (!query) return;
    // Only the console drops closed conversations here, since its list asks for open ones alone.
    // Elsewhere the row stays and takes the message.
    if (this.callCenter && interactionSession?.closed) {
      query.remove(message.idInteractionSession);
    } else {
      const known = query.rows[query.indexOf(message.idInteractionSession)];
      // A known row only gets the message. An unknown one can be built only if the message brings
      // its session along; otherwise nothing is added.
      if (known) this.addMessage(known, message);
      else if (interactionSession) {
        const interactionMessages = [own as InteractionMessage];
        query.take([laterState(undefined, { ...interactionSession, interactionMessages })]);
      }
    }
    this.live.redrawSoon();
  }

  /** What has become of an older message is not the newest news. */
  private addMessage(session: InteractionSession, message: InteractionMessage) {
    const messages = session.interactionMessages ?? [];
    const newest = Number(messages[0]?.idreg ?? 0);
    // With message 120 on the row, news of 118 is dropped, while news of 120 itself passes and
    // replaces it, for instance with a changed state.
    if (Number(message.idreg) < newest) return;
    const older = messages.filter(({ idreg }) => idreg !== message.idreg);
    // The row is copied with a list of one, as the template looks at the first message only.
    this.query!.take([{ ...session, interactionMessages: [message, ...older].slice(0, 1) }]);
  }

  private onVoiceIpCallEvent(event: unknown) {
    if (!isVoiceIpFrontendCallEvent(event)) return;
    const { interactionSession, interactionMessage } = event;
    // The event brings session and message side by side; a row expects the message inside the
    // session, at the first place.
    const data = { ...interactionSession, interactionMessages: [interactionMessage] };
    const entity = this.model.schema.rowActionEntityName;
    super.onWsRowAction({ action: '', entity, data: data as unknown as RowAction['data'] });
  }

  // What a row shows

  /** Somebody outside has spoken last: they wait for an answer. */
  isWaiting(newest?: InteractionMessage): boolean {
    return newest?.origin === InteractionMessageOrigin.Cliente;
  }

  override rowTone(session: InteractionSession): RowTone | undefined {
    return isRinging(session) ? 'ringing' : undefined;
  }
  /** Whether its channel still runs, as far as one knows. */
  isActive(session: InteractionSession): boolean {
    return isChannelOn(session, this.service.user);
  }
  /** The theme's colours as they can be read on the ground of a row. */
  colorOf(name?: string): string | null {
    // Null makes Angular remove the inline colour, so the style sheet decides again.
    return (name && COLORS[name]) || null;
  }
  interactionMessageBody(message: InteractionMessage): string {
    return lineOf(message, (kind) => this.translate.instant(`interaction.messageKind.${kind}`) as string);
  }

  override selectRow(row?: InteractionSession | 'new' | null): void {
    // Clearing the choice or asking for a new entry has no meaning here, as conversations aren't
    // created from this list.
    if (!row || row === 'new') return;
    this.opened = row.idreg;
    expectKeys();
    if (this.callCenter) {
      this.preloadedRowOpened.emit(row);
    } else {
      // The row goes along as preloadedRow, so the target can have it at hand before anything is
      // loaded.
      void this.openWith(this.service, { preloadedRow: row }, () =>
        this.navigate(['/interaction-messages', row.idreg]),
      );
    }
  }
}
