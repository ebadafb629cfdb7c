import { escapeHtml } from '@core/util/html';
import type { TranslateService } from '@ngx-translate/core';

const SIMPLE_MARKS = /&lt;(\/?(?:b|strong|i|em|u|br|p|ul|ol|li)\s*\/?)&gt;/gi;
const ENTITIES = /&amp;(#\d+|#x[\da-f]+|[a-z]+\d*);/gi;

/**
 * The text of an alert, a toast or a loader, which are drawn as HTML: dictionary texts may be formatted,
 * inserted values never, and a text that is no dictionary key keeps only bare marks such as `<br>`.
 */
export function overlayText(translate: TranslateService, key: string, values?: object): string {
  const text = String(translate.instant(key, escapeValues(values)) ?? '');
  return text === key ? formatOnly(text) : text;
}

export const formatOnly = (text: string) =>
  escapeHtml(text).replace(SIMPLE_MARKS, '<$1>').replace(ENTITIES, '&$1;');

function escapeValues(values?: object): Record<string, unknown> | undefined {
  return (
    values && Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeValue(value)]))
  );
}

function escapeValue(value: unknown): unknown {
  if (value === null || typeof value === 'number' || typeof value === 'boolean' || value === undefined)
    return value;
  const isRecord = typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype;
  return isRecord ? escapeValues(value) : escapeHtml(String(value));
}
