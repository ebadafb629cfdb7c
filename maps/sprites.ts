/*
 * Turns a marker's icon, symbol or label into a small canvas picture that is cheap to draw at many
 * positions. `iconSprite` chooses between the default pin, a loaded image and a vector symbol,
 * while `labelSprite` lays out text. Painting waits for the first `draw`, inside `Stamp`, which
 * keeps the result for the pixel ratio it was made at. Images, symbols, paths and label styles
 * stay in module-level maps without a size limit, and only an image that failed to load is taken
 * out again.
 */
import { Point } from './values';

/** Pictures and texts of markers, painted once and stamped a thousand times. */

export interface Sprite {
  width: number;
  height: number;
  /** What stands on the marker's point, from the upper left corner. */
  anchor: google.maps.Point;
  /** The middle of a label. */
  labelOrigin: google.maps.Point;
  /**
   * `x` and `y` give the upper left corner in CSS pixels, and `ratio` is the device dots per CSS
   * pixel. The implementations here do not subtract `anchor`, so that is left to the caller.
   */
  draw(context: CanvasRenderingContext2D, x: number, y: number, ratio: number): void;
}

type Paint = (context: CanvasRenderingContext2D) => void;

/** Paints at the first use, and again for a screen with other dots. */
class Stamp {
  private canvas?: HTMLCanvasElement;
  /**
   * Zero matches no real pixel ratio, so the first `draw` paints.
   */
  private ratio = 0;

  constructor(
    readonly width: number,
    readonly height: number,
    private readonly paint: Paint,
  ) {}

  draw(context: CanvasRenderingContext2D, x: number, y: number, ratio: number): void {
    if (ratio !== this.ratio) {
      this.ratio = ratio;
      // One canvas is kept, for the latest ratio; drawing by turns at 1 and 2 would repaint at
      // each change.
      const canvas = (this.canvas = document.createElement('canvas'));
      // Rounded up so that a part of a dot is not cut off: 26 by 37 at ratio 1.5 gives 39 by 56.
      // The minimum of 1 matters because `drawImage` throws for a canvas without width or height.
      canvas.width = Math.max(1, Math.ceil(this.width * ratio));
      canvas.height = Math.max(1, Math.ceil(this.height * ratio));
      const own = canvas.getContext('2d')!;
      // Lets the paint functions reckon in CSS pixels whatever the ratio is.
      own.scale(ratio, ratio);
      this.paint(own);
    }
    // The stamp already holds device dots, so a scale left on the context would enlarge it twice.
    // The caller's transform is not put back afterwards.
    context.setTransform(1, 0, 0, 1, 0, 0);
    // On whole dots, or small pictures blur.
    context.drawImage(this.canvas!, Math.round(x * ratio), Math.round(y * ratio));
  }
}

const PIN = new Path2D('M13 0C6 0 0 6 0 13c0 9 13 24 13 24s13-15 13-24C26 6 20 0 13 0z');

const defaultPin: Sprite = Object.assign(
  new Stamp(26, 37, (context) => {
    context.fillStyle = '#d63636';
    context.fill(PIN);
    context.fillStyle = '#fff';
    // Seven radians is more than a full turn of about 6.28, so the circle closes. Filling `PIN`
    // leaves the context's own path empty, so the next `fill` paints the disc alone.
    context.arc(13, 13, 5, 0, 7);
    context.fill();
  }),
  { anchor: new Point(13, 37), labelOrigin: new Point(13, 13) },
);

interface Picture {
  stamp?: Stamp;
  /**
   * A set, so one callback that asks several times before the load is called once.
   */
  waiting: Set<() => void>;
}
const pictures = new Map<string, Picture>();

