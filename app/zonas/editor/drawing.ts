import { ZONA_CUSTOM } from '@core/constants/places';
import {
  type Box,
  type Point,
  readPoint,
  readRings,
  type Rings,
  withoutClosing,
  writePoint,
  writeRings,
} from '../shared/rings';
import { DEFAULT_ZONE_COLOR } from '../shared/zone-colors';
import { DRAWN, FIRST_OWN_KEY, isSameDrawing, isStored, type Zona } from '../zona.model';
import { cornerKey, type JoinedShape, joinShapes } from './shape-joining';
import { labelInside, Shape, type Shapes, vertexKey, withoutVertices } from './vertices';

/** Zones are never changed in place: all steps share those that are the same in them. */
interface Step {
  zones: readonly Zona[];
  /** In the order in which they were chosen. */
  active: readonly number[];
  /** The one whose name is written, and whose edges can be drawn out. */
  primary?: number;
}
const NOTHING: Step = { zones: [], active: [] };

/** What others have made of a zone, with what was changed here; notes which of their corners gave way to which. */
function merge(
  mine: Zona,
  before: Zona | undefined,
  theirs: Zona,
  overruled: Map<Zona, JoinedShape['overruled']>,
): Zona {
  const own = DRAWN.filter((field) => (mine[field] ?? '') !== (before?.[field] ?? ''));
  const merged = { ...theirs, ...Object.fromEntries(own.map((field) => [field, mine[field]])) };
  if (before && own.includes('polygon') && before.polygon !== theirs.polygon) {
    const joined = joinShapes(ringsOf(mine), ringsOf(before), ringsOf(theirs));
    overruled.set(merged, joined.overruled);
    Object.assign(merged, reshaped(merged, joined.rings));
  }
  return isSameDrawing(merged, theirs) ? theirs : merged;
}

const ringsOf = ({ polygon }: Zona): Rings => readRings(polygon).map(withoutClosing);

/** Its name stays inside. */
function reshaped(zona: Zona, rings: Rings): Partial<Zona> {
  const label = readPoint(zona.labelPoint);
  const inside = labelInside(label, rings);
  return {
    polygon: writeRings(rings),
    ...(inside && inside !== label && { labelPoint: writePoint(inside) }),
  };
}

/** A corner that gave way in one zone does so in all that meet there: between them is neither a gap nor a shared piece. */
function withCorners(zona: Zona, overruled: ReadonlyMap<string, Point>): Zona {
  const rings = ringsOf(zona);
  if (!rings.flat().some((corner) => overruled.has(cornerKey(corner)))) return zona;
  const moved = rings.map((ring) => ring.map((corner) => overruled.get(cornerKey(corner)) ?? corner));
  return { ...zona, ...reshaped(zona, moved) };
}

/**
 * The zones that are being drawn: what they look like now, what is chosen among them, the way back, and what is still to
 * be saved. `edit` shows a change at once and `commit` makes it a step; what isn't a step yet, `revert` takes back.
 */
export class ZoneDrawing {
  /** For the list: the same objects for as long as their zones are there, brought up to date in place. */
  readonly rows: Zona[] = [];
  /** Corners that are chosen, by their keys. */
  readonly vertices = new Set<string>();
  /** Zones that are seen though the map hides their kind. */
  readonly revealed = new Set<number>();

  private steps: Step[] = [NOTHING];
  private at = 0;
  private now: Step = NOTHING;
  /** As the back-end has them. */
  private readonly stored = new Map<number, Zona>();
  private readonly known = new Map<number, Shape>();
  private ownKeys = 0;
  private worked?: {
    zones: readonly Zona[];
    shapes: Shapes;
    pending: readonly Zona[];
    invalid: ReadonlySet<number>;
  };

  constructor(private readonly isEditable: (zona: Zona) => boolean) {}

  // What there is

  get zones(): readonly Zona[] {
    return this.now.zones;
  }
  get active(): readonly number[] {
    return this.now.active;
  }
  get primary(): Zona | undefined {
    return this.now.primary === undefined ? undefined : this.zone(this.now.primary);
  }
  zone(key: number): Zona | undefined {
    return this.now.zones.find(({ idreg }) => idreg === key);
  }
  canEdit(key: number): boolean {
    const zona = this.zone(key);
    return !!zona && this.isEditable(zona);
  }

  get shapes(): Shapes {
    return this.work.shapes;
  }
  /** What differs from the back-end's zones. */
  get pending(): readonly Zona[] {
    return this.work.pending;
  }
  /** Those that cross themselves, or are no shapes at all. */
  get invalid(): ReadonlySet<number> {
    return this.work.invalid;
  }

