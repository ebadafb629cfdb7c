import { AppConfig } from '@core/config/app-config';
import { uuid } from '@core/util/uuid';

/** A change of the back-end: what is asked of which address. */
export interface Change {
  method: string;
  url: string;
  content: unknown;
}

/**
 * Every change is an operation with a key of its own. One that got no answer may have been done all the same: sent
 * again, it carries the same key, and a back-end that knows keys does it once.
 */
export class Operations {
  private readonly unanswered = new Map<string, { content: unknown; key: string }>();

  /** The header to send along, if the back-end knows keys. */
  headerOf(change: Change): Record<string, string> {
    const name = AppConfig.requests?.operationKey;
    if (!name) return {};
    const place = placeOf(change);
    let operation = this.unanswered.get(place);
    if (operation?.content !== change.content) {
      this.unanswered.set(place, (operation = { content: change.content, key: uuid() }));
    }
    return { [name]: operation!.key };
  }

  answered(change: Change): void {
    this.unanswered.delete(placeOf(change));
  }

  forget(): void {
    this.unanswered.clear();
  }
}

/** A row that exists has one last change; rows to create are told apart by what they hold. */
const placeOf = ({ method, url, content }: Change) =>
  method === 'POST' ? `${method} ${url} ${String(content)}` : `${method} ${url}`;
