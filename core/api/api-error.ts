import { HttpErrorResponse } from '@angular/common/http';
import { firstValueFrom, type Observable, throwIfEmpty } from 'rxjs';

/** The record that the back-end sends with a failure. */
export interface ApiErrorBody {
  http_code: number;
  api_code: number;
  /** A translation key, or a text to show. */
  message: string;
  [field: string]: unknown;
}

export const ApiErrorCode = {
  UNAUTHORIZED: 401,
  FORBIDDEN: 403,
  NOT_FOUND: 404,
  CONFLICT: 409,
  INVALID_CREDENTIALS: 489,
  SESSION_EXPIRED: 490,
  INVALID_TOKEN: 498,
} as const;

/** Without network, or while the server is known to be away, a change isn't even sent. */
export const NOT_SENT = 'api.notSent';
export const NOT_SENT_AWAY = 'api.notSentAway';

/** The change may have been made, and may not. */
export const UNKNOWN_OUTCOME = 'api.unknownOutcome';

/** The request ended without an answer: no network, or a server that cannot be reached. */
export class NoAnswerError extends Error {
  override readonly name = 'NoAnswerError';

  constructor(message = 'api.noAnswer') {
    super(message);
  }
}

/** The answer of a request or hook; ending without one is a failure, as for questions when there is no network. */
export const answered = <T>(stream: Observable<T>): Promise<T> =>
  firstValueFrom(stream.pipe(throwIfEmpty(() => new NoAnswerError())));

/** The row that was to be changed has been deleted, or is no longer to be changed. */
export class RowGoneError extends Error {
  override readonly name = 'RowGoneError';
  readonly api_code = ApiErrorCode.NOT_FOUND;

  constructor(message = 'common.registroEliminado') {
    super(message);
  }
}

/** The `api_code` of a failure, whether it is the error body itself or the HTTP failure that carries it. */
export const apiErrorCode = (failure: unknown): number | undefined => errorBody(failure)?.api_code;

/** What a failure says of itself: a translation key or a text, or nothing. */
export const apiErrorMessage = (failure: unknown): string | undefined =>
  errorBody(failure)?.message || undefined;

/** What the back-end says of a failure; other failures speak of themselves only to developers. */
export const failureText = (failure: unknown): string =>
  (apiErrorCode(failure) || failure instanceof NoAnswerError ? apiErrorMessage(failure) : undefined) ??
  'common.unexpectedError';

/** Nobody has said whether the change was made; it may have been. */
export const isUncertain = (failure: unknown): boolean =>
  !apiErrorCode(failure) &&
  ![NOT_SENT, NOT_SENT_AWAY].includes((failure as Partial<Error> | null)?.message ?? '');

export const isNotFound = (failure: unknown): boolean => apiErrorCode(failure) === ApiErrorCode.NOT_FOUND;

/** "Not this" and "not for you" are answers: asked again, the back-end says the same. */
export function isRefusal(failure: unknown): boolean {
  const code = apiErrorCode(failure) ?? (failure as Partial<HttpErrorResponse> | null)?.status ?? 0;
  return code >= 400 && code < 500;
}

function errorBody(failure: unknown): Partial<ApiErrorBody> | undefined {
  if (!failure || typeof failure !== 'object') return undefined;
  const inner = (failure as { error?: unknown }).error;
  if (inner && typeof inner === 'object' && 'api_code' in inner) return inner as Partial<ApiErrorBody>;
  // Without a body there are only the HTTP client's own words, which name the address.
  return failure instanceof HttpErrorResponse ? undefined : failure;
}
