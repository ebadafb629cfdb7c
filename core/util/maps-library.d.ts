/**
 * The part of the maps library that the console may use, as its documentation has it. The library itself and the one
 * in `maps/`, which takes its place without a key, both answer to it: what isn't declared here can't be used.
 */
declare namespace google.maps {
  // Values

  interface LatLngLiteral {
    lat: number;
    lng: number;
  }
  // The coordinates are read by calling `lat()` and `lng()`, whereas a literal has them as plain
  // numbers. A literal isn't an instance of this class either, so `mapObjectType` doesn't know it
  // and the clone hook answers undefined for it.
  class LatLng {
    /**
     * Without `noClampNoWrap`, latitudes are held within -90 to 90 and longitudes are brought
     * round into -180 to 180: 190 becomes -170. The second argument may be missing because the
     * first can carry both numbers.
     */
    constructor(lat: number | LatLngLiteral | LatLng, lng?: number, noClampNoWrap?: boolean);
    equals(other: LatLng | null): boolean;
    lat(): number;
    lng(): number;
    toJSON(): LatLngLiteral;
    toString(): string;
    toUrlValue(precision?: number): string;
  }

  interface LatLngBoundsLiteral {
    east: number;
    north: number;
    south: number;
    /**
     * West may be greater than east: 170 with -170 is a box of 20 degrees across the 180th
     * meridian, so a plain test of west <= lng <= east goes wrong there.
     */
    west: number;
  }
  class LatLngBounds {
    /**
     * The south-west corner comes first, the order in which `copyMapValue` hands them over. With
     * no corners the bounds are empty, a starting point for `extend`.
     */
    constructor(sw?: LatLng | LatLngLiteral | null, ne?: LatLng | LatLngLiteral | null);
    contains(point: LatLng | LatLngLiteral): boolean;
    equals(other: LatLngBounds | LatLngBoundsLiteral | null): boolean;
    /**
     * Changes these bounds and returns them, as `union` does; copy first where the old box is
     * still needed.
     */
    extend(point: LatLng | LatLngLiteral): LatLngBounds;
    getCenter(): LatLng;
    getNorthEast(): LatLng;
    getSouthWest(): LatLng;
    intersects(other: LatLngBounds | LatLngBoundsLiteral): boolean;
    isEmpty(): boolean;
    toJSON(): LatLngBoundsLiteral;
    toSpan(): LatLng;
    toString(): string;
    union(other: LatLngBounds | LatLngBoundsLiteral): LatLngBounds;
  }

  class Point {
    constructor(x: number, y: number);
    x: number;
    y: number;
    equals(other: Point | null): boolean;
    toString(): string;
  }

  class Size {
    constructor(width: number, height: number, widthUnit?: string, heightUnit?: string);
    width: number;
    height: number;
    equals(other: Size | null): boolean;
    toString(): string;
  }

  // Objects with properties that others can follow

  interface MapsEventListener {
    remove(): void;
  }

  class MVCObject {
    /**
     * The type `never[]` lets a handler declare whatever parameters its event brings; the compiler
     * doesn't check them against `eventName`.
     */
    addListener(eventName: string, handler: (...args: never[]) => void): MapsEventListener;
    bindTo(key: string, target: MVCObject, targetKey?: string | null, noNotify?: boolean): void;
    get(key: string): unknown;
    notify(key: string): void;
    set(key: string, value: unknown): void;
    setValues(values?: object | null): void;
    unbind(key: string): void;
    unbindAll(): void;
  }

  // Its own methods raise insert_at, remove_at and set_at, which lines and polygons follow to
  // redraw themselves.
  class MVCArray<T = unknown> extends MVCObject {
    constructor(array?: T[]);
    clear(): void;
    forEach(callback: (element: T, index: number) => void): void;
    /**
     * The array underneath and no copy: a change made directly in it raises no event. Use `setAt`,
     * `insertAt` or `removeAt` where something listens.
     */
    getArray(): T[];
    getAt(index: number): T;
    getLength(): number;
    insertAt(index: number, element: T): void;
    pop(): T;
    push(element: T): number;
    removeAt(index: number): T;
    setAt(index: number, element: T): void;
  }

