/*
 * Turns presses on a Google map into edits of zones. `press` picks a gesture by the desk's mode,
 * and `Gestures` feeds it moves until the pointer is let go. Moves only show a preview through the
 * board; shapes and labels are written to the drawing at the end, inside `desk.run`. Each gesture
 * keeps the `MapView` taken at its press, which holds because the wheel is blocked meanwhile.
 * Space and the modifier keys come in through `holdSpace` and `changeBand`.
 */
import { readPoint, writePoint, type Point } from '../shared/rings';
import type { Zona } from '../zona.model';
import type { Board } from './board';
import type { ZoneDrawing } from './drawing';
import { type Grip, VertexDrag, ZonesDrag } from './drags';
import { type Gesture, Gestures } from './gestures';
import { MapView, type Place, toPlace } from './plane';
import { heldInside, vertexKey, verticesWithin, withoutVertices } from './vertices';

/** What the pointer does to zones; one thing at a time. */
export type Mode = 'move' | 'labels' | 'select' | 'remove';

/** The editor, as the tools see it. */
export interface Desk {
  readonly drawing: ZoneDrawing;
  readonly editable: boolean;
  /**
   * Without a mode corners can still be dragged, but zones and labels cannot.
   */
  readonly mode?: Mode;
  readonly magneticVertices: boolean;
  /** What was begun before is finished. */
  begin(): void;
  /** Nothing is held any more. */
  rest(): void;
  /** Does what the page has to hear of. */
  run(work: () => void): void;
  refresh(): void;
  publish(): void;
  /**
   * Called here right after each `drawing.reshape`.
   */
  finishShapes(): void;
  click(point: Point, isAdditive?: boolean): void;
  warn(message: string): unknown;
}

/** Pixels around a corner that still belong to it. */
const REACH = 12;

const HELD_BY_MAGNET =
  'No es pot eliminar el node perquè algun polígon imantat quedaria amb menys de tres nodes.';

/** Selecting, with what a key does to what is chosen already. */
type Band = 'replace' | 'add' | 'subtract';
/**
 * Alt or Meta wins over Shift, so Shift and Alt together subtract.
 */
const bandOf = ({ shiftKey, altKey, metaKey }: MouseEvent | KeyboardEvent): Band =>
  altKey || metaKey ? 'subtract' : shiftKey ? 'add' : 'replace';

/** What a pointer does on the map, by the mode that is on. Until it is let go, nothing of it is the page's affair. */
export class PointerTools {
  private readonly gestures: Gestures;
  private readonly drawing: ZoneDrawing;
  /** Held, it lets a pointer move the map. */
  spacePressed = false;
  /**
   * The cursor shown last, so that a stream of hover events sets map options only when it changes.
   */
  private cursor?: string;

  constructor(
    private readonly map: google.maps.Map,
    private readonly board: Board,
    private readonly desk: Desk,
    private readonly bandElement: HTMLElement,
  ) {
    this.drawing = desk.drawing;
    const ground = map.getDiv();
    this.gestures = new Gestures(ground, (event) => this.press(event));
    ground.addEventListener('pointermove', (event) => this.hover(event));
  }

  /** Something is held. */
  get isOn(): boolean {
    return this.gestures.isOn;
  }
  /**
   * Runs the gesture's `clear` and `desk.rest` but not its `end`, so the dragged shape is never
   * written.
   */
  cancel(): void {
    this.gestures.cancel();
  }
  end(): void {
    this.gestures.end();
  }

  showCursor(cursor?: string) {
    if (cursor === this.cursor) return;
    this.cursor = cursor;
    this.map.setOptions({ draggableCursor: cursor ?? null });
  }

  /**
   * Undefined until the map has a center and a zoom. It is measured anew on each call, so a
   * gesture must keep its own.
   */
  private get view(): MapView | undefined {
    const { map } = this;
    const [center, zoom] = [map.getCenter(), map.getZoom()];
    if (!center || zoom === undefined) return undefined;
    return new MapView(center.toJSON(), zoom, map.getDiv().getBoundingClientRect());
  }

