import { type InteractionFailure, InteractionError, type InteractionMessage } from '../interaction.model';

/** A text that an operator has sent: it is a newer message than the one named. */
export interface SentText {
  body: string;
  idProveedor: number;
  /** Nothing is known of one that still waits for those before it. */
  after?: number;
  /** Nobody has answered in time, and it was given back: it may arrive yet. */
  isLost?: boolean;
  /** It has gone out; called as soon as it is seen among the messages, which may be before its answer. */
  arrived?: () => void;
}

/** A text without an answer has arrived after all when somebody's newer message says the same. */
export const isSameText = (message: InteractionMessage, { body, idProveedor, after }: SentText): boolean =>
  after !== undefined &&
  message.body === body &&
  Number(message.idProveedor) === idProveedor &&
  Number(message.idreg) > after;

const inLines = (...texts: string[]) => texts.filter(Boolean).join('\n');

/**
 * What operators write and send, by conversation: one looks at another, and comes back to it. A text leaves the box at
 * once and goes out after those before it. It comes back only when it was refused, or is nowhere to be found.
 */
export class Outbox {
  /** What they have begun to write. */
  readonly drafts = new Map<number, string>();
  private readonly sent = new Map<number, SentText[]>();

  clear(): void {
    this.drafts.clear();
    this.sent.clear();
  }

  /** Whether a window that closes would lose something. */
  get isInUse(): boolean {
    const isWritten = [...this.drafts.values()].some((draft) => draft.trim());
    return isWritten || [...this.sent.keys()].some((id) => this.onTheWay(id).length > 0);
  }

  /** The texts that are on their way, in their order. */
  onTheWay(id: number): readonly SentText[] {
    return this.sent.get(id)?.filter(({ isLost }) => !isLost) ?? [];
  }

  /** Answers why one of them could not be sent; all of them are back in the box then. */
  async send(
    id: number,
    text: SentText,
    deliver: (text: SentText) => Promise<InteractionFailure | undefined>,
  ): Promise<InteractionFailure | undefined> {
    this.sent.set(id, [...(this.sent.get(id) ?? []), text]);
    // Whoever sends the first one goes on with the others.
    for (let next = this.next(id); next; next = this.next(id)) {
      const sent = next;
      const arrival = new Promise<undefined>((resolve) => (sent.arrived = () => resolve(undefined)));
      const failed = await Promise.race([deliver(sent), arrival]);
      const isThere = !this.sent.get(id)?.includes(next);
      if (failed && !isThere) {
        this.giveBack(id, next, failed);
        return failed;
      }
      this.hasArrived(id, next);
    }
    return undefined;
  }

  /** Nothing while one of them is out. */
  private next(id: number): SentText | undefined {
    const [first] = this.onTheWay(id);
    return first?.arrived ? undefined : first;
  }

  /** Before what was typed since. */
  private giveBack(id: number, text: SentText, { code }: InteractionFailure): void {
    const texts = this.onTheWay(id).map(({ body }) => body);
    this.drafts.set(id, inLines(...texts, this.drafts.get(id) ?? ''));
    const lost = this.sent.get(id)!.filter(({ isLost }) => isLost);
    if (code === InteractionError.Timeout) lost.push({ ...text, isLost: true });
    this.sent.set(id, lost);
  }

  /** A text that is there needs no answer, and nobody has to write it again. */
  findSent(id: number, messages: readonly InteractionMessage[]): void {
    for (const text of this.sent.get(id) ?? []) {
      if (messages.some((message) => isSameText(message, text))) this.hasArrived(id, text);
    }
  }

  private hasArrived(id: number, text: SentText): void {
    const texts = this.sent.get(id) ?? [];
    if (!texts.includes(text)) return;
    text.arrived?.();
    this.sent.set(
      id,
      texts.filter((one) => one !== text),
    );
    const draft = this.drafts.get(id) ?? '';
    // What was written since stays.
    if (text.isLost && draft.startsWith(text.body)) {
      this.drafts.set(id, draft.slice(text.body.length).replace(/^\n/, ''));
    }
  }
}
