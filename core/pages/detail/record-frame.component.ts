import { booleanAttribute, Component, inject, Input, ViewEncapsulation } from '@angular/core';
import { failureText, UNKNOWN_OUTCOME } from '@core/api/api-error';
import { expectKeys, forgetKeys } from '@core/base/type-ahead';
import { goOnWith } from '@core/util/told';
import { IonButton, IonContent, IonFooter, IonIcon, IonSpinner, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark, trash } from 'ionicons/icons';
import { PageHeader } from '../header/page-header.component';
import { SideMenu } from '../menu/side-menu.component';
import type { AbstractDetailComponent } from './abstract-detail.component';
import { EMPTY, RecordFormDirective, WRONG } from './record-form.directive';

addIcons({ checkmark, trash });

/** What the frame reads and calls of its page, whatever the page's row. */
export type FramedRecord = Pick<
  AbstractDetailComponent,
  | 'showError'
  | 'close'
  | 'contrastarTitulos'
  | 'deleteRow'
  | 'elementRef'
  | 'failure'
  | 'frm'
  | 'hasChanges'
  | 'headerName'
  | 'headerTitle'
  | 'initialized'
  | 'isDeleting'
  | 'isGone'
  | 'isNew'
  | 'isPickRowMode'
  | 'isSaving'
  | 'loaded'
  | 'menuBesideFrom'
  | 'presence'
  | 'refreshing'
  | 'rules'
  | 'saveRow'
  | 'selector'
>;

/**
 * What every record page has around its fields: back, title, help and side menu above, delete and save below.
 *
 *     <record-frame [record]="this" help="areas">
 *       <app-input formControlName="nombre" label="common.nombre" required />
 *       <record-section does title="conductor.datos">…</record-section>
 *       <link-list [record]="this" [of]="links.flotas" />
 *     </record-frame>
 *
 * The columns answer who or what it is, what it does (`does`) and what it is linked with (`linked`, and every
 * `link-list`). What is marked `whole` has all the room beside the first column, and stands below it where there is none:
 * a sheet, of which only the rows scroll. Content marked `headerEnd` stands among the header's buttons, `recordButtons` between delete and save.
 */
@Component({
  selector: 'record-frame',
  hostDirectives: [{ directive: RecordFormDirective, inputs: ['record'] }],
  imports: [
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonSpinner,
    IonToolbar,
    PageHeader,
    SideMenu,
    TranslatePipe,
  ],
  templateUrl: './record-frame.component.html',
  styleUrl: './record-frame.component.css',
  // The frame also lays out the fields that pages put into it.
  encapsulation: ViewEncapsulation.None,
})
export class RecordFrame {
  protected readonly unknownOutcome = UNKNOWN_OUTCOME;
  @Input({ required: true }) record!: FramedRecord;
  /** Already translated; the schema's title without it. */
  @Input() title?: string;
  /** Topic of the help button. */
  @Input() help?: string;
  /** The fields are read-only, and there is nothing to save or delete; a record with rules says it by itself. */
  @Input({ transform: booleanAttribute }) locked = false;
  /** Read-only but for single fields: there is something to save. */
  @Input({ transform: booleanAttribute }) partlyLocked = false;
  @Input({ transform: booleanAttribute }) showSave = true;
  @Input({ transform: booleanAttribute }) showDelete = true;
  /** The page has buttons of its own, even where there is nothing to save or delete. */
  @Input({ transform: booleanAttribute }) showButtons = false;
  /** Translation key and icon of the save button, for a record that is sent rather than saved. */
  @Input() saveText = 'buttons.save';
  @Input() saveIcon = 'checkmark';
  /** Translation key of what the record still lacks beside its fields; it isn't saved without. */
  @Input() missing?: string | null | false;
  /** Translation key of what is wrong where nobody sees it, such as fields of the other kind. */
  @Input() wrongElsewhere?: string | null | false;
  @Input({ transform: booleanAttribute }) canDelete = true;

  private readonly form = inject(RecordFormDirective);
  private readonly translate = inject(TranslateService);

  /** Why there is something to save and it can't be. */
  protected get waitsFor(): RecordFormDirective['waitsFor'] {
    const { frm, hasChanges, isNew } = this.record;
    if (!isNew && !hasChanges) return undefined;
    const wrong = frm.invalid ? (this.form.waitsFor ?? this.elsewhere) : undefined;
    if (!this.missing || wrong?.text === WRONG) return wrong;
    const own = this.translate.instant(this.missing) as string;
    return { text: EMPTY, fields: wrong ? `${wrong.fields}, ${own}` : own };
  }

  private get elsewhere(): RecordFormDirective['waitsFor'] {
    const { wrongElsewhere } = this;
    return wrongElsewhere
      ? { text: WRONG, fields: this.translate.instant(wrongElsewhere) as string }
      : undefined;
  }

  get isLocked(): boolean {
    return this.locked || !!this.record.rules?.isLocked;
  }

  get saveEnabled(): boolean {
    const { initialized, frm, hasChanges, isDeleting, isGone, isNew, isSaving } = this.record;
    const isBusy = isSaving || isDeleting;
    // What a new record began with may be just what is wanted: typed once more, or after something else was tried.
    const isWanted = isNew ? frm.dirty || frm.touched : frm.dirty && hasChanges;
    return !this.missing && initialized && frm.valid && isWanted && !isBusy && !isGone;
  }

  async save(): Promise<void> {
    const { record } = this;
    const isAskedFor = record.isPickRowMode;
    // Whoever creates what another page has asked for types on there.
    if (isAskedFor) expectKeys({ hasEnter: true });
    const saved = await record.saveRow().catch(goOnWith());
    if (isAskedFor && saved === undefined) forgetKeys();
  }

  delete(): void {
    this.record
      .deleteRow()
      .catch((error: unknown) => this.record.showError({ error, message: failureText(error) }));
  }
}
