/** An element id made of a name and, where several share it, a suffix. */
export const domId = (name: string, suffix?: string | number): string =>
  [name, suffix]
    .filter((piece) => piece !== undefined)
    .map((piece) => String(piece).replace(/[.\s-]/g, '_'))
    .join('_');