  /** Worked out once for each change. */
  private get work() {
    const { zones } = this.now;
    if (this.worked?.zones === zones) return this.worked;
    const shapes = new Map(zones.map((zona) => [zona.idreg, this.shapeOf(zona)]));
    return (this.worked = {
      zones,
      shapes,
      pending: zones.filter((zona) => this.isEditable(zona) && this.differs(zona)),
      invalid: new Set(
        zones
          .filter((zona) => this.isEditable(zona) && !shapes.get(zona.idreg)!.isValid)
          .map(({ idreg }) => idreg),
      ),
    });
  }

  private shapeOf({ idreg, polygon }: Zona): Shape {
    const known = this.known.get(idreg);
    if (known && known.text === polygon) return known;
    const shape = new Shape(polygon);
    this.known.set(idreg, shape);
    return shape;
  }

  private differs(zona: Zona): boolean {
    const stored = this.stored.get(zona.idreg);
    return !stored || !isSameDrawing(zona, stored);
  }

  // Changes and steps

  edit(changes: ReadonlyMap<number, Partial<Zona>>): void {
    const zones = this.now.zones.map((zona) => {
      const change = changes.get(zona.idreg);
      return change ? { ...zona, ...change } : zona;
    });
    this.show({ ...this.now, zones });
  }

  /** New shapes; names stay inside theirs, unless they are moved along. */
  reshape(rings: ReadonlyMap<number, Rings>, moveLabelsBy?: Point): void {
    const changes = [...rings].flatMap(([key, shape]) => {
      const polygon = writeRings(shape);
      const label = readPoint(this.zone(key)?.labelPoint);
      if (!polygon) return [];
      const at = moveLabelsBy
        ? label && { lat: label.lat + moveLabelsBy.lat, lng: label.lng + moveLabelsBy.lng }
        : labelInside(label, shape);
      return [[key, { polygon, ...(at && at !== label && { labelPoint: writePoint(at) }) }] as const];
    });
    this.edit(new Map(changes));
  }

  /** Makes a step of what has changed since the last one, if anything has. */
  commit(): boolean {
    if (this.isStep()) return false;
    this.steps = [...this.steps.slice(0, this.at + 1), this.now];
    this.at++;
    return true;
  }

  /** Whether nothing has changed since the last step; then it is that one that shows. */
  private isStep(): boolean {
    const before = this.steps[this.at].zones;
    const { zones } = this.now;
    if (zones === before) return true;
    const isSame = zones.length === before.length && zones.every((zona, i) => isSameDrawing(zona, before[i]));
    if (isSame) this.now = { ...this.now, zones: before };
    return isSame;
  }

  revert(): void {
    this.show({ ...this.now, zones: this.steps[this.at].zones });
  }

  get canUndo(): boolean {
    return this.at > 0 || this.now.zones !== this.steps[this.at].zones;
  }
  get canRedo(): boolean {
    return this.at < this.steps.length - 1;
  }
  undo(): void {
    // What is still being typed can be brought back, too.
    this.commit();
    if (this.at > 0) this.goTo(this.at - 1);
  }
  redo(): void {
    if (this.canRedo) this.goTo(this.at + 1);
  }
  private goTo(step: number) {
    this.at = step;
    this.vertices.clear();
    this.show(this.steps[step]);
    this.keepThere();
  }

  /** From here there is no way back. */
  restart(): void {
    this.steps = [this.now];
    this.at = 0;
  }

  private show(step: Step): void {
    this.now = step;
    const rows = new Map(this.rows.map((row) => [row.idreg, row]));
    const shown = step.zones.map((zona) => {
      const row = rows.get(zona.idreg);
      return row ? Object.assign(row, zona) : { ...zona };
    });
    this.rows.splice(0, this.rows.length, ...shown);
  }

  // What is chosen

  select(active: readonly number[], primary = active.at(-1)): void {
    const chosen = { active, primary };
    this.now = { ...this.now, ...chosen };
    // Whoever comes back to this step finds them chosen.
    this.steps[this.at] = { ...this.steps[this.at], ...chosen };
    for (const key of active) this.revealed.add(key);
  }

  /** Chosen corners that are left when a zone or a shape has gone. */
  private keepThere(): void {
    const keys = new Set(this.zones.map(({ idreg }) => idreg));
    for (const key of this.revealed) if (!keys.has(key)) this.revealed.delete(key);
  }

  // From outside

  load(rows: readonly Zona[]): void {
    this.stored.clear();
    this.known.clear();
    this.vertices.clear();
    this.revealed.clear();
    for (const row of rows) this.stored.set(row.idreg, row);
    this.show({ zones: [...rows], active: [] });
    this.restart();
  }

