import type { ZoneOverlay } from './zone-overlays';

interface Drawn {
  overlay: ZoneOverlay;
  polygon: google.maps.Polygon;
  pin?: google.maps.Marker;
  label?: google.maps.Marker;
}

/**
 * Zones on a map. `show` is given all that shall be seen; what is drawn already stays, and only what is another one
 * than before is drawn anew.
 */
export class ZoneLayer {
  private readonly drawn = new Map<unknown, Drawn>();

  constructor(private readonly map: google.maps.Map) {}

  show(overlays: readonly ZoneOverlay[], showLabels: boolean): void {
    const keys = new Set(overlays.map(({ row }) => row.idreg));
    for (const key of [...this.drawn.keys()]) if (!keys.has(key as number)) this.remove(key);
    for (const overlay of overlays) {
      const { idreg } = overlay.row;
      if (this.drawn.get(idreg)?.overlay !== overlay) {
        this.remove(idreg);
        this.drawn.set(idreg, this.draw(overlay));
      }
      const zone = this.drawn.get(idreg)!;
      zone.label?.setVisible(showLabels);
    }
  }

  private draw(overlay: ZoneOverlay): Drawn {
    const { map } = this;
    const { options, markerPosition, markerOptions, labelPosition, labelOptions } = overlay;
    const marker = (position?: google.maps.LatLngLiteral, look?: google.maps.MarkerOptions) =>
      position && look && new google.maps.Marker({ ...look, position, map });
    return {
      overlay,
      polygon: new google.maps.Polygon({ ...options, map }),
      pin: marker(markerPosition, markerOptions),
      label: marker(labelPosition, labelOptions && { ...labelOptions, visible: false }),
    };
  }

  private remove(key: unknown): void {
    const zone = this.drawn.get(key);
    for (const part of [zone?.polygon, zone?.pin, zone?.label]) part?.setMap(null);
    this.drawn.delete(key);
  }

  clear(): void {
    this.show([], false);
  }
}
