import { inject, Injectable } from '@angular/core';
import { NoAnswerError } from '@core/api/api-error';
import { ApiService } from '@core/api/api.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { SessionScope } from '@core/base/session-scope';
import { pause } from '@core/util/pause';
import { isTold, markTold } from '@core/util/told';
import { catchError, firstValueFrom, map, merge, type Observable, Subject, throwIfEmpty } from 'rxjs';

const PAGE = '/legal';

/** The question is read before the text that it is about appears. */
const READING_MS = 750;

/** The legal conditions, and whether the signed-in user has accepted them. */
@Injectable({ providedIn: 'root' })
export class LegalService extends AbstractBaseClass {
  private readonly api = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly user = inject(UserService);
  private readonly scope = inject(SessionScope);

  /** What the user answers on the legal page. */
  readonly policyAccepted = new Subject<boolean>();

  /** The conditions as HTML; a failure is told before it is passed on. */
  getLegal(url: string): Observable<string> {
    return this.api.get<string>(url, { responseType: 'text' }).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      catchError((error: unknown) => this.alertError({ error, message: 'legal.error_message' })),
    );
  }

  /** True when the user may go on; false once the refusal has ended the session. */
  async checkAcceptPolicy(): Promise<boolean> {
    if (this.user.instant?.acceptedPolicy) return true;
    const isOver = this.scope.watch();
    void this.showAlert({ header: 'legal.readAllConditions' });
    const elsewhere = this.auth.letInElsewhere.pipe(map(() => true));
    const ended = this.scope.ended.pipe(map(() => false));
    const answer = firstValueFrom(merge(this.policyAccepted, elsewhere, ended));
    await pause(READING_MS);
    if (isOver()) return false;
    // Without the text nobody can accept it.
    if (!(await this.navigate([PAGE], { queryParams: { acceptPolicy: true } }))) throw new NoAnswerError();
    if ((await answer) && (await this.accept())) return true;
    if (!isOver()) await this.auth.logout();
    return false;
  }

  private async accept(): Promise<boolean> {
    const user = this.user.instant;
    try {
      if (!user) return false;
      if (user.acceptedPolicy) return true;
      await firstValueFrom(this.api.put(`users.acceptPolicy?id=${user.idreg}`, {}));
    } catch (error) {
      const isNews = !isTold(error);
      markTold(error);
      if (isNews) await this.showAlert({ header: 'generic.serverErrorContacteAdministrador' });
      throw error;
    }
    // The record of now, which a renewed session has replaced: the old one holds a token that is spent.
    const present = this.user.instant;
    if (present?.idreg !== user.idreg) return false;
    present.acceptedPolicy = true;
    await this.user.set(present);
    return true;
  }
}
