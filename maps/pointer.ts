/*
 * Turns the browser events of an OpenLayers map into events on the topmost item under the pointer,
 * or on the map where nothing is met. A press remembers what it met and may grab it; drags then
 * move the grabbed item or count as panning, and the release ends both. Hovering keeps its own
 * record of the item under the pointer. What handleEvent returns decides whether the interactions
 * after this one get the event too: false keeps it from them, so a held item moves while the map
 * stays.
 */
import type MapBrowserEvent from 'ol/MapBrowserEvent';
import Interaction from 'ol/interaction/Interaction';
import type { MapsMap } from './map';
import { Marker } from './marker';
import { event, isHeard } from './mvc';
import type { Drawn, Met } from './scene';
import { literal, Point, toLatLng } from './values';

interface Grab {
  met: Met;
  /** From the pointer to the point that is held. */
  offset: google.maps.LatLngLiteral;
  /**
   * Shapes move by the difference from here, so it advances with each drag.
   */
  last: google.maps.LatLngLiteral;
  /**
   * False until the first drag, so a press without movement ends without "dragend".
   */
  moved: boolean;
}

const minus = (a: google.maps.LatLngLiteral, b: google.maps.LatLngLiteral) => ({
  lat: a.lat - b.lat,
  lng: a.lng - b.lng,
});

/** The pointer's way from the page to what lies on the map; what nobody there takes moves the map. */
export class Pointer extends Interaction {
  private over?: Drawn;
  private pressed?: Met;
  private grab?: Grab;
  /**
   * Set by the first drag with nothing held, so "dragstart" fires once for each pan.
   */
  private panning = false;

  constructor(private readonly map: MapsMap) {
    super();
  }

  override handleEvent(browserEvent: MapBrowserEvent): boolean {
    const { type, originalEvent: domEvent, pixel } = browserEvent;
    const at = new Point(pixel[0], pixel[1]);
    switch (type) {
      case 'pointermove':
        this.hover(at, domEvent);
        return true;
      case 'pointerdown':
        return this.press(at, domEvent as PointerEvent);
      case 'pointerdrag':
        return this.drag(at, domEvent);
      case 'pointerup':
        return this.release(at, domEvent);
      case 'click':
      case 'dblclick':
        return this.click(type, at, domEvent);
      default:
        return true;
    }
  }

  /**
   * False comes back only if a listener called stop. The position and the event object are made
   * only when somebody listens.
   */
  private tell(target: object, name: string, at: Point, domEvent: Event, more?: object): boolean {
    if (!isHeard(target, name)) return true;
    let goesOn = true;
    const stop = () => (goesOn = false);
    event.trigger(target, name, { latLng: this.map.latLngAt(at), domEvent, stop, ...more });
    return goesOn;
  }

  private hover(at: Point, domEvent: Event): void {
    const met = this.map.scene.meet(at);
    // Items are compared, not their parts: going from one handle to another of the same shape is
    // no change. The old item hears "mouseout" before the new one hears "mouseover".
    if (met?.item !== this.over) {
      const before = this.over;
      this.over = met?.item;
      if (before) this.tell(before, 'mouseout', at, domEvent);
      if (met) this.tell(met.item, 'mouseover', at, domEvent);
      this.map.viewport.title = (met?.item instanceof Marker && met.item.getTitle()) || '';
    }
    this.tell(met?.item ?? this.map, 'mousemove', at, domEvent, partOf(met));
    const own = met?.item instanceof Marker ? met.item.getCursor() : undefined;
    this.map.showCursor(met ? (own ?? 'pointer') : this.map.placeAt(at) ? 'pointer' : undefined);
  }

  /** The pointer has left the map. */
  leave(domEvent: Event): void {
    if (this.over) this.tell(this.over, 'mouseout', new Point(0, 0), domEvent);
    // Coming back to the same item then counts as a new "mouseover".
    this.over = undefined;
    this.tell(this.map, 'mouseout', new Point(0, 0), domEvent);
  }

