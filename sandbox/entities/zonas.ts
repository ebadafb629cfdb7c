/*
 * Declares the tables zonas, zonasUbicaciones and zonasReglas: who sees and writes their rows, and
 * the rows they start with. Shapes are computed on the town plan and stored as POLYGON and POINT
 * text. Row order and names tie the tables together: zonasUbicaciones finds its zone by the site's
 * name, while zonasReglas takes the first zone as the airport and the first two of each fleet. A
 * null idFlota marks a zone that all share; a fleet's key is its index in FLEETS plus one.
 */
import { keyOfTown } from '../data/towns.ts';
import { apiError } from '../engine/action.ts';
import { entity, isOutside, isStaff, type Row } from '../engine/entity.ts';
import { middleOf, pointAlong, toPoint, toPosition, type Point } from '../town/geometry.ts';
import { SITES, type SitePlan } from '../town/region.ts';
import { theTown } from '../town/town.ts';
import { FLEETS } from './flotas.ts';
import { fleetOf, ofOwnFleet, ownsFleet, seenWith, type Sight, visibleTo } from './own-fleet.ts';

export const [STAND, OWN] = [7, 10];
const KINDS = { airport: 3, station: 4, port: 5, bus: 6, stand: STAND } as const;
type Kind = keyof typeof KINDS;

/** How far a place reaches from its middle, in metres. */
const REACH: Readonly<Record<Kind, readonly [number, number]>> = {
  airport: [520, 380],
  station: [110, 70],
  port: [210, 120],
  bus: [70, 45],
  stand: [48, 26],
};
const COLORS = ['#2471A3', '#7D3C98', '#16A085', '#B9770E', '#1F618D', '#884EA0', '#117A65', '#A04000'];

const text = (point: Point) => {
  const { lat, lng } = toPosition(point);
  return `${lng} ${lat}`;
};
/**
 * Repeats the first point at the end, so four corners give five points and the ring closes as
 * isShape demands.
 */
const polygonText = (ring: readonly Point[]) => `POLYGON((${[...ring, ring[0]].map(text).join(',')}))`;
const pointText = (point: Point) => `POINT(${text(point)})`;

/** Rings of four points at least, which end where they began. */
function isShape(text: unknown): boolean {
  // Anything that isn't such text, null included, leaves rings undefined and so counts as no
  // shape.
  const [, rings] = /^POLYGON\((\(.+\))\)$/.exec(String(text)) ?? [];
  return !!rings?.split('),(').every((ring) => {
    const points = ring.replace(/[()]/g, '').split(',');
    // Plain decimals with a single space between them; an exponent or a space after a comma makes
    // the shape invalid.
    const isPoint = (point: string) => /^-?\d+(\.\d+)? -?\d+(\.\d+)?$/.test(point);
    // A triangle is the smallest ring: three corners and the first one again. The ends are
    // compared as text, so "2.0 41" doesn't close a ring that began with "2 41".
    return points.length > 3 && points.every(isPoint) && points[0] === points.at(-1);
  });
}

const isPlace = (site: SitePlan): site is SitePlan & { kind: Kind } => site.kind !== 'site';
/**
 * Keeps the order of SITES, which becomes the order of the first zonas rows; the first must stay
 * the airport for zonasReglas.
 */
const places = SITES.filter(isPlace);

/** A rectangle along the street that leads there. */
function around(site: SitePlan & { kind: Kind }): { ring: Point[]; middle: Point } {
  const { street, along, at } = theTown().roads.nearest(toPoint(site));
  // A stand moves onto its nearest street; the other kinds stay where the plan has them.
  const middle = site.kind === 'stand' ? at : toPoint(site);
  const [right, up] = pointAlong(street.line, along).direction;
  const [long, wide] = REACH[site.kind];
  const corners = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ];
  const ring = corners.map(([a, b]): Point => {
    const [x, y] = [a * long, b * wide];
    // Turns the corner so that its long side follows the street. With direction [0, 1], the
    // airport's corner [1, -1] has x 520 and y -380 and lands at middle + [380, 520].
    return [middle[0] + right * x - up * y, middle[1] + up * x + right * y];
  });
  return { ring, middle };
}

/** Metres to a stand's pin from the middle of a name that it would hide. */
const BESIDE = 420;

