/*
 * Builds style rules for the maps library: a fixed list for dark street maps, and a short one,
 * made per call, that fades labels to suit the theme. Both go through the same small helper, so
 * each rule carries exactly one styler.
 */
import type { ThemeMode } from '@core/themes/theme-records';

type MapStyle = google.maps.MapTypeStyle;

/**
 * An empty feature type is left out of the rule, which then applies to every feature of the map;
 * the dark list opens with three such rules and refines them afterwards.
 */
const rule = (featureType: string, elementType: string, styler: object): MapStyle => ({
  ...(featureType && { featureType }),
  elementType,
  stylers: [styler],
});
const color = (color: string) => ({ color });
const off = { visibility: 'off' };

/** Street maps at night. */
export const darkMapStyles: readonly MapStyle[] = [
  rule('', 'geometry', color('#242f3e')),
  rule('', 'labels.text.stroke', color('#242f3e')),
  rule('', 'labels.text.fill', color('#746855')),
  rule('administrative.locality', 'labels.text.fill', color('#d59563')),
  rule('poi', 'labels.text.fill', color('#d59563')),
  rule('poi.business', 'all', off),
  rule('poi.park', 'geometry', color('#263c3f')),
  rule('poi.park', 'labels.text.fill', color('#6b9a76')),
  rule('road', 'geometry', color('#38414e')),
  rule('road', 'geometry.stroke', color('#212a37')),
  rule('road', 'labels.text.fill', color('#9ca5b3')),
  rule('road.highway', 'geometry', color('#746855')),
  rule('road.highway', 'geometry.stroke', color('#1f2835')),
  rule('road.highway', 'labels.text.fill', color('#f3d19c')),
  rule('transit', 'geometry', color('#2f3948')),
  rule('transit', 'labels.icon', off),
  rule('transit.station', 'labels.text.fill', color('#d59563')),
  rule('water', 'geometry', color('#17263c')),
  rule('water', 'labels.text.fill', color('#515c6d')),
  rule('water', 'labels.text.stroke', color('#17263c')),
];

/** Fades the names of places and streets, so that those of the fleet's own zones can be read over them. */
export function mutedLabels(mode: ThemeMode): MapStyle[] {
  // Any mode other than dark gets the light pair.
  const [fill, stroke] = mode === 'dark' ? ['#555555', '#202124'] : ['#CCCCCC', '#FFFFFF'];
  // Three features with two rules each give a flat list of six.
  return ['administrative.locality', 'administrative.neighborhood', 'road'].flatMap((feature) => [
    rule(feature, 'labels.text.fill', color(fill)),
    rule(feature, 'labels.text.stroke', color(stroke)),
  ]);
}
