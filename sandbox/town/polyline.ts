import type { Position } from './geometry.ts';

/** Writes a line as the map providers do: differences in steps of five bits, as printable characters. */
export function encodePolyline(line: readonly Position[]): string {
  let text = '';
  const former = [0, 0];
  for (const { lat, lng } of line) {
    for (const [axis, degrees] of [lat, lng].entries()) {
      const value = Math.round(degrees * 1e5);
      const difference = value - former[axis];
      former[axis] = value;
      let rest = difference < 0 ? ~(difference << 1) : difference << 1;
      for (; rest >= 0x20; rest >>= 5) text += String.fromCharCode((0x20 | (rest & 0x1f)) + 63);
      text += String.fromCharCode(rest + 63);
    }
  }
  return text;
}