  namespace event {
    function addListener(
      instance: object,
      eventName: string,
      handler: (...args: never[]) => void,
    ): MapsEventListener;
    function addListenerOnce(
      instance: object,
      eventName: string,
      handler: (...args: never[]) => void,
    ): MapsEventListener;
    // Takes away the listeners of other code as well, whatever their event; a component that
    // shares the instance had better remove its own one by one.
    function clearInstanceListeners(instance: object): void;
    function clearListeners(instance: object, eventName: string): void;
    function removeListener(listener: MapsEventListener): void;
    function trigger(instance: object, eventName: string, ...args: unknown[]): void;
  }

  // The map

  enum MapTypeId {
    /**
     * The enums here are declarations without a value of their own: at run time `MapTypeId` is
     * read from the loaded library, so code that names a member before loading fails.
     */
    HYBRID = 'hybrid',
    ROADMAP = 'roadmap',
    SATELLITE = 'satellite',
    TERRAIN = 'terrain',
  }

  interface MapTypeStyle {
    elementType?: string | null;
    featureType?: string | null;
    stylers: object[];
  }

  interface Padding {
    bottom?: number;
    left?: number;
    right?: number;
    top?: number;
  }

  interface MapOptions {
    backgroundColor?: string | null;
    center?: LatLng | LatLngLiteral | null;
    clickableIcons?: boolean | null;
    disableDefaultUI?: boolean | null;
    disableDoubleClickZoom?: boolean | null;
    draggableCursor?: string | null;
    draggingCursor?: string | null;
    gestureHandling?: string | null;
    keyboardShortcuts?: boolean | null;
    mapTypeId?: string | null;
    maxZoom?: number | null;
    minZoom?: number | null;
    styles?: MapTypeStyle[] | null;
    zoom?: number | null;
  }

  class Map extends MVCObject {
    constructor(mapDiv: HTMLElement, options?: MapOptions);
    /**
     * Picks the zoom and the center so that the whole box shows, replacing what `setZoom` and
     * `setCenter` had set. A number as padding counts for all four sides.
     */
    fitBounds(bounds: LatLngBounds | LatLngBoundsLiteral, padding?: number | Padding): void;
    /**
     * Undefined while the map isn't ready or still lacks a center or a zoom; wait for an event
     * such as idle before relying on it.
     */
    getBounds(): LatLngBounds | undefined;
    getCenter(): LatLng | undefined;
    getDiv(): HTMLElement;
    getMapTypeId(): string | undefined;
    getProjection(): Projection | undefined;
    getZoom(): number | undefined;
    panBy(x: number, y: number): void;
    panTo(latLng: LatLng | LatLngLiteral): void;
    setCenter(latLng: LatLng | LatLngLiteral): void;
    setMapTypeId(mapTypeId: string): void;
    setOptions(options: MapOptions | null): void;
    setZoom(zoom: number): void;
  }

  interface Projection {
    /**
     * World points don't depend on the zoom: the usual projection fits the world in 256 by 256,
     * and multiplying by 2 ** zoom gives pixels. The middle, 128, lies at pixel 1024 at zoom 3.
     */
    fromLatLngToPoint(latLng: LatLng | LatLngLiteral, point?: Point): Point | null;
    fromPointToLatLng(pixel: Point, noClampNoWrap?: boolean): LatLng | null;
  }

  interface MapMouseEvent {
    domEvent: MouseEvent | TouchEvent | PointerEvent | KeyboardEvent | Event;
    latLng: LatLng | null;
    stop(): void;
  }
  /** A click on a place that is drawn on the map. */
  interface IconMouseEvent extends MapMouseEvent {
    /**
     * Calling `stop()` on such a click keeps the map from opening its own info window for the
     * place.
     */
    placeId: string | null;
  }
  interface PolyMouseEvent extends MapMouseEvent {
    /**
     * These are indexes from 0, present when the click hit that part of an editable shape, so
     * compare with undefined: the first edge is 0.
     */
    edge?: number;
    path?: number;
    vertex?: number;
  }

  // What lies on it

