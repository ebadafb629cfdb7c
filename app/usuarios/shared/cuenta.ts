import type { FormGroup } from '@angular/forms';
import { apiErrorMessage } from '@core/api/api-error';
import { ApiUserStore } from '@core/api/api-user-store';
import { AuthService } from '@core/auth/auth.service';
import { UserValidation } from '@core/auth/user-validation';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import type { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import type { RoleRow } from '../../roles/role.model';
import { UsuariosService } from '../usuarios.service';
import {
  type Confirmable,
  CONFIRMED_BY,
  type CUENTA,
  type CuentaForm,
  isOver,
  validatedAfter,
} from './cuenta-rules';

/** What an account asks of the record page around it. */
type CuentaPage = Pick<
  AbstractDetailComponent,
  | 'frm'
  | 'injector'
  | 'isNew'
  | 'loaded'
  | 'markAsDirty'
  | 'pristine'
  | 'refreshRow'
  | 'row'
  | 'rules'
  | 'service'
  | 'showAlert'
>;

export interface CuentaOptions {
  /** The member of the record that holds the account, where it isn't the record itself. */
  at?: 'user';
  /** Abstract role of an account that has none yet. */
  defaultRole: number;
  /** Whoever looks may confirm by PIN what isn't confirmed. Super users say that it is so. */
  canConfirm?: () => boolean;
  /** The PIN goes to what stands in the form, which may not be stored yet. */
  sendElement?: boolean;
  /** The end that a ban proposes when it is switched on. */
  banUntil: () => string;
  roleChosen?: (idAbstractRole: number) => void;
  /** The back-end has the number or address by now, and that it is confirmed. */
  confirmed?: (stored: Partial<CuentaForm>) => unknown;
}

/** The account in a record: role, password, ban, and what is confirmed of it. */
export class Cuenta {
  /** A PIN is being asked for. */
  private isConfirming = false;

  constructor(
    private readonly page: CuentaPage,
    private readonly options: CuentaOptions,
  ) {}

  get frm(): FormGroup {
    const { frm } = this.page;
    return this.options.at ? (frm.controls[this.options.at] as FormGroup) : frm;
  }
  get row(): CuentaForm {
    return this.in(this.page.row) ?? ({} as CuentaForm);
  }
  get isNew(): boolean {
    return this.page.isNew;
  }
  private get pristine(): CuentaForm | undefined {
    return this.in(this.page.pristine);
  }
  private in(record: object | undefined): CuentaForm | undefined {
    const { at } = this.options;
    return (at ? (record as { user?: CuentaForm } | undefined)?.[at] : record) as CuentaForm | undefined;
  }
  private get user() {
    return this.page.service.user;
  }

  /** Whether the record's rules show a field of the account. */
  shows(name: keyof typeof CUENTA): boolean {
    const { at } = this.options;
    return this.page.rules!.shows(at ? `${at}.${name}` : name);
  }

  /** What follows in the account from a change of its record. */
  readonly following = <Row extends object>(was: Row, is: Row): Partial<Row> => {
    const { isNew, options, pristine } = this;
    const [before, now] = [this.in(was)!, this.in(is)!];
    const change: Partial<CuentaForm> = {};
    // One that is over is no date to offer.
    if (now.isBanned && !before.isBanned && isOver(now.banned)) change.banned = options.banUntil();
    // Until the form has settled there is nothing to hold it against.
    if (pristine && !isNew) {
      const validated = validatedAfter(before, now, pristine);
      if (validated !== now.validated) change.validated = validated;
    }
    if (!Object.keys(change).length) return {};
    return (options.at ? { [options.at]: change } : change) as Partial<Row>;
  };

  async selectRole({ pickFrom }: SelectForeignSelectedEvent): Promise<void> {
    const { at, defaultRole, roleChosen } = this.options;
    const role = (await pickFrom({
      route: 'roles',
      foreignKey: at ? `${at}.idRole` : 'idRole',
      filter: this.user.getRoleFilter(this.row, { defaultIdAbstractRole: defaultRole }),
      initialize: { userRestricted: true },
    })) as RoleRow | undefined;
    const idAbstractRole = Number(role?.abstractRole?.idreg);
    if (!idAbstractRole) return;
    this.frm.patchValue({ idAbstractRole });
    roleChosen?.(idAbstractRole);
  }

  async changePassword(): Promise<void> {
    const password = await this.page.injector.get(UsuariosService).changePassword();
    if (!password) return;
    this.frm.patchValue({ passwords: { password, confirm: password } });
    this.page.markAsDirty();
  }

  /** Saves the record. Whoever changes their own address or password here signs in with it the next time. */
  async keepCredentials<Saved>(save: () => Promise<Saved>): Promise<Saved> {
    const { injector } = this.page;
    const store = injector.get(ApiUserStore);
    const former = store.instant?.email ?? '';
    const { email, passwords } = this.frm.getRawValue() as CuentaForm;
    const password = passwords?.password;
    const saved = await save();
    if (saved && this.row.idreg === store.idreg) {
      if (password) injector.get(AuthService).password = password;
      await store.replaceCredentials(former, { ...(email && { email }), ...(password && { password }) });
    }
    return saved;
  }

  isValidated(field: Confirmable): boolean {
    return UserValidation.is(CONFIRMED_BY[field], this.row.validated);
  }
  canValidate(field: Confirmable): boolean {
    const { canConfirm } = this.options;
    return this.user.isSuper || (!this.isValidated(field) && (!canConfirm || canConfirm()));
  }

  async validate(field: Confirmable): Promise<void> {
    if (!this.canValidate(field) || this.isConfirming) return;
    const bit = CONFIRMED_BY[field];
    if (this.user.isSuper) return this.setValidated(UserValidation.toggle(bit, this.row.validated));
    this.isConfirming = true;
    const isConfirmed = await this.askForPin(bit).finally(() => (this.isConfirming = false));
    if (!isConfirmed) return;
    const validated = UserValidation.add(bit, this.row.validated);
    this.setValidated(validated);
    // What the back-end has stored with it is no change any more; what it hasn't, the save sends.
    await this.page.refreshRow(this.page.row.idreg);
    const value = this.row[field];
    if (this.pristine?.[field] === value) await this.options.confirmed?.({ [field]: value, validated });
  }

  private setValidated(validated: number) {
    this.frm.patchValue({ validated });
    this.page.markAsDirty();
  }

  private async askForPin(bit: number): Promise<boolean> {
    const { telefono, email, pins } = this.row;
    const { sendElement } = this.options;
    try {
      const auth = this.page.injector.get(AuthService);
      return !!(await auth.showValidation({ required: [bit], telefono, email, pins, sendElement })).status;
    } catch (error) {
      await this.page.showAlert({ message: apiErrorMessage(error) ?? 'common.unexpectedError' });
      return false;
    }
  }
}
