import { HttpClient, type HttpErrorResponse } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { isRecord } from '@core/util/json';
import {
  provideTranslateService,
  TranslateLoader,
  type TranslateService,
  type TranslationObject,
} from '@ngx-translate/core';
import { catchError, map, Observable, of, retry, throwError, timer } from 'rxjs';

/** Milliseconds until a file that didn't come is asked for again. */
const AGAIN_AFTER_MS = 2_000;
/** Nobody has said that there is no such file. */
const isPassing = ({ status }: HttpErrorResponse) => !status || status >= 500;

const isSection = isRecord<TranslationObject>;

/**
 * The dictionary of a language is the file shipped with the client with the back-end's texts over it,
 * whichever of the two arrives first.
 */
@Injectable({ providedIn: 'root' })
export class DictionaryLoader implements TranslateLoader {
  private readonly http = inject(HttpClient);
  private readonly files = new Map<string, TranslationObject>();
  private readonly edited = new Map<string, TranslationObject>();

  getTranslation(isoCode: string): Observable<TranslationObject> {
    return this.http.get<TranslationObject>(`./assets/i18n/${isoCode}.json`).pipe(
      retry({ delay: (error) => (isPassing(error) ? timer(AGAIN_AFTER_MS) : throwError(() => error)) }),
      catchError((error) => {
        // A language that came later has no file: its texts are the back-end's, the rest is in the default one.
        console.error(error);
        return of({});
      }),
      map((file) => {
        this.files.set(isoCode, file);
        return overlay(file, this.edited.get(isoCode));
      }),
    );
  }

  /** Takes the back-end's texts of a language; until its file is there they wait for it. */
  edit(translate: TranslateService, isoCode: string, texts: unknown): void {
    if (!isSection(texts)) return;
    this.edited.set(isoCode, texts);
    const file = this.files.get(isoCode);
    if (file) translate.setTranslation(isoCode, overlay(file, texts));
  }
}

export const provideDictionaries = () =>
  provideTranslateService({ loader: { provide: TranslateLoader, useExisting: DictionaryLoader } });

/** The words of `over` where it has any. Neither a section nor a text ever takes the other's place. */
function overlay(base: TranslationObject, over: TranslationObject = {}): TranslationObject {
  const merged = { ...base };
  for (const [key, value] of Object.entries(over)) {
    const below = Object.hasOwn(base, key) ? base[key] : undefined;
    if (isSection(value) && (below === undefined || isSection(below)))
      merged[key] = overlay(below ?? {}, value);
    else if (typeof value === 'string' && value && !isSection(below)) merged[key] = value;
  }
  return merged;
}
