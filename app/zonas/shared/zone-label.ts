/*
 * Turns a zone's name and colour into the options of a map marker that shows just the text. The
 * colour is parsed, then moved towards black or white until it contrasts enough with the theme's
 * ground; the name is split into lines of similar length, and the marker's box is sized from those
 * lines. Nothing here holds state or touches the map, so the functions can be called in any order.
 */
import type { ThemeMode } from '@core/themes/theme-records';
import { contrast, hexOf, type Rgb } from '@core/util/color';
import { within } from '@core/util/number';
import { DEFAULT_ZONE_COLOR } from './zone-colors';

/** Between a name and its halo. */
const READABLE = 4.5;
const [WHITE, BLACK]: Rgb[] = [
  [255, 255, 255],
  [0, 0, 0],
];

/**
 * Reads only hex of three or six digits, with blanks around it allowed: "#fff" is doubled to
 * "ffffff" and gives [255, 255, 255]. Anything else, such as "red" or null, gives undefined, and
 * the caller falls back to the default colour.
 */
function readColor(text?: string | null): Rgb | undefined {
  const [, digits] = /^#([0-9a-f]{6}|[0-9a-f]{3})$/i.exec(text?.trim() ?? '') ?? [];
  const pairs = digits?.length === 3 ? [...digits].map((digit) => digit + digit) : digits?.match(/../g);
  return pairs?.map((pair) => parseInt(pair, 16));
}

const isReadable = (one: Rgb, other: Rgb) => contrast(one, other) >= READABLE;

/**
 * Channels stay fractional here; rounding is left to the end so that the search isn't disturbed by
 * it.
 */
const mix = (from: Rgb, to: Rgb, share: number): Rgb =>
  from.map((channel, index) => channel + (to[index] - channel) * share);

/** The zone's colour, as far towards black or white as its name needs to be read. */
export function zoneLabelColor(color: string | null | undefined, theme: ThemeMode): string {
  const own = readColor(color) ?? readColor(DEFAULT_ZONE_COLOR)!;
  const [ground, target] = theme === 'dark' ? [BLACK, WHITE] : [WHITE, BLACK];
  // On dark maps the colour is lightened by 45% before any test: #16A085 becomes #7FCBBC, which
  // already reads on black and is returned as it is.
  const start = theme === 'dark' ? mix(own, WHITE, 0.45) : own;
  if (isReadable(start, ground)) return hexOf(start).toUpperCase();
  // Halves the range between a share that can't be read and one that can. `most` stays readable
  // throughout, because at 1 it is pure black on white or the reverse.
  let [least, most] = [0, 1];
  for (let step = 0; step < 24; step++) {
    const middle = (least + most) / 2;
    if (isReadable(mix(start, target, middle), ground)) most = middle;
    else least = middle;
  }
  let label = mix(start, target, most).map(Math.round);
  // Rounding can push the contrast just below the limit again. Each pass moves the channels one
  // step towards the target and leaves those that have reached it, so the loop ends at the target
  // at the latest.
  while (!isReadable(label, ground)) {
    label = label.map((channel, index) => channel + Math.sign(target[index] - channel));
  }
  return hexOf(label).toUpperCase();
}

const LINE = 15;
const PARTICLES = /^(a|al|de|del|dels|la|les)$/i;

/** Lines of about the same length: "Aeroport de / Girona Costa Brava". */
export function breakLabel(text: string): string[] {
  const words = text.trim().split(/\s+/);
  const whole = words.join(' ');
  if (whole.length <= LINE || words.length === 1) return [whole];
  // A particle stays with the word after it: "Estación de Sants" gives "Estación / de Sants".
  if (words.length === 3 && PARTICLES.test(words[1])) return [words[0], words.slice(1).join(' ')];
  const lines = Math.min(words.length, Math.max(2, Math.ceil(whole.length / LINE)));
  return evenLines(words, lines, whole.length / lines).lines;
}

/** Of several equally even ways to break, the one that breaks first. */
function evenLines(words: string[], count: number, ideal: number): { lines: string[]; cost: number } {
  const costOf = (line: string) => (line.length - ideal) ** 2;
  if (count === 1) {
    const line = words.join(' ');
    return { lines: [line], cost: costOf(line) };
  }
  let best = { lines: [] as string[], cost: Infinity };
  // Stops early enough to leave a word for each remaining line: five words on two lines try one to
  // four in the first.
  for (let taken = 1; taken <= words.length - count + 1; taken++) {
    const line = words.slice(0, taken).join(' ');
    const rest = evenLines(words.slice(taken), count - 1, ideal);
    const cost = costOf(line) + rest.cost;
    // "Aeroport de / Girona Costa Brava" has lines of 11 and 18 against an ideal of 15, cost 16 +
    // 9 = 25; breaking after "Girona" costs 25 too. The small margin keeps the earlier break
    // despite floating-point noise.
    if (cost < best.cost - 1e-9) best = { lines: [line, ...rest.lines], cost };
  }
  return best;
}

/** A name on the map is the label of a marker that can't be seen. */
export function buildZoneLabelMarker(
  text: string | null | undefined,
  color: string,
  className: string,
  zIndex: number,
): google.maps.MarkerOptions | undefined {
  // Without options `ZoneLayer` takes an existing label off the map, so a blank name removes it.
  if (!text?.trim()) return undefined;
  const lines = breakLabel(text);
  const longest = Math.max(...lines.map((line) => line.length));
  // The 16 matches `PADDING` in `ZoneLayer`, which reads this width back from `shape.coords` to
  // tell whether the name fits its zone.
  const width = within(9 * longest + 16, 28, 320);
  const height = 18 * lines.length + 10;
  const middle = () => new google.maps.Point(width / 2, height / 2);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="transparent"/></svg>`;
  return {
    clickable: false,
    icon: {
      url: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`,
      scaledSize: new google.maps.Size(width, height),
      anchor: middle(),
      labelOrigin: middle(),
    },
    label: { text: lines.join('\n'), color, className, fontSize: '14px', fontWeight: '700' },
    optimized: false,
    shape: { type: 'rect', coords: [0, 0, width, height] },
    zIndex,
  };
}
