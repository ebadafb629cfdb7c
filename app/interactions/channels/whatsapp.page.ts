import { JsonPipe } from '@angular/common';
import { Component, inject, ViewEncapsulation } from '@angular/core';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { InteractionProviderType } from '../interaction.model';
import { WHATSAPP_WORDS } from '../reglas/provider-state';
import { WhatsAppService } from './canales.service';
import { type CanalTexts, ChatProviderPage } from './chat-provider-page';

@Component({
  selector: 'app-whatsapp-page',
  imports: [...RecordParts, IonSpinner, JsonPipe, RowIcon, TranslatePipe],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './chat-provider.page.css',
  templateUrl: './chat-provider.page.html',
})
export class WhatsAppPage extends ChatProviderPage {
  override readonly service = inject(WhatsAppService);
  override readonly canal = 'whatsApp';
  override readonly providerType = InteractionProviderType.WhatsApp;
  override readonly words = WHATSAPP_WORDS;
  override readonly icon = 'assets/icon/whatsapp.svg';
  override readonly texts: CanalTexts = {
    channel: 'interaction.whatsApp',
    assistant: 'interaction.config.assistentVirtual',
    assistantNote: 'interaction.config.aiEnabled',
    waiting: 'interaction.config.saveConfig',
    off: 'interaction.config.activarWhatsApp',
    ready: 'interaction.config.providerReady',
    scan: 'interaction.config.whatsAppRequireQrMessage',
    type: 'interaction.config.paringCodeRequired',
  };
}
