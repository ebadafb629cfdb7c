interface Focusable {
  focus?: () => void;
  setFocus?: () => void;
}

/** Focuses an element, an element reference or a component of the screen kit, by every way it offers. */
export function focusElement(target: unknown): void {
  const { nativeElement, el } = (target ?? {}) as { nativeElement?: Focusable; el?: Focusable };
  for (const element of [nativeElement, el, target as Focusable | null]) {
    element?.focus?.();
    element?.setFocus?.();
  }
}
