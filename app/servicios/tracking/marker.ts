/*
 * Wraps one Google Maps marker, which itself holds the position, so reading and moving go straight
 * through to it. The constructor places it and, if told who it is, adds an info window; the
 * picture is set only by draw, which has to be called again when the theme mode changes.
 */
import type { MapView } from '@app/mapas/shared/map-view';

type Position = google.maps.LatLngLiteral;

const SIZE = 20;

/** Somebody on the map of a trip: a car or the user. A touch tells who it is. */
export class Marcador {
  private readonly marker: google.maps.Marker;

  constructor(
    private readonly map: MapView,
    private readonly picture: 'car-sport' | 'recogida',
    position: Position,
    who?: { name: string; alias?: string | null },
  ) {
    this.marker = new google.maps.Marker({ map: map.googleMap, position, title: who?.name });
    if (!who) return;
    const told = new google.maps.InfoWindow({ content: this.words(who), headerDisabled: true });
    const open = () => told.open({ map: map.googleMap, anchor: this.marker, shouldFocus: false });
    this.marker.addListener('mouseover', open);
    this.marker.addListener('click', open);
    // Hovering and clicking both open the window; leaving the marker or clicking elsewhere on the
    // map closes it.
    this.marker.addListener('mouseout', () => told.close());
    map.googleMap?.addListener('click', () => told.close());
  }

  private words({ name, alias }: { name: string; alias?: string | null }): HTMLElement {
    const line = document.createElement('div');
    // Strings are appended as text, so a name containing markup shows as it was typed.
    line.append(name);
    if (alias) line.append(' ', Object.assign(document.createElement('b'), { textContent: alias }));
    return line;
  }

  get position(): Position | undefined {
    return this.marker.getPosition()?.toJSON();
  }
  set position(position: Position) {
    this.marker.setPosition(position);
  }

  remove(): void {
    this.marker.setMap(null);
  }

  draw(mode: string): void {
    // Anchors the 20 by 20 picture at its middle (10, 10), so that its centre, not its lower edge,
    // marks the position.
    this.marker.setIcon({
      url: `assets/icon/${mode}/${this.picture}.svg`,
      scaledSize: new google.maps.Size(SIZE, SIZE),
      anchor: new google.maps.Point(SIZE / 2, SIZE / 2),
    });
  }

  /** Brings the map there, and near enough unless it is already. */
  center(zoom: number, tolerance = 0): void {
    const { googleMap } = this.map;
    const { position } = this;
    if (!googleMap || !position) return;
    googleMap.panTo(position);
    // With zoom 16 and tolerance 2, a map at 14 keeps its zoom and one at 13 goes to 16. An
    // unknown zoom counts as 1.
    if (Math.abs((googleMap.getZoom() ?? 1) - zoom) <= tolerance) return;
    // Zooms once the map has come to rest, so as not to cut the panning short.
    google.maps.event.addListenerOnce(googleMap, 'idle', () => googleMap.setZoom(zoom));
  }
}
