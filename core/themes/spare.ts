import { hexOf } from '../util/color';

// Nothing uses this at present.

/** "rgb(255, 206, 0)" or "rgb(255 206 0)" as "#ffce00". */
export function RGBToHex(text: string): string {
  const inside = text.slice(text.indexOf('(') + 1, text.indexOf(')'));
  const parts = inside.split(inside.includes(',') ? ',' : /\s+/).slice(0, 3);
  return hexOf(parts.map(Number));
}
