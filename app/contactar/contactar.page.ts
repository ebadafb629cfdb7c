/*
 * Shows the contact form as a record that is sent rather than stored through the entity service.
 * `resolveRow` fills in the sender's details, and `saveRow` posts the form, shows the answer and
 * goes back. The inherited `isSaving` flag and form carry the state between them.
 */
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { apiErrorMessage, NoAnswerError } from '@core/api/api-error';
import { ApiService } from '@core/api/api.service';
import { UserService } from '@core/auth/user.service';
import { InputComponent } from '@core/controls/input.component';
import { TextareaComponent } from '@core/controls/textarea.component';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { IonIcon } from '@ionic/angular';
import { firstValueFrom } from 'rxjs';
import type { ContactMessage } from './contactar.schema';
import { ContactarService } from './contactar.service';

/** A message to whoever runs the platform, from anybody, signed in or not. */
@Component({
  selector: 'app-contactar',
  imports: [
    ErrorMessageComponent,
    IonIcon,
    InputComponent,
    ReactiveFormsModule,
    RecordFrame,
    TextareaComponent,
  ],
  templateUrl: './contactar.page.html',
  styleUrl: './contactar.page.css',
})
export class ContactarPage extends AbstractDetailComponent<ContactMessage> {
  readonly service = inject(ContactarService);
  private readonly api = inject(ApiService);
  private readonly user = inject(UserService);

  /** Whoever is signed in needs to write the message only. */
  override async resolveRow(options?: LoadRowOptions): Promise<ContactMessage> {
    // The base row comes first, so the user's details overwrite its fields while the rest, such as
    // the message, is kept. With nobody signed in the details become empty strings, not undefined.
    const row = await super.resolveRow(options);
    const { nombre, apellidos, telefono, email } = (await this.user.get()) ?? {};
    return {
      ...row,
      nombre: nombre ?? '',
      apellidos: apellidos ?? '',
      telefono: telefono ?? '',
      email: email ?? '',
    };
  }

  /** Sends the message. One that could not be sent stays as it was typed. */
  override async saveRow(): Promise<undefined> {
    // The flag is set before the first await, so a second tap during sending finds it and returns
    // without posting twice.
    if (this.isSaving) return;
    this.isSaving = true;
    let message: string;
    try {
      ({ message } = await firstValueFrom(this.api.post<{ message: string }>('contactar', this.frm)));
    } catch (error) {
      // A missing answer brings its own text; other errors are read by `apiErrorMessage`. If
      // neither gives a reason, a general text stands in.
      const reason = error instanceof NoAnswerError ? error.message : apiErrorMessage(error);
      await this.showAlert({ header: 'common.error', message: reason ?? 'contactar.errorEnviandoEmail' });
      return;
    } finally {
      // Runs after the return in the catch block too, so a failed message can be sent again.
      this.isSaving = false;
    }
    // Reached only after a successful post; a failure returns earlier and leaves the form marked
    // as changed.
    this.frm.markAsPristine();
    await this.showAlert({ message });
    await this.goBack();
  }
}
