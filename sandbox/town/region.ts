/** What lies where: the coast, its towns, the roads between them and the places that everybody asks for. */

type Pair = readonly [lat: number, lng: number];

/** From south to north, the sea on its right. */
export const COAST: readonly Pair[] = [
  [41.1, 1.3],
  [41.216, 1.73],
  [41.235, 1.81],
  [41.262, 1.97],
  [41.268, 2.05],
  [41.283, 2.1],
  [41.318, 2.145],
  [41.352, 2.172],
  [41.374, 2.191],
  [41.392, 2.206],
  [41.415, 2.234],
  [41.445, 2.255],
  [41.48, 2.325],
  [41.535, 2.45],
  [41.57, 2.55],
  [41.612, 2.665],
  [41.645, 2.745],
  [41.651, 2.78],
  [41.668, 2.791],
  [41.674, 2.801],
  [41.682, 2.821],
  [41.697, 2.845],
  [41.7, 2.862],
  [41.706, 2.9],
  [41.7165, 2.931],
  [41.721, 2.938],
  [41.735, 2.957],
  [41.757, 2.987],
  [41.766, 3.012],
  [41.7735, 3.0245],
  [41.779, 3.0265],
  [41.7805, 3.0335],
  [41.7785, 3.0395],
  [41.782, 3.049],
  [41.789, 3.0525],
  [41.7925, 3.057],
  [41.7925, 3.0655],
  [41.799, 3.0655],
  [41.806, 3.0675],
  [41.8185, 3.072],
  [41.828, 3.079],
  [41.837, 3.0885],
  [41.8435, 3.0985],
  [41.847, 3.111],
  [41.848, 3.121],
  [41.8455, 3.1275],
  [41.8425, 3.1315],
  [41.847, 3.1385],
  [41.8545, 3.145],
  [41.861, 3.158],
  [41.87, 3.172],
  [41.8795, 3.1795],
  [41.887, 3.1845],
  [41.891, 3.1915],
  [41.8935, 3.197],
  [41.8965, 3.2035],
  [41.908, 3.207],
  [41.9165, 3.2075],
  [41.9185, 3.211],
  [41.925, 3.215],
  [41.935, 3.218],
  [41.95, 3.23],
  [41.962, 3.222],
  [41.9715, 3.2125],
  [41.985, 3.206],
  [42.01, 3.202],
  [42.035, 3.199],
  [42.049, 3.2035],
  [42.065, 3.19],
  [42.09, 3.165],
  [42.12, 3.14],
  [42.14, 3.118],
  [42.18, 3.117],
  [42.22, 3.13],
  [42.257, 3.177],
  [42.245, 3.215],
  [42.24, 3.26],
  [42.283, 3.285],
  [42.32, 3.32],
  [42.36, 3.2],
  [42.45, 3.17],
  [42.7, 3.04],
];

/**
 * Plain data for one town, built by the town function below. The name doubles as its key: roads
 * and sites refer to a town by this exact text, and since it is typed as a plain string the
 * compiler won't notice a mismatch.
 */
export interface TownPlan {
  name: string;
  /** The area whose fleets serve it. */
  area: string;
  /**
   * Derived from the postcode in town, not entered by hand.
   */
  province: string;
  /**
   * Text rather than a number, since a leading zero counts: 08001 would otherwise shrink to 8001
   * and lose the prefix that decides the province.
   */
  postcode: string;
  /**
   * Degrees, latitude first, as in all the tables here. The points that land.ts and roads.ts work
   * with are plain pairs in metres, so a position from here must be converted before it is
   * compared with them.
   */
  lat: number;
  lng: number;
  /** Half its length and its depth, in metres. */
  long: number;
  deep: number;
  /** Metres between two streets in its middle. */
  block: number;
  /** Its streets follow the shore; otherwise they lie in this direction, in degrees. */
  lies: 'coast' | number;
}

