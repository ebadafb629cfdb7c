import { Directive } from '@angular/core';
import { answered, failureText, isUncertain, NoAnswerError, UNKNOWN_OUTCOME } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import { focusOn } from '@core/base/page-focus';
import type {
  DeleteRowOptions,
  SaveRowOptions as ServiceSaveOptions,
} from '@core/entity/abstract-model.service';
import type { MenuActionEvent } from '@core/entity/app-entity.service';
import type { EntityModel } from '@core/entity/entity-model';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { mayCreateAgain, tellIfCreated } from '@core/entity/lost-creation';
import { pickRowNotify as pickRowAnswers } from '@core/entity/row-picker';
import { hasMouse } from '@core/util/breakpoint';
import { deepClone, isDifferent } from '@core/util/deep';
import { type MaybeAsync, toAsync } from '@core/util/streams';
import { isTold, markTold } from '@core/util/told';
import { numberInAddress, ownerIn } from '../page-owner';
import { UnsavedChangesGuard } from '../unsaved-changes.guard';
import { distinctUntilChanged, map, skip } from 'rxjs';
import { DetailRow } from './detail-row';

const OPEN_FIELDS = 'input:not([disabled]), textarea:not([disabled])';

export interface SaveRowOptions extends Omit<ServiceSaveOptions, 'host'> {
  /** Go back afterwards, unless the schema says otherwise. */
  navigateBackOnSave?: boolean;
  showApiError?: boolean;
}

/** The user has gone back to the form: nothing was sent, and nothing is left to be said. */
export class KeptBack extends Error {
  override readonly name = 'KeptBack';

  constructor() {
    super();
    markTold(this);
  }
}

/**
 * The base of every record page. A page names its service and schema, brings its fields in a `record-frame`,
 * and overrides the hooks where its record needs it.
 */
@Directive()
export abstract class AbstractDetailComponent<Row extends EntityRow = EntityRow> extends DetailRow<Row> {
  /** Why the last save failed, until the next one. */
  failure?: string;
  /** Set by the service while a delete runs. */
  loading: boolean | string = false;
  preloading: boolean | number | string = false;
  /** A picker opened the page to create a row, and waits for it. */
  isPickRowMode = false;
  pickRowTimestamp?: string;

  /** A new row whose creation got no answer: it may exist. */
  protected uncertain?: Row;
  /** The last save or delete, which may still be on its way. */
  saveInProgress?: Promise<unknown>;

  /**
   * The record's own fleet, however it was opened, or that of the list or screen behind it; whatever is picked for the
   * record is of that one, too.
   */
  get idFlota(): number | undefined {
    const { idFlota } = this.row as { idFlota?: unknown };
    return Number(idFlota) || numberInAddress(this, 'idFlota');
  }

