/*
 * Describes the calls for finding, reading and storing places, parsed on import. Where a question
 * can be put in two ways, each has its own line: geocodeAddress takes query or place_id, and both
 * at once is a fault.
 */
import { contract } from './contract.ts';

/** The map's questions, saved addresses, towns and stands. */

export const maps = contract(`
  POST    maps.autocomplete { input }
  POST    maps.geocodeAddress { query, [idCliente] }
  POST    maps.geocodeAddress { place_id, [idCliente] }
  POST    maps.geocodeCoordinates { location { lat, lng }, [idCliente] }
  POST    maps.geocodePlace { placeId, [idCliente] }
  POST    maps.directions {
    origin, destination, region, language, avoid, mode, waypoints, [units, alternatives, traffic_model, departure_time]
  }
  POST    maps.distanceMatrix { origins, destinations }
`);

/**
 * The members given for ubicacion replace a column of that name, if there is one. It must be sent,
 * though null passes, and an idreg inside it is a fault, unlike in PLACE.
 */
export const places = contract(`
  LIST    direcciones/direccion?rel&orderBy
  # Texts of its own are null where they say the same as the place's.
  RECORD  direccion?rel {
    columns,
    ubicacion {
      infraestructura, parada, descripcion, direccion, codigoPostal, idPoblacion, lat, lng, url, [poblacion]
    }
  }
  GET     zonasUbicaciones?rel
  POST    search/zonasUbicaciones?rel clauses
  LIST    poblaciones/poblacion?fields&orderBy&idFlota
  GET     poblacion?id
  PUT     poblacion?id {
    idreg, locality, aliasLocality, administrative_area_level_2, administrative_area_level_1, country, lat, lng
  }
  LIST    ubicaciones/ubicacion?rel&fields&orderBy
  RECORD  ubicacion?rel { columns }
`);
