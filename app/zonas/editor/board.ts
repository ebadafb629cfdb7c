/*
 * Puts the state of the zone editor on a Google map: polygons and names through a ZoneLayer,
 * corners as markers and the magnet's circles as polylines. The board reads zones, selection and
 * shapes from the drawing and keeps what it has last drawn, so each call only applies differences.
 * show sets the look and comes first; preview then draws shapes in motion on top of it, without
 * changing the drawing. clear removes everything and empties the caches.
 */
import {
  ZONE_ACTIVE_OPACITY_DELTA,
  type ZoneCategory,
  type ZoneVisibility,
} from '@app/mapas/map-toolbar.service';
import type { ThemeMode } from '@core/themes/theme-records';
import { findFault, type Point, type Rings } from '../shared/rings';
import { DEFAULT_ZONE_COLOR } from '../shared/zone-colors';
import { ZoneLayer } from '../shared/zone-layer';
import { buildZoneOverlay, type ZoneOverlay, zoneOverlayZIndex } from '../shared/zone-overlays';
import { type Zona, zoneCategory } from '../zona.model';
import type { ZoneDrawing } from './drawing';
import type { Grip } from './drags';
import { circleAround, toPlace } from './plane';
import { CATCHES, vertexKey } from './vertices';

interface BoardLook {
  theme: ThemeMode;
  /** Of zones that are not chosen. */
  opacity: number;
  visible: ZoneVisibility;
  showsLabels: boolean | 'all';
  /** Corners are drawn. */
  showsVertices: boolean;
  /** So are the middles of the edges, out of which new corners come. */
  showsMiddles: boolean;
}

const INVALID_COLOR = '#D32F2F';
/** Above the zones, their names and the stands. */
const [GUIDES, VERTICES] = [31_000, 40_000];
const PREVIEWS = 1_000;

type Part = 'rest' | 'active' | 'primary' | 'along';

/**
 * An invalid zone takes the last number and full stroke opacity: the primary one goes from weight
 * 3 to 5.
 */
const WEIGHTS: Record<Part, readonly [stroke: number, weight: number, invalidWeight: number]> = {
  rest: [0.65, 2, 4],
  active: [0.65, 2, 4],
  primary: [0.9, 3, 5],
  along: [1, 3, 5],
};

/**
 * Remembers what the marker was last given, so that mark can skip calls that would change nothing.
 */
interface Mark {
  marker: google.maps.Marker;
  at: Point;
  look: string;
}

/** All that the zones' editor draws on its map. What hasn't changed isn't touched. */
export class Board {
  /** Zones whose corners are dragged along with a neighbour's. */
  along: ReadonlySet<number> = new Set();
  /** The corner that is held. */
  held?: string;

  private readonly layer: ZoneLayer;
  /**
   * The last overlay of each zone with what it was built from; a zone that yields no overlay is
   * remembered too.
   */
  private readonly known = new Map<number, { zona: Zona; state: string; overlay?: ZoneOverlay }>();
  private readonly marks = new Map<string, Mark>();
  private readonly guides = new Map<string, google.maps.Polyline>();
  /**
   * Set by show; isVisible, overlayOf and guide, and through it clear, read it unchecked and need
   * an earlier show.
   */
  private look!: BoardLook;

  constructor(
    private readonly map: google.maps.Map,
    private readonly drawing: ZoneDrawing,
  ) {
    this.layer = new ZoneLayer(map);
  }

  isVisible({ idreg, tipo }: Zona): boolean {
    const category: ZoneCategory | undefined = zoneCategory(tipo);
    // A type without a category stays hidden, even if the zone is revealed.
    return !!category && (this.look.visible[category] || this.drawing.revealed.has(idreg));
  }

  show(look: BoardLook): void {
    this.look = look;
    // Hidden zones and those without an overlay become empty arrays, which flatMap drops.
    const overlays = this.drawing.zones.flatMap(
      (zona) => (this.isVisible(zona) ? this.overlayOf(zona) : undefined) ?? [],
    );
    this.layer.show(overlays, look.showsLabels);
    this.showVertices();
  }

  /** Names of the fleet's own zones can be read. */
  get hasLabels(): boolean {
    return this.layer.hasLabels;
  }

  private partOf(key: number): Part {
    const { active, primary } = this.drawing;
    // The order decides: along wins over primary, and primary over active.
    if (this.along.has(key)) return 'along';
    return key === primary?.idreg ? 'primary' : active.includes(key) ? 'active' : 'rest';
  }

