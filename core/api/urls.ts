/** The address of a path of the back-end; whole addresses stay as they are. */
export function joinUrl(base: string, path: string): string {
  if (path.startsWith('http') || (base && path.startsWith(base))) return path;
  return base.endsWith('/') || path.startsWith('/') ? base + path : `${base}/${path}`;
}

/** Some answers come wrapped in `data`; a row that has a column of that name is no wrapper. */
export function unwrapAnswer<T>(answer: unknown): T {
  const record = answer as { data?: unknown; idreg?: unknown } | null | undefined;
  return (record && typeof record === 'object' && record.data && !record.idreg ? record.data : answer) as T;
}
