import Feature from 'ol/Feature';
import type OlMap from 'ol/Map';
import type VectorTile from 'ol/VectorTile';
import LineString from 'ol/geom/LineString';
import OlPoint from 'ol/geom/Point';
import Polygon from 'ol/geom/Polygon';
import VectorImageLayer from 'ol/layer/VectorImage';
import VectorTileLayer from 'ol/layer/VectorTile';
import VectorSource from 'ol/source/Vector';
import VectorTileSource from 'ol/source/VectorTile';
import { Fill, Stroke, Style, Text } from 'ol/style';
import type { Ground as GroundData } from '../sandbox/town/ground.ts';
import { texture } from './textures';
import { WORLD } from './values';
import type { Cover } from './scene';
import { light, type NameColours, type Palette, readStyles } from './palettes';

type Kind = GroundData['streets'][number]['kind'];
type Label = GroundData['labels'][number];

const EQUATOR = 2 * Math.PI * 6_378_137;
const zoomOf = (resolution: number) => Math.log2(EQUATOR / 256 / resolution);

/** Milliseconds between two looks at what names have to give way to. */
const GIVES_WAY_EVERY_MS = 1_500;
const townSize = (size: number) => 11 + size * 2;
/** Pixels from the middle of a town to its name, the best first; small ones have theirs at hand. */
const BESIDE = [0, -20, 20, -38, 38, -54, 54, -70, 70];
const FARTHEST = [0, 40, 70, 70];
/** Names of streets that a screen fades show from here on. */
const FADED_FROM = 16;
const FADED_APART = [44, 60, 44, 60];
/** Above all names: whatever is set first has the room. */
const COVER_HEIGHT = 99;

const metresOf = ({ x, y }: Cover['at']) => [(x / WORLD - 0.5) * EQUATOR, (0.5 - y / WORLD) * EQUATOR];
const toMetres = (lng: number, lat: number) => [
  (lng * EQUATOR) / 360,
  (Math.log(Math.tan(((90 + lat) * Math.PI) / 360)) * EQUATOR) / (2 * Math.PI),
];
function lineOf(flat: readonly number[]): number[][] {
  const line: number[][] = [];
  for (let index = 0; index < flat.length; index += 2) line.push(toMetres(flat[index], flat[index + 1]));
  return line;
}

const ringOf = (flat: readonly number[]) => lineOf([...flat, flat[0], flat[1]]);

/** Pixels at zoom 16, and the zoom from which a street is drawn and named. */
const STREETS: Record<Kind, { width: number; from: number; named: number }> = {
  motorway: { width: 14, from: 0, named: 12 },
  road: { width: 11, from: 9, named: 13 },
  avenue: { width: 11, from: 12, named: 14 },
  lane: { width: 7, from: 11, named: 14 },
  street: { width: 7, from: 13, named: 15.5 },
};
const widthAt = (width: number, zoom: number) => Math.max(1, width * 1.45 ** (zoom - 16));

/** What lies on what, lowest first. */
const LAYERS = ['land', 'wood', 'sea', 'built', 'beach', 'park'];

/** One copy of the data for all maps of the page, there before the first one opens. */
const base = new URL('.', (document.currentScript as HTMLScriptElement | null)?.src ?? document.baseURI);
let loading: Promise<{ drawn: VectorSource; named: VectorSource }> | undefined;
const load = () =>
  (loading ??= fetch(new URL('ground.json', base))
    .then((answer) => {
      if (!answer.ok) throw new Error(`${answer.status} ground.json`);
      return answer.json() as Promise<GroundData>;
    })
    .then(read)
    .catch((error: unknown) => {
      // Without it the map is an empty sheet, on which all else can be seen; the next map asks again.
      console.warn('maps: no ground =>', error);
      loading = undefined;
      return { drawn: new VectorSource(), named: new VectorSource() };
    }));

void load();

function read({ bounds, areas, lines, streets, labels }: GroundData) {
  const { west, south, east, north } = bounds;
  const land = { kind: 'land', line: [west - 3, south, east, south, east, north, west - 3, north] };
  const feature = (geometry: LineString | Polygon | OlPoint, kind: string, more?: object) =>
    new Feature({ geometry, kind, ...more });
  const ways = streets.map(({ kind, name, line }) =>
    feature(new LineString(lineOf(line)), kind, { name, isStreet: true }),
  );
  const drawn = new VectorSource({
    features: [
      ...[land, ...areas].map(({ kind, line }) => feature(new Polygon([ringOf(line)]), kind)),
      ...lines.map(({ kind, line }) => feature(new LineString(lineOf(line)), kind)),
      ...ways,
    ],
  });
  const places = labels.map((label) =>
    feature(new OlPoint(toMetres(Number(label.at.lng), Number(label.at.lat))), label.kind, { label }),
  );
  // In every view: each map gives it the places that are taken on it.
  const taken = feature(new Polygon([ringOf(land.line)]), 'taken');
  return { drawn, named: new VectorSource({ features: [taken, ...places, ...ways] }) };
}

