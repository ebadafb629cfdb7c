/** What a user has confirmed as really theirs, as bits of the `validated` column. */
export const VALIDATION_PHONE = 1;
export const VALIDATION_EMAIL = 2;
export const VALIDATION_GOOGLE_AUTH = 4;
/** Know-your-customer check: granted by the back-end, never asked for here. */
const VALIDATION_KYC = 8;

const BITS = [VALIDATION_PHONE, VALIDATION_EMAIL, VALIDATION_GOOGLE_AUTH, VALIDATION_KYC];
/**
 * 1 + 2 + 4 + 8. A new bit has to enter both this and `BITS`: `set` cuts off what is missing here,
 * `split` leaves out what is missing there.
 */
const ALL = 15;

/** Anything that is not a number holds no bit. */
const bitsOf = (mask: unknown): number =>
  typeof mask === 'number' && Number.isFinite(mask) ? Math.trunc(mask) : 0;

/**
 * Holds one mask in `validated`; the instance methods pass it to the static ones, which also take
 * a raw mask of any type. Storing a mask doesn't cut off unknown bits, changing it does: `new
 * UserValidation(17)` keeps 17 until, say, `add(2)` turns it into 19 & 15 = 3.
 */
export class UserValidation {
  validated = 0;

  constructor(mask?: unknown) {
    this.value = mask;
  }

  get value(): number {
    return this.validated;
  }
  set value(mask: unknown) {
    this.validated = bitsOf(mask);
  }

  get phone(): boolean {
    return UserValidation.phone(this.validated);
  }
  get email(): boolean {
    return UserValidation.email(this.validated);
  }
  get googleAuth(): boolean {
    return UserValidation.googleAuth(this.validated);
  }
  get kyc(): boolean {
    return UserValidation.kyc(this.validated);
  }

  is(bits: number): boolean {
    return UserValidation.is(bits, this.validated);
  }
  set(bits: number, on: boolean): number {
    return (this.validated = UserValidation.set(bits, on, this.validated));
  }
  add(bits: number): number {
    return this.set(bits, true);
  }
  substract(bits: number): number {
    return this.set(bits, false);
  }
  toggle(bits: number): number {
    return (this.validated = UserValidation.toggle(bits, this.validated));
  }
  split(): number[] {
    return UserValidation.split(this.validated);
  }

  static phone(mask: unknown): boolean {
    return UserValidation.is(VALIDATION_PHONE, mask);
  }
  static email(mask: unknown): boolean {
    return UserValidation.is(VALIDATION_EMAIL, mask);
  }
  static googleAuth(mask: unknown): boolean {
    return UserValidation.is(VALIDATION_GOOGLE_AUTH, mask);
  }
  static kyc(mask: unknown): boolean {
    return UserValidation.is(VALIDATION_KYC, mask);
  }
  /**
   * With several bits, one that is held suffices: `is(3, 1)` is true.
   */
  static is(bits: number, mask: unknown): boolean {
    return (bitsOf(mask) & bits) !== 0;
  }
  /** A mask of the four known bits; the back-end's higher ones are not ours to send back. */
  static set(bits: number, on: boolean, mask: unknown): number {
    return (on ? bitsOf(mask) | bits : bitsOf(mask) & ~bits) & ALL;
  }
  static add(bits: number, mask: unknown): number {
    return UserValidation.set(bits, true, mask);
  }
  static substract(bits: number, mask: unknown): number {
    return UserValidation.set(bits, false, mask);
  }
  /**
   * One held bit makes the whole group go: `toggle(3, 1)` is 1 & ~3 = 0, while `toggle(3, 0)` sets
   * both and gives 3.
   */
  static toggle(bits: number, mask: unknown): number {
    return UserValidation.set(bits, !UserValidation.is(bits, mask), mask);
  }
  /**
   * Adds instead of OR-ing, so a bit may be listed only once: [1, 4] gives 5, but [4, 4] would
   * give 8, another bit.
   */
  static join(list: readonly number[]): number {
    return list.reduce((sum, bit) => sum + bit, 0);
  }
  /**
   * Follows the order of `BITS`, so 13 gives [1, 4, 8]; bits above 8 are dropped.
   */
  static split(mask: unknown): number[] {
    return BITS.filter((bit) => UserValidation.is(bit, mask));
  }
}
