import type { FrameState } from 'ol/Map';
import Layer from 'ol/layer/Layer';
import type { Marker } from './marker';
import type { Shape } from './shapes';
import { type Point, WORLD } from './values';

/** How the world lies under the canvas in one frame. */
export interface Frame {
  context: CanvasRenderingContext2D;
  /** Of the upper left corner. */
  left: number;
  top: number;
  /** Pixels of the page for a unit of the world. */
  scale: number;
  width: number;
  height: number;
  /** Dots of the screen for a pixel of the page. */
  ratio: number;
  /** What sets a route off the ground. */
  edge: string;
}

export type Drawn = Marker | Shape;

/** What a marker hides of the ground: a box by its size and its middle, in pixels from the marker's point. */
export interface Cover {
  at: Point;
  /** What it says, in one line. */
  text?: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What was met under the pointer: of an editable shape maybe one of its handles. */
export interface Met {
  item: Drawn;
  path?: number;
  vertex?: number;
  edge?: number;
}

const EQUATOR = 2 * Math.PI * 6_378_137;
/** More than these hide whole towns: then only what belongs to the ground keeps names away. */
const FEW = 200;
const byHeight = (a: Drawn, b: Drawn) => a.height - b.height;

/** All that lies on a map's ground, on one canvas: a thousand vehicles are a thousand small pictures, not elements. */
export class Scene extends Layer {
  readonly shapes = new Set<Shape>();
  readonly pins = new Set<Marker>();
  /** For styles that classes of the page give to labels. */
  host?: HTMLElement;
  /** Of the ground's palette. */
  edge = '#fff';

  private readonly canvas = document.createElement('canvas');
  private readonly context = this.canvas.getContext('2d')!;
  private order?: { shapes: Shape[]; pins: Marker[] };
  private frame?: Frame;
  private covered?: readonly Cover[];

  constructor() {
    super({});
    this.canvas.style.cssText = 'position: absolute; inset: 0; pointer-events: none';
  }

  /** Something came, went, or changed its height. */
  reorder(): void {
    this.order = undefined;
    this.changed();
  }

  /** Names of the ground give way to these; another list than before says that something has changed. */
  get covers(): readonly Cover[] {
    if (this.covered) return this.covered;
    const pins = [...this.pins];
    const few = pins.length > FEW ? pins.filter((pin) => pin.isFixture) : pins;
    return (this.covered = few.flatMap((pin) => pin.cover ?? []));
  }
  coverAnew(): void {
    this.covered = undefined;
  }

  private get ordered() {
    return (this.order ??= {
      shapes: [...this.shapes].sort(byHeight),
      pins: [...this.pins].sort(byHeight),
    });
  }

  override render({ size, pixelRatio: ratio, viewState }: FrameState): HTMLElement {
    const [width, height] = size;
    const { canvas, context } = this;
    const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)];
    if (canvas.width !== wide || canvas.height !== high) {
      [canvas.width, canvas.height] = [wide, high];
      [canvas.style.width, canvas.style.height] = [`${width}px`, `${height}px`];
    } else {
      context.setTransform(1, 0, 0, 1, 0, 0);
      context.clearRect(0, 0, wide, high);
    }
    const scale = EQUATOR / WORLD / viewState.resolution;
    const [x, y] = viewState.center;
    const frame: Frame = {
      context,
      scale,
      width,
      height,
      ratio,
      edge: this.edge,
      left: (x / EQUATOR + 0.5) * WORLD - width / 2 / scale,
      top: (0.5 - y / EQUATOR) * WORLD - height / 2 / scale,
    };
    this.frame = frame;
    const { shapes, pins } = this.ordered;
    for (const shape of shapes) shape.draw(frame);
    for (const pin of pins) pin.draw(frame);
    return canvas;
  }

  /** The topmost thing at a point of the map that takes part in clicks. */
  meet(at: Point): Met | undefined {
    const { frame } = this;
    if (!frame) return undefined;
    const { shapes, pins } = this.ordered;
    for (const items of [pins, shapes]) {
      for (let index = items.length - 1; index >= 0; index--) {
        const met = items[index].meet(at, frame);
        if (met) return met;
      }
    }
    return undefined;
  }
}
