/**
 * The text of a function that runs in a page. It must stand on its own: in the page there is nothing of the
 * module it comes from. `__name` is what the TypeScript runner wraps around inner functions.
 */
export function functionText(run: (...args: never[]) => unknown): string {
  return `((__name) => (${run}))((inner) => inner)`;
}

/** The text of a call of such a function. */
export function pageScript<A extends unknown[]>(run: (...args: A) => unknown, ...args: A): string {
  return `${functionText(run)}(...JSON.parse(${JSON.stringify(JSON.stringify(args))}))`;
}
