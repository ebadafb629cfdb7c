/** A phone number without separators; a Spanish one without its country prefix. */
export function normalizePhoneNumber(value: unknown): string {
  return String(value || '')
    .replace(/[\s\-.()]/g, '')
    .replace(/^\+/, '00')
    .replace(/^0034/, '');
}
