import { deepAssign } from '@core/util/deep';
import {
  mapsObjectsCustomClone,
  mapsObjectsCustomIsDifferent,
  mapsObjectsCustomMerge,
} from '@core/util/map-hooks';
import type { MapView } from './map-view';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;
type MarkerIcon = google.maps.MarkerOptions['icon'];

/** What stands now and what was last accepted. */
interface Held<T> {
  current?: T;
  previous?: T;
}

/** For copies and merges that may meet objects of the maps library. */
export const deepMergeOptions = () => ({
  customClone: [mapsObjectsCustomClone],
  customMerge: [mapsObjectsCustomMerge],
  customIsDifferent: [mapsObjectsCustomIsDifferent],
});

/** One marker on one map, which can be tried at a place and put back where it was. */
export class MapMarkerHandle {
  readonly marker = new google.maps.Marker();
  /** Centre the map on the marker at every refresh. */
  autoPan = true;
  /** The marker follows the search field. */
  edit = false;
  location: Held<Position>;
  /** How the place was chosen, one of the `UBICACION_` codes. */
  seleccion: Held<number> & { idMiDireccion?: number } = {};
  markerOptions: google.maps.MarkerOptions;

  constructor(
    readonly name: string,
    readonly map: MapView,
    { icon, ...options }: google.maps.MarkerOptions = {},
    position?: Position,
  ) {
    this.location = { current: position, previous: position };
    this.markerOptions = {
      ...options,
      map: map.googleMap,
      ...(icon && { icon: setIconPosition(icon), optimized: false }),
    };
    this.marker.setOptions({ ...this.markerOptions, visible: false });
  }

  get visible(): boolean {
    return this.marker.getVisible();
  }
  set visible(visible: boolean) {
    this.marker.setVisible(!!visible);
  }
  get clickable(): boolean {
    return this.marker.getClickable();
  }
  set clickable(clickable: boolean) {
    this.marker.setClickable(!!clickable);
  }
  get title(): string | null | undefined {
    return this.marker.getTitle();
  }
  set title(title: string | null | undefined) {
    this.marker.setTitle(title);
  }
  get icon(): MarkerIcon {
    return this.marker.getIcon();
  }
  set icon(icon: MarkerIcon) {
    this.marker.setIcon(setIconPosition(icon));
  }
  get label(): google.maps.MarkerOptions['label'] {
    return this.marker.getLabel();
  }
  set label(label: google.maps.MarkerOptions['label']) {
    this.marker.setLabel(label);
  }
  get options(): google.maps.MarkerOptions {
    return this.markerOptions;
  }
  set options(options: google.maps.MarkerOptions) {
    deepAssign(this.markerOptions, options, deepMergeOptions());
    this.marker.setOptions(this.markerOptions);
  }
  get position(): Position | undefined {
    return this.location.current;
  }
  set position(position: Position | undefined) {
    this.location.current = position;
    this.refresh();
  }

  accept(): void {
    this.location.previous = this.location.current;
  }
  cancel(): void {
    this.position = this.location.previous;
  }
  refresh(): void {
    this.show();
    const { current } = this.location;
    if (current && this.autoPan) this.map.googleMap?.panTo(current);
  }
  /** Draws the marker where it is now and leaves the map alone. */
  show(): void {
    const { current } = this.location;
    if (current) this.marker.setPosition(current);
    this.visible = !!current;
  }
  /** Another place altogether, which is drawn with the next refresh. */
  reset(position?: Position, seleccion?: number): void {
    this.location = { current: position, previous: position };
    this.seleccion = { ...this.seleccion, current: seleccion, previous: seleccion };
  }
}

const SIZE = 32;

/** A picture stands with the middle of its lower edge on the point. */
export function setIconPosition(icon: MarkerIcon): MarkerIcon {
  if (!icon) return undefined;
  const anchor = () => new google.maps.Point(SIZE / 2, SIZE);
  if (typeof icon === 'object' && 'path' in icon) return { ...icon, anchor: icon.anchor ?? anchor() };
  const given = typeof icon === 'string' ? { url: icon } : icon;
  if (!given.url) return undefined;
  return {
    ...given,
    scaledSize: given.scaledSize ?? new google.maps.Size(SIZE, SIZE),
    origin: given.origin ?? new google.maps.Point(0, 0),
    anchor: given.anchor ?? anchor(),
  };
}