/**
 * Packs a town into one table row. The order inside the triple matters and the compiler can't
 * check it, as all three are numbers: [1000, 1700, 74] means long 1000, deep 1700 and block 74,
 * and swapping two of them would still compile.
 */
const town = (
  name: string,
  area: string,
  postcode: string,
  [lat, lng]: Pair,
  [long, deep, block]: readonly [number, number, number],
  lies: 'coast' | number,
): TownPlan => {
  // 08001 gives Barcelona and 17230 gives Girona. Any prefix other than 08 also ends up as Girona,
  // so a town in a third province needs another case here.
  const province = postcode.startsWith('08') ? 'Barcelona' : 'Girona';
  return { name, area, province, postcode, lat, lng, long, deep, block, lies };
};

/**
 * Names for the areas, so that a slip in a table row is a compile error instead of a new area.
 * They are matched by position: a new one has to be added at the same place on both sides.
 */
const [EMPORDA, GIRONES, SELVA, BARCELONES] = ['Baix Empordà', 'Gironès', 'La Selva', 'Barcelonès'];

/**
 * Each town here is an end of at least one road in ROADS, and those roads join them all into one
 * network. Keep that when adding a town, because Roads.route returns null when no chain of links
 * connects two places. Renaming a town means changing its name in ROADS, SITES and the short
 * constants as well.
 */
export const TOWNS: readonly TownPlan[] = [
  town('Palamós', EMPORDA, '17230', [41.8468, 3.1235], [1250, 1250, 78], 'coast'),
  town('Palafrugell', EMPORDA, '17200', [41.9174, 3.1631], [1000, 1700, 74], 20),
  town('Sant Feliu de Guíxols', EMPORDA, '17220', [41.7805, 3.0335], [1150, 1200, 76], 'coast'),
  town("Platja d'Aro", EMPORDA, '17250', [41.8165, 3.0712], [1300, 750, 88], 'coast'),
  town("S'Agaró", EMPORDA, '17248', [41.7925, 3.056], [520, 620, 82], 'coast'),
  town('Sant Antoni de Calonge', EMPORDA, '17252', [41.8425, 3.0965], [820, 700, 84], 'coast'),
  town('Calonge', EMPORDA, '17251', [41.8612, 3.0775], [430, 760, 70], 60),
  town('Mont-ras', EMPORDA, '17253', [41.9035, 3.146], [340, 520, 72], 35),
  town('Calella de Palafrugell', EMPORDA, '17210', [41.8875, 3.1848], [520, 620, 66], 'coast'),
  town('Llafranc', EMPORDA, '17211', [41.8925, 3.1945], [330, 480, 64], 'coast'),
  town('Tamariu', EMPORDA, '17212', [41.9172, 3.2085], [280, 420, 62], 'coast'),
  town('Begur', EMPORDA, '17255', [41.9547, 3.2066], [480, 820, 66], 70),
  town('Pals', EMPORDA, '17256', [41.971, 3.148], [330, 560, 70], 10),
  town("La Bisbal d'Empordà", EMPORDA, '17100', [41.9593, 3.0385], [700, 950, 78], 15),
  town('Torroella de Montgrí', EMPORDA, '17257', [42.0425, 3.1275], [520, 900, 74], 5),
  town("L'Estartit", EMPORDA, '17258', [42.052, 3.1945], [470, 760, 78], 80),
  town('Girona', GIRONES, '17001', [41.9815, 2.8205], [1900, 3000, 92], 75),
  town('Cassà de la Selva', GIRONES, '17244', [41.8885, 2.8755], [520, 850, 80], 30),
  town("Vilobí d'Onyar", SELVA, '17185', [41.888, 2.7395], [330, 520, 76], 50),
  town('Lloret de Mar', SELVA, '17310', [41.6985, 2.846], [950, 950, 82], 'coast'),
  town('Tossa de Mar', SELVA, '17320', [41.7175, 2.9315], [520, 700, 72], 'coast'),
  town('Barcelona', BARCELONES, '08001', [41.39, 2.204], [3600, 4200, 150], 'coast'),
];