  private hover(event: PointerEvent) {
    // With a button down, the map or something else is being dragged, and the cursor must not
    // change under it.
    if (event.buttons || this.gestures.isOn) return;
    const view = this.view;
    if (!view || this.desk.mode === 'select') return;
    const at = view.placeOf(event);
    const isOverActive = () => {
      const zona = this.board.zoneAt(view.pointAt(at));
      return !!zona && this.drawing.active.includes(zona.idreg);
    };
    // Asks what `press` would take, in the same modes, so that the cursor promises only what a
    // press then does. A change in one belongs in the other.
    const isTaken =
      this.desk.editable &&
      (this.desk.mode === 'move'
        ? isOverActive() || !!this.gripAt(at, view)
        : this.desk.mode === 'labels'
          ? !!this.labelAt(at, view)
          : !!this.gripAt(at, view));
    this.showCursor(isTaken ? (this.desk.mode === 'remove' ? 'pointer' : 'move') : undefined);
  }

  /**
   * Undefined leaves the event to the map, which then pans. The grip is tried before the zone,
   * since a corner of an active zone would otherwise drag the whole zone.
   */
  private press(event: PointerEvent): Gesture | undefined {
    const view = this.view;
    if (!view || !this.desk.editable || this.spacePressed) return undefined;
    const at = view.placeOf(event);
    if (this.desk.mode === 'select') return this.startVertexSelection(event, view);
    if (this.desk.mode === 'labels') {
      const zona = this.labelAt(at, view);
      return zona && this.dragLabel(zona, view);
    }
    const grip = this.gripAt(at, view);
    if (grip) return this.dragVertex(grip, view);
    const zona = this.desk.mode === 'move' && this.board.zoneAt(view.pointAt(at));
    return zona && this.drawing.active.includes(zona.idreg)
      ? this.dragZones(view, view.pointAt(at))
      : undefined;
  }

  /** The nearest corner within reach; a corner goes before the middle of an edge. */
  private gripAt(at: Place, view: MapView): Grip | undefined {
    // The 3 extra pixels are a handicap for middles of edges: a corner 10 pixels away beats a
    // middle at 8, which counts as 11. A middle is thus reached only within 9 pixels. At equal
    // distance the later grip wins.
    let [nearest, least]: [Grip | undefined, number] = [undefined, REACH];
    for (const grip of this.board.grips()) {
      const { x, y } = view.pixelOf(grip.at);
      const away = Math.hypot(x - at.x, y - at.y) + (grip.isNew ? 3 : 0);
      if (away <= least) [nearest, least] = [grip, away];
    }
    return nearest;
  }

  private labelAt(at: Place, view: MapView): Zona | undefined {
    return this.drawing.zones.find((zona) => {
      const { labelPosition, labelOptions } = this.board.overlayOf(zona) ?? {};
      // The third and fourth coords serve as the label's size, with its position as the center: 0,
      // 0, 60, 20 is hit up to 30 pixels sideways and 10 up or down.
      const [, , width, height] = labelOptions?.shape?.coords ?? [];
      if (!labelPosition || !width || !this.drawing.canEdit(zona.idreg) || !this.board.isVisible(zona))
        return false;
      const { x, y } = view.pixelOf(labelPosition);
      return Math.abs(x - at.x) <= width / 2 && Math.abs(y - at.y) <= height / 2;
    });
  }

  /** What every gesture begins and ends with. */
  private gesture(work: { move: Gesture['move']; end: Gesture['end']; clear?: () => void }): Gesture {
    this.desk.begin();
    const rest = () => {
      work.clear?.();
      this.desk.rest();
    };
    return {
      move: work.move,
      // `clear` runs twice here, before the work and again in `rest`, so it must bear repeating
      // and must leave alone what `end` still reads.
      end: (event, hasMoved) => {
        work.clear?.();
        this.desk.run(() => work.end(event, hasMoved));
        rest();
      },
      cancel: rest,
    };
  }

