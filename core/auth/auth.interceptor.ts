import {
  HttpErrorResponse,
  HttpEvent,
  HttpHandler,
  HttpInterceptor,
  HttpRequest,
} from '@angular/common/http';
import { inject, Injectable, Injector } from '@angular/core';
import { catchError, type Observable, switchMap, throwError } from 'rxjs';
import { apiErrorCode } from '../api/api-error';
import { ApiService } from '../api/api.service';
import { isGatewayFailure } from '../api/server-presence';
import { SessionScope } from '../base/session-scope';
import { AuthService } from './auth.service';
import { isApiAddress, isApiCall, isTurnedAway, judge } from './session-rules';

/** Puts the token on what goes to the back-end, and turns its refusals into one renewal or into leaving. */
@Injectable()
export class AuthInterceptor implements HttpInterceptor {
  private readonly injector = inject(Injector);
  private readonly scope = inject(SessionScope);

  /** Asked for when needed: the session itself sends requests through here. */
  private get auth(): AuthService {
    return this.injector.get(AuthService);
  }

  intercept(request: HttpRequest<unknown>, next: HttpHandler): Observable<HttpEvent<unknown>> {
    // Signing out names the token it wants forgotten, and its refusal signs nobody out.
    if (!isApiAddress(request.url, ApiService.url) || isApiCall(request.url, ApiService.url, 'logout')) {
      return next.handle(request);
    }
    // What is refused there is what was typed, not the session that this browser still has stored.
    const isSignIn = isApiCall(request.url, ApiService.url, 'login');
    const send = (token: string) => {
      const answer = next.handle(request.clone({ setHeaders: { Authorization: token } }));
      return token ? this.scope.during(answer) : answer;
    };

    return this.auth.turnOf(request.url).pipe(
      switchMap(() => this.auth.getToken()),
      switchMap((token) =>
        send(token).pipe(
          catchError((failure: HttpErrorResponse) =>
            judge(failure.error) !== 'refresh'
              ? this.refuse(failure, isSignIn ? '' : token)
              : isApiCall(request.url, ApiService.url, 'refreshToken')
                ? this.leave(failure.error, token)
                : this.renew(token).pipe(
                    switchMap((renewed) =>
                      send(renewed).pipe(
                        catchError((repeated) => this.refuse(repeated, isSignIn ? '' : renewed)),
                      ),
                    ),
                  ),
          ),
        ),
      ),
    );
  }

  private renew(token: string): Observable<string> {
    return this.auth
      .exchangeToken(token)
      .pipe(
        catchError((failure) =>
          isTurnedAway(failure) ? this.leave(failure, token) : throwError(() => failure),
        ),
      );
  }

  /** Callers get the body of an ordinary failure, and the whole answer when it is about the session. */
  private refuse(failure: HttpErrorResponse, token: string): Observable<never> {
    switch (judge(failure.error)) {
      case 'failed': {
        // A gateway's page is not the back-end's word: there is no answer.
        const isAnswer = apiErrorCode(failure.error) || !isGatewayFailure(failure.status);
        return throwError(() => (isAnswer && failure.error) || failure);
      }
      case 'refused':
        return throwError(() => failure);
      default:
        return this.leave(failure, token);
    }
  }

  /** A late refusal of a former user's request must not send the present one away. */
  private leave(failure: unknown, token: string): Observable<never> {
    if (token && this.auth.isOwnToken(token)) void this.auth.logout({ why: 'auth.sessionEnded' });
    return throwError(() => failure);
  }
}