/**
 * A road outside the towns, drawn from the first end through the via points to the second. The
 * ends are looked up by name, so only the points between them have coordinates here.
 */
export interface RoadPlan {
  name: string;
  /** Towns or sites. */
  ends: readonly [string, string];
  /**
   * In driving order from the first end to the second; empty where the road needs no bend, as
   * between Sant Feliu de Guíxols and S'Agaró. Points in the wrong order would make the road
   * double back and lengthen both its metres and its seconds.
   */
  via: readonly Pair[];
  /**
   * Three of the kinds in land.ts, whose speed table turns them into time: a kilometre takes 36
   * seconds on a motorway, about 55 on a road and 80 on a lane. The choice therefore steers which
   * way a route prefers, not just how the road is labelled.
   */
  kind: 'motorway' | 'road' | 'lane';
}

/**
 * Used both as a road's end in ROADS and as a site's name in SITES. Sharing the constant keeps the
 * two texts equal, without which the access road would name a place that no table has.
 */
export const GRO = 'Aeropuerto de Girona (GRO)';
export const BCN = 'Aeropuerto de Barcelona (BCN)';

/**
 * The via points come last because a rest parameter must; leaving them out gives an empty array,
 * not undefined.
 */
const road = (
  name: string,
  from: string,
  to: string,
  kind: RoadPlan['kind'],
  ...via: readonly Pair[]
): RoadPlan => ({ name, ends: [from, to], kind, via });

/**
 * Short forms for the long names that recur in ROADS and SITES. Each must equal a name in TOWNS
 * letter for letter, accents and apostrophe included.
 */
const [SFG, PDA, SAC] = ['Sant Feliu de Guíxols', "Platja d'Aro", 'Sant Antoni de Calonge'];

/**
 * Direction matters only for the order of the via points, since Land.lay links neighbouring
 * crossings both ways. Autovia de la Costa, for example, runs from Cassà de la Selva to Platja
 * d'Aro, so its first point, [41.858, 2.905], lies near Cassà and its last, [41.824, 3.054], near
 * the shore. Each airport hangs on a single road; without it the airport has no way in from this
 * table.
 */
