export type Breakpoint = 'sm' | 'md' | 'lg' | 'xl';

const WIDTHS: Record<Breakpoint, number> = { sm: 576, md: 768, lg: 992, xl: 1200 };

type Listener = (wide: boolean) => void;
const followers = new Map<Breakpoint, { query: MediaQueryList; listeners: Set<Listener> }>();

/**
 * Tells at once, and at every change, whether the window is at least that wide. One media query serves
 * all followers of a breakpoint, so that a list of sections costs no more than one.
 */
export function followBreakpoint(breakpoint: Breakpoint, listener: Listener): () => void {
  let follower = followers.get(breakpoint);
  if (!follower) {
    const listeners = new Set<Listener>();
    const query = matchMedia(`(min-width: ${WIDTHS[breakpoint]}px)`);
    query.addEventListener('change', (event) => listeners.forEach((tell) => tell(event.matches)));
    followers.set(breakpoint, (follower = { query, listeners }));
  }
  const { listeners, query } = follower;
  listeners.add(listener);
  listener(query.matches);
  return () => listeners.delete(listener);
}