  /** One's own saves are heard of like everybody's. */
  knows(row: Zona): boolean {
    const stored = this.stored.get(row.idreg);
    return !!stored && Object.entries(row).every(([name, value]) => stored[name as keyof Zona] === value);
  }

  /** Zones that only stand around: those that are here already stay as they are. */
  add(rows: readonly Zona[]): void {
    this.take(rows.filter(({ idreg }) => !this.stored.has(idreg)));
  }

  /**
   * What others have changed is no step of the user: it is put into each of them, under what was changed here. Answers
   * the zones with unsaved changes among them.
   */
  take(rows: readonly Zona[]): Zona[] {
    const theirs = new Map(rows.map((row) => [row.idreg, { ...this.stored.get(row.idreg), ...row }]));
    const before = new Map(this.stored);
    // One's own save is heard of, too.
    const touched = this.pending.filter(({ idreg }) => {
      const [row, known] = [theirs.get(idreg), before.get(idreg)];
      return row && known && !isSameDrawing(row, known);
    });
    const added = [...theirs.values()].filter(({ idreg }) => !before.has(idreg));
    for (const [key, row] of theirs) this.stored.set(key, row);
    /** Of each joined zone. */
    const overruled = new Map<Zona, JoinedShape['overruled']>();
    const join = (zona: Zona) => {
      const row = theirs.get(zona.idreg);
      return row ? merge(zona, before.get(zona.idreg), row, overruled) : zona;
    };
    this.rewrite(join, added, (zones) => {
      const corners = new Map(zones.flatMap((zona) => [...(overruled.get(zona) ?? [])]));
      if (!corners.size) return zones;
      return zones.map((zona) => (this.isEditable(zona) ? withCorners(zona, corners) : zona));
    });
    return touched;
  }

  /** Which lies above which, the back-end stores by itself: no step of the user either. */
  order(heights: ReadonlyMap<number, number | null | undefined>): void {
    const placed = (zona: Zona) =>
      heights.has(zona.idreg) ? { ...zona, zIndex: heights.get(zona.idreg) } : zona;
    for (const [key, zona] of this.stored) this.stored.set(key, placed(zona));
    this.rewrite(placed);
  }

  /** Others have deleted them. What was changed here isn't lost: it becomes a new zone. Answers those. */
  drop(keys: readonly number[]): Zona[] {
    const gone = new Set(keys);
    const touched = this.pending.filter(({ idreg }) => gone.has(idreg));
    for (const key of gone) this.stored.delete(key);
    this.rename(new Map(touched.map(({ idreg }) => [idreg, this.newKey()])));
    this.remove(keys);
    return touched;
  }

  remove(keys: readonly number[]): void {
    const gone = new Set(keys);
    for (const key of gone) this.stored.delete(key);
    this.rewrite((zona) => (gone.has(zona.idreg) ? undefined : zona));
    this.keepThere();
  }

  /** Writes into every step; zones that several of them share stay shared. */
  private rewrite(
    write: (zona: Zona) => Zona | undefined,
    added: readonly Zona[] = [],
    settle = (zones: readonly Zona[]) => zones,
  ): void {
    const written = new Map<Zona, Zona | undefined>();
    const lists = new Map<readonly Zona[], readonly Zona[]>();
    const rewritten = (step: Step): Step => {
      const known = lists.get(step.zones);
      const there = known
        ? []
        : step.zones.flatMap((zona) => {
            if (!written.has(zona)) written.set(zona, write(zona));
            return written.get(zona) ?? [];
          });
      const zones = known ?? settle([...there, ...added]);
      lists.set(step.zones, zones);
      const keys = new Set(zones.map(({ idreg }) => idreg));
      const active = step.active.filter((key) => keys.has(key));
      return { zones, active, primary: active.includes(step.primary!) ? step.primary : active.at(-1) };
    };
    this.steps = this.steps.map(rewritten);
    this.show(rewritten(this.now));
  }