  interface Icon {
    anchor?: Point | null;
    labelOrigin?: Point | null;
    origin?: Point | null;
    scaledSize?: Size | null;
    /**
     * Together with `origin` this cuts one picture out of a sheet: origin (0, 32) and size 32 by
     * 32 show the second of a column.
     */
    size?: Size | null;
    url: string;
  }
  enum SymbolPath {
    BACKWARD_CLOSED_ARROW = 3,
    BACKWARD_OPEN_ARROW = 4,
    /**
     * The members are ordered by name and not by number. This one is 0 and thus falsy, so a path
     * must be compared with undefined.
     */
    CIRCLE = 0,
    FORWARD_CLOSED_ARROW = 1,
    FORWARD_OPEN_ARROW = 2,
  }
  interface Symbol {
    anchor?: Point | null;
    fillColor?: string | null;
    fillOpacity?: number | null;
    labelOrigin?: Point | null;
    path: SymbolPath | string;
    rotation?: number | null;
    scale?: number | null;
    strokeColor?: string | null;
    strokeOpacity?: number | null;
    strokeWeight?: number | null;
  }
  interface MarkerLabel {
    className?: string;
    color?: string;
    fontFamily?: string;
    fontSize?: string;
    fontWeight?: string;
    text: string;
  }
  interface MarkerShape {
    coords: number[];
    type: string;
  }
  interface MarkerOptions {
    anchorPoint?: Point | null;
    clickable?: boolean | null;
    crossOnDrag?: boolean | null;
    cursor?: string | null;
    draggable?: boolean | null;
    icon?: string | Icon | Symbol | null;
    label?: string | MarkerLabel | null;
    map?: Map | null;
    opacity?: number | null;
    optimized?: boolean | null;
    position?: LatLng | LatLngLiteral | null;
    shape?: MarkerShape | null;
    title?: string | null;
    visible?: boolean | null;
    zIndex?: number | null;
  }
  class Marker extends MVCObject {
    constructor(options?: MarkerOptions);
    getClickable(): boolean;
    getCursor(): string | null | undefined;
    getDraggable(): boolean;
    getIcon(): string | Icon | Symbol | null | undefined;
    getLabel(): MarkerLabel | string | null | undefined;
    getMap(): Map | null | undefined;
    getOpacity(): number | null | undefined;
    getPosition(): LatLng | null | undefined;
    getShape(): MarkerShape | null | undefined;
    getTitle(): string | null | undefined;
    getVisible(): boolean;
    getZIndex(): number | null | undefined;
    setClickable(flag: boolean): void;
    setCursor(cursor?: string | null): void;
    setDraggable(flag: boolean | null): void;
    setIcon(icon?: string | Icon | Symbol | null): void;
    setLabel(label?: string | MarkerLabel | null): void;
    /**
     * Null takes the marker off the map but keeps the object and its listeners, so it can be put
     * back.
     */
    setMap(map: Map | null): void;
    setOpacity(opacity?: number | null): void;
    setOptions(options: MarkerOptions): void;
    setPosition(latLng?: LatLng | LatLngLiteral | null): void;
    setShape(shape?: MarkerShape | null): void;
    setTitle(title?: string | null): void;
    setVisible(visible: boolean): void;
    setZIndex(zIndex?: number | null): void;
  }

  interface IconSequence {
    fixedRotation?: boolean;
    icon?: Symbol;
    offset?: string;
    repeat?: string;
  }
  interface PolylineOptions {
    clickable?: boolean | null;
    draggable?: boolean | null;
    editable?: boolean | null;
    icons?: IconSequence[] | null;
    map?: Map | null;
    /**
     * An `MVCArray` stays connected, so pushing a point onto it lengthens the line; a plain array
     * is read once, and later changes to it do nothing.
     */
    path?: MVCArray<LatLng> | (LatLng | LatLngLiteral)[] | null;
    strokeColor?: string | null;
    strokeOpacity?: number | null;
    strokeWeight?: number | null;
    visible?: boolean | null;
    zIndex?: number | null;
  }
  class Polyline extends MVCObject {
    constructor(options?: PolylineOptions | null);
    getDraggable(): boolean;
    getEditable(): boolean;
    getMap(): Map | null;
    getPath(): MVCArray<LatLng>;
    getVisible(): boolean;
    setDraggable(draggable: boolean): void;
    setEditable(editable: boolean): void;
    setMap(map: Map | null): void;
    setOptions(options: PolylineOptions | null): void;
    setPath(path: MVCArray<LatLng> | (LatLng | LatLngLiteral)[]): void;
    setVisible(visible: boolean): void;
  }