/** Whoever draws a zone puts its name beside the pins in it. */
function nameAt(outline: readonly Point[]): Point {
  const [x, y] = middleOf(outline);
  const pins = places.filter(({ kind }) => kind === 'stand').map((site) => around(site).middle);
  // The span is uneven: a name hides a pin from 130 below its foot to 360 above it.
  const pin = pins.find(([left, foot]) => Math.abs(left - x) < BESIDE && y > foot - 130 && y < foot + 360);
  const isWide = Math.max(...outline.map(([at]) => at)) - x > BESIDE;
  // The name moves sideways only, away from the pin: with a pin at 1000, a name at 900 goes to 580
  // and one at 1000 to 1420. A narrow outline keeps its name in the middle, as the shift could
  // carry it outside.
  return pin && isWide ? [pin[0] + (x < pin[0] ? -BESIDE : BESIDE), y] : [x, y];
}

const ofFleetAndShared: Sight = (user, store) => {
  const own = fleetOf(store, user);
  return (row) => row['idFlota'] === null || row['idFlota'] === own;
};
const shared: Sight = () => (row) => row['idFlota'] === null;

/** Airports, stations, ports and stands belong to everybody, the others to the fleet that drew them. */
export const zonas = entity({
  plural: 'zonas',
  singular: 'zona',
  // Without a row, as when one is added, being staff is enough; an existing row must also pass
  // ownsFleet.
  writers: (user, row, store) => isStaff(user) && (!row || ownsFleet(user, row['idFlota'], store)),
  required: ['descripcion'],
  columns: {
    idFlota: null,
    tipo: OWN,
    descripcion: '',
    polygon: '',
    labelPoint: '',
    color: '#16A085',
    activa: 1,
    zIndex: 0,
  },
  cascade: ['zonasUbicaciones'],
  visible: visibleTo({ fleet: ofFleetAndShared, client: shared, driver: ofFleetAndShared, hotel: shared }),
  params: {
    // The value arrives as text, hence Number. Shared zones stay in the answer whichever fleet is
    // asked for.
    idFlota: (_, value) => (row) => row['idFlota'] === null || row['idFlota'] === Number(value),
  },
  // What all fleets share is drawn by the platform.
  saving: (values, before, { store, user }) => {
    if (user && 'polygon' in values && !isShape(values['polygon'])) {
      throw apiError(400, 400, 'La forma de la zona no es válida.');
    }
    // A new zone of an outside user gets that user's own fleet, whatever idFlota was sent.
    return user && !before && isOutside(user) ? { ...values, idFlota: fleetOf(store, user) } : values;
  },
  rows: () => [
    ...places.map((site) => {
      const { ring, middle } = around(site);
      return {
        tipo: KINDS[site.kind],
        descripcion: site.name,
        polygon: polygonText(ring),
        labelPoint: pointText(middle),
        color: site.kind === 'stand' ? '#1F4FD8' : '#5D6D7E',
      };
    }),
    ...FLEETS.flatMap(({ towns }, fleet) => {
      const settlements = theTown().land.settlements.filter(({ plan }) => towns.includes(plan.name));
      // What two towns of a fleet call the same says in the second one where it is.
      const [first, ...others] = settlements;
      // Needs at least one settlement for each fleet, since the first one's quarters set the names
      // that later towns must not repeat.
      const known = new Set(first.quarters.map(({ name }) => name));
      const quarters = [
        ...first.quarters,
        ...others.flatMap(({ plan, quarters: own }) =>
          own.map((one) => (known.has(one.name) ? { ...one, name: `${plan.name} ${one.name}` } : one)),
        ),
      ];
      // Earlier quarters lie on top: of five, the first gets zIndex 5 and the last 1, all above
      // the shared zones' default 0. The ninth quarter starts the eight colours again.
      return quarters.map(({ name, outline }, index) => ({
        idFlota: fleet + 1,
        descripcion: name,
        polygon: polygonText(outline),
        labelPoint: pointText(nameAt(outline)),
        color: COLORS[index % COLORS.length],
        zIndex: quarters.length - index,
      }));
    }),
  ],
});

export const [PICKUP, ARRIVAL] = [1, 2];

