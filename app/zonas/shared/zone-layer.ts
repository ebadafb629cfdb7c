import type { Rings } from './rings';
import { toPaths } from './polygon';
import type { ZoneOverlay } from './zone-overlays';

interface Drawn {
  overlay: ZoneOverlay;
  polygon: google.maps.Polygon;
  pin?: google.maps.Marker;
  label?: google.maps.Marker;
  /** Its shape, or the place of its name, is another one than its overlay says. */
  isAhead?: boolean;
}

export interface ZoneName {
  label: google.maps.Marker;
  paths: ZoneOverlay['paths'];
}

/** What is another one than before: the library draws anew whatever it is given. */
const changed = <Options extends object>(before: Options, options: Options): Partial<Options> =>
  Object.fromEntries(
    Object.entries(options).filter(([name, value]) => value !== before[name as keyof Options]),
  ) as Partial<Options>;

/** Pixels of the whole world at zoom 0. */
const TILE = 256;

/** Around a name in the box of its marker. */
const PADDING = 16;

/** Whether a zone is wider than its name. */
function hasRoom({ bounds, labelOptions }: ZoneOverlay, pixels: number): boolean {
  const [, , width = 0] = labelOptions?.shape?.coords ?? [];
  return (bounds.toSpan().lng() / 360) * pixels > width - PADDING;
}

/**
 * Zones on a map. `show` is given all that shall be seen; what is drawn already stays and takes what is new about it.
 * Clicks go through to the map: whoever wants to know which zone was meant finds it by its shape.
 */
export class ZoneLayer {
  private readonly drawn = new Map<number, Drawn>();

  /** Names of zones can be read now. */
  hasLabels = false;

  constructor(private readonly map: google.maps.Map) {}

  /** Names show where they have room in their zones, once most in sight have it, or all of them. */
  show(overlays: readonly ZoneOverlay[], showLabels: boolean | 'all'): void {
    const pixels = TILE * 2 ** (this.map.getZoom() ?? 0);
    const bounds = this.map.getBounds();
    const inSight = overlays.filter(
      ({ labelOptions, labelPosition }) => labelOptions && labelPosition && bounds?.contains(labelPosition),
    );
    const roomy = inSight.filter((overlay) => hasRoom(overlay, pixels)).length;
    const areNamed = showLabels && roomy * 2 > inSight.length;
    this.hasLabels = areNamed || (showLabels === 'all' && inSight.length > 0);
    const keys = new Set(overlays.map(({ row }) => row.idreg));
    for (const key of [...this.drawn.keys()]) if (!keys.has(key)) this.remove(key);
    for (const overlay of overlays) {
      const { idreg } = overlay.row;
      const known = this.drawn.get(idreg);
      if (!known) this.drawn.set(idreg, this.draw(overlay));
      else if (known.overlay !== overlay || known.isAhead) this.restyle(known, overlay);
      const { label } = this.drawn.get(idreg)!;
      const isShown = showLabels === 'all' || (areNamed && hasRoom(overlay, pixels));
      label?.setVisible(isShown);
    }
  }

  get pins(): google.maps.Marker[] {
    return [...this.drawn.values()].flatMap(({ pin }) => pin ?? []);
  }
  /** Names that can be seen, and the zones in which they have to stay. */
  get names(): ZoneName[] {
    return [...this.drawn.values()].flatMap(({ label, overlay: { paths } }) =>
      label?.getVisible() ? { label, paths } : [],
    );
  }

  private draw(overlay: ZoneOverlay): Drawn {
    const { map } = this;
    const { options, markerPosition, markerOptions, labelPosition, labelOptions } = overlay;
    return {
      overlay,
      polygon: new google.maps.Polygon({ ...options, map }),
      pin: this.marker(undefined, markerPosition, markerOptions),
      label: this.marker(undefined, labelPosition, labelOptions),
    };
  }

  private restyle(zone: Drawn, overlay: ZoneOverlay): void {
    const { overlay: before, isAhead } = zone;
    const { options, markerPosition, markerOptions, labelPosition, labelOptions } = overlay;
    zone.polygon.setOptions(isAhead ? options : changed(before.options, options));
    zone.pin = this.marker(zone.pin, markerPosition, markerOptions, before.markerOptions);
    zone.label = this.marker(zone.label, labelPosition, labelOptions, before.labelOptions);
    Object.assign(zone, { overlay, isAhead: false });
  }

  private marker(
    known: google.maps.Marker | undefined,
    position?: google.maps.LatLngLiteral,
    options?: google.maps.MarkerOptions,
    before: google.maps.MarkerOptions = {},
  ): google.maps.Marker | undefined {
    if (!position || !options) known?.setMap(null);
    else if (known) known.setOptions({ ...changed(before, options), position });
    else return new google.maps.Marker({ ...options, position, map: this.map });
    return position && options ? known : undefined;
  }

  /** Shows a shape that is still being dragged, until the next `show`. */
  preview(key: number, rings: Rings, options?: google.maps.PolygonOptions): void {
    const zone = this.drawn.get(key);
    if (!zone) return;
    zone.isAhead = true;
    zone.polygon.setOptions({ ...options, paths: toPaths(rings) });
  }

  /** The same for the place of a name. */
  previewLabel(key: number, position: google.maps.LatLngLiteral): void {
    const zone = this.drawn.get(key);
    if (!zone) return;
    zone.isAhead = true;
    zone.label?.setPosition(position);
  }

  private remove(key: number): void {
    const zone = this.drawn.get(key);
    for (const part of [zone?.polygon, zone?.pin, zone?.label]) part?.setMap(null);
    this.drawn.delete(key);
  }

  clear(): void {
    this.show([], false);
  }
}
