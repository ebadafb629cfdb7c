import { CONDUCTOR_DISPONIBLE, CONDUCTOR_OCUPADO, CONDUCTOR_PENDIENTE } from '@core/constants/drivers';
import type { ThemeMode } from '@core/themes/theme-records';
import { isAlarmed, trackingPosition, type SituacionFlotaRow } from '../situacion-flota.model';
import type { VehicleIcons } from './vehicle-icons';

const SIZE = 20;
/** Above the pins of stands and the names of zones; a ring lies beneath all vehicles. */
const FLOOR = 31_000;
/** Who is free isn't covered by who is busy. */
const HEIGHTS: Record<number, number> = {
  [CONDUCTOR_OCUPADO]: 1,
  [CONDUCTOR_PENDIENTE]: 2,
  [CONDUCTOR_DISPONIBLE]: 3,
};

interface Vehicle {
  row: SituacionFlotaRow;
  marker: google.maps.Marker;
  lat: number;
  lng: number;
  look: string;
  ring?: google.maps.Marker;
  ringColor?: string;
}

interface RingColors {
  alarm: string;
  open: string;
}

/** What the pointer does to a vehicle. */
interface VehicleListener {
  enter(row: SituacionFlotaRow): void;
  leave(): void;
  click(row: SituacionFlotaRow): void;
}

/** The vehicles on a map: one marker for each driver in service, or in danger, who has been seen somewhere. */
export class VehicleLayer {
  private readonly vehicles = new Map<unknown, Vehicle>();
  /** The driver whose window is open. */
  private open?: unknown;

  constructor(
    private readonly map: google.maps.Map,
    private readonly icons: VehicleIcons,
    private readonly listener: VehicleListener,
    public mode: ThemeMode,
    public colors: RingColors,
  ) {}

  /** All that there is: whoever isn't among them has gone. */
  show(rows: readonly SituacionFlotaRow[]): void {
    const keys = new Set(rows.map(({ idreg }) => idreg));
    for (const key of [...this.vehicles.keys()]) if (!keys.has(key as number)) this.remove(key);
    this.update(rows);
  }

  update(rows: readonly SituacionFlotaRow[]): void {
    for (const row of rows) this.place(row);
  }

  private place(row: SituacionFlotaRow) {
    const position = row.fueraServicio && !isAlarmed(row) ? undefined : trackingPosition(row);
    if (!position) return this.remove(row.idreg);
    const look = `${this.icons.lookOf(row, this.mode)} ${HEIGHTS[row.disponible] ?? 0}`;
    const known = this.vehicles.get(row.idreg);
    const vehicle = known ?? this.create(row, position);
    vehicle.row = row;
    if (vehicle.lat !== position.lat || vehicle.lng !== position.lng) {
      Object.assign(vehicle, position);
      vehicle.marker.setPosition(position);
      vehicle.ring?.setPosition(position);
    }
    if (vehicle.look !== look) {
      vehicle.look = look;
      const scaledSize = new google.maps.Size(SIZE, SIZE);
      const anchor = new google.maps.Point(SIZE / 2, SIZE / 2);
      const url = this.icons.iconOf(look);
      vehicle.marker.setOptions({
        icon: { url, scaledSize, anchor },
        zIndex: FLOOR + (HEIGHTS[row.disponible] ?? 0),
      });
    }
    this.ring(vehicle);
  }

  private create(row: SituacionFlotaRow, position: google.maps.LatLngLiteral): Vehicle {
    const { map, listener } = this;
    const marker = new google.maps.Marker({ map, position });
    const vehicle: Vehicle = { row, marker, ...position, look: '' };
    marker.addListener('mouseover', () => listener.enter(vehicle.row));
    marker.addListener('mouseout', () => listener.leave());
    marker.addListener('click', () => listener.click(vehicle.row));
    this.vehicles.set(row.idreg, vehicle);
    return vehicle;
  }

  /** Around whoever calls for help, and around the one whose window is open. */
  private ring(vehicle: Vehicle) {
    const { row, ring, lat, lng } = vehicle;
    const { alarm, open } = this.colors;
    const color = isAlarmed(row) ? alarm : row.idreg === this.open ? open : undefined;
    if (color === vehicle.ringColor) return;
    vehicle.ringColor = color;
    ring?.setMap(null);
    const look = { fillColor: color, fillOpacity: 0.16, strokeColor: color, strokeWeight: 3 };
    vehicle.ring =
      color === undefined
        ? undefined
        : new google.maps.Marker({
            map: this.map,
            position: { lat, lng },
            clickable: false,
            zIndex: FLOOR - 1,
            icon: { path: google.maps.SymbolPath.CIRCLE, scale: 16, ...look },
          });
  }

  /** Marks the driver whose window is open, or nobody. */
  mark(row?: SituacionFlotaRow): void {
    const before = this.vehicles.get(this.open);
    this.open = row?.idreg;
    const now = this.vehicles.get(this.open);
    if (before) this.ring(before);
    if (now) this.ring(now);
  }

  /** In other colours. */
  redraw(): void {
    for (const vehicle of this.vehicles.values()) {
      vehicle.look = '';
      vehicle.ringColor = '';
      this.place(vehicle.row);
    }
  }

  private remove(key: unknown) {
    const vehicle = this.vehicles.get(key);
    if (!vehicle) return;
    google.maps.event.clearInstanceListeners(vehicle.marker);
    vehicle.marker.setMap(null);
    vehicle.ring?.setMap(null);
    this.vehicles.delete(key);
  }
}