  /** Gives zones other keys, wherever they are named. */
  private rename(keys: ReadonlyMap<number, number>): void {
    if (!keys.size) return;
    const keyOf = (key: number) => keys.get(key) ?? key;
    const written = new Map<Zona, Zona>();
    const named = (zona: Zona) => {
      if (!keys.has(zona.idreg)) return zona;
      if (!written.has(zona)) written.set(zona, { ...zona, idreg: keyOf(zona.idreg) });
      return written.get(zona)!;
    };
    const renamed = ({ zones, active, primary }: Step): Step => ({
      zones: zones.map(named),
      active: active.map(keyOf),
      primary: primary === undefined ? undefined : keyOf(primary),
    });
    this.steps = this.steps.map(renamed);
    for (const row of this.rows) row.idreg = keyOf(row.idreg);
    this.show(renamed(this.now));
    for (const [from, to] of keys) {
      if (this.revealed.delete(from)) this.revealed.add(to);
      for (const vertex of [...this.vertices]) {
        const [zone, ...place] = vertex.split(':');
        if (Number(zone) !== from) continue;
        this.vertices.delete(vertex);
        this.vertices.add([to, ...place].join(':'));
      }
    }
  }

  // New zones, and saving

  private newKey(): number {
    return FIRST_OWN_KEY + this.ownKeys++;
  }

  /** A rectangle in the middle of what one sees, chosen at once. */
  create({ north, south, east, west }: Box, idFlota: number | null, tipo = ZONA_CUSTOM): void {
    this.commit();
    const [high, wide] = [(north - south) * INSET, (east - west) * INSET];
    const [n, s, e, w] = [north - high, south + high, east - wide, west + wide];
    const corners = [
      { lat: n, lng: e },
      { lat: n, lng: w },
      { lat: s, lng: w },
      { lat: s, lng: e },
    ];
    const zona: Zona = {
      idreg: this.newKey(),
      idFlota,
      tipo,
      descripcion: '',
      polygon: writeRings([corners]),
      labelPoint: writePoint({ lat: (n + s) / 2, lng: (e + w) / 2 }),
      color: DEFAULT_ZONE_COLOR,
      activa: true,
    };
    this.show({ ...this.now, zones: [...this.now.zones, zona] });
    this.commit();
    this.select([zona.idreg]);
    this.vertices.clear();
  }

  /**
   * Takes back what the back-end has made of the sent zones, in the order in which they were sent. What was changed
   * meanwhile, and what it didn't answer, is still to be saved.
   */
  saved(sent: readonly Zona[], answer: readonly Zona[]): void {
    this.steps = [this.steps[this.at]];
    this.at = 0;
    const left = [...answer];
    const known = new Set(sent.filter(isStored).map(({ idreg }) => idreg));
    const keys = new Map<number, number>();
    const answered: Zona[] = [];
    for (const zona of sent) {
      const index = left.findIndex(({ idreg }) =>
        isStored(zona) ? idreg === zona.idreg : !known.has(idreg),
      );
      if (index < 0) continue;
      const [row] = left.splice(index, 1);
      answered.push({ ...zona, ...row });
      if (row.idreg !== zona.idreg) keys.set(zona.idreg, row.idreg);
      // What was changed since then is seen beside what was sent. One that has been taken back is there all the same.
      if (this.zone(zona.idreg)) this.stored.set(row.idreg, { ...zona, idreg: row.idreg });
      else this.stored.delete(row.idreg);
    }
    // It may have been heard of already, as somebody's new zone.
    const heard = new Set(keys.values());
    this.rewrite((zona) => (heard.has(zona.idreg) ? undefined : zona));
    this.rename(keys);
    this.take(answered);
    this.startFromStored();
  }

  /** The way back leads to what is stored, and no further. What is still being written is no step yet. */
  private startFromStored() {
    const { now } = this;
    const [step] = this.steps;
    this.now = { ...now, zones: step.zones };
    this.restart();
    if (this.pending.length) {
      const zones = step.zones.map((zona) => this.stored.get(zona.idreg) ?? zona);
      this.steps = [{ ...now, zones }];
      this.commit();
    }
    this.now = now;
    this.isStep();
  }

  // Taking corners away

  /** What becomes of the zones without the chosen corners; nothing when one would be left with too few. */
  withoutChosen(): { gone: Zona[]; left: ReadonlyMap<number, Rings> } | undefined {
    const gone: Zona[] = [];
    const left = new Map<number, Rings>();
    for (const zona of this.zones) {
      const { rings } = this.shapes.get(zona.idreg)!;
      const all = rings.flatMap((ring, path) => ring.map((_, vertex) => ({ path, vertex })));
      const chosen = all.filter((one) => this.vertices.has(vertexKey({ zone: zona.idreg, ...one })));
      if (!chosen.length || !this.isEditable(zona)) continue;
      if (chosen.length === all.length) gone.push(zona);
      else {
        const rest = withoutVertices(rings, chosen);
        if (!rest) return undefined;
        left.set(zona.idreg, rest);
      }
    }
    return { gone, left };
  }
}

/** What a new zone leaves free on each side of the map. */
const INSET = 0.2;
