import { inject, Injectable } from '@angular/core';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import { isRefusal } from '@core/api/api-error';
import { ASK_AGAIN_AFTER_MS } from '@core/api/until-answered';
import { AppConfig } from '@core/config/app-config';
import type { ActiveComponent } from '@core/base/active-components.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntityQuery } from '@core/entity/entity-query';
import type { ChannelStatus } from '@core/realtime/abstract-websocket.service';
import { type ChatProviderEventMessage, WebsocketService } from '@core/realtime/websocket.service';
import { UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { Subject } from 'rxjs';
import {
  type InteractionMessage,
  InteractionProviderName,
  InteractionProviderType,
  type InteractionSession,
  parseInteractionData,
} from './interaction.model';
import type { VoiceIpQueueRef, VoiceIpQueueState } from './exchange.model';
import { interactionSessionsEntitySchema } from './interactions.schema';
import { Outbox } from './reglas/outbox';

const SCREENS = ['app-interaction-sessions', 'app-interaction-messages'];

/** Columns of a fleet in which the settings of each chat channel stand. */
const CHANNELS: Readonly<Record<number, string | undefined>> = {
  [InteractionProviderType.WhatsApp]: InteractionProviderName.WhatsApp,
  [InteractionProviderType.Telegram]: InteractionProviderName.Telegram,
};

/** Recorded messages that name the fleet's company. */
const NAMING = ['Hallamado', 'heutrucat'];

/** The conversations that screens show: keeps them in step with the channel, also after it was lost. */
@Injectable({ providedIn: 'root' })
export class InteractionsService extends AppEntityService {
  override readonly schema = interactionSessionsEntitySchema;
  readonly ws = inject(WebsocketService);
  readonly voiceIp = inject(VoiceIpService);

  refreshingVoiceIpQueries = false;
  readonly outbox = new Outbox();
  /** Rows of open screens were read again. */
  readonly queriesRenewed = new Subject<void>();

  constructor() {
    super();
    const { ws, outbox } = this;
    inject(UnsavedChangesGuard).protect({ isOn: () => outbox.isInUse, question: 'common.descartarCambios' });
    ws.statusChanged.subscribe((status) => this.onWsStatusChanged(status));
    ws.userLoggedSubject.subscribe(() => this.onWsUserLogged());
    ws.reconnectedSecurlySubject.subscribe(() => void this.refreshVoiceIpQueries());
    // Before any screen hears of it: whoever shows the message finds it here already.
    ws.chatMessagesReceivedSubject.subscribe(({ message }) =>
      this.reconcileChatMessage(message as unknown as InteractionMessage),
    );
    ws.chatProviderEventSubject.subscribe((event) => this.onChatProviderEvent(event));
  }

  override clearCache(): Promise<true> {
    this.outbox.clear();
    return super.clearCache();
  }

  /** Some screen shows conversations. */
  get someInteractionActiveComponent(): boolean {
    return this.screens.length > 0;
  }
  private get screens(): (ActiveComponent & { query?: EntityQuery })[] {
    return SCREENS.flatMap((selector) => this.activeComponents.filter(selector));
  }

  get hearsCalls(): boolean {
    return this.user.hasPermission('features.callCenter');
  }

  /** For a screen that has come or gone: the channel brings what somebody looks at. */
  followChannels(): void {
    const { ws } = this;
    if (this.someInteractionActiveComponent) ws.subscribeChatMessages();
    else ws.unsubscribeChatMessages();
    if (!this.hearsCalls) return;
    if (this.someInteractionActiveComponent) ws.subscribeVoiceIpMessages();
    else ws.unsubscribeVoiceIpMessages();
  }

  /** Whether the channels of the user's own fleet are on decides whether they can write there. */
  channelChanged(
    providerType: InteractionProviderType,
    idFlota: unknown,
    settings: { enabled?: unknown; aiEnabled?: unknown },
  ): void {
    const { proveedor, flota } = this.user;
    const column = CHANNELS[providerType];
    if (!column || !flota || Number(flota.idreg) !== Number(idFlota)) return;
    const empresa = { flota: { [column]: { ...parseInteractionData(flota[column]), ...settings } } };
    if (proveedor) void this.user.storeProveedor({ empresa } as unknown as Partial<typeof proveedor>);
  }

  private onChatProviderEvent({ providerType, idFlota, event, data }: ChatProviderEventMessage) {
    const { type, status } = (data ?? {}) as { type?: string; status?: string };
    const isStopped = event === 'commandExecuted' && type === 'stop';
    // An account that is linked already says only how it stands. A lost line switches nothing off.
    const isReady = event === 'ready' || (event === 'statusChanged' && status === 'ready');
    if (isStopped || isReady) this.channelChanged(providerType, idFlota, { enabled: !isStopped });
  }

  onWsStatusChanged(status: ChannelStatus): void {
    if (status === 'connected') this.ws.subscribeChatMessages();
  }
  onWsUserLogged(): void {
    if (this.hearsCalls) this.ws.subscribeVoiceIpMessages();
  }

  /** Reads what the open screens show once more: nobody knows what was said while the channel was away. */
  async refreshVoiceIpQueries(): Promise<void> {
    if (!this.hearsCalls || !this.someInteractionActiveComponent || this.refreshingVoiceIpQueries) return;
    this.refreshingVoiceIpQueries = true;
    const shown = new Set(this.screens.map(({ query }) => query));
    const renewed = [...shown].filter((query) => !!query?.page || !!query?.rows.length);
    const outcomes = await Promise.allSettled(renewed.map((query) => this.renewRows(query!)));
    this.refreshingVoiceIpQueries = false;
    // Without an answer the rows stay as they are, until there is one.
    const isOpen = outcomes.some((one) => one.status === 'rejected' && !isRefusal(one.reason));
    clearTimeout(this.nextRenewal);
    if (isOpen) this.nextRenewal = setTimeout(() => void this.refreshVoiceIpQueries(), ASK_AGAIN_AFTER_MS);
    this.queriesRenewed.next();
  }

  private nextRenewal?: ReturnType<typeof setTimeout>;

  /** A conversation's rows end with the last screen that shows them. */
  forgetQuery(query?: object): void {
    const isShown = this.screens.some((screen) => screen.query === query);
    const place = this.queries.findIndex((one) => one === query);
    if (!isShown && place >= 0) this.queries.splice(place, 1);
  }

  /** Puts a message in the place of its former state; what is new is for the screens to add. */
  reconcileChatMessage(message: InteractionMessage): void {
    this.outbox.findSent(Number(message.idInteractionSession), [message]);
    for (const query of this.queries) {
      const { plural } = query.name;
      if (plural === 'interactionMessages') {
        if (query.indexOf(message.idreg) >= 0) query.take([message]);
      } else if (plural === 'interactionSessions') {
        const session = query.rows[query.indexOf(message.idInteractionSession)] as InteractionSession;
        const messages = session?.interactionMessages;
        const place = messages?.findIndex(({ idreg }) => idreg === message.idreg) ?? -1;
        if (place >= 0) messages![place] = message;
      }
    }
  }

  /** The recordings that a step of the telephone menu plays: "IVR_MSG=custom/one&custom/two". */
  resolveIvrApplicationMessages(applicationData?: string | null): string[] {
    const isPlayed = /^IVR_MSG=custom\/[^&]+(&custom\/[^&]+)*$/.test(applicationData ?? '');
    return isPlayed
      ? applicationData!
          .slice('IVR_MSG='.length)
          .split('&')
          .map((file) => file.slice('custom/'.length))
      : [];
  }
  resolveIvrApplicationEnteredParams(name: string): { appName?: string } {
    return NAMING.includes(name) ? { appName: AppConfig.app.title } : {};
  }

  /** The state of a queue that a call's event names. */
  resolveQueueName(serverId: string, queue: unknown): VoiceIpQueueState | undefined {
    const { number, name } = (queue ?? {}) as VoiceIpQueueRef;
    const [gateway] = this.voiceIp.gateways.values();
    return gateway?.providers?.[serverId]?.queues?.find(
      (state) => (number && state.queue.number === number) || (name && state.queue.name === name),
    );
  }

  // Nothing uses these at present.

  /** The extension at which a fleet's queue answers. */
  getFlotaQueueExtensionId(idFlota: number): Promise<string | undefined> {
    return this.voiceIp.getFlotaQueueExtensionId(idFlota);
  }

  parseInteractionData<T extends object = Record<string, unknown>>(data: unknown): T {
    return parseInteractionData<T>(data);
  }
}
