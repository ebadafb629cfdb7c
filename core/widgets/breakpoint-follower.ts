import { breakpointQuery } from '@core/util/breakpoint';

export type Breakpoint = 'sm' | 'md' | 'lg' | 'xl';

/** Tells at once, and at every change, whether the window is at least that wide; answers how to stop. */
export function followBreakpoint(breakpoint: Breakpoint, listener: (wide: boolean) => void): () => void {
  const query = breakpointQuery(breakpoint);
  const changed = (event: MediaQueryListEvent) => listener(event.matches);
  query.addEventListener('change', changed);
  listener(query.matches);
  return () => query.removeEventListener('change', changed);
}
