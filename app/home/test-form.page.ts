/*
 * Fills a detail page with one invented record and sets two more groups of controls beside it,
 * `more` and `states`. The record's form is the inherited `frm`, filled by `getRow`; the other two
 * groups are built with the page and start with their own values. Locking, the date sheet and the
 * role picker work on this local state, so a new page starts from the samples again.
 */
import { JsonPipe } from '@angular/common';
import { Component, inject, ViewEncapsulation } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { ColorPickerComponent } from '@app/zonas/shared/color-picker/color-picker.component';
import { DEFAULT_ZONE_COLOR } from '@app/zonas/shared/zone-colors';
import { showOverlay } from '@core/base/show-overlay';
import { AppConfig } from '@core/config/app-config';
import type { Choice } from '@core/controls/choice';
import { FIVE_MINUTES } from '@core/controls/datetime/offered-dates';
import { DatetimeEditComponent, FormControlsBarrel } from '@core/controls/form-controls';
import { IonSelectDirective } from '@core/controls/ion-select.directive';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { ChevronForwardDownComponent } from '@core/widgets/chevron-forward-down.component';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { PinnablePopover } from '@core/widgets/pinnable-popover.directive';
import { TextColorizedComponent } from '@core/widgets/text-colorized.component';
import {
  IonButton,
  IonIcon,
  IonInput,
  IonItem,
  IonLabel,
  IonPopover,
  IonSelect,
  IonSelectOption,
  IonToggle,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { attributes, controlStates, moreForm, sampleRow, statesForm, type TestRow } from './test-form.schema';
import { TestFormService } from './test-form.service';

/** Every form control in every state, for whoever works on them. Nothing is read or saved. */
@Component({
  selector: 'app-test-form',
  imports: [
    ...FormControlsBarrel,
    ChevronForwardDownComponent,
    ChevronUpDownComponent,
    ColorPickerComponent,
    ErrorMessageComponent,
    ExpandButtonComponent,
    IonButton,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonPopover,
    IonSelect,
    IonSelectDirective,
    IonSelectOption,
    IonToggle,
    JsonPipe,
    LocalizePipe,
    PinnablePopover,
    ReactiveFormsModule,
    RecordFrame,
    TextColorizedComponent,
    TranslatePipe,
  ],
  templateUrl: './test-form.page.html',
  styleUrl: './test-form.page.css',
  encapsulation: ViewEncapsulation.None,
})
export class TestFormPage extends AbstractDetailComponent<TestRow> {
  readonly service = inject(TestFormService);
  /**
   * Built anew for each page, so what was typed here is gone with the page.
   */
  readonly more = moreForm();
  readonly states = statesForm();
  readonly controlStates = controlStates;
  readonly attributes = attributes;
  readonly horarios = [
    { value: 0, display: 'horario.FranjaHoraria' },
    { value: 1, display: 'horario.TodoElDia' },
  ];
  /**
   * These strings have to match control names in `testForm`. No type ties them to it, so a control
   * renamed there must be renamed here too.
   */
  readonly languageFields = ['idLang', 'idLang2', 'idLang3', 'idLang4'];
  readonly roleFields = ['idRole', 'idRole2', 'idRole3'];
  readonly internalFields = ['interno', 'interno2', 'interno3'];
  readonly fiveMinutes = FIVE_MINUTES;
  private choices?: Choice[];
  locked = false;
  showsStates = false;
  zoneColor = DEFAULT_ZONE_COLOR;
  sheetAnswer?: string;
  search = '';

  /**
   * Built on the first read and kept, so later reads hand out the same array instead of a new one
   * at each change detection. A language that becomes available afterwards doesn't appear in it.
   */
  get lenguas() {
    return (this.choices ??= this.idiomas.map(({ idreg, nativeName }) => ({
      value: idreg,
      display: nativeName,
    })));
  }

  get idiomas() {
    return AppConfig.language.available;
  }

  /**
   * Takes the place of a fetch. `reset` picks a value for each control, so `role` and
   * `idAbstractRole`, which have no control, live on in `row` alone. The fill is silent and comes
   * before the subscription, so it isn't taken for a change of the form.
   */
  override async getRow(): Promise<TestRow> {
    this.row = sampleRow();
    this.frm.reset(this.row, { emitEvent: false });
    this.subscribeFormValueChanges();
    this.loaded = true;
    return this.row;
  }

  toggleLockForm(): void {
    this.locked = !this.locked;
  }

  async openSheet(): Promise<void> {
    // The sheet starts from what `llegada` holds now, at first '2026-03-14 10:32', which fits
    // `parseFormat`. The answer goes to `sheetAnswer` and isn't written back to the control.
    const initEdition = {
      label: 'Llegada',
      parseFormat: 'YYYY-MM-DD HH:mm',
      presentation: 'date-time',
      value: this.more.value.llegada,
    };
    this.sheetAnswer = await showOverlay<string>(this, 'datetime-edit', () =>
      this.modalCtrl.create({ component: DatetimeEditComponent, componentProps: { initEdition } }),
    );
  }

  setIdLangNull(): void {
    // `idLang` is a required control, so this makes it invalid; unlike the fill in `getRow`, it
    // does emit a change.
    this.frm.controls['idLang'].setValue(null);
  }

  /** The name of the role that a control has picked; `idRole2` keeps its row in `role2`. */
  related(field: string): string | undefined {
    // Just the first `idR` is replaced: `idRole` leads to `role` and so to 'Admin'. The sample has
    // no `role2` or `role3`, hence the `?.`, which gives undefined until a row is there.
    return (this.row[field.replace('idR', 'r')] as TestRow['role'])?.name;
  }

  /** Roles of the record's kind; the chosen one brings its own kind along. */
  async selectRole({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    const role = (await pickFrom({
      route: 'roles',
      filter: ['getAbstractRole(idreg)', '=', this.row.idAbstractRole],
    })) as { abstractRole?: { idreg: number } } | undefined;
    // A closed picker, or a role that comes without `abstractRole`, leaves the kind alone.
    // Otherwise the next call filters by the new kind.
    if (role?.abstractRole) this.row.idAbstractRole = role.abstractRole.idreg;
  }
}
