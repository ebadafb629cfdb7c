import { JsonPipe } from '@angular/common';
import { Component, inject, ViewEncapsulation } from '@angular/core';
import { RecordParts } from '@core/pages/detail/record-parts';
import { goOnWith } from '@core/util/told';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { ChatProviderCommand, ChatProviderEventName } from '../chat-provider.model';
import { InteractionError, type InteractionFailure, InteractionProviderType } from '../interaction.model';
import { TELEGRAM_WORDS } from '../reglas/provider-state';
import { TelegramService } from './canales.service';
import { type CanalTexts, ChatProviderPage } from './chat-provider-page';

/** As they were typed. */
interface Credentials {
  apiId: string;
  apiHash: string;
  password?: string;
}

const { InvalidCredentials, NotProviderInstance, ProviderDisconnected } = InteractionError;

/** Telegram wants to know the fleet's own application before an account can be linked. */
@Component({
  selector: 'app-telegram-page',
  imports: [...RecordParts, IonSpinner, JsonPipe, RowIcon, TranslatePipe],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './chat-provider.page.css',
  templateUrl: './chat-provider.page.html',
})
export class TelegramPage extends ChatProviderPage {
  override readonly service = inject(TelegramService);
  override readonly canal = 'telegram';
  override readonly providerType = InteractionProviderType.Telegram;
  override readonly words = TELEGRAM_WORDS;
  override readonly icon = 'assets/icon/telegram.svg';
  override readonly texts: CanalTexts = {
    about: { title: 'interaction.assistentAI.title', message: 'interaction.assistentAI.message' },
    channel: 'interaction.telegram',
    assistant: 'interaction.assistentAI.aiEnabled',
    waiting: 'interaction.provider.consultandoServidor',
    off: 'interaction.assistentAI.ActivarAssistent',
    ready: 'interaction.provider.ready',
    scan: 'interaction.telegramMessage',
    type: 'interaction.config.paringCodeRequired',
  };
  override readonly readout = [
    ...(['wsConnected', 'botActivated', 'wsWaiting', 'failed', 'isReady', 'isPairing'] as const),
  ];

  /** Kept until the account has signed in with them; the password goes no further than the command. */
  private credentials?: Credentials;

  /** Those that are stored don't work any more. */
  private areRefused = false;

  private get hasCredentials(): boolean {
    const { apiId, apiHash } = this.stored.auth ?? {};
    return !!apiId && !!apiHash;
  }

  protected override async resolveStartCommand(): Promise<ChatProviderCommand | undefined> {
    if (this.hasCredentials && !this.areRefused) return { type: 'start' };
    const credentials = await this.promptCredentials();
    return credentials && { type: 'startWithCredentials', credentials };
  }

  protected override refused({ code }: Partial<InteractionFailure>): void {
    if (code === InvalidCredentials) this.areRefused = true;
  }

  /** An account that nobody runs is started by whoever looks after it. */
  protected override async statusRefused({ code }: InteractionFailure): Promise<void> {
    if (code !== NotProviderInstance && code !== ProviderDisconnected) return;
    await this.runProviderOperation(async () => {
      const command = await this.resolveStartCommand();
      if (command) await this.startChatProvider(command);
    });
  }

  async promptCredentials(): Promise<Credentials | undefined> {
    const { apiId = '', apiHash = '' } = this.credentials ?? {};
    let answer: Credentials | undefined;
    await this.showAlert({
      header: 'Telegram',
      message: 'telegram.configurationText',
      backdropDismiss: false,
      inputs: [
        {
          name: 'apiId',
          type: 'number',
          placeholder: 'App api_id',
          value: apiId,
          attributes: { pattern: '^[+]?[1-9]\\d*$', min: 1 },
        },
        {
          name: 'apiHash',
          type: 'text',
          placeholder: 'App api_hash',
          value: apiHash,
          attributes: { minlength: 32, autocomplete: 'off' },
        },
        {
          name: 'password',
          type: 'password',
          placeholder: '(optional) 2FA password',
          attributes: { autocomplete: 'off' },
        },
      ],
      buttons: [
        { text: 'buttons.cancel', role: 'cancel', handler: () => void (this.credentials = undefined) },
        {
          text: 'buttons.accept',
          handler: (typed: Credentials) => {
            if (!typed.apiId || !typed.apiHash) return false;
            this.credentials = answer = typed;
            return true;
          },
        },
      ],
    });
    return answer;
  }

  /** Credentials that have worked are stored with the fleet, however the account says that it is ready. */
  protected override hear(event: ChatProviderEventName, data: unknown): void {
    super.hear(event, data);
    const { credentials } = this;
    if (!this.isReady) return;
    this.areRefused = false;
    if (!credentials) return;
    this.credentials = undefined;
    const { apiId, apiHash } = credentials;
    this.settings.patchValue({ auth: { apiId, apiHash } });
    // What could not be stored is still known for the next try.
    this.saveRow().catch((error: unknown) => {
      this.credentials = credentials;
      goOnWith()(error);
    });
  }
}
