/** For `JSON.stringify`: each object is written once, and `again` stands for it wherever it comes up after that. */
export function writeOnce(again?: string): (name: string, value: unknown) => unknown {
  const written = new Set<object>();
  return (_name, value) => {
    if (!value || typeof value !== 'object') return value;
    if (written.has(value)) return again;
    written.add(value);
    return value;
  };
}

/** JSON text of anything at all, for people to read. */
export function safeJsonStringify(value: unknown): string {
  const once = writeOnce('[Circular]');
  const replace = (name: string, member: unknown) =>
    typeof member === 'function' ? '[Function]' : once(name, member);
  try {
    return JSON.stringify(value, replace, 2) ?? Object.prototype.toString.call(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

/** Neither a list nor a single value. */
export const isRecord = <T extends object = Record<string, unknown>>(value: unknown): value is T =>
  !!value && typeof value === 'object' && !Array.isArray(value);

/** The value of a JSON text, and any other value as it is; nothing for a text that can't be read. */
export function readJson(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return undefined;
  }
}
