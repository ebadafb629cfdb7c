import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { telegramSchema, whatsAppSchema } from './canales.schema';

@Injectable({ providedIn: 'root' })
export class WhatsAppService extends AppEntityService {
  override readonly schema = whatsAppSchema;
}

@Injectable({ providedIn: 'root' })
export class TelegramService extends AppEntityService {
  override readonly schema = telegramSchema;
}
