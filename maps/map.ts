/*
 * Puts the interface of a Google map on an OpenLayers map: positions are turned into metres on the
 * way in and back on the way out. The view holds centre and zoom, while the other options are
 * properties whose changes restyle the ground, the scene or the cursor. Each rendered frame is
 * compared with the last one reported, and from that come the events for moving and for standing
 * still. Calls that need a size wait until the element has one.
 */
import OlMap from 'ol/Map';
import View from 'ol/View';
import { defaults as defaultInteractions } from 'ol/interaction/defaults';
import { Ground } from './ground';
import { event, MVCObject } from './mvc';
import { Pointer } from './pointer';
import { Scene } from './scene';
import { edges, LatLng, LatLngBounds, Point, projection, toLatLng, toWorld, WORLD } from './values';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;
type Options = google.maps.MapOptions;

/**
 * The length of the equator in the Web Mercator projection, about 40,075,017 metres.
 */
const EQUATOR = 2 * Math.PI * 6_378_137;
const MOST_ZOOM = 20;
/** Around what a map is fitted to, unless told otherwise. */
const MARGIN = 45;

/**
 * World points start at the upper left and grow downwards, metres start in the middle and grow
 * upwards, hence the turned sign of y. An x of 0 becomes about -20,037,508, an x of half of WORLD
 * becomes 0.
 */
const toMetres = (position: Position) => {
  const { x, y } = toWorld(position);
  return [(x / WORLD - 0.5) * EQUATOR, (0.5 - y / WORLD) * EQUATOR];
};
const fromMetres = ([x, y]: number[]) =>
  projection.fromPointToLatLng(new Point((x / EQUATOR + 0.5) * WORLD, (0.5 - y / EQUATOR) * WORLD))!;

/**
 * The translation puts the middle of a window's lower edge on the left and top that are set for
 * it, so its tip points at the place.
 */
const STYLE = `
.gm-style { position: absolute; inset: 0; overflow: hidden; font-family: inherit; }
.gm-style .ol-viewport:focus-visible { outline: 2px solid currentcolor; outline-offset: -2px; }
.gm-style-iw-a { position: absolute; translate: -50% -100%; }
.gm-style-iw-c { background: #fff; border-radius: 8px; box-shadow: 0 2px 7px 1px rgb(0 0 0 / 30%); padding: 12px; }
.gm-style-iw-chr { display: flex; gap: 8px; justify-content: space-between; }
.gm-style-iw-tc { clip-path: polygon(0 0, 50% 100%, 100% 0); height: 12px; margin: -1px auto 0; width: 25px; }
.gm-style-iw-tc::after { background: #fff; content: ''; display: block; height: 12px; }
`;

function addStyle(): void {
  // One sheet serves all maps of the page.
  if (document.getElementById('maps-style')) return;
  const style = Object.assign(document.createElement('style'), { id: 'maps-style', textContent: STYLE });
  // Before the page's own, which has the last word.
  document.head.prepend(style);
}

export class MapsMap extends MVCObject implements google.maps.Map {
  readonly scene = new Scene();
  /** Information windows lie here, and move with the map. */
  readonly pane = document.createElement('div');
  private readonly root = document.createElement('div');
  private readonly view = new View({ constrainResolution: true, maxZoom: MOST_ZOOM, enableRotation: false });
  private readonly ground = new Ground();
  private readonly map: OlMap;
  /**
   * Made before the constructor's body runs, when `map` is not set yet: `viewport` cannot be read
   * at that time.
   */
  private readonly pointer = new Pointer(this);
  /** What the map was told to show before it had a size. */
  private postponed?: () => void;
  /** Where it is moving to. */
  private goal?: number[];
  private isIdle = false;
  /**
   * Centre, resolution and size of the frame last reported, as one text to compare with.
   */
  private shown = '';

  constructor(
    private readonly div: HTMLElement,
    options: Options = {},
  ) {
    super();
    addStyle();
    this.root.className = 'gm-style';
    this.pane.style.cssText = 'position: absolute; left: 0; top: 0; z-index: 2';
    // The root is laid out absolutely and would otherwise fill some element further out.
    if (getComputedStyle(div).position === 'static') div.style.position = 'relative';
    div.append(this.root);
    this.scene.host = this.root;
    // Layers are painted in this order, so the scene lies above the land and its names.
    this.map = new OlMap({
      target: this.root,
      view: this.view,
      controls: [],
      interactions: defaultInteractions({ altShiftDragRotate: false, pinchRotate: false }).extend([
        this.pointer,
      ]),
      layers: [...this.ground.layers, this.scene],
    });
    // Events in this container are kept from the map's interactions, so a drag inside a window
    // does not move the map.
    this.map.getOverlayContainerStopEvent()!.append(this.pane);
    this.viewport.tabIndex = 0;
    this.viewport.addEventListener('pointerleave', (left) => this.pointer.leave(left));
    this.follow();
    // Nobody says when it has gone for good: out of sight it lets go of all that would keep it.
    new ResizeObserver(([{ contentRect }]) => {
      // A height of 0 means hidden or taken off the page. The names are given back and the map
      // loses its target; once there is a height again, it gets the root back.
      if (!contentRect.height) this.ground.rest();
      this.map.setTarget(contentRect.height ? this.root : undefined);
    }).observe(this.root);
    // Dresses the ground even when no options are given; it comes first so that the options can
    // overrule it.
    this.set('mapTypeId', 'roadmap');
    this.setOptions(options);
  }

