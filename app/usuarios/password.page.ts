/*
 * Borrows the frame and life cycle of a record page for a form that stores nothing. `requestRow`
 * answers an empty new record, the schema's form checks both entries, and saving closes the page
 * with the password as its result. Enter in the fields takes the same way as the accept button,
 * and only while saving is enabled.
 */
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { NewPasswordComponent } from '@core/auth/fields/new-password.component';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { TranslatePipe } from '@ngx-translate/core';
import { passwordSchema } from './password.schema';
import { UsuariosService } from './usuarios.service';

interface NewPassword extends EntityRow {
  passwords?: { password: string | null; confirm: string | null };
}

/** Asks for a new password, typed twice, and answers it. What becomes of it is up to whoever asked. */
@Component({
  selector: 'app-password',
  imports: [NewPasswordComponent, ReactiveFormsModule, RecordFrame, TranslatePipe],
  styles: `
    p {
      margin: 1rem;
    }
  `,
  template: `
    <record-frame
      #frame
      saveText="buttons.accept"
      [record]="this"
      [showDelete]="false"
      [title]="'login.password' | translate"
    >
      <p>{{ 'login.pass_minlength' | translate }}</p>
      <div formGroupName="passwords">
        <new-password labelled (keydown.enter)="frame.saveEnabled && frame.save()" />
      </div>
    </record-frame>
  `,
})
export class PasswordPage extends AbstractDetailComponent<NewPassword> {
  override readonly service = inject(UsuariosService);
  override readonly schema = passwordSchema;

  /** There is nothing to read. */
  override async requestRow(): Promise<NewPassword> {
    // The same id with which the schema's form starts.
    return { idreg: NEW };
  }

  override hasUnsavedChanges(): boolean {
    return this.frm.dirty;
  }
  /** What becomes of it is not decided here. */
  override canSaveChanges(): boolean {
    return false;
  }

  /**
   * Sends nothing to the service and answers undefined, as there is no stored row to hand back.
   */
  override async saveRow(): Promise<undefined> {
    const { password } = this.frm.value.passwords;
    // Has to come before `close`: `hasUnsavedChanges` reads `dirty` and would otherwise still
    // report the accepted password as unsaved.
    this.frm.markAsPristine();
    await this.close(password);
  }
}
