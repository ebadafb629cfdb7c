/*
 * Provides one shared service for the whole application that hands the contact page its schema.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { contactarSchema } from './contactar.schema';

@Injectable({ providedIn: 'root' })
export class ContactarService extends AppEntityService {
  override readonly schema = contactarSchema;
}