  private dragVertex(grip: Grip, view: MapView): Gesture {
    const { drawing, board } = this;
    const { magneticVertices: isMagnetic } = this.desk;
    const { shapes } = drawing;
    const drag = new VertexDrag(grip, {
      shapes,
      scale: view.scale,
      isMagnetic,
      isEditable: (key) => drawing.canEdit(key),
    });
    // Set up at the first move, not at the press: a mere click never gets there, and
    // `desk.refresh` runs once instead of at every move.
    let isShown = false;
    return this.gesture({
      move: (event) => {
        const pointer = view.pointAt(view.placeOf(event));
        if (!isShown) {
          isShown = true;
          board.held = vertexKey(grip);
          // The first of `moving` is the held corner itself; the others go along with it.
          const along = drag.moving.slice(1).map(({ zone }) => zone);
          board.along = new Set(along);
          // What changes is seen, whatever the map hides.
          for (const zone of along) drawing.revealed.add(zone);
          // Comes after the held corner and the revealed zones are set, so that the redraw can
          // take them into account.
          this.desk.refresh();
        }
        drag.moveTo(pointer);
        board.preview(drag.rings);
        board.guide(drag.magnet?.around(pointer) ?? [], view.scale);
      },
      // A drag moves the corner even in remove mode; only a click there removes it.
      end: (_, hasMoved) => {
        if (hasMoved) {
          drawing.reshape(drag.rings);
          this.desk.finishShapes();
        } else if (this.desk.mode === 'remove') this.removeVertex(drag);
      },
      clear: () => {
        board.held = undefined;
        board.along = new Set();
        board.guide([], 1);
      },
    });
  }

  /** Those of the neighbours that meet there go, too. */
  private removeVertex({ moving: [own, ...linked] }: VertexDrag) {
    const { shapes } = this.drawing;
    // Hands over all corners that one zone loses in a single call, so a zone listed twice gets the
    // same result twice and the map keeps one.
    const left = (zone: number) => {
      const gone = [own, ...linked].filter((one) => one.zone === zone);
      return withoutVertices(shapes.get(zone)!.rings, gone);
    };
    const rings = new Map([own, ...linked].map(({ zone }) => [zone, left(zone)]));
    // All or nothing: if any zone cannot spare its corner, none is reshaped. The held corner's own
    // zone refuses silently; a linked one gives the warning.
    if (!rings.get(own.zone)) return;
    if ([...rings.values()].some((ring) => !ring)) return void this.desk.warn(HELD_BY_MAGNET);
    this.drawing.reshape(rings as ReadonlyMap<number, NonNullable<ReturnType<typeof left>>>);
    this.desk.finishShapes();
  }

  private dragZones(view: MapView, from: Point): Gesture {
    const { drawing } = this;
    const drag = new ZonesDrag(
      drawing.active.map((key) => [key, drawing.shapes.get(key)!]),
      from,
    );
    return this.gesture({
      move: (event) => {
        drag.moveTo(view.pointAt(view.placeOf(event)));
        this.board.preview(drag.rings, drag.by);
      },
      end: (event, hasMoved) => {
        // `Gestures` swallows the browser's click after a gesture, so the click has to be passed
        // on from here, or pressing an active zone would never select.
        if (!hasMoved) return this.desk.click(from, event.shiftKey);
        drawing.reshape(drag.rings, drag.by);
        this.desk.finishShapes();
      },
    });
  }

  private dragLabel(zona: Zona, view: MapView): Gesture {
    const { rings } = this.drawing.shapes.get(zona.idreg)!;
    let at = readPoint(zona.labelPoint)!;
    return this.gesture({
      move: (event) => {
        // The last accepted place goes back in with each move, so every step starts from where the
        // label was held before.
        at = heldInside(view.pointAt(view.placeOf(event)), at, rings);
        this.board.previewLabel(zona.idreg, at);
      },
      end: (_, hasMoved) => {
        if (!hasMoved) return;
        this.drawing.edit(new Map([[zona.idreg, { labelPoint: writePoint(at) }]]));
        this.drawing.commit();
        this.desk.publish();
      },
    });
  }

  // Many corners at once

  private band?: { from: Place; to: Place; mode: Band; hadChosen: boolean };