  /** What the side menu may ask of the page, by the name of the action. */
  protected readonly menuActions: Record<string, { run(data: Row): MaybeAsync<unknown> }['run']> = {};

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.service.executeAction, (action) => {
      if (!this.isAskedFor(action)) return;
      this.executeMenuAction(action).catch((error: unknown) => this.tellFailure(error));
    });
    const owner = this.route.queryParams.pipe(map(ownerIn), distinctUntilChanged(), skip(1));
    this.follow(owner, () => this.beginAgain());
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    void this.theme.checkStatusBar(this);
    if (this.initialized) {
      if (this.loaded) this.announceRow();
      return this.lookWhatHappened();
    }
    this.frm.markAsPristine();
    const { pickRowNotify, pickRowTimestamp } = this.route.snapshot.queryParams;
    if (pickRowNotify !== undefined) this.isPickRowMode = String(pickRowNotify) === 'true';
    if (pickRowTimestamp) this.pickRowTimestamp = pickRowTimestamp;
  }

  /** A new record begins in its first empty field; in a stored one, where a stray key would change it, the next Tab leads there. */
  override focusToDo(): boolean {
    const form = this.elementRef.nativeElement.querySelector<HTMLFormElement>('record-frame form');
    if (!this.loaded || !this.initialized) return false;
    if (!form) return super.focusToDo();
    const fields = [...form.querySelectorAll<HTMLInputElement>(OPEN_FIELDS)];
    const begins = () => fields.some((field) => !field.value && focusOn(field)) || fields.some(focusOn);
    return (this.isNew && hasMouse() && begins()) || focusOn(form);
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.initialized = true;
    this.service.loadingChanged.next(false);
  }

  override ngOnDestroy(): void {
    this.unsubscribeFormValueChanges();
    this.answerPicker();
    if (this.uncertain) void tellIfCreated(this.service, this.model, this.uncertain);
    super.ngOnDestroy();
  }

  /** The page is still open with a new record, and is asked for somebody else's. */
  private beginAgain(): void {
    if (this.route.snapshot.params['id'] !== NEW) return;
    this.uncertain = this.failure = undefined;
    this.unsubscribeFormValueChanges();
    this.frm.reset(deepClone(this.detail.frm?.value), { emitEvent: false });
    this.row = {} as Row;
    this.getRow().catch((error: unknown) => this.loadFailed(error));
  }

  /** Every live page of the entity hears the side menus; only the one asked, or the one in front, acts. */
  protected isAskedFor({ data, page }: MenuActionEvent): boolean {
    if (page) return page === this;
    const key = this.keyOf(data as object);
    return this.isInFront && (key === undefined || key === this.keyOf(this.row));
  }

  /** Runs what the side menu asks for, and tells it when it is done. */
  async executeMenuAction({ name, data }: MenuActionEvent): Promise<void> {
    try {
      if (Object.hasOwn(this.menuActions, name))
        await toAsync(this.menuActions[name].call(this, data as Row));
    } finally {
      this.service.loadingChanged.next(false);
    }
  }

  /** Answers the picker that waits for this page, once; without a row, that nothing was chosen. */
  private answerPicker(model?: EntityModel<Row>, row?: Row) {
    if (!this.isPickRowMode) return;
    this.isPickRowMode = false;
    pickRowAnswers.next({ model, row, timestamp: this.pickRowTimestamp });
  }

  /** The picker gets a row that exists already, in place of the new one. */
  protected async answerWith(row: Row): Promise<void> {
    this.frm.markAsPristine();
    this.setPristineRow(null);
    this.answerPicker(this.model, row);
    await this.goBack(row);
  }

  /** Asked for by whoever wants to leave with unsaved changes. */
  async saveChanges(): Promise<unknown> {
    // A save that is on its way may already be the one that is wanted.
    await this.saveInProgress?.catch(() => undefined);
    return this.hasUnsavedChanges() ? this.saveRow(undefined, { navigateBackOnSave: false }) : true;
  }

  /** Saves the form, or the given row; answers the new key or the row as it was stored. */
  saveRow(row?: Row | null, options: SaveRowOptions = {}): Promise<Row | number | undefined> {
    if (this.rules?.isLocked) return Promise.resolve(undefined);
    const saving = this.save(row, options);
    this.saveInProgress = saving;
    return saving;
  }

  private async save(row: Row | null | undefined, options: SaveRowOptions): Promise<Row | number> {
    this.isSaving = true;
    this.failure = undefined;
    let goesBack: boolean;
    let answer: Row | number;
    try {
      answer = await this.send(row, options);
      goesBack =
        (options.navigateBackOnSave ?? true) && (this.isPickRowMode || this.detail.navigateBackOnSave);
      // Whatever comes next, this row exists: saving it again must not create it twice.
      this.takeKey(typeof answer === 'number' ? answer : this.keyOf(answer));
      if (typeof answer !== 'number') await this.showSaved(answer, goesBack);
    } finally {
      this.isSaving = false;
    }
    this.frm.markAsPristine();
    this.setPristineRow(this.row);
    this.answerPicker(this.model, this.row);
    if (goesBack) void this.goBack(this.row);
    else this.announceRow();
    return typeof answer === 'number' ? answer : this.row;
  }

  private async send(given: Row | null | undefined, options: SaveRowOptions): Promise<Row | number> {
    const { showApiError = true } = options;
    try {
      let row = await this.rowToSend(given);
      if (this.uncertain && this.isCreation(row)) {
        const key = await this.findOut(this.uncertain, row, options);
        if (key != null) row = await this.rowToSend(given && { ...given, [this.primaryKey]: key }, true);
      }
      return await this.store(row, options);
    } catch (error) {
      this.isSaving = false;
      if (showApiError && !isTold(error)) {
        markTold(error);
        this.failure = failureText(error);
        await this.showAlert({ message: this.failure });
      }
      throw error;
    }
  }

  private async rowToSend(given: Row | null | undefined, isOwnCreation = false): Promise<Row> {
    const row = await this.takeNewest(given);
    // What a creation without an answer has stored was typed here, and by nobody else.
    if (isOwnCreation) this.replacing.forget();
    const isAgreed = await this.replacing.ask();
    if (isAgreed === false) throw new KeptBack();
    // While somebody thinks, others go on.
    if (isAgreed) return this.rowToSend(row);
    if (!row) this.frm.updateValueAndValidity();
    return this.runHook('saving', deepClone(row ?? this.formValue()));
  }

  private isCreation(row: Row): boolean {
    return (this.keyOf(row) ?? NEW) === NEW;
  }

  private async store(row: Row, options: SaveRowOptions): Promise<Row | number> {
    const { showLoader = false, loaderText, action, params } = options;
    const isCreation = this.isCreation(row);
    this.uncertain = undefined;
    try {
      const sent = { host: this, showLoader, loaderText, action, params };
      return await answered(this.service.saveRow(this.query, row, sent));
    } catch (error) {
      if (!isUncertain(error)) throw error;
      if (isCreation) this.uncertain = row;
      else void this.lookAgain();
      throw error;
    }
  }

  /** A save without an answer may have been done all the same. */
  private async lookAgain() {
    await this.readAgain();
    if (this.hasChanges) return;
    this.failure = undefined;
    this.frm.markAsPristine();
  }

  /**
   * The key of a row whose creation got no answer, if it was stored: it is sent once more to the letter, or looked
   * for. The same row again needs no question where the back-end knows a repeated operation.
   */
  private async findOut(uncertain: Row, row: Row, options: SaveRowOptions) {
    const takeKey = (key: number | string | null | undefined) => {
      this.takeKey(key);
      return key;
    };
    if (AppConfig.requests?.operationKey) {
      if (!isDifferent(uncertain, row)) return undefined;
      // Refused, it has not been stored.
      const answer = await this.store(uncertain, options).catch((error: unknown) => {
        if (isUncertain(error)) throw error;
      });
      return answer && takeKey(typeof answer === 'number' ? answer : this.keyOf(answer));
    }
    const found = await mayCreateAgain(this.service, this.model, uncertain);
    if (!found) throw new NoAnswerError(UNKNOWN_OUTCOME);
    return found === true ? undefined : takeKey(this.keyOf(found));
  }

  private takeKey(key: number | string | null | undefined) {
    if (key == null) return;
    (this.row as Record<string, unknown>)[this.primaryKey] = key;
    this.frm.controls[this.primaryKey]?.setValue(key, { emitEvent: false });
  }

  /** Stored is stored: what fails from here on is told as what it is. */
  private async showSaved(saved: Row, goesBack: boolean) {
    try {
      this.row = await this.runHook('mapping', await this.runHook('opening', saved));
      if (!goesBack) this.frm.patchValue(this.formRow(this.row), { emitEvent: false });
    } catch (error) {
      console.error(`${this.constructor.name}: stored, but not shown =>`, error);
      if (!goesBack) void this.showToast({ message: 'common.guardadoSinMostrar', duration: 5000 });
    }
  }

  /** Deletes the row once the user has agreed; a row that was never stored is simply left. */
  deleteRow(options: Pick<DeleteRowOptions, 'params'> = {}): Promise<boolean> {
    if (this.isDeleting) return Promise.resolve(false);
    const deleting = this.remove(options);
    this.saveInProgress = deleting;
    return deleting;
  }

  private async remove({ params }: Pick<DeleteRowOptions, 'params'>): Promise<boolean> {
    if (!this.isNew) {
      this.isDeleting = true;
      try {
        const row = { ...this.formValue(), [this.primaryKey]: this.keyOf(this.row) };
        const deleted = await answered(this.service.deleteRow(this.query, row, { host: this, params }));
        if (!deleted) return false;
      } finally {
        this.isDeleting = false;
      }
    }
    const goesBack = this.isNew || this.detail.navigateBackOnDelete;
    this.frm.markAsPristine();
    this.setPristineRow(null);
    if (goesBack) void this.goBack();
    return true;
  }

  // Nothing uses this at present.

  readonly Me = this;
}
