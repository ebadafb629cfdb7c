import { entity } from '../engine/entity.ts';

/** Fleets by their town; the company that owns a fleet has the fleet's own number. */
export const FLEETS = [
  'Girona',
  'Figueres',
  'Barcelona',
  'Sabadell',
  'Tarragona',
  'Lleida',
  'Vic',
  'Blanes',
  'Palafrugell',
  'Zaragoza',
  'Castelló de la Plana',
  'Palma',
  'Logroño',
  'Mataró',
];
const SELF_EMPLOYED = ['Cadaqués', 'Puigcerdà', 'Teruel'];

export const flotas = entity({
  plural: 'flotas',
  singular: 'flota',
  required: ['nombre'],
  cascade: ['areasFlotas', 'referidosFlotas', 'flotasAtributos'],
  columns: {
    nombre: '',
    idEmpresa: null,
    singular: 0,
    comisionDerivacion: 0,
    comisionLiberacion: 0,
    mapBounds: null,
    logo: null,
    idFlotaConfig: null,
  },
  rows: ({ random, rows, add }) =>
    [...FLEETS, ...SELF_EMPLOYED].map((name, index) => {
      const town = rows('poblaciones').find((row) => row['locality'] === name);
      const [lat, lng] = [Number(town?.['lat']), Number(town?.['lng'])];
      const around = (middle: number, distance: number) => Number((middle + distance).toFixed(4));
      const singular = index >= FLEETS.length;
      const config = add('flotasConfig', { minutosUmbralMostrarEnCamino: random.pick([30, 45, 60]) });
      return {
        nombre: singular ? `Taxi ${name}` : `Taxis ${name}`,
        idEmpresa: singular ? null : index + 1,
        singular: Number(singular),
        comisionDerivacion: random.pick([0.05, 0.1, 0.15]),
        comisionLiberacion: random.pick([0.05, 0.08, 0.1]),
        mapBounds: JSON.stringify({
          north: around(lat, 0.08),
          south: around(lat, -0.08),
          east: around(lng, 0.11),
          west: around(lng, -0.11),
        }),
        idFlotaConfig: config.idreg,
      };
    }),
});

export const flotasConfig = entity({
  plural: 'flotasConfig',
  singular: 'flotasConfig',
  part: true,
  columns: {
    canPagarPorApp: 1,
    propinas: '[0,0.05,0.1,0.15]',
    minutosUmbralMostrarEnCamino: 45,
    precioMinimoTaximetro: 5,
    metrosDistanciaGeolocalizacion: 200,
  },
});

export const areas = entity({
  plural: 'areas',
  singular: 'area',
  required: ['nombre'],
  cascade: ['areasFlotas', 'areasPoblaciones', 'areasUsers'],
  columns: { nombre: '', precioCerrado: 0 },
  params: {
    idFlota: (store, value) => {
      const links = store.table('areasFlotas').by('idFlota', Number(value));
      const own = new Set(links.map((link) => link['idArea']));
      return (row) => !Number(value) || own.has(row.idreg);
    },
  },
  rows: ({ rows, add }) => {
    const provinces = [
      ...new Set(rows('poblaciones').map((town) => String(town['administrative_area_level_1']))),
    ];
    return provinces.map((nombre, index) => {
      const towns = rows('poblaciones').filter((town) => town['administrative_area_level_1'] === nombre);
      for (const town of towns) add('areasPoblaciones', { idArea: index + 1, idPoblacion: town.idreg });
      for (const flota of rows('flotas')) {
        const home = String(flota['nombre']).replace(/^Taxis? /, '');
        if (towns.some((town) => town['locality'] === home)) {
          add('areasFlotas', { idArea: index + 1, idFlota: flota.idreg });
        }
      }
      return { nombre, precioCerrado: Number(index % 3 === 0) };
    });
  },
});

export const areasFlotas = entity({
  plural: 'areasFlotas',
  singular: 'areaFlota',
  columns: { idArea: null, idFlota: null },
});

export const areasPoblaciones = entity({
  plural: 'areasPoblaciones',
  singular: 'areaPoblacion',
  columns: { idArea: null, idPoblacion: null },
});

export const areasUsers = entity({
  plural: 'areasUsers',
  singular: 'areaUser',
  columns: { idUser: null, idArea: null },
  rows: () => [{ idUser: 1, idArea: 1 }],
});

export const referidos = entity({
  plural: 'referidos',
  singular: 'referido',
  required: ['codigoReferido'],
  cascade: ['referidosFlotas'],
  columns: {
    codigoReferido: '',
    comisionDerivacion: 0,
    comisionLiberacion: 0,
    exclusivo: 1,
    autoDerivar: 1,
    autoLiberar: 1,
  },
  rows: ({ random, rows, add }) => {
    const fleets = rows('flotas');
    const own = fleets.map((flota, index) => {
      add('referidosFlotas', { idReferido: index + 1, idFlota: flota.idreg });
      const code = String(flota['nombre'])
        .replace(/^Taxis? /, '')
        .normalize('NFD');
      return {
        codigoReferido: `${code
          .replace(/[^A-Za-z]/g, '')
          .slice(0, 6)
          .toUpperCase()}${random.int(10, 99)}`,
        comisionDerivacion: 0.05,
        comisionLiberacion: 0.05,
      };
    });
    // A code that several fleets share.
    for (const idFlota of [1, 2, 8, 9]) add('referidosFlotas', { idReferido: own.length + 1, idFlota });
    return [
      ...own,
      { codigoReferido: 'COSTABRAVA', exclusivo: 0, comisionDerivacion: 0.1, comisionLiberacion: 0.08 },
    ];
  },
});

export const referidosFlotas = entity({
  plural: 'referidosFlotas',
  singular: 'referidoFlota',
  columns: { idReferido: null, idFlota: null },
});
