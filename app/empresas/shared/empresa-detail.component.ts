import { Directive, inject } from '@angular/core';
import { type ValidatorFn, Validators } from '@angular/forms';
import { MapsService } from '@app/mapas/maps.service';
import { credentialRules } from '@core/auth/fields/credential-rules';
import type { UserService } from '@core/auth/user.service';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { KeyboardPlugin } from '@core/plugins/keyboard.plugin';
import { patterns } from '@core/util/patterns';
import { type Empresa, entidadIcon } from '../empresa.model';
import { EmpresasService } from '../empresas.service';
import type { Check } from '../reglas/cliente';

/** What a company's rules say of its record, for the row and the user of the moment. */
export interface EmpresaRules {
  isLocked: boolean;
  shows: ReadonlySet<string>;
  fixed: ReadonlySet<string>;
  checks: Readonly<Record<string, readonly Check[]>>;
}

const VALIDATORS = Object.entries({
  required: Validators.required,
  positive: Validators.pattern(patterns.floatPositive),
  phone: credentialRules.phone,
  email: credentialRules.email,
}) as [Check, ValidatorFn][];

/** A company's record: fields show, wait and are checked as its rules say, worked out once for each change. */
@Directive()
export abstract class EmpresaDetailComponent<
  Row extends Empresa,
  Rules extends EmpresaRules,
> extends AbstractDetailComponent<Row> {
  override readonly service = inject(EmpresasService);
  readonly entidadIcon = entidadIcon;
  private readonly keyboard = inject(KeyboardPlugin);
  private worked?: Rules;
  /** What the form held before the last change. */
  private before?: Row;

  protected abstract rulesOf(row: Row): Rules;
  /** What follows in other fields from a change that the user has made. */
  protected abstract following(before: Row, now: Row): Partial<Row>;

  get rules(): Rules {
    return (this.worked ??= this.rulesOf(this.row));
  }
  get user(): UserService {
    return this.service.user;
  }
  override get headerName(): string {
    return this.pristine?.razonSocial ?? '';
  }
  shows(name: string): boolean {
    return this.rules.shows.has(name);
  }
  canWrite(name = ''): boolean {
    return !this.rules.isLocked && !this.rules.fixed.has(name);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    void this.keyboard.setAccessoryBarVisible({ isVisible: true });
  }
  override ngOnDestroy(): void {
    void this.keyboard.setAccessoryBarVisible({ isVisible: false });
    super.ngOnDestroy();
  }

  /** The form has been filled, with the row or with what others have changed in it. */
  override subscribeFormValueChanges(): void {
    this.applyRules();
    super.subscribeFormValueChanges();
  }
  override setPristineRow(row?: Row | null): void {
    super.setPristineRow(row);
    this.applyRules();
  }

  override formChanged(value: Row): void {
    const follows = this.before ? this.following(this.before, value) : {};
    this.before = { ...value, ...follows };
    if (Object.keys(follows).length) return this.frm.patchValue(follows);
    this.applyRules();
    super.formChanged(value);
  }

  protected applyRules(): void {
    this.before = { ...this.formValue() };
    this.worked = this.rulesOf(this.row);
    for (const [name, checks] of Object.entries(this.worked.checks)) {
      const control = this.frm.controls[name];
      for (const [check, validator] of VALIDATORS) {
        const isWanted = checks.includes(check);
        if (isWanted === control.hasValidator(validator)) continue;
        if (isWanted) control.addValidators(validator);
        else control.removeValidators(validator);
        control.updateValueAndValidity({ emitEvent: false });
      }
    }
  }

  // Who may only read saves nothing, and isn't asked whether to.

  override hasUnsavedChanges(): boolean {
    return !this.rules.isLocked && super.hasUnsavedChanges();
  }
  override canSaveChanges(): boolean {
    return !this.rules.isLocked && super.canSaveChanges();
  }
  override async saveRow(row?: Row | null, options?: SaveRowOptions): Promise<Row | number | undefined> {
    return this.rules.isLocked ? undefined : super.saveRow(row, options);
  }

  async pickDireccionFiscal(): Promise<void> {
    const picked = await this.injector.get(MapsService).pick({ hideDescripcion: true });
    const direccionFiscal = picked && (picked.direccion || picked.ubicacion?.direccion);
    if (!direccionFiscal) return;
    this.frm.patchValue({ direccionFiscal });
    this.markAsDirty();
  }
}
