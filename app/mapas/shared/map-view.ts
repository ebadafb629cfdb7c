/** A map on a screen, for whoever works on it without knowing the screen. */
export interface MapView {
  /** The maps library's own object; nothing until the map stands. */
  readonly googleMap?: google.maps.Map;
}
