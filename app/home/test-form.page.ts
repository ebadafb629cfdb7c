import { Component, Injectable } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { AppConfig } from '@core/config/app-config';
import { FormControlsBarrel } from '@core/controls/form-controls';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { HelpButtonComponent } from '@core/help/help-button.component';
import { ChevronForwardDownComponent } from '@core/widgets/chevron-forward-down.component';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { TextColorizedComponent } from '@core/widgets/text-colorized.component';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonCard,
  IonContent,
  IonHeader,
  IonIcon,
  IonInput,
  IonItem,
  IonLabel,
  IonSelectOption,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { business, checkmark, lockClosedOutline, lockOpenOutline, personCircle } from 'ionicons/icons';
import { attributes, moreForm, sampleRow, testForm } from './test-form.model';

addIcons({ business, checkmark, lockClosedOutline, lockOpenOutline, personCircle });

@Injectable({ providedIn: 'root' })
export class TestFormService {
  pickRow = async () => null;
}

/** Every form control in every state, for whoever works on them. */
@Component({
  selector: 'app-test-form',
  imports: [
    ...FormControlsBarrel,
    ChevronForwardDownComponent,
    ChevronUpDownComponent,
    ErrorMessageComponent,
    ExpandButtonComponent,
    HelpButtonComponent,
    IonBackButton,
    IonButton,
    IonButtons,
    IonCard,
    IonContent,
    IonHeader,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonSelectOption,
    IonTitle,
    IonToolbar,
    ReactiveFormsModule,
    TextColorizedComponent,
    TranslatePipe,
  ],
  templateUrl: './test-form.page.html',
})
export class TestFormPage extends AbstractComponent {
  readonly service = this.injector.get(TestFormService);
  readonly frm = testForm();
  readonly more = moreForm();
  readonly attributes = attributes;
  row = sampleRow();
  locked = false;
  initialized = false;
  isSaving = false;
  search = '';

  get idiomas() {
    return AppConfig.language.available;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.getRow();
  }

  getRow() {
    this.row = sampleRow();
    this.frm.patchValue(this.row);
    this.initialized = true;
    return this.row;
  }

  toggleLockForm(): void {
    this.locked = !this.locked;
  }

  setIdLangNull(): void {
    this.frm.controls.idLang.setValue(null);
  }

  async selectRole({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    await pickFrom({});
  }
}
