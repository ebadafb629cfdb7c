import { HttpClient } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import type { TranslateLoader, TranslationObject } from '@ngx-translate/core';
import { map, Observable } from 'rxjs';

/**
 * The dictionary of a language is the file shipped with the client with the back-end's texts over it,
 * whichever of the two arrives first.
 */
@Injectable({ providedIn: 'root' })
export class DictionaryLoader implements TranslateLoader {
  private readonly http = inject(HttpClient);
  private readonly edited = new Map<string, TranslationObject>();

  getTranslation(isoCode: string): Observable<TranslationObject> {
    return this.http
      .get<TranslationObject>(`./assets/i18n/${isoCode}.json`)
      .pipe(map((file) => overlay(file, this.edited.get(isoCode))));
  }

  /** Keeps the back-end's texts of a language for when its file arrives later. */
  setEdited(isoCode: string, texts: TranslationObject): void {
    this.edited.set(isoCode, texts);
  }
}

function overlay(base: TranslationObject, over?: TranslationObject): TranslationObject {
  if (!over) return base;
  const merged = { ...base };
  for (const [key, value] of Object.entries(over)) {
    const below = merged[key];
    const nested = isRecord(below) && isRecord(value);
    if (value !== null && value !== '') merged[key] = nested ? overlay(below, value) : value;
  }
  return merged;
}

const isRecord = (value: unknown): value is TranslationObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
