/*
 * Holds the palettes and converts between hex and hue with lightness. Colours are compared as
 * strings, so `normalizeColor` and `hslToHex` both give capitals after a "#". `hexToHsl` gives no
 * saturation, so only fully saturated colours can make the way back.
 */
import { hexOf, rgbOf } from '@core/util/color';

export const PALETTES = {
  soft: palette(
    'F2A7A7 F6BE98 F4D58D D9E8A9 A8D5BA 91CEC4 92C9E8 A7B8E8 B7A7DC D1A7D8 E7B1C8 D8B8A8 B7C4CC CAD5DF DED9D2 F1EEE9',
  ),
  natural: palette(
    'B86F52 C88B5A D1A85B B5A267 879B68 6F9B7A 5E9588 6292A2 7088A1 7E7F9A 957C91 A87878 8D7968 7D8577 687A79 737783',
  ),
  web: palette(
    '000000 808080 C0C0C0 FFFFFF 800000 FF0000 808000 FFFF00 008000 00FF00 008080 00FFFF 000080 0000FF 800080 FF00FF',
  ),
};
export type Palette = keyof typeof PALETTES;

/**
 * A function declaration, because `PALETTES` calls it further up.
 */
function palette(colors: string): readonly string[] {
  return colors.split(' ').map((color) => `#${color}`);
}

/** "#RRGGBB" in capitals; nothing for what is no such colour. */
export function normalizeColor(color: unknown): string | undefined {
  const digits = String(color ?? '')
    .trim()
    .replace(/^#/, '');
  return /^[\da-f]{6}$/i.test(digits) ? `#${digits.toUpperCase()}` : undefined;
}

/** Degrees, percent and percent. */
export function hslToHex(hue: number, saturation: number, lightness: number): string {
  // Hue 240 at 100 and 90 percent: chroma 0.2, row 4, channels 0, 0 and 0.2, each raised by 0.8,
  // so #CCCCFF. A negative hue would find no row.
  const light = lightness / 100;
  const chroma = (1 - Math.abs(2 * light - 1)) * (saturation / 100);
  const turn = (hue % 360) / 60;
  const second = chroma * (1 - Math.abs((turn % 2) - 1));
  const channels = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ][Math.floor(turn)];
  return hexOf(channels.map((channel) => (channel + light - chroma / 2) * 255)).toUpperCase();
}

export function hexToHsl(color: string): { hue: number; lightness: number } {
  const [red, green, blue] = rgbOf(color).map((channel) => channel / 255);
  const most = Math.max(red, green, blue);
  const least = Math.min(red, green, blue);
  const range = most - least;
  // Greys have no range to divide by and get hue 0.
  const turn = !range
    ? 0
    : most === red
      ? ((green - blue) / range) % 6
      : most === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4;
  // Reds that lean to blue come out negative: -30 becomes 330.
  return { hue: (turn * 60 + 360) % 360, lightness: ((most + least) / 2) * 100 };
}
