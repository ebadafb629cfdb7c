import {
  type ZoneCategory,
  ZONE_FILL_OPACITY_DEFAULT,
  type ZoneVisibility,
} from '@app/mapas/map-toolbar.service';
import { ZONA_CUSTOM, ZONA_PARADA } from '@core/constants/places';
import type { ThemeMode } from '@core/themes/theme-records';
import { type Zona, zoneCategory } from '../zona.model';
import { parseWktPoint, parseWktPolygon, polygonBounds, type MapPath, validatePolygon } from './polygon';
import { DEFAULT_ZONE_COLOR } from './zone-colors';
import { buildZoneLabelMarker, zoneLabelColor } from './zone-label';

type Point = google.maps.LatLngLiteral;

/** A zone, ready to be drawn. */
export interface ZoneOverlay {
  row: Zona;
  category: ZoneCategory;
  paths: MapPath[];
  bounds: google.maps.LatLngBounds;
  options: google.maps.PolygonOptions;
  /** The name of a fleet's own zone. */
  labelPosition?: Point;
  labelOptions?: google.maps.MarkerOptions;
  /** The pin of a taxi stand. */
  markerPosition?: Point;
  markerOptions?: google.maps.MarkerOptions;
}

interface ZoneOverlayOptions {
  /** The same zone as it was drawn before: a shape that is the same isn't read again. */
  before?: ZoneOverlay;
  /** For whoever mends it. */
  allowInvalidGeometry?: boolean;
  defaultColor?: string;
  themeMode?: ThemeMode;
  fillOpacity?: number;
}

/** Stands above the fleets' own zones, these by their order and the active ones first, all others below. */
export function zoneOverlayZIndex({ tipo, zIndex }: Pick<Zona, 'tipo' | 'zIndex'>, active = false): number {
  if (tipo === ZONA_PARADA) return 30_000;
  if (tipo !== ZONA_CUSTOM) return 100;
  return (active ? 20_000 : 10_000) + Math.max(0, Number(zIndex) || 0);
}

/** Nothing for a zone without a shape, with a broken one, or of a kind that maps don't show. */
export function buildZoneOverlay(
  row: Zona,
  { before, allowInvalidGeometry, defaultColor, themeMode = 'light', fillOpacity }: ZoneOverlayOptions = {},
): ZoneOverlay | undefined {
  const category = zoneCategory(row.tipo);
  if (!category) return undefined;
  const { paths, bounds } =
    before && before.row.polygon === row.polygon ? before : readShape(row, allowInvalidGeometry);
  if (!bounds) return undefined;
  const color = row.color || defaultColor || DEFAULT_ZONE_COLOR;
  const zIndex = zoneOverlayZIndex(row);
  const point = parseWktPoint(row.labelPoint);
  return {
    row,
    category,
    paths,
    bounds,
    options: {
      paths,
      clickable: false,
      editable: false,
      draggable: false,
      fillColor: color,
      strokeColor: color,
      fillOpacity: fillOpacity ?? ZONE_FILL_OPACITY_DEFAULT,
      strokeOpacity: 0.65,
      strokeWeight: 2,
      zIndex,
    },
    ...(category === 'business' && {
      labelPosition: point,
      labelOptions: buildZoneLabelMarker(
        row.descripcion,
        zoneLabelColor(color, themeMode),
        `zone-map-label-${themeMode}`,
        zIndex,
      ),
    }),
    ...(category === 'stands' && {
      markerPosition: point,
      markerOptions: {
        clickable: false,
        icon: { url: 'assets/icon/parada-taxi-point.svg', scaledSize: new google.maps.Size(24, 32) },
        zIndex,
      },
    }),
  };
}

function readShape({ polygon }: Zona, allowInvalidGeometry = false) {
  const paths = allowInvalidGeometry
    ? parseWktPolygon(polygon)
    : (validatePolygon(polygon ?? '').paths ?? []);
  return { paths, bounds: polygonBounds(paths) };
}

export const hasVisibleZoneCategory = (visibility: Partial<ZoneVisibility>): boolean =>
  Object.values(visibility).some(Boolean);

/** What is worth drawing of them, with a margin so that a short move brings nothing new. */
export function filterVisibleZoneOverlays<Overlay extends Pick<ZoneOverlay, 'category' | 'bounds'>>(
  overlays: readonly Overlay[],
  visibility: Partial<ZoneVisibility>,
  mapBounds: google.maps.LatLngBounds | null | undefined,
  zoom: number | undefined,
  expansion = 0.35,
  labelsEnabled = false,
  minLabelZoom = 14,
): { overlays: Overlay[]; showLabels: boolean } {
  const showLabels = labelsEnabled && (zoom ?? 0) >= minLabelZoom;
  if (!mapBounds || !hasVisibleZoneCategory(visibility)) return { overlays: [], showLabels };
  const { north, south, east, west } = mapBounds.toJSON();
  const [high, wide] = [(north - south) * expansion, (east - west) * expansion];
  const around = new google.maps.LatLngBounds(
    { lat: south - high, lng: west - wide },
    { lat: north + high, lng: east + wide },
  );
  return {
    overlays: overlays.filter(({ category, bounds }) => visibility[category] && around.intersects(bounds)),
    showLabels,
  };
}
