/*
 * Gives the general entity service the test form's schema, as one instance for the application.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { testFormSchema } from './test-form.schema';

@Injectable({ providedIn: 'root' })
export class TestFormService extends AppEntityService {
  override readonly schema = testFormSchema;
}
