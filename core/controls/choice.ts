/** One of a few fixed choices. */
export interface Choice<Value = unknown> {
  value: Value;
  /** Translation key. */
  text?: string;
  /** A name, or the path of a picture. */
  icon?: string;
  /** Translation key of what a choice is called that shows its icon alone. */
  hint?: string;
  disabled?: boolean;
}
