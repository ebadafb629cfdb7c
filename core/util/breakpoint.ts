const WIDTHS: Record<string, string> = { sm: '576px', md: '768px', lg: '992px', xl: '1200px' };
const FEATURES: Record<string, string> = { up: 'min-width', down: 'max-width' };

const queries = new Map<string, MediaQueryList>();

/** One shared media query for each width; follow its "change" event instead of asking at every check. */
export const breakpointQuery = (size: string, direction = 'up'): MediaQueryList =>
  sharedQuery(`(${FEATURES[direction] ?? direction}: ${WIDTHS[size] ?? size})`);

function sharedQuery(text: string): MediaQueryList {
  let query = queries.get(text);
  if (!query) queries.set(text, (query = window.matchMedia(text)));
  return query;
}

/** Whether the window is at least ("up") or at most ("down") as wide as "sm", "md", "lg", "xl" or a css length. */
export function isBreakpoint(size: string | null | undefined, direction = 'up'): boolean {
  return !!size && breakpointQuery(size, direction).matches;
}

/** Whether the device is worked on with a mouse, and so with a keyboard that takes no room on the screen. */
export const hasMouse = (): boolean => sharedQuery('(pointer: fine)').matches;