  // A single list is one outline, a list of lists several; a ring inside another leaves a hole
  // when it runs the opposite way round. The last point is joined to the first by itself.
  type PolygonPaths =
    MVCArray<MVCArray<LatLng>> | MVCArray<LatLng> | (LatLng | LatLngLiteral)[][] | (LatLng | LatLngLiteral)[];
  interface PolygonOptions {
    clickable?: boolean | null;
    draggable?: boolean | null;
    editable?: boolean | null;
    fillColor?: string | null;
    fillOpacity?: number | null;
    map?: Map | null;
    paths?: PolygonPaths | null;
    strokeColor?: string | null;
    strokeOpacity?: number | null;
    strokeWeight?: number | null;
    visible?: boolean | null;
    zIndex?: number | null;
  }
  class Polygon extends MVCObject {
    constructor(options?: PolygonOptions | null);
    getDraggable(): boolean;
    getEditable(): boolean;
    getMap(): Map | null;
    getPath(): MVCArray<LatLng>;
    getPaths(): MVCArray<MVCArray<LatLng>>;
    getVisible(): boolean;
    setDraggable(draggable: boolean): void;
    setEditable(editable: boolean): void;
    setMap(map: Map | null): void;
    setOptions(options: PolygonOptions | null): void;
    setPath(path: MVCArray<LatLng> | (LatLng | LatLngLiteral)[]): void;
    setPaths(paths: PolygonPaths): void;
    setVisible(visible: boolean): void;
  }

  interface InfoWindowOptions {
    ariaLabel?: string | null;
    /**
     * A string is read as HTML, so plain text with an ampersand or angle brackets must be escaped
     * first; an element is shown as it is.
     */
    content?: string | Element | Text | null;
    disableAutoPan?: boolean | null;
    headerContent?: string | Element | Text | null;
    headerDisabled?: boolean | null;
    maxWidth?: number | null;
    minWidth?: number | null;
    pixelOffset?: Size | null;
    position?: LatLng | LatLngLiteral | null;
    zIndex?: number | null;
  }
  interface InfoWindowOpenOptions {
    anchor?: MVCObject | null;
    map?: Map | null;
    shouldFocus?: boolean | null;
  }
  class InfoWindow extends MVCObject {
    constructor(options?: InfoWindowOptions | null);
    close(): void;
    focus(): void;
    getContent(): string | Element | Text | null | undefined;
    getPosition(): LatLng | null | undefined;
    getZIndex(): number;
    open(options?: InfoWindowOpenOptions | Map | null, anchor?: MVCObject | null): void;
    setContent(content?: string | Element | Text | null): void;
    setOptions(options?: InfoWindowOptions | null): void;
    setPosition(position?: LatLng | LatLngLiteral | null): void;
    setZIndex(zIndex: number): void;
  }

  // Routes

  enum TravelMode {
    BICYCLING = 'BICYCLING',
    DRIVING = 'DRIVING',
    TRANSIT = 'TRANSIT',
    WALKING = 'WALKING',
  }
  enum UnitSystem {
    /**
     * 0 is a real choice here, so test for undefined. Without a unit system the texts follow the
     * country of the origin.
     */
    IMPERIAL = 0,
    METRIC = 1,
  }
  enum TrafficModel {
    BEST_GUESS = 'bestguess',
    OPTIMISTIC = 'optimistic',
    PESSIMISTIC = 'pessimistic',
  }
  enum DirectionsStatus {
    INVALID_REQUEST = 'INVALID_REQUEST',
    MAX_WAYPOINTS_EXCEEDED = 'MAX_WAYPOINTS_EXCEEDED',
    /**
     * A place couldn't be located, whereas `ZERO_RESULTS` means that the places are known but no
     * route joins them. `OVER_QUERY_LIMIT` may pass with waiting, `INVALID_REQUEST` won't.
     */
    NOT_FOUND = 'NOT_FOUND',
    OK = 'OK',
    OVER_QUERY_LIMIT = 'OVER_QUERY_LIMIT',
    REQUEST_DENIED = 'REQUEST_DENIED',
    UNKNOWN_ERROR = 'UNKNOWN_ERROR',
    ZERO_RESULTS = 'ZERO_RESULTS',
  }