  overlayOf(zona: Zona): ZoneOverlay | undefined {
    const { theme, opacity } = this.look;
    const part = this.partOf(zona.idreg);
    const isInvalid = this.drawing.invalid.has(zona.idreg);
    const state = [theme, opacity, part, isInvalid].join();
    const known = this.known.get(zona.idreg);
    // Zones are compared by identity, so an edited zone must be a new object; one changed in place
    // would keep its old overlay.
    if (known?.zona === zona && known.state === state) return known.overlay;
    const overlay = buildZoneOverlay(zona, {
      before: known?.overlay,
      allowInvalidGeometry: true,
      themeMode: theme,
      fillOpacity: opacity,
    });
    // Applied last, so the editor's style wins over the options that buildZoneOverlay has set.
    if (overlay) Object.assign(overlay.options, this.styleOf(zona, part, isInvalid));
    this.known.set(zona.idreg, { zona, state, overlay });
    return overlay;
  }

  /** The topmost that one sees there. */
  zoneAt(point: Point): Zona | undefined {
    const { drawing } = this;
    const place = toPlace(point);
    const heightOf = (zona: Zona) => this.overlayOf(zona)?.options.zIndex ?? 0;
    // Every zone of the drawing must have a shape. With equal heights the later zone wins, because
    // the earlier one stays only if strictly higher: of 5, 7 and 7 the third is returned.
    return drawing.zones
      .filter((zona) => drawing.shapes.get(zona.idreg)!.reaches(place) && this.isVisible(zona))
      .filter(({ idreg }) => drawing.shapes.get(idreg)!.contains(point))
      .reduce<Zona | undefined>(
        (top, zona) => (top && heightOf(top) > heightOf(zona) ? top : zona),
        undefined,
      );
  }

  private styleOf(zona: Zona, part: Part, isInvalid: boolean): google.maps.PolygonOptions {
    const { opacity } = this.look;
    const [strokeOpacity, weight, invalidWeight] = WEIGHTS[part];
    const isActive = part === 'active' || part === 'primary';
    // Colours are set only for invalid zones; otherwise the keys are absent and the overlay keeps
    // its own. The fill is capped at 1, so a chosen zone stays in range even when the general
    // opacity is already high.
    return {
      ...(isInvalid && { fillColor: INVALID_COLOR, strokeColor: INVALID_COLOR }),
      fillOpacity:
        part === 'along' ? 0.22 : Math.min(1, opacity + (isActive ? ZONE_ACTIVE_OPACITY_DELTA : 0)),
      strokeOpacity: isInvalid ? 1 : strokeOpacity,
      strokeWeight: isInvalid ? invalidWeight : weight,
      zIndex: zoneOverlayZIndex(zona, isActive) + (part === 'along' ? PREVIEWS : 0),
    };
  }

  /** Shapes on their way; one that crosses itself says so at once. */
  preview(rings: ReadonlyMap<number, Rings>, moveLabelsBy?: Point): void {
    for (const [key, shape] of rings) {
      const zona = this.drawing.zone(key);
      if (!zona) continue;
      // The moving shape itself is checked, since drawing.invalid isn't consulted here.
      const color = findFault(shape) ? INVALID_COLOR : zona.color || DEFAULT_ZONE_COLOR;
      this.layer.preview(key, shape, { fillColor: color, strokeColor: color });
      // The offset is added to the label position of the overlay, so it must be the whole way
      // since the drag began, not the last step.
      const label = moveLabelsBy && this.overlayOf(zona)?.labelPosition;
      if (label) {
        this.layer.previewLabel(key, {
          lat: label.lat + moveLabelsBy.lat,
          lng: label.lng + moveLabelsBy.lng,
        });
      }
    }
    // Corners and middles follow the moving shapes, not the stored ones.
    this.showVertices(rings);
  }

  previewLabel(key: number, at: Point): void {
    this.layer.previewLabel(key, at);
  }

  // Corners, and the middles of edges

  /** What can be caught, the corners first. */
  *grips(moved?: ReadonlyMap<number, Rings>): Generator<Grip> {
    const { active, primary, shapes } = this.drawing;
    // A moved shape goes before the stored one; a zone with neither yields no grips.
    const ringsOf = (key: number) => moved?.get(key) ?? shapes.get(key)?.rings ?? [];
    for (const zone of active) {
      for (const [path, ring] of ringsOf(zone).entries()) {
        for (const [vertex, at] of ring.entries()) yield { zone, path, vertex, at };
      }
    }
    if (!primary || !this.look.showsMiddles) return;
    for (const [path, ring] of ringsOf(primary.idreg).entries()) {
      for (const [index, from] of ring.entries()) {
        // The remainder closes the ring: with 4 corners, the edge from corner 3 leads to (3 + 1) %
        // 4 = 0.
        const to = ring[(index + 1) % ring.length];
        const at = { lat: (from.lat + to.lat) / 2, lng: (from.lng + to.lng) / 2 };
        // The index at which the new corner would be inserted: 1 between corners 0 and 1, and 4,
        // the end of the list, on the closing edge of a ring of 4.
        yield { zone: primary.idreg, path, vertex: index + 1, at, isNew: true };
      }
    }
  }

