import { CONDUCTOR_DISPONIBLE, CONDUCTOR_OCUPADO, CONDUCTOR_PENDIENTE } from '@core/constants/drivers';
import type { ZoneName } from '@app/zonas/shared/zone-layer';
import type { ThemeMode } from '@core/themes/theme-records';
import { isAlarmed, trackingPosition, type SituacionFlotaRow } from '../situacion-flota.model';
import { type Box, boxOf, CAR, type Car, name, type Shift, spread, stepAside, UNMOVED } from './crowd';
import type { VehicleIcons } from './vehicle-icons';

/** With more of them in sight the map shows where they are many, not who they are. */
const TOLD_APART = 200;
/** Around the name of a zone in the box of its marker. */
const PADDING = 10;
/** One sees at a glance who can be sent: the others are drawn smaller. */
const BUSY_CAR = 15;
/** Half as wide as the ring around a vehicle. */
const RING = 16;
const NAME = { fontSize: '12px', fontWeight: '500' };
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
  /** From its place to where it is drawn, and from there to its name. */
  shift: Shift;
  nameAt?: Shift;
  /** Has driven on since the others made room for it. */
  isDriving?: boolean;
  ring?: google.maps.Marker;
  ringLook?: string;
}

interface Colors {
  alarm: string;
  open: string;
  name: string;
}

const pen = document.createElement('canvas').getContext('2d');
function widthOf(text: string): number {
  if (!pen) return 0;
  pen.font = `${NAME.fontWeight} ${NAME.fontSize} Inter, system-ui, sans-serif`;
  return pen.measureText(text).width;
}