/** The points of an airport, a station or a port where people get in and out. */
export const zonasUbicaciones = entity({
  plural: 'zonasUbicaciones',
  singular: 'zonaUbicacion',
  writers: (user) => isStaff(user) && !isOutside(user),
  columns: { idZona: null, idUbicacion: null, tipo: ARRIVAL },
  owns: ['ubicacion'],
  rows: ({ rows, add }) => {
    rows('ubicaciones');
    return places.flatMap((site) => {
      // Shared zones come before the fleets' quarters, so a quarter of the same name can't be
      // found instead.
      const zona = rows('zonas').find((row) => row['descripcion'] === site.name) as Row;
      const [x, y] = toPoint(site);
      const { town } = theTown().addresses.at([x, y]);
      const point = (name: string, tipo: number, index: number) => {
        // Pickups step up and to the right, arrivals down and to the right: index 2 means [80, 50]
        // or [80, -50] from the site. Arrivals count on after the pickups, so the two rows don't
        // share a step.
        const at = toPosition([x + 40 * index, y + 25 * index * (tipo === PICKUP ? 1 : -1)]);
        const place = add('ubicaciones', {
          descripcion: name === site.name ? name : `${site.name}, ${name}`,
          direccion: `${name}, ${name === site.name ? site.town : site.name}`,
          codigoPostal: town.postcode,
          idPoblacion: keyOfTown(site.town),
          infraestructura: site.kind === 'stand' ? 0 : KINDS[site.kind],
          parada: Number(site.kind === 'stand'),
          ...at,
        });
        return { idZona: zona.idreg, idUbicacion: place.idreg, tipo };
      };
      return [
        ...site.pickups.map((name, index) => point(name, PICKUP, index)),
        ...site.arrivals.map((name, index) => point(name, ARRIVAL, site.pickups.length + index)),
      ];
    });
  },
});

const rulesInFleet: Sight = (user, store) => {
  const [ofFleet, ofDriver] = [ofOwnFleet, seenWith('proveedores', 'idProveedor')].map((of) =>
    of(user, store),
  );
  // A rule that names an idProveedor follows that driver's visibility, any other its fleet's.
  // Where the sight is missing, the row stays hidden.
  return (row) => !!(row['idProveedor'] ? ofDriver : ofFleet)?.(row);
};

/** Which trips a fleet or a driver takes, and which not. */
export const zonasReglas = entity({
  plural: 'zonasReglas',
  singular: 'zonaRegla',
  visible: visibleTo({ fleet: rulesInFleet, driver: rulesInFleet }),
  columns: {
    activa: 1,
    tipoServicio: null,
    efecto: 1,
    prioridad: 1,
    idFlota: null,
    idProveedor: null,
    idPoblacionRecogida: null,
    idZonaRecogida: null,
    idPoblacionDestino: null,
    idZonaDestino: null,
  },
  relations: [
    'poblacion->poblacionRecogida{idPoblacionRecogida}',
    'poblacion->poblacionDestino{idPoblacionDestino}',
    'zona->zonaRecogida{idZonaRecogida}(-polygon)',
    'zona->zonaDestino{idZonaDestino}(-polygon)',
  ],
  rows: ({ random, rows }) => {
    const [airport] = rows('zonas');
    const zonesOf = (idFlota: number) => rows('zonas').filter((row) => row['idFlota'] === idFlota);
    const ofFleets = FLEETS.flatMap((_, index) => {
      const idFlota = index + 1;
      // Each fleet must have two zones by now, or reading idreg below throws.
      const [first, second] = zonesOf(idFlota);
      return [
        { idFlota, efecto: 1, prioridad: 1, tipoServicio: 1, idZonaRecogida: airport.idreg },
        { idFlota, efecto: 1, prioridad: 2, idZonaRecogida: first.idreg },
        { idFlota, efecto: 0, prioridad: 1, tipoServicio: 2, idZonaDestino: second.idreg },
      ];
    });
    const drivers = rows('proveedores').filter((row) => row['esConductor'] && random.chance(0.1));
    return [
      ...ofFleets,
      ...drivers.map(({ idreg }) => ({
        idProveedor: idreg,
        efecto: Number(random.chance(0.5)),
        idZonaRecogida: random.pick(rows('zonas')).idreg,
      })),
    ];
  },
});