  private startVertexSelection(event: PointerEvent, view: MapView): Gesture {
    const from = view.placeOf(event);
    const hadChosen = this.drawing.vertices.size > 0;
    // With no corners chosen there is nothing to add to or subtract from, so the keys are ignored:
    // Shift gives `replace` then, and `add` once a corner is chosen.
    this.band = { from, to: from, hadChosen, mode: hadChosen ? bandOf(event) : 'replace' };
    return this.gesture({
      move: (moved) => {
        this.band!.to = view.within(view.placeOf(moved));
        this.showBand();
      },
      end: (ended, hasMoved) => {
        if (hasMoved) this.chooseVertices(view);
        else {
          // A plain click drops the chosen corners; one with a modifier keeps them.
          if (this.band!.mode === 'replace') this.drawing.vertices.clear();
          this.desk.click(view.pointAt(view.placeOf(ended)));
        }
      },
      clear: () => {
        // What it took is still asked for while it ends.
        this.bandElement.hidden = true;
        this.showCursor('crosshair');
      },
    });
  }

  private showBand() {
    const { from, to, mode } = this.band!;
    const { bandElement: element } = this;
    element.hidden = false;
    element.className = `rubber-band ${mode}`;
    // Works in whichever direction the band is drawn: from 200, 50 to 120, 90 it lies at 120, 50
    // and measures 80 by 40.
    element.style.transform = `translate(${Math.min(from.x, to.x)}px, ${Math.min(from.y, to.y)}px)`;
    element.style.width = `${Math.abs(from.x - to.x)}px`;
    element.style.height = `${Math.abs(from.y - to.y)}px`;
    this.showCursor(mode === 'replace' ? 'crosshair' : badgeCursor(mode));
  }

  private chooseVertices(view: MapView) {
    const { drawing, band } = this;
    const { from, to, mode } = band!;
    // Corners of hidden or locked zones are left out, as nobody would see them being taken.
    const shapes = new Map(
      drawing.zones
        .filter((zona) => this.drawing.canEdit(zona.idreg) && this.board.isVisible(zona))
        .map(({ idreg }) => [idreg, drawing.shapes.get(idreg)!]),
    );
    // Both ends become places on the flat world, where the band is still an upright rectangle.
    const corner = (place: Place) => toPlace(view.pointAt(place));
    const found = verticesWithin(shapes, corner(from), corner(to));
    if (mode === 'replace') drawing.vertices.clear();
    for (const vertex of found) drawing.vertices[mode === 'subtract' ? 'delete' : 'add'](vertexKey(vertex));
    // Zones only join, even when subtracting: with 4 and 7 active and corners found in 7 and 9,
    // the result is 4, 7, 9.
    const active = [...new Set([...drawing.active, ...found.map(({ zone }) => zone)])];
    drawing.select(active, drawing.primary?.idreg ?? found[0]?.zone);
    this.desk.publish();
  }

  /** While it is held, a pointer moves the map. */
  holdSpace(isHeld: boolean) {
    // Only later presses are affected; a gesture already running goes on.
    this.spacePressed = isHeld;
    this.showCursor(this.desk.mode === 'select' && !isHeld ? 'crosshair' : undefined);
  }

  /** Keys change what a rubber band does while it is drawn. */
  changeBand(event: KeyboardEvent): boolean {
    const { band } = this;
    const isModifier = ['Shift', 'Alt', 'Meta'].includes(event.key);
    if (!this.gestures.isOn || !band?.hadChosen || !isModifier) return false;
    event.preventDefault();
    // Reads the modifiers still down: letting go of Alt while Shift is held turns `subtract` into
    // `add`.
    band.mode = bandOf(event);
    this.showBand();
    return true;
  }
}

/** A cross with a plus or a minus beside it. */
function badgeCursor(mode: 'add' | 'subtract'): string {
  const [color, sign] = mode === 'add' ? ['2e7d32', 'M19 24h10M24 19v10'] : ['c62828', 'M19 24h10'];
  // The `#` of the color is written `%23`, since a bare one would cut the data URL short. The long
  // cross meets at 10, 10, which is also the hotspot.
  const svg = `<svg xmlns='http://www.w3.org/2000/svg' width='32' height='32' fill='none' stroke='%23${color}' stroke-width='2'><path d='M10 1v18M1 10h18'/><path d='${sign}'/></svg>`;
  return `url("data:image/svg+xml,${svg}") 10 10, crosshair`;
}
