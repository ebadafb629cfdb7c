/** A phone number without separators; a Spanish one without its country prefix. */
export function normalizePhoneNumber(value: unknown): string {
  return String(value || '')
    .replace(/[\s\-.()]/g, '')
    .replace(/^\+/, '00')
    .replace(/^0034/, '');
}

/** A number with its country's code, however it is written. */
const WITH_COUNTRY = /(?:\+|\b00)(?:[\s\-.()]*\d){9,}/g;

/** A text in which telephone numbers with their country's code read as they are stored. */
export const withStoredPhones = (text: string): string =>
  text.replace(WITH_COUNTRY, (phone) => normalizePhoneNumber(phone));