  get viewport(): HTMLElement {
    return this.map.getViewport()!;
  }
  private get hasSize(): boolean {
    const [width = 0, height = 0] = this.map.getSize() ?? [];
    return width > 0 && height > 0;
  }

  private follow(): void {
    this.map.on('change:size', () => {
      if (!this.hasSize) return;
      const { postponed } = this;
      this.postponed = undefined;
      // Cleared before it runs, so it runs once and not at every later change of size.
      postponed?.();
    });
    this.map.on('postrender', () => this.rendered());
    // Comes with each completed rendering once the ground has its tiles, so listeners may hear it
    // more than once.
    this.map.on('rendercomplete', () => this.ground.drawn() && event.trigger(this, 'tilesloaded'));
    this.addListener('resize', () => this.map.updateSize());
  }

  /** Tells what has changed, and once everything stands still, that it does. */
  private rendered(): void {
    if (!this.hasSize || !this.view.getCenter()) return;
    // If it is too soon for another look at the covers, the ground waits and then asks for a
    // frame, which leads back here.
    this.ground.giveWayTo(this.scene.covers, () => this.map.render());
    const shown = [this.view.getCenter(), this.view.getResolution(), this.map.getSize()].join();
    if (shown !== this.shown) {
      this.shown = shown;
      this.isIdle = false;
      event.trigger(this, 'center_changed');
      event.trigger(this, 'bounds_changed');
      event.trigger(this, 'moved');
    }
    // Idle is told once per rest: the flag stays set until a frame differs from the last one or a
    // fit clears it.
    if (this.isIdle || this.view.getAnimating() || this.view.getInteracting()) return;
    this.isIdle = true;
    // Whoever hears it may move the map again.
    queueMicrotask(() => event.trigger(this, 'idle'));
  }

  // Where it is

  getCenter(): google.maps.LatLng | undefined {
    const center = this.view.getCenter();
    return center && fromMetres(center);
  }
  setCenter(position: Position): void {
    this.stop();
    this.view.setCenter(toMetres(position));
  }
  /** Whoever moves the map on finds it where it was going. */
  private stop(): void {
    // A call to `setZoom` halfway through a glide would otherwise leave the centre between start
    // and goal.
    if (!this.view.getAnimating()) return;
    this.view.cancelAnimations();
    if (this.goal) this.view.setCenter(this.goal);
  }
  panTo(position: Position): void {
    const center = toMetres(position);
    const [width = 0, height = 0] = this.map.getSize() ?? [];
    const from = this.view.getCenter();
    const resolution = this.view.getResolution() ?? 1;
    // Glides if the target is less than one map's width and height away, and jumps if not. At 800
    // pixels and 2 metres per pixel, that is under 1,600 metres sideways. A map without a size
    // always jumps.
    const isNear =
      from &&
      Math.abs(from[0] - center[0]) < width * resolution &&
      Math.abs(from[1] - center[1]) < height * resolution;
    if (isNear) this.glide(center);
    else this.setCenter(position);
  }
  private glide(center: number[]): void {
    this.goal = center;
    this.view.animate({ center, duration: 250 }, () => (this.goal = undefined));
  }
  panBy(x: number, y: number): void {
    const [left, top] = this.view.getCenter() ?? [0, 0];
    const resolution = this.view.getResolution() ?? 1;
    // Pixels grow downwards and metres upwards: at 2 metres per pixel, a y of 100 moves the centre
    // 200 metres south.
    this.glide([left + x * resolution, top - y * resolution]);
  }

  getZoom(): number | undefined {
    // Without a centre the map counts as not set up, whatever zoom the view has.
    const zoom = this.view.getCenter() && this.view.getZoom();
    return zoom === undefined ? undefined : Math.round(zoom);
  }
  setZoom(zoom: number): void {
    if (zoom === this.getZoom()) return;
    this.stop();
    this.view.setZoom(zoom);
    event.trigger(this, 'zoom_changed');
  }

