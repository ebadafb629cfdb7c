/*
 * Joins the nearby towns with a fixed list of farther ones into one table whose rows share the
 * same fields. A nearby town brings its own area, while a far one takes its province as area; both
 * look up their alias by exact name. Rows carry no key of their own: `keyOfTown` derives it from
 * the place in the list, so the order of both sources decides the keys, and a town added to the
 * nearby source moves the keys of the far ones.
 */
import { TOWNS as NEAR } from '../town/region.ts';

/**
 * Also the region given to each nearby town, since the mapping takes none from `NEAR`.
 */
const CATALONIA = 'Catalunya';

/** Towns that long trips go to: name, province, region, latitude, longitude. */
const FAR: readonly (readonly [string, string, string, number, number])[] = [
  ['Figueres', 'Girona', CATALONIA, 42.2667, 2.9611],
  ['Tarragona', 'Tarragona', CATALONIA, 41.1189, 1.2445],
  ['Lleida', 'Lleida', CATALONIA, 41.6176, 0.62],
  ['Sabadell', 'Barcelona', CATALONIA, 41.5463, 2.1086],
  ['Terrassa', 'Barcelona', CATALONIA, 41.5632, 2.0089],
  ['Mataró', 'Barcelona', CATALONIA, 41.5381, 2.4445],
  ['Manresa', 'Barcelona', CATALONIA, 41.7289, 1.8286],
  ['Vic', 'Barcelona', CATALONIA, 41.9301, 2.2549],
  ['Reus', 'Tarragona', CATALONIA, 41.1498, 1.1055],
  ['Sitges', 'Barcelona', CATALONIA, 41.2372, 1.8059],
  ['Blanes', 'Girona', CATALONIA, 41.6751, 2.7972],
  ['Roses', 'Girona', CATALONIA, 42.262, 3.1758],
  ['Olot', 'Girona', CATALONIA, 42.1822, 2.489],
  ["L'Hospitalet de Llobregat", 'Barcelona', CATALONIA, 41.3597, 2.1003],
  ['El Prat de Llobregat', 'Barcelona', CATALONIA, 41.3246, 2.0953],
  ['Badalona', 'Barcelona', CATALONIA, 41.45, 2.2474],
  ['Granollers', 'Barcelona', CATALONIA, 41.6079, 2.2875],
  ['Igualada', 'Barcelona', CATALONIA, 41.5787, 1.6172],
  ['Vilanova i la Geltrú', 'Barcelona', CATALONIA, 41.2241, 1.7256],
  ['Tortosa', 'Tarragona', CATALONIA, 40.8125, 0.5216],
  ['Salou', 'Tarragona', CATALONIA, 41.0767, 1.1416],
  ['La Seu d’Urgell', 'Lleida', CATALONIA, 42.3581, 1.4564],
  ['Puigcerdà', 'Girona', CATALONIA, 42.4317, 1.9281],
  ['Vielha', 'Lleida', CATALONIA, 42.7017, 0.7956],
  ['Cadaqués', 'Girona', CATALONIA, 42.2888, 3.2776],
  ['Zaragoza', 'Zaragoza', 'Aragón', 41.6488, -0.8891],
  ['Huesca', 'Huesca', 'Aragón', 42.1362, -0.4087],
  ['Teruel', 'Teruel', 'Aragón', 40.3457, -1.1065],
  ['València', 'Valencia', 'Comunitat Valenciana', 39.4699, -0.3763],
  ['Castelló de la Plana', 'Castellón', 'Comunitat Valenciana', 39.9864, -0.0513],
  ['Alicante', 'Alicante', 'Comunitat Valenciana', 38.3452, -0.481],
  ['Benidorm', 'Alicante', 'Comunitat Valenciana', 38.5411, -0.1225],
  ['Palma', 'Illes Balears', 'Illes Balears', 39.5696, 2.6502],
  ['Eivissa', 'Illes Balears', 'Illes Balears', 38.9067, 1.4206],
  ['Maó', 'Illes Balears', 'Illes Balears', 39.8885, 4.2658],
  ['Madrid', 'Madrid', 'Comunidad de Madrid', 40.4168, -3.7038],
  ['Alcalá de Henares', 'Madrid', 'Comunidad de Madrid', 40.4819, -3.3635],
  ['Toledo', 'Toledo', 'Castilla-La Mancha', 39.8628, -4.0273],
  ['Burgos', 'Burgos', 'Castilla y León', 42.3439, -3.6969],
  ['Salamanca', 'Salamanca', 'Castilla y León', 40.9701, -5.6635],
  ['Logroño', 'La Rioja', 'La Rioja', 42.465, -2.4456],
  ['Pamplona', 'Navarra', 'Navarra', 42.8125, -1.6458],
  ['Bilbao', 'Vizcaya', 'País Vasco', 43.263, -2.935],
  ['San Sebastián', 'Guipúzcoa', 'País Vasco', 43.3183, -1.9812],
  ['Santander', 'Cantabria', 'Cantabria', 43.4623, -3.81],
  ['Oviedo', 'Asturias', 'Asturias', 43.3619, -5.8494],
  ['A Coruña', 'A Coruña', 'Galicia', 43.3623, -8.4115],
  ['Sevilla', 'Sevilla', 'Andalucía', 37.3891, -5.9845],
  ['Málaga', 'Málaga', 'Andalucía', 36.7213, -4.4214],
  ['Granada', 'Granada', 'Andalucía', 37.1773, -3.5986],
  ['Murcia', 'Murcia', 'Región de Murcia', 37.9922, -1.1307],
];

/** A fleet says "GRO" for the town of the airport; most others stand as they are. Five letters at most. */
const SHORT_NAMES: Readonly<Record<string, string>> = {
  "Vilobí d'Onyar": 'GRO',
  Barcelona: 'BCN',
  "L'Hospitalet de Llobregat": "L'H",
  'Vilanova i la Geltrú': 'VNG',
};

export interface TownRow {
  locality: string;
  /**
   * An empty string, not undefined, where `SHORT_NAMES` has no entry: Barcelona gets `BCN`,
   * Figueres gets `''`.
   */
  aliasLocality: string;
  province: string;
  region: string;
  /** The area whose fleets serve it. */
  area: string;
  /**
   * In decimal degrees. `FAR` holds latitude before longitude as two plain numbers, so a swapped
   * pair would still pass the type check.
   */
  lat: number;
  /**
   * Negative west of Greenwich: Madrid stands at -3.7038, Tortosa at 0.5216.
   */
  lng: number;
}

/** Towns with streets first; a town's key is its place in this list. */
export const TOWNS: readonly TownRow[] = [
  ...NEAR.map(({ name, area, province, lat, lng }) => ({
    locality: name,
    aliasLocality: SHORT_NAMES[name] ?? '',
    province,
    region: CATALONIA,
    area,
    lat,
    lng,
  })),
  ...FAR.map(([locality, province, region, lat, lng]) => ({
    locality,
    aliasLocality: SHORT_NAMES[locality] ?? '',
    province,
    region,
    area: province,
    lat,
    lng,
  })),
];

/**
 * Places count from 1, so 0 means that no town has this name: `findIndex` gives -1 and the
 * addition lifts it to 0. The comparison is exact, accents and apostrophes included: `La Seu
 * d’Urgell` is found only with its curly apostrophe. Of two towns with the same name the first
 * wins, so a nearby one would hide a far one.
 */
export const keyOfTown = (name: string) => TOWNS.findIndex(({ locality }) => locality === name) + 1;
