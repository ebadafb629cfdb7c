import { normalizePhoneNumber } from '@core/util/phone';

/** Milliseconds without a key after which a number is looked up. */
const LOOK_UP_AFTER_MS = 800;

/**
 * Whether somebody else has the phone number that is being typed. From the first key on nothing is known of it, and
 * only the answer about the number that stands in the field counts.
 */
export class PhoneCheck<Person extends object> {
  /** As far as the last answer says. */
  isTaken = false;
  private number = '';
  private timer?: ReturnType<typeof setTimeout>;
  private asking?: Promise<void>;
  /** The last question got no answer. */
  private isUnanswered = false;

  constructor(
    /** Who has the number, if anybody. */
    private readonly ask: (number: string) => Promise<Person | null | undefined>,
    /** Hears of every answer that counts. */
    private readonly answered: (owner: Person | null | undefined) => void,
  ) {}

  /** Nobody can say yet whether the number is free. */
  get isPending(): boolean {
    return !!this.timer || !!this.asking;
  }

  typed(text: unknown): void {
    const number = normalizePhoneNumber(text);
    if (number === this.number) return;
    this.stop();
    this.number = number;
    if (number) this.timer = setTimeout(() => this.begin(), LOOK_UP_AFTER_MS);
  }

  /** Asks for what is still to be asked, also once more what got no answer, and waits for it. */
  async settled(): Promise<void> {
    if (this.isUnanswered) this.begin();
    while (this.isPending) {
      if (this.timer) this.begin();
      await this.asking;
    }
  }

  stop(): void {
    clearTimeout(this.timer);
    this.timer = this.asking = undefined;
    this.isUnanswered = false;
  }

  private begin() {
    this.stop();
    const asking: Promise<void> = this.ask(this.number).then(
      (owner) =>
        this.end(asking, () => {
          this.isTaken = !!owner;
          this.answered(owner);
        }),
      // Without an answer the last one holds.
      () => this.end(asking, () => (this.isUnanswered = true)),
    );
    this.asking = asking;
  }

  private end(asking: Promise<void>, tell: () => void) {
    if (asking !== this.asking) return;
    this.asking = undefined;
    tell();
  }
}
