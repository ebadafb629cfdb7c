import { type FormGroup, type ValidatorFn, Validators } from '@angular/forms';
import { credentialRules } from '@core/auth/fields/credential-rules';
import { deepMerge } from '@core/util/deep';
import { patterns } from '@core/util/patterns';
import { accountNumberValidator } from '@core/util/validators';
import { type Check, type FieldRule, type FieldState, fieldStates } from './field-rules';

interface RulesOf<Row, Of, Name extends string> {
  fields: Readonly<Record<Name, FieldRule<Of>>>;
  /** What decides: the row, and whoever looks at it. */
  of: (row: Row) => Of;
  /** The whole record can only be read. */
  locked?: (of: Of) => boolean;
  /** What follows in other fields from a change that the user has made. */
  following?: (before: Row, now: Row) => Partial<Row>;
}

const VALIDATORS = Object.entries({
  required: Validators.required,
  positive: Validators.pattern(patterns.floatPositive),
  notNegative: Validators.min(0),
  phone: credentialRules.phone,
  email: credentialRules.email,
  account: accountNumberValidator,
}) as ['required' | Check, ValidatorFn][];

/**
 * Keeps a record's fields as its table of rules says, worked out once for each change. The controls in its frame ask it
 * by themselves: a template only places them. Fields of the table have no validators of their own for what it checks.
 */
export class RecordRules<Row extends object, Of = unknown, Name extends string = string> {
  isLocked = false;
  private states?: Record<Name, FieldState>;
  /** What the form held before the last change. */
  private before?: Row;

  constructor(
    private readonly page: { frm: FormGroup; row: Row },
    private readonly rules: RulesOf<Row, Of, Name>,
  ) {}

  /** Nothing for a field that the table doesn't name. */
  field(name: Name): FieldState | undefined {
    return (this.states ??= this.workedOut())[name];
  }
  shows(name: Name): boolean {
    return this.field(name)?.shown ?? true;
  }
  isFixed(name?: Name): boolean {
    return this.isLocked || !!(name && this.field(name)?.fixed);
  }

  /** To be called when something else than the form has changed, such as a setting. */
  apply(): void {
    const { frm } = this.page;
    this.before = { ...frm.value };
    this.states = this.workedOut();
    for (const [name, { required, right }] of Object.entries<FieldState>(this.states)) {
      const control = frm.get(name);
      // The table may name a group of fields, or a part of the page.
      if (!control) continue;
      for (const [check, validator] of VALIDATORS) {
        const isWanted = check === 'required' ? required : check === right;
        if (isWanted === control.hasValidator(validator)) continue;
        if (isWanted) control.addValidators(validator);
        else control.removeValidators(validator);
      }
      control.updateValueAndValidity({ emitEvent: false });
    }
  }

  /** Draws the consequences of a change; answers whether they have changed the form once more. */
  follow(): boolean {
    const { frm } = this.page;
    const follows = (this.before && this.rules.following?.(this.before, frm.value)) ?? {};
    if (Object.keys(follows).length) {
      this.before = deepMerge(frm.value, follows) as Row;
      frm.patchValue(follows);
      return true;
    }
    this.apply();
    return false;
  }

  private workedOut(): Record<Name, FieldState> {
    const { fields, locked, of } = this.rules;
    const situation = of(this.page.row);
    this.isLocked = !!locked?.(situation);
    return fieldStates(fields, situation, this.isLocked);
  }
}
