/** Opens a web address in a window that knows nothing of this one; other schemes are refused. */
export function openOutside(address: string): { completed: boolean } {
  const { protocol, href } = new URL(address, location.href);
  if (protocol !== 'https:' && protocol !== 'http:') return { completed: false };
  window.open(href, '_blank', 'noopener');
  return { completed: true };
}
