import { AppConfig } from '@core/config/app-config';
import { uuid } from '@core/util/uuid';

/** A change of the back-end: what is asked of which address. */
export interface Change {
  method: string;
  url: string;
  content: unknown;
}

interface Operation {
  content: unknown;
  key: string;
  /** What its row looked like before, by the address under which it was read. */
  before: Map<string, string>;
}

/** Readings to compare later ones with. */
const MOST = 500;

/**
 * Every change is an operation with a key of its own. One that got no answer may have been done all the same: sent
 * again, it carries the same key, and a back-end that knows keys does it once. Once its row has changed the same wish
 * is a new one: whoever cancels a revived trip means it.
 */
export class Operations {
  private readonly unanswered = new Map<string, Operation>();
  private readonly readings = new Map<string, string>();

  /** The header to send along, if the back-end knows keys. */
  headerOf(change: Change): Record<string, string> {
    const name = AppConfig.requests?.operationKey;
    if (!name) return {};
    const place = placeOf(change);
    let operation = this.unanswered.get(place);
    if (operation?.content !== change.content) {
      const before = new Map([...this.readings].filter(([url]) => isSameRow(url, change.url)));
      this.unanswered.set(place, (operation = { content: change.content, key: uuid(), before }));
    }
    return { [name]: operation!.key };
  }

  answered(change: Change): void {
    this.unanswered.delete(placeOf(change));
  }

  /** A row was read. */
  read(url: string, row: unknown): void {
    if (!AppConfig.requests?.operationKey || !rowOf(url)) return;
    const text = digest(JSON.stringify(row));
    this.readings.delete(url);
    this.readings.set(url, text);
    if (this.readings.size > MOST) this.readings.delete(this.readings.keys().next().value!);
    for (const [place, { before }] of this.unanswered) {
      if (!isSameRow(url, place)) continue;
      if ((before.get(url) ?? text) === text) before.set(url, text);
      else this.unanswered.delete(place);
    }
  }

  /** Somebody has changed a row. */
  changed(entity: string, key: number | string): void {
    const url = `${entity}?id=${key}`;
    for (const place of this.unanswered.keys()) if (isSameRow(url, place)) this.unanswered.delete(place);
  }

  forget(): void {
    this.unanswered.clear();
    this.readings.clear();
  }
}

/** A row that exists has one last change; rows to create are told apart by what they hold. */
const placeOf = ({ method, url, content }: Change) =>
  method === 'POST' ? `${method} ${url} ${String(content)}` : `${method} ${url}`;

/** Whose row an address or a place is about: "servicio" 5 for `PUT servicios.cancelar?id=5`. */
function rowOf(address: string): { entity: string; key: string } | undefined {
  const [, entity, key] =
    /^(?:(?!POST)[A-Z]+ )?\/?([^.?/ ]+)[^? ]*\?(?:[^ ]*&)?id=([^& ]+)/.exec(address) ?? [];
  return key === undefined ? undefined : { entity, key };
}

/** Records are read in the singular, and acted on in the plural. */
function isSameRow(one: string, other: string): boolean {
  const [a, b] = [rowOf(one), rowOf(other)];
  return !!a && !!b && a.key === b.key && (a.entity.startsWith(b.entity) || b.entity.startsWith(a.entity));
}

/** Enough of a long text to tell it from another one. */
function digest(text: string): string {
  let [a, b] = [7, 11];
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    a = (Math.imul(a, 31) + code) | 0;
    b = (Math.imul(b, 37) ^ code) | 0;
  }
  return `${text.length} ${a} ${b}`;
}
