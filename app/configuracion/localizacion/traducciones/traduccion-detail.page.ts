/*
 * Edits one dictionary record with a text field per language. The schema's mapping gives the row a
 * text for every language, formRow makes the form array the same length, and the base class works
 * with both. After a save, the page compares the texts it sent with those it holds now and tells
 * the service which are new and which were modified, so that the table of texts can follow. A
 * record can also be saved as a copy, and texts can be pasted where the device allows it.
 */
import { Component, inject, ViewChild } from '@angular/core';
import {
  FormArray,
  FormControl,
  FormGroup,
  ReactiveFormsModule,
  type ValidatorFn,
  Validators,
} from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import { FormControlsBarrel, InputComponent } from '@core/controls/form-controls';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { readClipboard, writeClipboard } from '@core/plugins/clipboard';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { FlagComponent } from '@core/widgets/flag.component';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { LocalizacionService } from '../localizacion.service';
import { fullKey, type Traduccion, type TraduccionTexto } from '../traduccion.model';
import { traduccionSchema } from '../traducciones.schema';

/** A stored text may change but not vanish; a language without one may wait. */
const storedStays: ValidatorFn = (control) =>
  isStored(control.parent?.getRawValue()) ? Validators.required(control) : null;
/**
 * The validator above calls this only when it runs, so the later declaration does no harm. No
 * text, no id and NEW all count as not stored.
 */
const isStored = (text?: TraduccionTexto) => !!text?.idreg && text.idreg !== NEW;

const textForm = () =>
  new FormGroup({
    idreg: new FormControl(),
    idregNew: new FormControl(),
    idLang: new FormControl(null, Validators.required),
    idLocalize: new FormControl(null, Validators.required),
    description: new FormControl('', storedStays),
  });

/** One record of the dictionaries, with its text in every language. */
@Component({
  selector: 'app-traduccion-detail',
  imports: [
    ...FormControlsBarrel,
    ErrorMessageComponent,
    FlagComponent,
    IonButton,
    IonIcon,
    ReactiveFormsModule,
    RecordFrame,
    TranslatePipe,
  ],
  styleUrl: './traduccion-detail.page.css',
  templateUrl: './traduccion-detail.page.html',
})
export class TraduccionDetailPage extends AbstractDetailComponent<Traduccion> {
  override readonly service = inject(LocalizacionService);
  override readonly schema = traduccionSchema;
  readonly canPaste = inject(DevicePlugin).isDesktopShell;
  readonly copy = writeClipboard;
  /**
   * Held as a field because the template can reach only members of the component.
   */
  readonly fullKey = fullKey;
  @ViewChild('path') path?: InputComponent;

  get texts(): FormArray<FormGroup> {
    return this.frm.controls['localize_lang'] as FormArray<FormGroup>;
  }
  /**
   * The expression to paste into a template: path 'menu' and key 'home' give a translate pipe on
   * 'menu.home'.
   */
  get translateCall(): string {
    return `{{'${fullKey(this.row)}' | translate }}`;
  }

  /**
   * Before the view is drawn there is no path field, and the answer is false.
   */
  override focusToDo(): boolean {
    void this.path?.setFocus();
    return !!this.path;
  }

  /**
   * Inside the method the bare name means the module's function, so this is no recursion.
   */
  isStored({ value }: FormGroup): boolean {
    return isStored(value);
  }
  isoCodeOf({ value }: FormGroup): string | undefined {
    return AppConfig.language.available.find(({ idreg }) => Number(idreg) === Number(value.idLang))?.isoCode;
  }

  /**
   * setValue alone leaves the control pristine; without markAsDirty the pasted text wouldn't count
   * as a change.
   */
  async paste({ controls: { description } }: FormGroup): Promise<void> {
    description.setValue(await readClipboard());
    description.markAsDirty();
  }

  /** One field for each text of the row. */
  protected override formRow(row: Traduccion): Traduccion {
    // Groups are dropped from or added at the end and the others reused: with 3 groups and 5
    // texts, two are pushed. No events are emitted, so listeners don't take this for an edit.
    const { texts } = this;
    const count = row.localize_lang?.length ?? 0;
    while (texts.length > count) texts.removeAt(-1, { emitEvent: false });
    while (texts.length < count) texts.push(textForm(), { emitEvent: false });
    return row;
  }

  override async saveRow(
    row?: Traduccion | null,
    options?: SaveRowOptions,
  ): Promise<Traduccion | number | undefined> {
    // Taken before the save, since this.row is read again afterwards for the comparison.
    const { localize_lang: sent = [] } = row ?? this.formValue();
    const stored = sent.filter(isStored);
    const answer = await super.saveRow(row, options);
    const known = new Set(stored.map(({ idreg }) => idreg));
    // If texts 11 and NEW were sent and the row now holds 11 and 12, then 12 is announced as
    // created and 11 as modified.
    const created = (this.row.localize_lang ?? []).filter((text) => isStored(text) && !known.has(text.idreg));
    this.service.announceTexts(created, stored);
    return answer;
  }

  /** The form as a record of its own; the one that was loaded stays as it is stored. */
  saveCopy(): void {
    const { localize_lang: texts = [], ...row } = this.formValue();
    // Without ids of their own, the copied texts are stored as new ones and the originals aren't
    // overwritten.
    const copies = texts.map((text) => ({ ...text, idreg: NEW }));
    this.saveRow({ ...row, idreg: NEW, localize_lang: copies }, { navigateBackOnSave: false }).catch(
      (error: unknown) => console.warn('TraduccionDetailPage.saveCopy() =>', error),
    );
  }
}