export const ROADS: readonly RoadPlan[] = [
  road('Carretera de Sant Pol', SFG, "S'Agaró", 'road'),
  road("Carretera de S'Agaró", "S'Agaró", PDA, 'road', [41.803, 3.0605]),
  road('Carretera de la Costa', PDA, SAC, 'road', [41.8335, 3.08]),
  road('Carretera de Sant Antoni', SAC, 'Palamós', 'road'),
  road('Carretera de Calonge', SAC, 'Calonge', 'lane', [41.853, 3.087]),
  road('Carretera de Mont-ras', 'Palamós', 'Mont-ras', 'road', [41.869, 3.131], [41.888, 3.139]),
  road('Carretera de Palamós', 'Mont-ras', 'Palafrugell', 'road'),
  road('Carretera de Calella', 'Palafrugell', 'Calella de Palafrugell', 'lane', [41.9, 3.176]),
  road('Carretera de Llafranc', 'Palafrugell', 'Llafranc', 'lane', [41.905, 3.185]),
  road('Camí de Ronda', 'Calella de Palafrugell', 'Llafranc', 'lane'),
  road('Carretera de Tamariu', 'Palafrugell', 'Tamariu', 'lane', [41.9175, 3.188]),
  road('Carretera de Begur', 'Palafrugell', 'Begur', 'road', [41.936, 3.183]),
  road('Carretera de Pals', 'Palafrugell', 'Pals', 'road', [41.939, 3.156], [41.955, 3.151]),
  road('Carretera de Regencós', 'Begur', 'Pals', 'lane', [41.957, 3.178]),
  road('Carretera de Torroella', 'Pals', 'Torroella de Montgrí', 'road', [41.995, 3.135], [42.02, 3.129]),
  road("Carretera de l'Estartit", 'Torroella de Montgrí', "L'Estartit", 'road', [42.045, 3.165]),
  road(
    'Carretera de la Bisbal',
    'Palafrugell',
    "La Bisbal d'Empordà",
    'road',
    [41.933, 3.115],
    [41.949, 3.072],
  ),
  road(
    'Carretera de Girona',
    "La Bisbal d'Empordà",
    'Girona',
    'road',
    [41.973, 2.985],
    [41.992, 2.93],
    [41.989, 2.88],
  ),
  road('Carretera de Cassà', 'Girona', 'Cassà de la Selva', 'road', [41.945, 2.832], [41.91, 2.855]),
  road(
    'Autovia de la Costa',
    'Cassà de la Selva',
    PDA,
    'motorway',
    [41.858, 2.905],
    [41.829, 2.96],
    [41.828, 3.02],
    [41.824, 3.054],
  ),
  road(
    'Carretera de Llagostera',
    SFG,
    'Cassà de la Selva',
    'road',
    [41.8, 3.006],
    [41.818, 2.962],
    [41.85, 2.9],
  ),
  road(
    "Carretera de l'Aeroport",
    'Cassà de la Selva',
    "Vilobí d'Onyar",
    'road',
    [41.888, 2.83],
    [41.894, 2.776],
  ),
  road('Carretera de Vilobí', 'Girona', "Vilobí d'Onyar", 'road', [41.94, 2.79], [41.913, 2.768]),
  road('Carretera de Tossa', SFG, 'Tossa de Mar', 'lane', [41.777, 3.0], [41.762, 2.972], [41.742, 2.946]),
  road('Carretera de Lloret', 'Tossa de Mar', 'Lloret de Mar', 'road', [41.724, 2.905], [41.714, 2.87]),
  road(
    'Carretera de Vidreres',
    'Lloret de Mar',
    "Vilobí d'Onyar",
    'road',
    [41.74, 2.825],
    [41.788, 2.782],
    [41.85, 2.752],
  ),
  road("Accés a l'aeroport", "Vilobí d'Onyar", GRO, 'road'),
  road('Autovia de Castelldefels', 'Barcelona', BCN, 'motorway', [41.352, 2.13], [41.318, 2.095]),
  road(
    'Autopista del Mediterrani',
    "Vilobí d'Onyar",
    'Barcelona',
    'motorway',
    [41.83, 2.68],
    [41.71, 2.56],
    [41.63, 2.42],
    [41.56, 2.29],
    [41.48, 2.205],
  ),
];

/**
 * A place that people ask for by name, together with the names of the spots where a ride there
 * begins or ends. The site has one position; its pickups and arrivals are only texts and carry no
 * coordinates of their own.
 */
export interface SitePlan {
  name: string;
  kind: 'airport' | 'station' | 'port' | 'bus' | 'stand' | 'site';
  /**
   * The name of an entry in TOWNS. The site may lie well outside the middle of that town, as the
   * airports do, so its own lat and lng count for where it is.
   */
  town: string;
  lat: number;
  lng: number;
  /** Where a taxi picks people up there, and where it sets them down. */
  pickups: readonly string[];
  /**
   * Empty for a stand, where rides begin but none is set down.
   */
  arrivals: readonly string[];
}

/**
 * The defaults build on the earlier arguments. A bus station given only its name has that name as
 * its single pickup and its single arrival; Estación de Girona lists two pickups but still gets
 * one arrival, its own name; a stand gets itself as pickup and no arrivals. Only the airports
 * spell out both lists. A default applies when an argument is left out, so passing an empty list
 * really means none.
 */