  private press(at: Point, domEvent: PointerEvent): boolean {
    const met = this.map.scene.meet(at);
    this.pressed = met;
    this.grab = undefined;
    if (!met) {
      this.tell(this.map, 'mousedown', at, domEvent);
      return true;
    }
    const ring =
      met.item instanceof Marker || met.vertex === undefined ? undefined : met.item.pathAt(met.path!);
    // The point itself is remembered, since its index may shift while "mousedown" is handled. If
    // point 3 is pressed and a listener removes point 0, the pressed one is found again at 2.
    const point = ring?.getAt(met.vertex!);
    this.tell(met.item, 'mousedown', at, domEvent, partOf(met));
    // Whoever heard of it may have taken other points away.
    const vertex = point ? ring!.getArray().indexOf(point) : -1;
    if (vertex >= 0) met.vertex = vertex;
    const isHandle = met.vertex !== undefined || met.edge !== undefined;
    // Handles can be held even if the shape as a whole is not draggable. Another button than the
    // main one grabs nothing, and the event goes on.
    if (domEvent.button || !(isHandle || met.item.getDraggable())) return true;
    const here = literal(this.map.latLngAt(at));
    // A marker keeps its distance from the pointer instead of jumping to it: at latitude 10,
    // pressed at 10.2, the offset is -0.2, and a pointer at 11.2 puts it at 11.
    const held = met.item instanceof Marker ? met.item.getPosition() : undefined;
    this.grab = {
      met,
      last: here,
      moved: false,
      offset: held ? minus(literal(held), here) : { lat: 0, lng: 0 },
    };
    return false;
  }

  private drag(at: Point, domEvent: Event): boolean {
    const { grab, map } = this;
    if (!grab) {
      if (!this.panning) event.trigger(map, 'dragstart');
      this.panning = true;
      map.showCursor('panning');
      event.trigger(map, 'drag');
      return true;
    }
    const { met, offset } = grab;
    const { item, path } = met;
    const here = literal(map.latLngAt(at));
    // This comes before the first change of position. Handles have a path and fire no drag events,
    // only "mousemove" with their part.
    if (!grab.moved && met.path === undefined) this.tell(item, 'dragstart', at, domEvent);
    if (item instanceof Marker) {
      item.setPosition({ lat: here.lat + offset.lat, lng: here.lng + offset.lng });
    } else if (path === undefined) {
      const { lat, lng } = minus(here, grab.last);
      item.shift(lat, lng);
    } else {
      // Edge 1 lies between points 1 and 2, so the new point gets index 2 and the later ones move
      // up. On the closing edge of a triangle, edge 2, it gets index 3 and is appended.
      if (met.edge !== undefined) {
        // A new point comes out of the edge and is held from then on.
        met.vertex = met.edge + 1;
        // Were the edge kept, every further drag would insert another point.
        met.edge = undefined;
        item.pathAt(path).insertAt(met.vertex, toLatLng(here));
      } else item.pathAt(path).setAt(met.vertex!, toLatLng(here));
    }
    grab.moved = true;
    grab.last = here;
    this.tell(item, 'mousemove', at, domEvent, partOf(met));
    if (path === undefined) this.tell(item, 'drag', at, domEvent);
    return false;
  }

  private release(at: Point, domEvent: Event): boolean {
    const { grab, pressed, panning } = this;
    this.grab = this.pressed = undefined;
    this.panning = false;
    // This is the same object that a drag updates, so after an edge was drawn out "mouseup"
    // reports the new vertex.
    if (pressed) this.tell(pressed.item, 'mouseup', at, domEvent, partOf(pressed));
    else this.tell(this.map, 'mouseup', at, domEvent);
    if (grab?.moved && grab.met.path === undefined) this.tell(grab.met.item, 'dragend', at, domEvent);
    if (panning) {
      event.trigger(this.map, 'dragend');
      this.map.showCursor();
    }
    return true;
  }

  private click(type: string, at: Point, domEvent: Event): boolean {
    const met = this.map.scene.meet(at);
    if (met) {
      this.tell(met.item, type, at, domEvent, partOf(met));
      // The map does not hear of a click that an item took, whether anybody listens to the item or
      // not.
      return false;
    }
    const placeId = type === 'click' ? this.map.placeAt(at) : undefined;
    // A listener that calls stop makes this false, which keeps the click from the interactions
    // that follow.
    return this.tell(this.map, type, at, domEvent, placeId ? { placeId } : undefined);
  }
}

/**
 * Path 0 is a path too, hence the comparison with undefined. For a whole item nothing is added to
 * the event.
 */
const partOf = (met?: Met) =>
  met && met.path !== undefined ? { path: met.path, vertex: met.vertex, edge: met.edge } : undefined;