const FONT = "Inter, system-ui, 'Segoe UI', Roboto, sans-serif";

/** Land, sea and streets, in tiles that are painted once, and their names above. */
export class Ground {
  private palette: Palette = light;
  private names: NameColours = {};
  private readonly tiles = new VectorTileLayer({
    renderBuffer: 16,
    style: (feature, resolution) => this.paint(feature as Feature, zoomOf(resolution)),
  });
  /** Set anew whenever the map stands: while it is moved, they go along as one picture. */
  private readonly labels = new VectorImageLayer({
    declutter: true,
    imageRatio: 1.5,
    style: (feature, resolution) => this.name(feature as Feature, zoomOf(resolution)),
  });
  private places: Feature[] = [];
  private covers: readonly Cover[] = [];
  private taken: Style[] = [];
  private looked = -GIVES_WAY_EVERY_MS;
  private nextLook?: ReturnType<typeof setTimeout>;
  private unnamed?: VectorSource;
  readonly layers = [this.tiles, this.labels];

  constructor() {
    void load().then(({ drawn, named }) => {
      this.tiles.setSource(tiled(drawn));
      this.unnamed = named;
    });
  }

  /** Names come when the land can be seen; answers whether it can. */
  drawn(): boolean {
    const { unnamed } = this;
    if (unnamed) {
      this.unnamed = undefined;
      this.labels.setSource(unnamed);
      this.places = unnamed.getFeatures().filter((feature) => feature.get('label'));
    }
    return !!this.tiles.getSource();
  }

  /** All maps share the names, which know each map that shows them; they come back with the land. */
  rest(): void {
    this.unnamed ??= this.labels.getSource() ?? undefined;
    this.labels.setSource(null);
  }

  /** No name is written under another one, or under a pin; those of vehicles are followed now and then. */
  giveWayTo(covers: readonly Cover[], look: () => void): void {
    if (covers === this.covers || this.nextLook) return;
    const wait = this.looked + GIVES_WAY_EVERY_MS - performance.now();
    if (wait > 0) {
      this.nextLook = setTimeout(() => {
        this.nextLook = undefined;
        look();
      }, wait);
      return;
    }
    this.looked = performance.now();
    this.covers = covers;
    this.taken = covers.map(placeTaken);
    this.labels.changed();
  }

  dress(mapTypeId: string, rules: readonly google.maps.MapTypeStyle[]): Palette {
    const { palette, names } = readStyles(mapTypeId, rules);
    if (palette !== this.palette) this.tiles.changed();
    [this.palette, this.names] = [palette, names];
    this.labels.setVisible(palette.hasNames);
    this.labels.changed();
    return palette;
  }

  private paint(feature: Feature, zoom: number): Style[] | undefined {
    const { palette } = this;
    const kind = feature.get('kind') as string;
    if (feature.get('isStreet')) return this.paintStreet(kind as Kind, zoom);
    if (kind === 'river') return [line(palette.sea, widthAt(16, zoom))];
    if (kind === 'pier') return [line(palette.pier, widthAt(9, zoom))];
    if (kind === 'runway') return [line(palette.pier, widthAt(28, zoom))];
    const color = palette[kind as 'sea'];
    const fill = palette.isPhoto ? texture(kind, color) : color;
    return [new Style({ fill: new Fill({ color: fill }), zIndex: LAYERS.indexOf(kind) - LAYERS.length - 1 })];
  }

  private paintStreet(kind: Kind, zoom: number): Style[] | undefined {
    const { width, from } = STREETS[kind];
    if (zoom < from) return undefined;
    const { street, road, edge } = this.palette;
    const wide = widthAt(width, zoom);
    const isMain = kind !== 'street' && kind !== 'lane';
    const body = line(isMain ? road : street, wide, width);
    return isMain || zoom > 15 ? [line(edge, wide + 2, 1), body] : [body];
  }

  private name(feature: Feature, zoom: number): Style | Style[] | undefined {
    if (feature.get('kind') === 'taken') return this.taken;
    const label = feature.get('label') as Label | undefined;
    if (!label) return this.nameStreet(feature, zoom);
    // Whoever has written it on the map needs it once.
    if (this.covers.some(({ text }) => text === label.name)) return undefined;
    const place = this.nameplace(label, zoom);
    if (label.kind === 'town') place?.getText()?.setOffsetY(this.besideCovers(feature, label, zoom));
    return place;
  }