const site = (
  kind: SitePlan['kind'],
  town: string,
  name: string,
  [lat, lng]: Pair,
  pickups: readonly string[] = [name],
  arrivals: readonly string[] = kind === 'stand' ? [] : [name],
): SitePlan => ({ name, kind, town, lat, lng, pickups, arrivals });

/**
 * The town must match TOWNS exactly, and the airports' names must match the road ends, hence the
 * shared constants. For a station or port with several entrances, list them as pickups; the
 * arrivals then stay the plain name unless given too.
 */
export const SITES: readonly SitePlan[] = [
  site(
    'airport',
    "Vilobí d'Onyar",
    GRO,
    [41.8985, 2.7665],
    ['Terminal, llegadas', 'Autocares'],
    ['Terminal, salidas'],
  ),
  site(
    'airport',
    'Barcelona',
    BCN,
    [41.295, 2.079],
    ['T1, llegadas', 'T2, llegadas'],
    ['T1, salidas', 'T2, salidas'],
  ),
  site(
    'station',
    'Girona',
    'Estación de Girona',
    [41.9792, 2.8172],
    ['Plaza de la estación', 'Alta velocidad'],
  ),
  site('station', 'Barcelona', 'Estación de Barcelona', [41.392, 2.166], ['Salida norte', 'Salida sur']),
  site(
    'port',
    'Palamós',
    'Puerto de Palamós',
    [41.8447, 3.1285],
    ['Terminal de cruceros', 'Puerto deportivo'],
  ),
  site('port', SFG, 'Puerto de Sant Feliu', [41.7792, 3.0285], ['Club náutico', 'Muelle comercial']),
  site('bus', 'Palafrugell', 'Estación de autobuses de Palafrugell', [41.9195, 3.1655]),
  site('bus', 'Palamós', 'Estación de autobuses de Palamós', [41.8502, 3.1268]),
  site('bus', SFG, 'Estación de autobuses de Sant Feliu', [41.784, 3.0305]),
  site('stand', 'Palamós', 'Parada Port', [41.8463, 3.1268]),
  site('stand', 'Palamós', 'Parada Hospital', [41.8535, 3.1205]),
  site('stand', 'Palamós', 'Parada La Fosca', [41.8565, 3.143]),
  site('stand', SAC, 'Parada Sant Antoni', [41.845, 3.0985]),
  site('stand', 'Palafrugell', 'Parada Plaça Nova', [41.9178, 3.1632]),
  site('stand', 'Palafrugell', 'Parada Estació', [41.9198, 3.1662]),
  site('stand', 'Calella de Palafrugell', 'Parada Calella', [41.8892, 3.1838]),
  site('stand', 'Llafranc', 'Parada Llafranc', [41.8945, 3.194]),
  site('stand', 'Begur', 'Parada Begur', [41.9545, 3.207]),
  site('stand', SFG, 'Parada Rambla', [41.782, 3.031]),
  site('stand', SFG, 'Parada Passeig del Mar', [41.7812, 3.035]),
  site('stand', "S'Agaró", "Parada S'Agaró", [41.7945, 3.058]),
  site('stand', PDA, "Parada Platja d'Aro", [41.8175, 3.0685]),
  site('stand', PDA, 'Parada Cavall Bernat', [41.824, 3.0735]),
  site('stand', 'Girona', 'Parada Estació de Girona', [41.98, 2.8185]),
];

/**
 * Open lines, each with its points in order along the water. The first, third and fourth end at
 * the shore, so their last points belong close to COAST and should move with it. The second ends
 * inland beside the first, at the same latitude, 41.998, as that line's third point.
 */
export const RIVERS: readonly (readonly Pair[])[] = [
  [
    [42.08, 2.7],
    [42.02, 2.77],
    [41.998, 2.815],
    [42.012, 2.85],
    [42.045, 2.9],
    [42.04, 2.96],
    [42.062, 3.03],
    [42.03, 3.09],
    [42.028, 3.14],
    [42.022, 3.2],
  ],
  [
    [41.86, 2.79],
    [41.93, 2.81],
    [41.968, 2.8245],
    [41.998, 2.823],
  ],
  [
    [41.9, 2.99],
    [41.945, 3.03],
    [41.975, 3.06],
    [42.01, 3.11],
    [42.015, 3.2],
  ],
  [
    [41.84, 2.95],
    [41.812, 3.01],
    [41.808, 3.05],
    [41.811, 3.0695],
  ],
];

