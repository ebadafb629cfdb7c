import { Directive, inject } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { apiErrorMessage } from '@core/api/api-error';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { type ChatProviderEventMessage, WebsocketService } from '@core/realtime/websocket.service';
import {
  type ChatProviderCommand,
  type ChatProviderEventName,
  type ChatProviderSnapshot,
  type ChatProviderStatus,
  isAuthFailureEvent,
} from '../chat-provider.model';
import {
  interactionFailureText,
  type InteractionAnswer,
  type InteractionFailure,
  type InteractionProviderType,
  parseInteractionData,
} from '../interaction.model';
import { InteractionsService } from '../interactions.service';
import {
  type FailureWords,
  FORGOTTEN,
  providerChange,
  type ProviderState,
  statusChange,
  STOPPED,
} from '../reglas/provider-state';
import type { Canal, ChatProviderSettings, FlotaCanal } from './canales.schema';

/** The translation keys of a channel's page. */
export interface CanalTexts {
  about?: { title: string; message: string };
  channel: string;
  assistant: string;
  /** Below the assistant's switch. */
  assistantNote?: string;
  waiting: string;
  off: string;
  ready: string;
  scan: string;
  type: string;
}

/** What is refused on the channel, as an error. */
class ProviderError extends Error {
  constructor(readonly failure: InteractionFailure) {
    super(interactionFailureText(failure));
  }
}

/** A fleet's account of a chat service: on or off, linked or not, and who answers there. */
@Directive()
export abstract class ChatProviderPage extends AbstractDetailComponent<FlotaCanal> implements ProviderState {
  abstract readonly canal: Canal;
  abstract readonly providerType: InteractionProviderType;
  abstract readonly words: FailureWords;
  abstract readonly texts: CanalTexts;
  abstract readonly icon: string;
  private readonly channel = inject(WebsocketService);
  private readonly interactions = inject(InteractionsService);

  wsWaiting = false;
  botActivated = false;
  isReady = false;
  isPairing = false;
  requireQr: ProviderState['requireQr'];
  requirePairing: ProviderState['requirePairing'];
  failed: ProviderState['failed'];

