/*
 * Keeps a marker's properties and turns them into pictures on a map's scene. Changing a property
 * drops the cached picture it affects and asks the scene for a new drawing, order or set of
 * covers. With the frame it is handed, the marker then paints itself and tells whether a point
 * hits it, both reckoned from the same corner. The pictures are made when first needed and kept
 * until their property changes.
 */
import type { MapsMap } from './map';
import { withProperties } from './mvc';
import type { Cover, Frame, Met, Scene } from './scene';
import { iconSprite, labelSprite, type Sprite } from './sprites';
import { Point, toLatLng, toWorld } from './values';

type Options = google.maps.MarkerOptions;

/**
 * A change of title, cursor or shape needs no new drawing; `map` and `zIndex` are dealt with on
 * their own.
 */
const REDRAWN = new Set(['position', 'icon', 'label', 'opacity', 'visible']);

export class Marker extends withProperties<google.maps.Marker>(
  ...['clickable', 'cursor', 'draggable', 'icon', 'label', 'map', 'opacity'],
  ...['position', 'shape', 'title', 'visible', 'zIndex'],
) {
  /** Its order among the markers. */
  height = 0;
  /**
   * The scene it is in now, remembered so that it can leave it when the map changes.
   */
  private scene?: Scene;
  /** Kept aside: a thousand markers are asked for it in every frame. */
  private at?: Point;
  private icon?: Sprite;
  private label?: Sprite;

  constructor(options?: Options) {
    super();
    // The defaults come first, so that given options replace them.
    this.setValues({ clickable: true, draggable: false, visible: true, ...options });
  }

  override set(key: string, value: unknown): void {
    // Literals are converted before they are stored, so that reading gives a LatLng; null is kept
    // as it is and takes the marker off the drawing.
    super.set(key, key === 'position' && value ? toLatLng(value as google.maps.LatLng) : value);
  }

  protected override changed(key: string): void {
    if (key === 'map') this.move();
    else if (key === 'position') {
      const position = this.getPosition();
      this.at = position ? toWorld(position) : undefined;
    } else if (key === 'icon') this.icon = undefined;
    else if (key === 'label') this.label = undefined;
    else if (key === 'zIndex') {
      this.height = this.getZIndex() ?? 0;
      this.scene?.reorder();
    }
    if (!REDRAWN.has(key)) return;
    // A marker that has just lost its label may no longer be a fixture, yet its old cover has to
    // go; hence the second condition.
    if (this.isFixture || key === 'label') this.scene?.coverAnew();
    this.scene?.changed();
  }

  /** Belongs to the map's ground, or has a name to be read. */
  get isFixture(): boolean {
    // A clickable marker without a label is none; one that can be neither clicked nor dragged is.
    return !!this.getLabel() || (!this.getClickable() && !this.getDraggable());
  }

  private move(): void {
    // Leaves the old scene before the field is overwritten. With no map the new scene is
    // undefined, and the calls after it do nothing.
    this.scene?.pins.delete(this);
    this.scene?.reorder();
    if (this.isFixture) this.scene?.coverAnew();
    this.scene = (this.getMap() as MapsMap | null | undefined)?.scene;
    this.scene?.pins.add(this);
    this.scene?.reorder();
    if (this.isFixture) this.scene?.coverAnew();
  }

  /** The upper left corner of its picture, in pixels of the map. */
  private corner({ left, top, scale }: Frame, { anchor }: Sprite): Point {
    // At 10 world units from the left edge, a scale of 4 and an anchor of 16, x is 40 - 16 = 24.
    // Callers must have checked that there is a position.
    return new Point((this.at!.x - left) * scale - anchor.x, (this.at!.y - top) * scale - anchor.y);
  }

  /** Where no name of the ground can be read. */
  get cover(): Cover | undefined {
    const { at, scene } = this;
    if (!at || !scene || !this.get('visible')) return undefined;
    const icon = (this.icon ??= iconSprite(this.getIcon(), () => scene.changed()));
    const text = this.getLabel();
    const { width, height } = text ? (this.label ??= labelSprite(text, scene.host!)) : icon;
    const { anchor, labelOrigin } = icon;
    // The middle of what is covered, later given relative to the marker's point. An icon of 32 by
    // 40 with its anchor at 16, 40 and no label gives x 0 and y -20.
    const middle = text ? labelOrigin : { x: icon.width / 2, y: icon.height / 2 };
    // Line breaks become spaces so that the text can equal a name of the ground, which is then not
    // written a second time.
    const said = typeof text === 'string' ? text : text?.text;
    return {
      ...{ at, width, height, text: said?.replaceAll('\n', ' ') },
      ...{ x: middle.x - anchor.x, y: middle.y - anchor.y },
    };
  }

  /** How far above its point the picture reaches. */
  get reach(): number {
    // 0 until the icon's picture has been made.
    return this.icon?.anchor.y ?? 0;
  }

  draw(frame: Frame): void {
    if (!this.at || !this.get('visible')) return;
    const { context, ratio, width, height } = frame;
    const icon = (this.icon ??= iconSprite(this.getIcon(), () => this.scene?.changed()));
    const { x, y } = this.corner(frame, icon);
    // Wholly outside the frame: with a width of 32, an x of -33 is skipped and one of -32 is not.
    if (x > width || y > height || x < -icon.width || y < -icon.height) return;
    const opacity = this.getOpacity() ?? 1;
    if (opacity !== 1) context.globalAlpha = opacity;
    icon.draw(context, x, y, ratio);
    const text = this.getLabel();
    if (text) {
      const label = (this.label ??= labelSprite(text, this.scene!.host!));
      const { labelOrigin: middle } = icon;
      label.draw(context, x + middle.x - label.width / 2, y + middle.y - label.height / 2, ratio);
    }
    // All markers paint on the same context, so the next one must find it opaque.
    if (opacity !== 1) context.globalAlpha = 1;
  }

  meet({ x, y }: Point, frame: Frame): Met | undefined {
    // Makes no picture itself: a marker whose icon has not been made since its last change cannot
    // be hit.
    const { icon } = this;
    if (!this.at || !icon || !this.get('visible')) return undefined;
    if (!this.getClickable() && !this.getDraggable()) return undefined;
    const corner = this.corner(frame, icon);
    const shape = this.getShape();
    // Counted from the picture's upper left corner; without a rectangle the whole icon counts.
    const [left, top, right, bottom] =
      shape?.type === 'rect' ? shape.coords : [0, 0, icon.width, icon.height];
    const isMet =
      x >= corner.x + left && x <= corner.x + right && y >= corner.y + top && y <= corner.y + bottom;
    return isMet ? { item: this } : undefined;
  }
}