  private showVertices(moved?: ReadonlyMap<number, Rings>): void {
    const seen = new Set<string>();
    if (this.look.showsVertices) {
      for (const grip of this.grips(moved)) {
        // The middle before corner 1 also has vertex 1, so the plus sign keeps the two keys apart.
        const key = `${vertexKey(grip)}${grip.isNew ? '+' : ''}`;
        seen.add(key);
        this.mark(key, grip);
      }
    }
    // Whatever wasn't yielded this time is taken off the map; with corners switched off that is
    // every mark. Deleting from a Map during its iteration is allowed.
    for (const [key, { marker }] of this.marks) {
      if (seen.has(key)) continue;
      marker.setMap(null);
      this.marks.delete(key);
    }
  }

  private mark(key: string, { zone, at, isNew }: Grip) {
    const known = this.marks.get(key);
    const color = this.drawing.zone(zone)?.color || DEFAULT_ZONE_COLOR;
    // A corner that is both chosen and held is drawn as chosen.
    const kind = isNew
      ? 'middle'
      : this.drawing.vertices.has(key)
        ? 'chosen'
        : key === this.held
          ? 'held'
          : 'corner';
    const look = `${kind} ${color}`;
    if (known) {
      if (known.at.lat !== at.lat || known.at.lng !== at.lng) known.marker.setPosition(at);
      if (known.look !== look) known.marker.setOptions(markOptions(kind, color));
      this.marks.set(key, { marker: known.marker, at, look });
    } else {
      const { map } = this;
      const marker = new google.maps.Marker({
        ...markOptions(kind, color),
        clickable: false,
        position: at,
        map,
      });
      this.marks.set(key, { marker, at, look });
    }
  }

  // The magnet

  /** A circle around each corner that would catch the one on its way. */
  guide(points: readonly Point[], scale: number): void {
    const color = this.look.theme === 'dark' ? '#FFFFFF' : '#000000';
    const left = new Set(this.guides.keys());
    for (const point of points) {
      // Scale and colour are part of the key, so a change of either replaces the circles.
      const key = [point.lat, point.lng, scale, color].join();
      // delete answers true if the circle is already on the map; it is kept, and what remains in
      // left at the end is removed.
      if (left.delete(key)) continue;
      const line = new google.maps.Polyline({
        path: circleAround(point, CATCHES, scale),
        clickable: false,
        strokeColor: color,
        strokeOpacity: 0,
        strokeWeight: 2,
        zIndex: GUIDES,
        icons: [{ icon: { ...DASH, strokeColor: color }, offset: '0', repeat: '8px' }],
        map: this.map,
      });
      this.guides.set(key, line);
    }
    for (const key of left) {
      this.guides.get(key)!.setMap(null);
      this.guides.delete(key);
    }
  }

  clear(): void {
    this.layer.clear();
    // An empty list removes every circle, so the scale has no effect here.
    this.guide([], 1);
    for (const { marker } of this.marks.values()) marker.setMap(null);
    this.marks.clear();
    // Without its cache the next show builds every overlay anew.
    this.known.clear();
  }
}

/**
 * Declared below the class but read only when guide runs, by which time the module has been
 * evaluated.
 */
const DASH = { path: 'M 0,-1 0,1', strokeOpacity: 0.45, strokeWeight: 2, scale: 1 };

type MarkKind = 'corner' | 'middle' | 'chosen' | 'held';

function markOptions(kind: MarkKind, color: string): google.maps.MarkerOptions {
  const [scale, fillColor, strokeColor, strokeWeight, opacity] = {
    corner: [5, '#FFFFFF', color, 2, 1],
    middle: [3.5, '#FFFFFF', color, 1.5, 0.6],
    chosen: [7, '#FFB300', '#7A4F00', 3, 1],
    held: [6, color, '#FFFFFF', 2, 1],
  }[kind] as [number, string, string, number, number];
  // Stacks the marks: a middle at 39999, a corner at 40000, a chosen one at 40001 and the held one
  // at 40002, so a middle never covers a corner.
  return {
    icon: {
      path: google.maps.SymbolPath.CIRCLE,
      scale,
      fillColor,
      strokeColor,
      strokeWeight,
      fillOpacity: opacity,
      strokeOpacity: opacity,
    },
    zIndex: VERTICES + Number(kind === 'chosen') + 2 * Number(kind === 'held') - Number(kind === 'middle'),
  };
}