  getBounds(): google.maps.LatLngBounds | undefined {
    if (!this.hasSize || !this.view.getCenter()) return undefined;
    const [west, south, east, north] = this.view.calculateExtent(this.map.getSize());
    return new LatLngBounds(fromMetres([west, south]), fromMetres([east, north]));
  }
  fitBounds(
    bounds: google.maps.LatLngBounds | google.maps.LatLngBoundsLiteral,
    padding: number | google.maps.Padding = MARGIN,
  ): void {
    if (!this.hasSize) {
      // Only the last fit before there is a size is kept; it replaces any earlier one.
      this.postponed = () => this.fitBounds(bounds, padding);
      return;
    }
    const { south, west, north, east } = edges(bounds);
    if (south > north) return;
    // In the order that the view expects: top, right, bottom, left. A plain 45 becomes 45 on all
    // four sides.
    const around =
      typeof padding === 'number'
        ? Array<number>(4).fill(padding)
        : [padding.top ?? 0, padding.right ?? 0, padding.bottom ?? 0, padding.left ?? 0];
    const extent = [...toMetres({ lat: south, lng: west }), ...toMetres({ lat: north, lng: east })];
    // No jump to the goal as in `stop`, since the fit sets the centre itself.
    this.view.cancelAnimations();
    this.view.fit(extent, { padding: around, maxZoom: MOST_ZOOM });
    // Also when it shows them already, whoever waits for it to stand hears so.
    this.isIdle = false;
    // A fit that changes nothing would bring no frame, and idle is only told from a frame.
    this.map.render();
  }

  getProjection(): google.maps.Projection | undefined {
    return this.view.getCenter() && projection;
  }
  getDiv(): HTMLElement {
    return this.div;
  }

  latLngAt(at: google.maps.Point): google.maps.LatLng {
    const point = this.map.getCoordinateFromPixel([at.x, at.y]);
    // Before the first frame pixels cannot be converted, so the centre stands in, or 0, 0 if there
    // is none.
    return point ? fromMetres(point) : (this.getCenter() ?? new LatLng(0, 0));
  }
  pixelOf(position: Position): Point | undefined {
    const pixel = this.map.getPixelFromCoordinate(toMetres(position));
    return pixel ? new Point(pixel[0], pixel[1]) : undefined;
  }

  // How it looks

  getMapTypeId(): string | undefined {
    return this.get('mapTypeId') as string | undefined;
  }
  setMapTypeId(mapTypeId: string): void {
    this.set('mapTypeId', mapTypeId);
  }

  setOptions(options: Options | null): void {
    const { center, zoom, ...others } = options ?? {};
    // Compared by identity: the same styles array is skipped, while a new one with equal content
    // dresses the ground again.
    for (const [key, value] of Object.entries(others)) if (value !== this.get(key)) this.set(key, value);
    // The zoom goes first, as it may end a glide at its goal; the centre given here then has the
    // last word.
    if (typeof zoom === 'number') this.setZoom(zoom);
    if (center) this.setCenter(toLatLng(center));
  }

  protected override changed(key: string): void {
    if (key === 'styles' || key === 'mapTypeId') {
      const styles = (this.get('styles') ?? []) as google.maps.MapTypeStyle[];
      const { edge, land } = this.ground.dress(this.getMapTypeId() ?? 'roadmap', styles);
      this.scene.edge = edge;
      // Seen wherever no tile has been painted yet.
      this.root.style.background = land;
      this.scene.changed();
    } else if (key === 'draggableCursor') this.showCursor();
    else if (key === 'isFractionalZoomEnabled') this.view.setConstrainResolution(!this.get(key));
    else if (key === 'maxZoom' || key === 'minZoom') {
      // An option set to null goes back to the widest range, 0 to 20.
      this.view.setMaxZoom(Number(this.get('maxZoom') ?? MOST_ZOOM));
      this.view.setMinZoom(Number(this.get('minZoom') ?? 0));
    }
  }

  showCursor(cursor?: string): void {
    // No cursor means the map at rest and 'panning' a drag, both of which the options can change;
    // any other value is used as it is.
    const own = cursor === 'panning' ? 'draggingCursor' : 'draggableCursor';
    const usual = cursor === 'panning' ? 'grabbing' : 'grab';
    const isOwn = !cursor || cursor === 'panning';
    this.viewport.style.cursor = isOwn ? String(this.get(own) ?? usual) : cursor;
  }

  /** The place whose name is drawn at a point. */
  placeAt(at: google.maps.Point): string | undefined {
    return this.get('clickableIcons') === false ? undefined : this.ground.placeAt(this.map, at);
  }
}