/** Middle and radius in metres. */
export const WOODS: readonly (readonly [lat: number, lng: number, radius: number])[] = [
  [41.895, 2.985, 5200],
  [41.925, 2.945, 4300],
  [41.872, 3.03, 3200],
  [41.918, 3.04, 2600],
  [41.795, 2.985, 2600],
  [41.77, 2.955, 2900],
  [41.745, 2.9, 2700],
  [41.9, 3.186, 700],
  [41.906, 3.197, 850],
  [41.935, 3.203, 1100],
  [41.951, 3.221, 650],
  [41.965, 3.195, 900],
  [41.873, 3.155, 1300],
  [41.882, 3.168, 900],
  [42.06, 3.13, 1500],
  [42.062, 3.165, 1200],
  [42.0, 2.86, 1700],
  [41.96, 2.855, 1500],
  [41.83, 2.81, 2500],
  [41.81, 3.04, 900],
  [41.68, 2.62, 5200],
  [41.6, 2.35, 4800],
  [41.44, 2.1, 5200],
];

/** Harbour walls, from the shore outwards. */
export const PIERS: readonly (readonly Pair[])[] = [
  [
    [41.8428, 3.1304],
    [41.8418, 3.1275],
    [41.8436, 3.1205],
  ],
  [
    [41.846, 3.127],
    [41.8449, 3.1246],
  ],
  [
    [41.7752, 3.0262],
    [41.7744, 3.0305],
    [41.7762, 3.034],
  ],
  [
    [41.7785, 3.0268],
    [41.7776, 3.0296],
  ],
  [
    [42.0495, 3.2035],
    [42.0482, 3.2068],
    [42.0452, 3.2062],
  ],
  [
    [41.351, 2.173],
    [41.335, 2.178],
    [41.318, 2.165],
  ],
];

/**
 * Each runway is a line from one end to the other, without a width. The first is about 2.5
 * kilometres long and lies at the Girona airport, the second about 2.9 kilometres at Barcelona's.
 */
export const RUNWAYS: readonly (readonly Pair[])[] = [
  [
    [41.8915, 2.752],
    [41.9105, 2.7685],
  ],
  [
    [41.287, 2.067],
    [41.2955, 2.1],
  ],
];

/**
 * Names to be placed at a point, with the kind telling water from land. A name isn't a unique key:
 * Mar Mediterrani stands here twice, at two places far apart.
 */
export const LABELS: readonly (readonly [
  name: string,
  kind: 'sea' | 'bay' | 'nature',
  lat: number,
  lng: number,
])[] = [
  ['Mar Mediterrani', 'sea', 41.84, 3.27],
  ['Mar Mediterrani', 'sea', 41.5, 2.62],
  ['Badia de Palamós', 'bay', 41.8395, 3.112],
  ['Badia de Sant Feliu', 'bay', 41.7765, 3.0365],
  ['Platja de Sant Pol', 'bay', 41.7885, 3.058],
  ['Platja Gran', 'bay', 41.8165, 3.0755],
  ['Cala de Castell', 'bay', 41.8585, 3.163],
  ['Golf de Roses', 'bay', 42.16, 3.2],
  ['Les Gavarres', 'nature', 41.897, 2.985],
  ["Massís de l'Ardenya", 'nature', 41.772, 2.955],
  ['Cap Roig', 'nature', 41.876, 3.172],
  ['Cap de Begur', 'nature', 41.9505, 3.224],
  ['Montgrí', 'nature', 42.06, 3.135],
];