  /** A page that only says how things stand, and not to whom. */
  readonly readout: readonly (keyof ChatProviderPage)[] = [];

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.channel.chatProviderEventSubject, (message) => this.onChatProviderEventSubject(message));
    // Without a channel nobody can say how the account stands.
    this.follow(this.channel.roomsJoinedSubject, () => {
      if (this.row.idreg && this.stored.enabled) void this.getChatProviderStatus();
    });
  }

  /** Those who look after all fleets have to see whose it is. */
  override get headerName(): string {
    return this.service.user.isSuper ? super.headerName.toUpperCase() : '';
  }
  get wsConnected(): boolean {
    return this.channel.wsConnected;
  }
  get settings(): FormGroup {
    return this.frm.controls[this.canal] as FormGroup;
  }
  get isOn(): boolean {
    return !!this.settings.value.enabled;
  }
  get isFree(): boolean {
    return this.initialized && this.wsConnected && !this.isSaving && !this.wsWaiting;
  }
  get imageQR(): string {
    return `data:image/png;base64,${this.requireQr?.qr.base64}`;
  }

  /** As it was stored last. */
  protected get stored(): ChatProviderSettings {
    return readSettings((this.pristine ?? this.row)[this.canal]);
  }

  // The row

  override mapping(row: FlotaCanal): FlotaCanal {
    return { ...row, [this.canal]: readSettings(row[this.canal]) };
  }
  override saving(row: FlotaCanal): FlotaCanal {
    return { idreg: row.idreg, [this.canal]: JSON.stringify(row[this.canal]) };
  }

  override async getRow(options?: LoadRowOptions): Promise<FlotaCanal> {
    const row = await super.getRow(options);
    if (!this.destroyed && readSettings(row[this.canal]).enabled) void this.getChatProviderStatus();
    return row;
  }

  /** Asks how the account stands; what it waits for shows at once. */
  async getChatProviderStatus(): Promise<void> {
    this.wsWaiting = true;
    let refused: unknown;
    try {
      const { status, lastEvent } = await this.sendProviderCommand<ChatProviderSnapshot>({
        type: 'getProviderSnapshot',
      });
      this.take(statusChange(status));
      if (lastEvent) this.hear(lastEvent.event, lastEvent.data);
    } catch (error) {
      this.setProviderFailure((refused = error));
    }
    this.wsWaiting = false;
    if (refused instanceof ProviderError) await this.statusRefused(refused.failure);
  }
  protected async statusRefused(_failure: InteractionFailure): Promise<void> {}

  // What an administrator does

  async enabledChanged(): Promise<void> {
    if (!this.initialized || this.wsWaiting) return;
    await this.runProviderOperation(async () => {
      const command = this.isOn && (await this.resolveStartCommand());
      if (this.isOn && !command) return this.showStored();
      await this.storeSettings();
      this.tellOwnFleet();
      if (command) await this.startChatProvider(command);
      else await this.stopChatProvider();
    });
  }

  async aiEnabledChanged(): Promise<void> {
    if (!this.initialized || this.wsWaiting) return;
    await this.runProviderOperation(async () => {
      await this.storeSettings();
      const enabled = !!this.settings.value.aiEnabled;
      await this.sendProviderCommand({ type: 'setAiEnabled', enabled });
      this.failed = false;
      this.tellOwnFleet();
    });
  }

  /** How to start; nothing when the administrator has thought better of it. */
  protected resolveStartCommand(): Promise<ChatProviderCommand | undefined> {
    return Promise.resolve({ type: 'start' });
  }

  async startChatProvider(command: ChatProviderCommand): Promise<void> {
    this.take(FORGOTTEN);
    const { status } = await this.sendProviderCommand<{ status: ChatProviderStatus }>(command);
    this.take({ ...statusChange(status), botActivated: true });
  }

  async stopChatProvider(): Promise<void> {
    this.take(FORGOTTEN);
    await this.sendProviderCommand({ type: 'stop' });
    this.take({ ...STOPPED, failed: false });
  }

  /** One thing at a time; what goes wrong is said beside the switch. */
  async runProviderOperation(operation: () => Promise<void>): Promise<void> {
    this.wsWaiting = true;
    this.failed = undefined;
    try {
      await operation();
    } catch (error) {
      this.setProviderFailure(error);
    } finally {
      this.wsWaiting = false;
    }
  }

  private setProviderFailure(error: unknown) {
    const text = error instanceof ProviderError ? error.message : apiErrorMessage(error);
    this.failed = this.translate.instant(text || 'common.unexpectedError') as string;
  }

  /** A switch that could not be stored goes back: it says what is. */
  protected async storeSettings(): Promise<void> {
    try {
      await this.saveRow();
    } catch (error) {
      this.showStored();
      throw error;
    }
  }
  protected showStored(): void {
    const { enabled, aiEnabled } = this.stored;
    this.settings.patchValue({ enabled: Number(!!enabled), aiEnabled: Number(!!aiEnabled) });
  }

  private tellOwnFleet() {
    const { enabled, aiEnabled } = this.settings.value as ChatProviderSettings;
    this.interactions.channelChanged(this.providerType, this.row.idreg, { enabled, aiEnabled });
  }

  protected sendProviderCommand<Result>(command: ChatProviderCommand): Promise<Result> {
    return new Promise((resolve, reject) => {
      const answer = ({ success, failed }: InteractionAnswer) => {
        if (!failed) return resolve((success ?? {}) as Result);
        this.refused(failed);
        reject(new ProviderError(failed));
      };
      this.channel.sendChatProviderCommand(this.providerType, Number(this.row.idreg), command, answer);
    });
  }

  /** The account has refused a command, or to sign in. */
  protected refused(_failure: Partial<InteractionFailure>): void {}

  // What the account reports

  onChatProviderEventSubject({ providerType, idFlota, event, data }: ChatProviderEventMessage): void {
    if (providerType === this.providerType && Number(idFlota) === this.row.idreg) this.hear(event, data);
  }

  protected hear(event: ChatProviderEventName, data: unknown): void {
    if (event === 'authFailure' && isAuthFailureEvent(data)) this.refused(data);
    this.take(providerChange(event, data, this.words));
  }

  private take(change: Partial<ProviderState>) {
    const { failed } = change;
    Object.assign(this, change, failed && { failed: this.translate.instant(failed) as string });
  }
}

function readSettings(column: unknown): ChatProviderSettings {
  return { enabled: false, aiEnabled: true, ...parseInteractionData<Partial<ChatProviderSettings>>(column) };
}
