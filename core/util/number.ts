/**
 * Rounds halves upwards after a plain multiplication, so 1.005 gives 1. Amounts that people check by
 * hand want `NumberRound`.
 */
export function round(value: unknown, decimals: unknown = 2): number {
  const places = Number(decimals);
  if (!Number.isInteger(places)) return NaN;
  if (places === 0) return Math.round(Number(value));
  const power = 10 ** places;
  return Math.round(Number(value) * power) / power;
}

/** Rounds halves upwards as on paper: 1.005 gives 1.01. */
export function NumberRound(value: unknown, decimals: unknown = 2): number {
  const places = Number(decimals);
  if (!Number.isInteger(places)) return NaN;
  return shift(Math.round(shift(Number(value), places)), -places);
}

/** Moves the decimal point of the written number, which no binary fraction can blur. */
function shift(value: number, places: number): number {
  const [digits, exponent = '0'] = String(value).split('e');
  return Number(`${digits}e${Number(exponent) + places}`);
}

/** The value, or the end of the range that it lies beyond. */
export const within = (value: number, least: number, most: number): number =>
  Math.min(Math.max(value, least), most);

/**
 * Writes a number with its separators. `decimals` is a count, or a format of "0" (always written) and
 * "#" (written when there is one): 1234.5 with "0#" gives "1.234,5".
 */
export function NumberFormat(
  value: unknown,
  decimals: number | string = 0,
  decimalSeparator?: string,
  thousandsSeparator?: string,
  groupSize = 3,
): string {
  const point = decimalSeparator ?? (thousandsSeparator === ',' ? '.' : ',');
  const thousands = thousandsSeparator ?? (point === '.' ? ',' : '.');
  const [integer, fraction = ''] = writeDecimals(Number(value), decimals).split('.');
  const size = groupSize >= 1 ? Math.floor(groupSize) : 3;
  const grouped = integer.replace(new RegExp(`\\B(?=(?:\\d{${size}})+$)`, 'g'), () => thousands);
  return fraction ? grouped + point + fraction : grouped;
}

function writeDecimals(value: number, decimals: number | string): string {
  if (typeof decimals === 'number') return value.toFixed(decimals);
  if (!/^0*#*$/.test(decimals)) throw new Error(`Incorrect format '${decimals}'`);
  const always = decimals.lastIndexOf('0') + 1;
  const text = NumberRound(value, decimals.length).toFixed(decimals.length);
  const end = text.length - (decimals.length - always);
  return text.slice(0, end) + text.slice(end).replace(/0+$/, '');
}
