import { apiError } from '../engine/action.ts';

/** The header by which a console says that it repeats a change. */
export const OPERATION_KEY = 'Idempotency-Key';

const MOST = 10_000;

/** Changes by their keys: one whose answer got lost is done once, however often it is sent. */
export class Operations {
  private readonly known = new Map<string, { content: string; answer: Promise<unknown> }>();

  /** `again` answers a repetition, by what the first one answered. */
  async once<T>(key: string, content: string, work: () => Promise<T>, again: (answer: T) => T): Promise<T> {
    const known = this.known.get(key);
    if (known && known.content !== content) {
      throw apiError(422, 422, 'La clave de operación ya se ha usado para otro cambio.');
    }
    if (known) return again((await known.answer) as T);
    const answer = work();
    this.known.set(key, { content, answer });
    if (this.known.size > MOST) this.known.delete(this.known.keys().next().value!);
    // What was refused has changed nothing and may be tried again.
    answer.catch(() => this.known.delete(key));
    return answer;
  }

  clear(): void {
    this.known.clear();
  }
}
