import { apiErrorMessage } from '../api/api-error';
import { UserIdentity } from './user-identity';
import { UserValidation, VALIDATION_EMAIL, VALIDATION_GOOGLE_AUTH } from './user-validation';
import { pendingValidation, type ValidationOptions } from './validation/validation-options';

export type AdmissionReason = 'login' | 'refresh';

/** Between signing in and working: what the user still has to prove, and the door to the home screen. */
export abstract class UserAdmission extends UserIdentity {
  private get twoFactor(): boolean {
    return !!this.user?.device?.security?.enableTwoFactorAuthentication;
  }

  private get targets(): Pick<ValidationOptions, 'telefono' | 'email' | 'pins'> {
    return { telefono: this.user?.telefono, email: this.user?.email, pins: this.user?.pins };
  }

  /** True once the user may work; false when the session ended instead. */
  validate(reason: AdmissionReason): Promise<boolean> {
    const pending = pendingValidation({
      validated: this.user?.validated,
      staffAdmin: this.isAdminOrSuper,
      trusted: !!this.user?.device?.trusted,
      twoFactor: this.twoFactor,
    });
    return pending
      ? this.showValidation(reason, { ...pending, ...this.targets })
      : this.doValidation(reason, true);
  }

  async showValidation(reason: AdmissionReason, options: ValidationOptions): Promise<boolean> {
    let result;
    try {
      result = await this.auth.showValidation(options);
    } catch (error) {
      await this.showFailure(error);
      return false;
    }
    if (!result.status) {
      await this.auth.logout();
      return false;
    }
    await this.confirm(result.validated, true);
    return this.doValidation(reason, !!options.promptEmailValidation);
  }

  /** Opens the console and, when asked to, offers to confirm the e-mail address. */
  async doValidation(reason: AdmissionReason, promptEmail: boolean): Promise<boolean> {
    if (reason === 'login' || this.isAtTheDoor) await this.nav.navigateForward('/home', { replaceUrl: true });
    if (promptEmail && !this.isAdminOrSuper && !UserValidation.email(this.user?.validated)) {
      const now = await this.showAlert({
        header: 'user.validation',
        message: 'validation.needEmailValidation',
        YesNo: true,
      });
      if (now) await this.confirmEmail();
    }
    if (!this.isAuthenticated) return false;
    this.auth.validated.next(reason);
    return true;
  }

  /** A restored session goes on with the page that was asked for, unless that was the way in. */
  private get isAtTheDoor(): boolean {
    const asked = this.router.currentNavigation()?.extractedUrl.toString() ?? this.router.url;
    return ['', '/', '/login'].includes(asked.split('?')[0]);
  }

  private async confirmEmail(): Promise<void> {
    const required = [VALIDATION_EMAIL, ...(this.twoFactor ? [VALIDATION_GOOGLE_AUTH] : [])];
    try {
      const { status, validated } = await this.auth.showValidation({ required, ...this.targets });
      if (status) await this.confirm(validated);
    } catch (error) {
      await this.showFailure(error);
    }
  }

  private async confirm(validated: number, trusted = false): Promise<void> {
    const user = this.user;
    if (!user) return;
    user.validated = UserValidation.add(validated, user.validated);
    if (trusted && user.device) user.device.trusted = true;
    await this.set(user);
  }

  protected async showFailure(error: unknown): Promise<void> {
    await this.showAlert({
      header: 'common.error',
      message: apiErrorMessage(error) ?? 'common.unexpectedError',
    });
  }
}