/** The picture at an address, in one size; `ready` is told when it can be drawn. */
function picture(url: string, width: number, height: number, ready: () => void): Picture {
  const key = `${width} ${height} ${url}`;
  const known = pictures.get(key);
  if (known) {
    // Once the stamp exists `ready` is not called, as the caller can draw at once.
    if (!known.stamp) known.waiting.add(ready);
    return known;
  }
  const loading: Picture = { waiting: new Set([ready]) };
  pictures.set(key, loading);
  const image = new Image();
  // A picture of another origin drawn without CORS would taint the canvas, whose pixels could then
  // no longer be read.
  image.crossOrigin = url.startsWith('data:') ? null : 'anonymous';
  image.onload = () => {
    // Set before the callbacks run, so that one that draws immediately finds the stamp.
    loading.stamp = new Stamp(width, height, (context) => context.drawImage(image, 0, 0, width, height));
    for (const waiting of loading.waiting) waiting();
    loading.waiting.clear();
  };
  // The next marker with this picture asks for it again.
  image.onerror = () => pictures.delete(key);
  image.src = url;
  return loading;
}

const DEFAULT_SIZE = 32;

export function iconSprite(icon: google.maps.MarkerOptions['icon'], ready: () => void): Sprite {
  if (!icon) return defaultPin;
  if (typeof icon === 'object' && 'path' in icon) return symbolSprite(icon);
  const { url, scaledSize, size, anchor, labelOrigin } = typeof icon === 'string' ? { url: icon } : icon;
  // A plain address gets 32 by 32, which puts the default anchor at (16, 32), the middle of the
  // lower edge, and the label at (16, 16).
  const { width, height } = scaledSize ?? size ?? { width: DEFAULT_SIZE, height: DEFAULT_SIZE };
  const shown = picture(url, width, height, ready);
  return {
    width,
    height,
    anchor: anchor ?? new Point(width / 2, height),
    labelOrigin: labelOrigin ?? new Point(width / 2, height / 2),
    // Looks the stamp up at each draw, so a sprite made before the image arrived starts to show it
    // later. Until then it draws nothing.
    draw: (context, x, y, ratio) => shown.stamp?.draw(context, x, y, ratio),
  };
}

const ARROWS: Record<number, string> = {
  1: 'M0 0 3 7-3 7Z',
  2: 'M-3 7 0 0 3 7',
  3: 'M0 0 3-7-3-7Z',
  4: 'M-3-7 0 0 3-7',
};
/**
 * The radius is 1, so a symbol's scale is the circle's radius in pixels.
 */
const circle = new Path2D();
circle.arc(0, 0, 1, 0, 2 * Math.PI);
const paths = new Map<string | number, Path2D>([[0, circle]]);

function pathOf(path: string | number): Path2D {
  // Numbers name a built-in shape; a string finds no arrow and is read as SVG path data.
  const known = paths.get(path) ?? new Path2D(ARROWS[path as number] ?? String(path));
  paths.set(path, known);
  return known;
}

/** Paints a vector symbol with its origin at the context's. */
export function paintSymbol(context: CanvasRenderingContext2D, symbol: google.maps.Symbol): void {
  const { path, fillColor, strokeColor, anchor, rotation } = symbol;
  const scale = symbol.scale ?? 1;
  context.save();
  // Canvas applies the last transform to the path first: the anchor is moved to the origin in the
  // path's own units, then the shape is scaled, then turned about that anchor.
  context.rotate(((rotation ?? 0) * Math.PI) / 180);
  context.scale(scale, scale);
  if (anchor) context.translate(-anchor.x, -anchor.y);
  const drawn = pathOf(path);
  context.globalAlpha = symbol.fillOpacity ?? 0;
  context.fillStyle = fillColor ?? '#000';
  // Without a `fillOpacity` the shape stays hollow, whatever `fillColor` says.
  if (symbol.fillOpacity) context.fill(drawn);
  context.globalAlpha = symbol.strokeOpacity ?? 1;
  context.strokeStyle = strokeColor ?? '#000';
  const weight = symbol.strokeWeight ?? scale;
  // The context's scale enlarges line widths too, so it is divided out: weight 2 at scale 8
  // becomes 0.25 and shows as 2 pixels.
  context.lineWidth = weight / scale;
  if (weight) context.stroke(drawn);
  context.restore();
}

/** Symbols of one look share their picture. */
const symbols = new Map<string, Sprite>();

