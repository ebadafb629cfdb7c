import type { Direccion, ZonaPuntos } from '@app/mapas/direccion.model';
import type { MapMarkerHandle } from '@app/mapas/shared/marker-handle';
import { UBICACION_AEROPUERTO } from '@core/constants/places';
import { Latest } from '@core/util/latest';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

/**
 * One end of the trip while its address is chosen: how it is being chosen and how the accepted one was, and its marker
 * once there is a map. Nobody has to wait for the map.
 */
export class TripEnd {
  /** Its address is being changed. */
  edit = false;
  readonly seleccion: { current?: number; previous?: number; idMiDireccion?: number } = {};
  /** The words of an address that has been chosen and is still being looked up or checked: nobody waits for that. */
  sought?: string;
  /** What was found for it and is being checked. */
  found?: Direccion;
  /** The airport, station or port that was found: which of its points is the next question. */
  zona?: ZonaPuntos;
  chosenAt = 0;
  /** Whether the address that was chosen last is the trip's. */
  checked?: Promise<boolean>;
  /** Of two searches the newest counts. */
  readonly newest = new Latest();
  private marker?: MapMarkerHandle;
  private readonly location: { current?: Position; previous?: Position } = {};

  get isSought(): boolean {
    return this.sought !== undefined;
  }
  get isAirport(): boolean {
    return this.seleccion.current === UBICACION_AEROPUERTO;
  }
  set handle(marker: MapMarkerHandle) {
    this.marker = marker;
    marker.location = this.location;
    marker.show();
  }
  get position(): Position | undefined {
    return this.location.current;
  }
  set position(position: Position | undefined) {
    this.location.current = position;
    this.marker?.refresh();
  }

  /** Where it is, without moving the map. */
  place(position: Position | undefined, seleccion?: number | null): void {
    Object.assign(this.location, { current: position, previous: position });
    this.seleccion.current = this.seleccion.previous = seleccion ?? undefined;
    this.marker?.show();
  }
  /** Its address is to be changed: the map shows it. */
  focus(): void {
    this.edit = true;
    if (this.position) this.marker?.map.googleMap?.panTo(this.position);
  }
  accept(seleccion: number): void {
    this.seleccion.current = this.seleccion.previous = seleccion;
    this.location.previous = this.location.current;
    this.edit = false;
  }
  /** Back to what was accepted before. */
  cancel(): void {
    this.seleccion.current = this.seleccion.previous;
    this.position = this.location.previous;
    this.edit = false;
  }
}