  interface Place {
    location?: LatLng | LatLngLiteral | null;
    placeId?: string;
    query?: string;
  }
  interface DirectionsWaypoint {
    location?: string | LatLng | LatLngLiteral | Place;
    /**
     * Counts as true when left out: a stop ends one leg and begins the next, so two stops make
     * three legs. False bends the route through the point within a leg.
     */
    stopover?: boolean;
  }
  interface DrivingOptions {
    departureTime: Date;
    trafficModel?: TrafficModel;
  }
  interface DirectionsRequest {
    avoidFerries?: boolean;
    avoidHighways?: boolean;
    avoidTolls?: boolean;
    destination: string | LatLng | LatLngLiteral | Place;
    drivingOptions?: DrivingOptions;
    language?: string | null;
    /**
     * Allows the stops to be reordered, which works for stopovers only; `waypoint_order` in the
     * answer tells the order chosen.
     */
    optimizeWaypoints?: boolean;
    origin: string | LatLng | LatLngLiteral | Place;
    provideRouteAlternatives?: boolean;
    region?: string | null;
    travelMode: TravelMode;
    unitSystem?: UnitSystem;
    waypoints?: DirectionsWaypoint[];
  }

  interface Distance {
    text: string;
    /**
     * Metres whatever `unitSystem` says, which affects the text alone; calculate with this and
     * show the other.
     */
    value: number;
  }
  interface Duration {
    text: string;
    /**
     * Seconds, so 5400 is an hour and a half; the text is rounded for reading.
     */
    value: number;
  }
  interface Time {
    text: string;
    time_zone: string;
    value: Date;
  }
  interface DirectionsPolyline {
    points: string;
  }
  interface DirectionsStep {
    distance?: Distance;
    duration?: Duration;
    end_location: LatLng;
    instructions: string;
    maneuver: string;
    path?: LatLng[];
    polyline?: DirectionsPolyline;
    start_location: LatLng;
    travel_mode: TravelMode;
  }
  interface DirectionsLeg {
    arrival_time?: Time;
    departure_time?: Time;
    distance?: Distance;
    duration?: Duration;
    duration_in_traffic?: Duration;
    end_address: string;
    end_location: LatLng;
    start_address: string;
    start_location: LatLng;
    steps: DirectionsStep[];
    traffic_speed_entry: unknown[];
    via_waypoints: LatLng[];
  }
  interface DirectionsRoute {
    bounds: LatLngBounds;
    copyrights: string;
    fare?: unknown;
    legs: DirectionsLeg[];
    overview_path: LatLng[];
    overview_polyline: string;
    summary: string;
    warnings: string[];
    /**
     * Positions from 0 in the waypoints of the request: [2, 0, 1] visits the third one first, then
     * the first and the second.
     */
    waypoint_order: number[];
  }
  interface DirectionsResult {
    request?: DirectionsRequest;
    routes: DirectionsRoute[];
  }
  class DirectionsService {
    constructor();
    /**
     * On failure the callback gets a null result and the status that tells why, while the promise
     * is rejected; whoever uses the promise has to catch that.
     */
    route(
      request: DirectionsRequest,
      callback?: (result: DirectionsResult | null, status: DirectionsStatus) => void,
    ): Promise<DirectionsResult>;
  }

  interface DirectionsRendererOptions {
    directions?: DirectionsResult | null;
    map?: Map | null;
    polylineOptions?: PolylineOptions | null;
    preserveViewport?: boolean | null;
    routeIndex?: number | null;
    suppressMarkers?: boolean | null;
  }
  class DirectionsRenderer extends MVCObject {
    constructor(options?: DirectionsRendererOptions | null);
    getDirections(): DirectionsResult | null;
    getMap(): Map | null;
    setDirections(directions: DirectionsResult | null): void;
    setMap(map: Map | null): void;
    setOptions(options: DirectionsRendererOptions | null): void;
  }

  // The library "geometry"

  namespace geometry {
    namespace encoding {
      // Encoded text keeps five decimals, about a metre, so encoding and decoding a path may shift
      // its points slightly.
      function decodePath(encodedPath: string): LatLng[];
      function encodePath(path: (LatLng | LatLngLiteral)[] | MVCArray<LatLng>): string;
    }
    namespace poly {
      function containsLocation(point: LatLng | LatLngLiteral, polygon: Polygon): boolean;
    }
    namespace spherical {
      // The answer is in metres, or in the unit of `radius` when that is given, along the surface
      // of a sphere and not along roads.
      function computeDistanceBetween(
        from: LatLng | LatLngLiteral,
        to: LatLng | LatLngLiteral,
        radius?: number,
      ): number;
    }
  }
}