function symbolSprite(symbol: google.maps.Symbol): Sprite {
  // The order of the properties counts, so equal symbols written in another order get a stamp
  // each.
  const key = JSON.stringify(symbol);
  const known = symbols.get(key);
  if (known) return known;
  const { path, scale = 1, strokeWeight, labelOrigin } = symbol;
  const aside = path === 0 ? Math.max(Math.abs(symbol.anchor?.x ?? 0), Math.abs(symbol.anchor?.y ?? 0)) : 0;
  // Half the side of the square canvas. The circle reaches 1 unit plus its anchor's shift; other
  // paths are not measured and get 32 units each way. A circle of scale 8 and stroke 2 gives 8 + 2
  // = 10, a canvas of 20 by 20.
  const reach = (path === 0 ? 1 + aside : 32) * (scale ?? 1) + (strokeWeight ?? 1);
  const middle = new Point(reach, reach);
  const stamp = new Stamp(2 * reach, 2 * reach, (context) => {
    context.translate(reach, reach);
    paintSymbol(context, symbol);
  });
  const sprite = Object.assign(stamp, { anchor: middle, labelOrigin: labelOrigin ?? middle });
  symbols.set(key, sprite);
  return sprite;
}

// Labels

interface LabelStyle {
  family: string;
  spacing: string;
  lineHeight: number;
  halo: string;
  haloWidth: number;
}
const styles = new Map<string, LabelStyle>();

/** What the page's own style sheet says about labels of a class. */
function styleOf(className: string, host: HTMLElement): LabelStyle {
  // Style sheet changes after the first label of a class are not picked up.
  const known = styles.get(className);
  if (known) return known;
  const probe = document.createElement('div');
  probe.className = className;
  probe.style.cssText = 'position: absolute; visibility: hidden';
  // Styles are only computed for an element in the document, and the host decides which rules and
  // inherited values apply.
  host.append(probe);
  const computed = getComputedStyle(probe);
  const style: LabelStyle = {
    family: computed.fontFamily,
    spacing: computed.letterSpacing === 'normal' ? '0px' : computed.letterSpacing,
    lineHeight: parseFloat(computed.lineHeight) || 18,
    halo: computed.webkitTextStrokeColor,
    haloWidth: parseFloat(computed.webkitTextStrokeWidth) || 0,
  };
  probe.remove();
  styles.set(className, style);
  return style;
}

const measuring = document.createElement('canvas').getContext('2d')!;

export function labelSprite(label: string | google.maps.MarkerLabel, host: HTMLElement): Sprite {
  const { text, className = '', ...own } = typeof label === 'string' ? { text: label } : label;
  const { family, spacing, lineHeight, halo, haloWidth } = styleOf(className, host);
  const font = `${own.fontWeight ?? 'normal'} ${own.fontSize ?? '14px'} ${own.fontFamily ?? family}`;
  const lines = text.split('\n');
  const prepare = (context: CanvasRenderingContext2D) => {
    context.font = font;
    context.letterSpacing = spacing;
  };
  // The text must be measured with the same font and spacing that it is painted with, or the
  // canvas would not fit it.
  prepare(measuring);
  const width = Math.max(...lines.map((line) => measuring.measureText(line).width)) + haloWidth * 2;
  // Two lines of 18 with a halo of 2 make 40, and `at` centres them at 11 and 29.
  const height = lines.length * lineHeight + haloWidth * 2;
  const stamp = new Stamp(width, height, (context) => {
    prepare(context);
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    context.lineJoin = 'round';
    context.strokeStyle = halo;
    context.lineWidth = haloWidth;
    context.fillStyle = own.color ?? '#000';
    const at = (index: number) => haloWidth + (index + 0.5) * lineHeight;
    // The halos of all lines come first, so that none covers the letters of a neighbouring line.
    if (haloWidth) lines.forEach((line, index) => context.strokeText(line, width / 2, at(index)));
    lines.forEach((line, index) => context.fillText(line, width / 2, at(index)));
  });
  return Object.assign(stamp, { anchor: new Point(0, 0), labelOrigin: new Point(0, 0) });
}
