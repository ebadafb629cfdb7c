const NAMED = 'a, button, [role=button], [role=checkbox], [role=img], [role=switch]';

/** What an icon says to a screen reader it says under the pointer too: one rule for every button without a text. */
export function showLabelsAsTooltips(): void {
  const shown = new WeakMap<Element, string>();
  document.addEventListener('pointerover', (event) => {
    const named = event
      .composedPath()
      .find((node): node is HTMLElement => node instanceof HTMLElement && node.matches(NAMED));
    const label = named?.getAttribute('aria-label');
    // A tooltip of its own stays.
    if (!named || !label || (named.title && named.title !== shown.get(named))) return;
    named.title = label;
    shown.set(named, label);
  });
}
