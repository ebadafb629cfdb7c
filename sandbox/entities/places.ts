import { STREETS, TOWNS } from '../data/towns.ts';
import { entity } from '../engine/entity.ts';

export const poblaciones = entity({
  plural: 'poblaciones',
  singular: 'poblacion',
  columns: {
    locality: '',
    aliasLocality: '',
    administrative_area_level_2: '',
    administrative_area_level_1: '',
    country: '',
    lat: null,
    lng: null,
  },
  params: {
    // The towns that a fleet works in are those of its areas; a fleet without areas works everywhere.
    idFlota: (store, value) => {
      const areas = store.table('areasFlotas').by('idFlota', Number(value));
      const towns = new Set(
        areas.flatMap((link) =>
          store
            .table('areasPoblaciones')
            .by('idArea', link['idArea'])
            .map((town) => town['idPoblacion']),
        ),
      );
      return (row) => !towns.size || towns.has(row.idreg);
    },
  },
  rows: () =>
    TOWNS.map(([locality, aliasLocality, province, community, lat, lng]) => ({
      locality,
      aliasLocality,
      administrative_area_level_1: province,
      administrative_area_level_2: community,
      country: 'España',
      lat,
      lng,
    })),
});

export const ubicaciones = entity({
  plural: 'ubicaciones',
  singular: 'ubicacion',
  part: true,
  columns: {
    descripcion: '',
    direccion: '',
    codigoPostal: '',
    idPoblacion: null,
    lat: null,
    lng: null,
    infraestructura: 0,
    parada: 0,
    url: null,
  },
  rows: ({ random, rows }) =>
    rows('poblaciones').flatMap((town) =>
      random.some(STREETS, 4).map((street) => {
        const number = random.int(1, 140);
        return {
          descripcion: `${street} ${number}`,
          direccion: `${street}, ${number}, ${town['locality']}`,
          codigoPostal: `17${String(random.int(1, 999)).padStart(3, '0')}`,
          idPoblacion: town.idreg,
          lat: Number(town['lat']) + (random.next() - 0.5) / 60,
          lng: Number(town['lng']) + (random.next() - 0.5) / 60,
        };
      }),
    ),
});

export const direcciones = entity({
  plural: 'direcciones',
  singular: 'direccion',
  part: true,
  columns: {
    idCliente: null,
    idEmpresa: null,
    idPersona: null,
    idUbicacion: null,
    tipo: 2,
    descripcion: null,
    direccion: null,
    observaciones: '',
    favorito: 0,
  },
});
