import { TOWNS as NEAR } from '../town/region.ts';

const CATALONIA = 'Catalunya';

/** Towns that long trips go to: name, short name, province, region, latitude, longitude. */
const FAR: readonly (readonly [string, string, string, string, number, number])[] = [
  ['Figueres', 'FIG', 'Girona', CATALONIA, 42.2667, 2.9611],
  ['Tarragona', 'TGN', 'Tarragona', CATALONIA, 41.1189, 1.2445],
  ['Lleida', 'LLE', 'Lleida', CATALONIA, 41.6176, 0.62],
  ['Sabadell', 'SBD', 'Barcelona', CATALONIA, 41.5463, 2.1086],
  ['Terrassa', 'TRS', 'Barcelona', CATALONIA, 41.5632, 2.0089],
  ['Mataró', 'MAT', 'Barcelona', CATALONIA, 41.5381, 2.4445],
  ['Manresa', 'MAN', 'Barcelona', CATALONIA, 41.7289, 1.8286],
  ['Vic', 'VIC', 'Barcelona', CATALONIA, 41.9301, 2.2549],
  ['Reus', 'REU', 'Tarragona', CATALONIA, 41.1498, 1.1055],
  ['Sitges', 'SIT', 'Barcelona', CATALONIA, 41.2372, 1.8059],
  ['Blanes', 'BLA', 'Girona', CATALONIA, 41.6751, 2.7972],
  ['Roses', 'ROS', 'Girona', CATALONIA, 42.262, 3.1758],
  ['Olot', 'OLO', 'Girona', CATALONIA, 42.1822, 2.489],
  ["L'Hospitalet de Llobregat", 'HOS', 'Barcelona', CATALONIA, 41.3597, 2.1003],
  ['El Prat de Llobregat', 'PRA', 'Barcelona', CATALONIA, 41.3246, 2.0953],
  ['Badalona', 'BDN', 'Barcelona', CATALONIA, 41.45, 2.2474],
  ['Granollers', 'GRA', 'Barcelona', CATALONIA, 41.6079, 2.2875],
  ['Igualada', 'IGU', 'Barcelona', CATALONIA, 41.5787, 1.6172],
  ['Vilanova i la Geltrú', 'VNG', 'Barcelona', CATALONIA, 41.2241, 1.7256],
  ['Tortosa', 'TOR', 'Tarragona', CATALONIA, 40.8125, 0.5216],
  ['Salou', 'SLU', 'Tarragona', CATALONIA, 41.0767, 1.1416],
  ['La Seu d’Urgell', 'SEU', 'Lleida', CATALONIA, 42.3581, 1.4564],
  ['Puigcerdà', 'PUI', 'Girona', CATALONIA, 42.4317, 1.9281],
  ['Vielha', 'VIE', 'Lleida', CATALONIA, 42.7017, 0.7956],
  ['Cadaqués', 'CAD', 'Girona', CATALONIA, 42.2888, 3.2776],
  ['Zaragoza', 'ZAZ', 'Zaragoza', 'Aragón', 41.6488, -0.8891],
  ['Huesca', 'HU', 'Huesca', 'Aragón', 42.1362, -0.4087],
  ['Teruel', 'TE', 'Teruel', 'Aragón', 40.3457, -1.1065],
  ['València', 'VLC', 'Valencia', 'Comunitat Valenciana', 39.4699, -0.3763],
  ['Castelló de la Plana', 'CS', 'Castellón', 'Comunitat Valenciana', 39.9864, -0.0513],
  ['Alicante', 'ALC', 'Alicante', 'Comunitat Valenciana', 38.3452, -0.481],
  ['Benidorm', 'BEN', 'Alicante', 'Comunitat Valenciana', 38.5411, -0.1225],
  ['Palma', 'PMI', 'Illes Balears', 'Illes Balears', 39.5696, 2.6502],
  ['Eivissa', 'EIV', 'Illes Balears', 'Illes Balears', 38.9067, 1.4206],
  ['Maó', 'MAO', 'Illes Balears', 'Illes Balears', 39.8885, 4.2658],
  ['Madrid', 'MAD', 'Madrid', 'Comunidad de Madrid', 40.4168, -3.7038],
  ['Alcalá de Henares', 'ALH', 'Madrid', 'Comunidad de Madrid', 40.4819, -3.3635],
  ['Toledo', 'TO', 'Toledo', 'Castilla-La Mancha', 39.8628, -4.0273],
  ['Burgos', 'BU', 'Burgos', 'Castilla y León', 42.3439, -3.6969],
  ['Salamanca', 'SA', 'Salamanca', 'Castilla y León', 40.9701, -5.6635],
  ['Logroño', 'LO', 'La Rioja', 'La Rioja', 42.465, -2.4456],
  ['Pamplona', 'PNA', 'Navarra', 'Navarra', 42.8125, -1.6458],
  ['Bilbao', 'BIO', 'Vizcaya', 'País Vasco', 43.263, -2.935],
  ['San Sebastián', 'SS', 'Guipúzcoa', 'País Vasco', 43.3183, -1.9812],
  ['Santander', 'SDR', 'Cantabria', 'Cantabria', 43.4623, -3.81],
  ['Oviedo', 'OVD', 'Asturias', 'Asturias', 43.3619, -5.8494],
  ['A Coruña', 'LCG', 'A Coruña', 'Galicia', 43.3623, -8.4115],
  ['Sevilla', 'SVQ', 'Sevilla', 'Andalucía', 37.3891, -5.9845],
  ['Málaga', 'AGP', 'Málaga', 'Andalucía', 36.7213, -4.4214],
  ['Granada', 'GR', 'Granada', 'Andalucía', 37.1773, -3.5986],
  ['Murcia', 'MU', 'Murcia', 'Región de Murcia', 37.9922, -1.1307],
];

export interface TownRow {
  locality: string;
  aliasLocality: string;
  province: string;
  region: string;
  /** The area whose fleets serve it. */
  area: string;
  lat: number;
  lng: number;
}

/** Towns with streets first; a town's key is its place in this list. */
export const TOWNS: readonly TownRow[] = [
  ...NEAR.map(({ name, alias, area, province, lat, lng }) => ({
    locality: name,
    aliasLocality: alias,
    province,
    region: CATALONIA,
    area,
    lat,
    lng,
  })),
  ...FAR.map(([locality, aliasLocality, province, region, lat, lng]) => ({
    locality,
    aliasLocality,
    province,
    region,
    area: province,
    lat,
    lng,
  })),
];

export const keyOfTown = (name: string) => TOWNS.findIndex(({ locality }) => locality === name) + 1;