/** Where a place is, in pixels of the whole world. */
const pixelsOf = (map: google.maps.Map) => (place: google.maps.LatLng | google.maps.LatLngLiteral) => {
  const { x, y } = map.getProjection()!.fromLatLngToPoint(place)!;
  const scale = 2 ** map.getZoom()!;
  return { x: x * scale, y: y * scale };
};
const sizeOf = (marker: google.maps.Marker) => (marker.getIcon() as google.maps.Icon).scaledSize!;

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
  /** From the places of the zones' names to where they are written. */
  private aside = new Map<google.maps.Marker, Shift>();
  private isCrowded = false;

  constructor(
    private readonly map: google.maps.Map,
    private readonly icons: VehicleIcons,
    private readonly listener: VehicleListener,
    public mode: ThemeMode,
    public colors: Colors,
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
    const known = this.vehicles.get(row.idreg);
    const vehicle = known ?? this.create(row, position);
    vehicle.row = row;
    if (vehicle.lat !== position.lat || vehicle.lng !== position.lng) {
      Object.assign(vehicle, position, { isDriving: true });
      vehicle.marker.setPosition(position);
      vehicle.ring?.setPosition(position);
    }
    this.dress(vehicle);
  }

  private dress(vehicle: Vehicle) {
    const { row, marker, shift, nameAt } = vehicle;
    const icon = this.icons.lookOf(row, this.mode);
    const text = nameAt && row.alias;
    const look = [icon, row.disponible, isAlarmed(row), shift, nameAt, text].join();
    if (vehicle.look !== look) {
      vehicle.look = look;
      const [x, y] = nameAt ?? UNMOVED;
      const size = row.iconColor === 'success' || isAlarmed(row) ? CAR : BUSY_CAR;
      marker.setOptions({
        icon: {
          url: this.icons.iconOf(icon),
          scaledSize: new google.maps.Size(size, size),
          anchor: new google.maps.Point(size / 2 - shift[0], size / 2 - shift[1]),
          labelOrigin: new google.maps.Point(size / 2 + x, size / 2 + y),
        },
        zIndex: FLOOR + (HEIGHTS[row.disponible] ?? 0),
      });
      if (text)
        marker.setLabel({
          ...NAME,
          text,
          color: this.colors.name,
          className: `vehicle-label-${this.mode}`,
        });
      else if (marker.getLabel()) marker.setLabel(null);
    }
    this.ring(vehicle);
  }

  /**
   * Tells those apart who are in sight: who stands on one spot with others is drawn beside them, and names show where
   * they have room. Names of zones step aside when the map has moved (`anew`), and then stay where they are.
   */
  arrange(pins: readonly google.maps.Marker[], names: readonly ZoneName[], anew = false): void {
    const { map } = this;
    const bounds = map.getBounds();
    if (!bounds || !map.getProjection()) return;
    const inSight = [...this.vehicles.values()].filter((one) => bounds.contains(one));
    const rank = ({ row, isDriving }: Vehicle) => (row.idreg === this.open ? 0 : isDriving ? 2 : 1);
    // Whoever drives in or out of sight has no say in it: no names blink.
    if (anew) this.isCrowded = inSight.length > TOLD_APART;
    const vehicles = this.isCrowded ? [] : inSight.sort((one, other) => rank(one) - rank(other));
    const pixelOf = pixelsOf(map);
    const cars = vehicles.map((vehicle): Car => {
      const { row, shift, nameAt } = vehicle;
      const width = row.alias ? widthOf(row.alias) : 0;
      return { ...pixelOf(vehicle), name: width, ...(anew ? { shift: UNMOVED } : { shift, nameAt }) };
    });
    spread(cars);
    const taken = pins.map((pin): Box => {
      const { width, height } = sizeOf(pin);
      const { x, y } = pixelOf(pin.getPosition()!);
      return { x, y: y - height / 2, width, height };
    });
    if (anew) this.moveNames(names, [...taken, ...cars.map(boxOf)]);
    const [from, to] = [pixelOf(bounds.getSouthWest()), pixelOf(bounds.getNorthEast())];
    const size = { width: to.x - from.x, height: from.y - to.y };
    const view = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2, ...size };
    name(cars, [...taken, ...names.map(({ label }) => this.boxOfName(label))], view);
    this.drawAt(new Map(vehicles.map((vehicle, at) => [vehicle, cars[at]])));
  }

  private drawAt(places: ReadonlyMap<Vehicle, Car>) {
    for (const vehicle of this.vehicles.values()) {
      const { shift, nameAt } = places.get(vehicle) ?? { shift: UNMOVED };
      if (!places.has(vehicle) && !vehicle.nameAt && vehicle.shift === UNMOVED) continue;
      Object.assign(vehicle, { shift, nameAt, isDriving: false });
      this.dress(vehicle);
    }
  }

  private moveNames(names: readonly ZoneName[], taken: readonly Box[]) {
    const pixelOf = pixelsOf(this.map);
    const zones = names.map(({ label, paths }) => ({
      box: this.boxOfName(label, UNMOVED),
      zone: paths.map((path) => path.map(pixelOf).map(({ x, y }) => ({ lng: x, lat: y }))),
    }));
    const shifts = stepAside(zones, taken);
    this.aside = new Map(names.map(({ label }, at) => [label, shifts[at]]));
    for (const [label, [x, y]] of this.aside) {
      const icon = label.getIcon() as google.maps.Icon;
      const { width, height } = sizeOf(label);
      const anchor = new google.maps.Point(width / 2 - x, height / 2 - y);
      if (!anchor.equals(icon.anchor!)) label.setIcon({ ...icon, anchor });
    }
  }

  private boxOfName(label: google.maps.Marker, [aside, below] = this.aside.get(label) ?? UNMOVED): Box {
    const { width, height } = sizeOf(label);
    const { x, y } = pixelsOf(this.map)(label.getPosition()!);
    return { x: x + aside, y: y + below, width: width - PADDING, height: height - PADDING };
  }

  /** From where a driver is to where one sees the vehicle. */
  shiftOf(row: SituacionFlotaRow): Shift {
    return this.vehicles.get(row.idreg)?.shift ?? UNMOVED;
  }

  private create(row: SituacionFlotaRow, position: google.maps.LatLngLiteral): Vehicle {
    const { map, listener } = this;
    const marker = new google.maps.Marker({ map, position });
    const vehicle: Vehicle = { row, marker, ...position, look: '', shift: UNMOVED };
    marker.addListener('mouseover', () => listener.enter(vehicle.row));
    marker.addListener('mouseout', () => listener.leave());
    marker.addListener('click', () => listener.click(vehicle.row));
    this.vehicles.set(row.idreg, vehicle);
    return vehicle;
  }

  /** Around whoever calls for help, and around the one whose window is open. */
  private ring(vehicle: Vehicle) {
    const { row, ring, lat, lng, shift } = vehicle;
    const { alarm, open } = this.colors;
    const color = isAlarmed(row) ? alarm : row.idreg === this.open ? open : undefined;
    const ringLook = color && [color, shift].join();
    if (ringLook === vehicle.ringLook) return;
    vehicle.ringLook = ringLook;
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
            icon: {
              path: google.maps.SymbolPath.CIRCLE,
              scale: RING,
              anchor: new google.maps.Point(-shift[0] / RING, -shift[1] / RING),
              ...look,
            },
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
      vehicle.ringLook = '';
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
