import type { MapMarkerHandle } from '@app/mapas/shared/marker-handle';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

/**
 * One end of the trip while its address is chosen: how it is being chosen and how the accepted one was, and its marker
 * once there is a map. Nobody has to wait for the map.
 */
export class TripEnd {
  /** Its address is being changed. */
  edit = false;
  readonly seleccion: { current?: number; previous?: number; idMiDireccion?: number } = {};
  private marker?: MapMarkerHandle;
  private readonly location: { current?: Position; previous?: Position } = {};

  set handle(marker: MapMarkerHandle) {
    this.marker = marker;
    marker.location = { ...this.location };
    marker.show();
  }
  get position(): Position | undefined {
    return this.location.current;
  }
  set position(position: Position | undefined) {
    this.location.current = position;
    if (this.marker) this.marker.position = position;
  }

  /** Where it is, without moving the map. */
  place(position: Position | undefined, seleccion?: number | null): void {
    Object.assign(this.location, { current: position, previous: position });
    this.seleccion.current = this.seleccion.previous = seleccion ?? undefined;
    if (!this.marker) return;
    this.marker.location = { ...this.location };
    this.marker.show();
  }
  accept(seleccion: number): void {
    this.seleccion.current = this.seleccion.previous = seleccion;
    this.location.previous = this.location.current;
    this.marker?.accept();
    this.edit = false;
  }
  /** Back to what was accepted before. */
  cancel(): void {
    this.seleccion.current = this.seleccion.previous;
    this.location.current = this.location.previous;
    this.marker?.cancel();
    this.edit = false;
  }
}