  /** The name of a town whose middle is covered stands above or below. */
  private besideCovers(feature: Feature, { name, size }: Label, zoom: number): number {
    const [x, y] = (feature.getGeometry() as OlPoint).getCoordinates();
    const pixel = EQUATOR / 256 / 2 ** zoom;
    const [wide, high] = [name.length * 0.31 * townSize(size) + 4, 0.6 * townSize(size) + 3];
    const boxes = this.covers.map((cover) => {
      const [left, top] = metresOf(cover.at);
      return { ...cover, x: (left - x) / pixel + cover.x, y: (y - top) / pixel + cover.y };
    });
    const isFree = (shift: number) =>
      boxes.every(
        (box) => Math.abs(box.x) > wide + box.width / 2 || Math.abs(box.y - shift) > high + box.height / 2,
      );
    return BESIDE.find((shift) => Math.abs(shift) <= FARTHEST[size] && isFree(shift)) ?? 0;
  }

  private nameStreet(feature: Feature, zoom: number): Style | undefined {
    const kind = feature.get('kind') as Kind;
    const own = this.names['road'];
    if (zoom < Math.max(STREETS[kind].named, own ? FADED_FROM : 0)) return undefined;
    return new Style({
      text: new Text({
        text: feature.get('name') as string,
        placement: 'line',
        font: `500 ${zoom < 15 ? 11 : 12}px ${FONT}`,
        fill: new Fill({ color: own?.fill ?? this.palette.name }),
        stroke: new Stroke({ color: own?.halo ?? this.palette.halo, width: 3 }),
      }),
    });
  }

  private nameplace({ name, kind, size }: Label, zoom: number): Style | undefined {
    const { palette, names } = this;
    const isWater = kind === 'sea' || kind === 'bay';
    const isTown = kind === 'town';
    if (zoom < (isTown ? 11.5 - size * 1.5 : kind === 'sea' ? 6 : kind === 'site' ? 16 : 12))
      return undefined;
    const own = isWater
      ? undefined
      : names[isTown ? 'administrative.locality' : 'administrative.neighborhood'];
    const color = isWater ? palette.waterName : kind === 'nature' ? palette.natureName : palette.name;
    const font = isTown
      ? `650 ${townSize(size)}px ${FONT}`
      : `${isWater ? 'italic ' : ''}500 ${kind === 'sea' ? 16 : 12}px ${FONT}`;
    return new Style({
      text: new Text({
        text: name,
        font,
        fill: new Fill({ color: own?.fill ?? color }),
        // A faded one keeps its distance from those it steps back for.
        ...(own && { padding: FADED_APART }),
        ...(!isWater && { stroke: new Stroke({ color: own?.halo ?? palette.halo, width: 3 }) }),
      }),
      zIndex: 10 + size,
    });
  }

  /** The place whose name is at a point of the map. */
  placeAt(map: OlMap, { x, y }: google.maps.Point): string | undefined {
    const zoom = map.getView().getZoom() ?? 0;
    for (const feature of this.places) {
      const { placeId, name } = feature.get('label') as Label;
      const pixel =
        placeId && map.getPixelFromCoordinate((feature.getGeometry() as OlPoint).getCoordinates());
      if (
        !pixel ||
        Math.abs(pixel[1] - y) > NAME.height ||
        Math.abs(pixel[0] - x) > (name.length * NAME.letter) / 2
      )
        continue;
      if (this.name(feature, zoom)) return placeId;
    }
    return undefined;
  }
}

/** Half the height of a name, and the width of its letters, in pixels. */
const NAME = { height: 9, letter: 6.5 };

const line = (color: string, width: number, zIndex = -1) =>
  new Style({ stroke: new Stroke({ color, width, lineCap: 'round', lineJoin: 'round' }), zIndex });

/** Sets an empty text, which keeps others away. */
function placeTaken({ at, x, y, width, height }: Cover): Style {
  const [aside, above] = [width / 2, height / 2];
  return new Style({
    geometry: new OlPoint(metresOf(at)),
    text: new Text({
      text: '.',
      font: `1px ${FONT}`,
      fill: new Fill({ color: 'rgba(0, 0, 0, 0)' }),
      declutterMode: 'obstacle',
      offsetX: x,
      offsetY: y,
      padding: [above, aside, above, aside],
    }),
    zIndex: COVER_HEIGHT,
  });
}

/** Features by the tile; each tile paints what crosses it. */
function tiled(source: VectorSource): VectorTileSource {
  return new VectorTileSource({
    tileSize: 512,
    maxZoom: 18,
    transition: 0,
    wrapX: false,
    tileUrlFunction: (tile) => tile.join('/'),
    tileLoadFunction: (tile) => {
      const vectorTile = tile as VectorTile<Feature>;
      vectorTile.setLoader((extent: number[]) => vectorTile.setFeatures(source.getFeaturesInExtent(extent)));
    },
  });
}
