/*
 * Holds geography in three layers: towns, the locations within them, and the addresses that
 * clients, companies and people save, which point at locations. Visibility runs the other way: for
 * a fleet, a location that somebody saved is only as visible as the addresses that use it, whose
 * own visibility follows their owner. Seeding goes from towns to locations to addresses, since
 * saved addresses pick from the existing locations.
 */
import { keyOfTown, TOWNS } from '../data/towns.ts';
import { entity, isStaff, isSuper, type Row, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import type { Address } from '../town/addresses.ts';
import { placeOf, theTown } from '../town/town.ts';
import { companiesOf } from './empresas.ts';
import { FLEETS } from './flotas.ts';
import { seenWith, type Sight, visibleTo } from './own-fleet.ts';
import { ownClients } from './personas.ts';

export const poblaciones = entity({
  plural: 'poblaciones',
  page: 500,
  singular: 'poblacion',
  // An address in a town that nobody knows yet brings it along.
  writers: (user, row) => !row || isSuper(user),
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
      // Goes from the fleet to its areas and from those to their towns; the set drops towns that
      // areas share. An empty set lets every town through, which also covers a fleet whose areas
      // list no towns.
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
    TOWNS.map(({ locality, aliasLocality, province, region, lat, lng }) => ({
      locality,
      aliasLocality,
      administrative_area_level_1: province,
      administrative_area_level_2: region,
      country: 'España',
      lat,
      lng,
    })),
});

/** An address as a row of `ubicaciones`. */
const placeRow = (address: Address): Values => ({
  ...placeOf(address),
  idPoblacion: keyOfTown(address.town.name),
});

/**
 * Either mark is enough. Clients, drivers and hotels see no other locations in this table, not
 * even the one behind an address of their own.
 */
const stands: Sight = () => (row) => !!row['parada'] || !!row['infraestructura'];

/** Where somebody lives is seen by whoever sees that person. */
function places(user: Row, store: Store) {
  // The sight on `direcciones` is worked out once for the user, then reused for each location
  // tested.
  const saved = store.table('direcciones');
  const sees = saved.declaration.visible?.(user, store);
  return (row: Row) => {
    const homes = saved.by('idUbicacion', row.idreg);
    // A location that nobody saved is open, and a null sight means that the user sees all
    // addresses. Otherwise one visible address is enough, even if others at the same location are
    // hidden.
    return !homes.length || !sees || homes.some(sees);
  };
}

export const ubicaciones = entity({
  plural: 'ubicaciones',
  singular: 'ubicacion',
  part: true,
  writers: isStaff,
  visible: visibleTo({ fleet: places, client: stands, driver: stands, hotel: stands }),
  // Where taxis stand isn't for whoever asks for one to say.
  saving: (values, before, { user }) =>
    user && isStaff(user)
      ? values
      : { ...values, parada: before?.['parada'] ?? 0, infraestructura: before?.['infraestructura'] ?? 0 },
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
  // Sites without a street are left out. The random addresses number at least 120: a `count` of 50
  // still gives 120, and one of 300 gives 300.
  rows: ({ random, count }) => {
    const { addresses } = theTown();
    // Limits the random addresses to towns where some fleet works.
    const towns = FLEETS.flatMap((fleet) => fleet.towns);
    return [
      // Stations, ports and stands come with their zones.
      ...addresses.sites.filter(({ street }) => street).map(placeRow),
      ...Array.from({ length: Math.max(120, count) }, () => placeRow(addresses.any(random, towns))),
    ];
  },
});

/** What people call the places that they save. */
const LABELS = ['Casa', 'Trabajo', 'Despacho', 'Gimnasio', 'Casa de mis padres', 'Almacén', 'Recepción'];

/**
 * Compares with the one address that the user's own record names, so other saved addresses stay
 * hidden from drivers and hotels.
 */
const ownHome: Sight = (user) => (row) => row.idreg === user['idDireccion'];
/**
 * Pairs the table of a possible owner with the column that points to it; the fleet's sight below
 * is built from these pairs.
 */
const OWNERS = [
  ['clientes', 'idCliente'],
  ['empresas', 'idEmpresa'],
  ['personas', 'idPersona'],
] as const;

export const direcciones = entity({
  plural: 'direcciones',
  singular: 'direccion',
  part: true,
  personal: true,
  // A trip has its place's own text.
  heldBy: [],
  writers: 'everybody',
  visible: visibleTo({
    fleet: (user, store) => {
      // One sight for each kind of owner, prepared before any row is tested. Seeing any one of the
      // owners is enough to see the address.
      const sights = OWNERS.map(([plural, column]) => seenWith(plural, column)(user, store));
      return (row) => row.idreg === user['idDireccion'] || sights.some((sees) => !!sees?.(row));
    },
    client: (user, store) => {
      // A client reaches an address in four ways: as the user's own, through a `clientes` row,
      // through a company, or through a person who travels for one of those clients. The null
      // check keeps addresses without a company from matching on the company set.
      const [clients, companies] = [ownClients(store, user), companiesOf(store, user)];
      const people = store.table('personas');
      return (row) =>
        row.idreg === user['idDireccion'] ||
        clients.has(row['idCliente']) ||
        (row['idEmpresa'] !== null && companies.has(row['idEmpresa'])) ||
        clients.has(people.get(row['idPersona'])?.['idCliente']);
    },
    driver: ownHome,
    hotel: ownHome,
  }),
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
  // Client 1 asks for four labels and the others for a random number from 0 up, so some may have
  // no address. The first is the favourite. Locations are drawn independently, so two clients may
  // share one, which is why `places` checks all the addresses at a location.
  rows: ({ random, rows }) =>
    rows('clientes').flatMap((cliente) =>
      // The sample client always has some to show.
      random.some(LABELS, cliente.idreg === 1 ? 4 : random.int(0, 3)).map((descripcion, index) => ({
        idCliente: cliente.idreg,
        idUbicacion: random.pick(rows('ubicaciones')).idreg,
        descripcion,
        observaciones: random.chance(0.2)
          ? random.pick(['Portal B', 'Llamar al timbre', 'Entrada trasera'])
          : '',
        favorito: Number(index === 0),
      })),
    ),
});
