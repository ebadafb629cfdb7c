import type { Ubicacion } from '@app/mapas/direccion.model';

/** An application that leads somewhere, and how it is told where. */
export interface NavigationApp {
  id: string;
  display: string;
  urls: {
    /** What a phone is asked to learn whether the application is there; without it, it never is. */
    android?: string;
    androidOpen?: string;
    ios?: string;
    iosOpen?: string;
    web: string;
  };
  parameters: { origen?: string; destino: string; extras: string };
}

const GOOGLE_DIRECTIONS = 'https://www.google.com/maps/dir';

export const navigationAppsCatalog: readonly NavigationApp[] = [
  {
    id: 'apple_maps',
    display: 'Apple Maps',
    urls: { ios: 'maps://', iosOpen: 'maps://', web: 'http://maps.apple.com' },
    parameters: { origen: 'saddr', destino: 'daddr', extras: 'dirflg=d' },
  },
  {
    id: 'google_maps',
    display: 'Google Maps',
    urls: {
      android: 'com.google.android.apps.maps',
      androidOpen: GOOGLE_DIRECTIONS,
      ios: 'comgooglemaps://',
      iosOpen: GOOGLE_DIRECTIONS,
      web: GOOGLE_DIRECTIONS,
    },
    parameters: {
      origen: 'origin',
      destino: 'destination',
      extras: 'api=1&travelmode=driving&views=traffic',
    },
  },
  {
    id: 'waze',
    display: 'Waze',
    urls: {
      android: 'com.waze',
      androidOpen: 'waze:/',
      ios: 'waze://',
      iosOpen: 'waze://',
      web: 'https://www.waze.com/ul',
    },
    parameters: { destino: 'll', extras: 'navigate=yes' },
  },
];

export interface Recorrido {
  recogida?: Ubicacion | null;
  destino?: Ubicacion | null;
}

export type Platform = 'android' | 'ios' | 'web';

/** The address that opens the application; nothing when there is no place to lead to, or it takes no origin. */
export function launchAddress(
  { id, urls, parameters }: NavigationApp,
  { recogida, destino }: Recorrido,
  platform: Platform,
): string | undefined {
  const value = ({ direccion, lat, lng }: Ubicacion) =>
    id === 'waze' ? `${lat},${lng}` : encodeURIComponent(direccion!);
  const places = [
    [parameters.destino, destino],
    [parameters.origen, recogida],
  ] as const;
  const query = places.flatMap(([name, place]) =>
    name && place?.direccion ? [`${name}=${value(place)}`] : [],
  );
  if (!query.length) return undefined;
  const base = { android: urls.androidOpen, ios: urls.iosOpen, web: urls.web }[platform] ?? urls.web;
  return `${base}/?${[...query, parameters.extras].join('&')}`;
}
