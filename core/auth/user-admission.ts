import { inject } from '@angular/core';
import { apiErrorMessage } from '../api/api-error';
import { SessionScope } from '../base/session-scope';
import { SessionEndedError } from './session';
import { UserIdentity } from './user-identity';
import { UserValidation, VALIDATION_EMAIL, VALIDATION_GOOGLE_AUTH } from './user-validation';
import { pendingValidation, type ValidationOptions } from './validation/validation-options';

const HOME = '/home';

type AdmissionReason = 'login' | 'refresh';

/** Between signing in and working: what the user still has to prove, and the door to the home screen. */
export abstract class UserAdmission extends UserIdentity {
  private readonly scope = inject(SessionScope);

  private get twoFactor(): boolean {
    return !!this.user?.device?.security?.enableTwoFactorAuthentication;
  }

  private get targets(): Pick<ValidationOptions, 'telefono' | 'email' | 'pins'> {
    return { telefono: this.user?.telefono, email: this.user?.email, pins: this.user?.pins };
  }

  /** What the application asks of a proven user before letting them in; false when that ended elsewhere. */
  threshold: (reason: AdmissionReason) => Promise<boolean> = () => Promise.resolve(true);

  private entering?: Promise<boolean>;

  /** True once the user may work; false when the session ended instead. */
  validate(reason: AdmissionReason): Promise<boolean> {
    if (this.auth.isAdmitted) return Promise.resolve(true);
    return (this.entering ??= this.prove(reason).finally(() => (this.entering = undefined)));
  }

  private prove(reason: AdmissionReason): Promise<boolean> {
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
    const isOver = this.scope.watch();
    let result;
    try {
      result = await this.auth.showValidation(options);
    } catch (error) {
      return this.turnAway(error);
    }
    if (!result.status) {
      // A window that closes with its session leaves alone whoever has signed in since.
      if (!isOver()) await this.auth.logout();
      return false;
    }
    await this.confirm(result.validated, true);
    return this.doValidation(reason, !!options.promptEmailValidation);
  }

  /** Opens the console and, when asked to, offers to confirm the e-mail address. */
  async doValidation(reason: AdmissionReason, promptEmail: boolean): Promise<boolean> {
    try {
      if (!(await this.threshold(reason)) || !this.isAuthenticated) return false;
    } catch (error) {
      return this.turnAway(error);
    }
    this.auth.letIn();
    try {
      await this.goIn(reason);
    } catch (error) {
      return this.turnAway(error);
    }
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

  /** A step whose code or answer doesn't come lets nobody pass. */
  private async turnAway(error: unknown): Promise<boolean> {
    if (!(error instanceof SessionEndedError)) {
      console.error('UserAdmission =>', error);
      await this.auth.logout({ why: 'auth.notAdmitted' });
    }
    return false;
  }

  private async goIn(reason: AdmissionReason): Promise<void> {
    const { wanted } = this.auth;
    this.auth.wanted = '';
    const asked = this.router.currentNavigation()?.extractedUrl.toString();
    // The page that was asked for is on its way, and opens now.
    if (reason === 'refresh' && wanted && asked === wanted) return;
    const isAtTheDoor = ['', '/', '/login'].includes((asked ?? this.router.url).split('?')[0]);
    const page = reason === 'refresh' ? wanted || (isAtTheDoor ? HOME : '') : HOME;
    if (page) await this.nav.navigateRoot(page, { replaceUrl: true, animationDirection: 'forward' });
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
