/** A window is called after its heading: what reads the screen aloud says it when the window opens. */
export function nameDialogs(): void {
  const name = ({ target }: Event) => {
    const overlay = target as HTMLElement;
    const dialog = overlay.shadowRoot?.querySelector('[role=dialog]') ?? overlay;
    const title = overlay.querySelector('h1, h2')?.textContent?.trim();
    if (!title || overlay.hasAttribute('aria-label')) return;
    if (dialog === overlay) dialog.setAttribute('role', 'dialog');
    dialog.setAttribute('aria-label', title);
  };
  for (const kind of ['Modal', 'Popover']) document.addEventListener(`ion${kind}DidPresent`, name);
}
