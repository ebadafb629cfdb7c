/*
 * Shows content in a box of page elements that lies in a map's pane and follows a point. Opening
 * settles the map and the anchor, removes what an earlier opening left, builds the elements,
 * listens to whatever can shift them, and only then measures and pans. The element field is also
 * the sign that the window is open, which closing relies on.
 */
import type { MapsMap } from './map';
import { Marker } from './marker';
import { event, withProperties } from './mvc';
import { toLatLng } from './values';

type Options = google.maps.InfoWindowOptions;

/** Pixels between a window and the map's edge. */
const EDGE = 12;

const part = (name: string) =>
  Object.assign(document.createElement('div'), { className: `gm-style-iw-${name}` });

/** A text is markup here, as the library's documentation says; whoever shows names hands in an element. */
function fill(element: HTMLElement, content: Options['content']): void {
  // An element is moved in, not copied, so it leaves the place where it stood; missing content
  // empties the target.
  if (typeof content === 'string') element.innerHTML = content;
  else element.replaceChildren(...(content ? [content] : []));
}

export class InfoWindow extends withProperties<Omit<google.maps.InfoWindow, 'open' | 'close' | 'focus'>>(
  'content',
  'position',
  'zIndex',
) {
  private element?: HTMLElement;
  private listeners: google.maps.MapsEventListener[] = [];

  constructor(options?: Options | null) {
    super();
    this.setValues(options);
  }

  open(
    options?: google.maps.InfoWindowOpenOptions | google.maps.Map | null,
    anchorOf?: google.maps.MVCObject | null,
  ): void {
    // The form with two arguments is brought into the shape of the one with options; a map is told
    // from options by its `getDiv`.
    const given = options && 'getDiv' in options ? { map: options, anchor: anchorOf } : options;
    // An anchor of another class is ignored, and the window then stands at its own position.
    const anchor = given?.anchor instanceof Marker ? given.anchor : undefined;
    const map = (given?.map ?? anchor?.getMap()) as MapsMap | null | undefined;
    if (!map) return;
    // Opening again starts afresh without a close event. It comes after the check for a map, so a
    // call that finds none leaves an open window alone.
    this.remove();
    const element = (this.element = part('a'));
    const frame = part('c');
    frame.classList.add('gm-style-iw');
    frame.setAttribute('role', 'dialog');
    const label = this.get('ariaLabel');
    if (label) frame.setAttribute('aria-label', String(label));
    frame.tabIndex = -1;
    const body = part('d');
    if (!this.get('headerDisabled')) frame.append(this.header());
    frame.append(body);
    element.append(frame, part('tc'));
    element.addEventListener('pointerdown', (pressed) => pressed.stopPropagation());
    element.addEventListener('click', (clicked) => clicked.stopPropagation());
    fill(body, this.getContent());
    map.pane.append(element);

    const place = () => {
      // The anchor's position goes before the window's own. With a pixel of 300, 200, a reach of
      // 40 and no offset, left is 300 and top 160.
      const position = anchor?.getPosition() ?? this.getPosition();
      const pixel = position && map.pixelOf(toLatLng(position));
      if (!pixel) return;
      const offset = this.get('pixelOffset') as google.maps.Size | null | undefined;
      element.style.left = `${pixel.x + (offset?.width ?? 0)}px`;
      element.style.top = `${pixel.y - (anchor?.reach ?? 0) + (offset?.height ?? 0)}px`;
    };
    this.listeners = [
      map.addListener('moved', place),
      this.addListener('content_changed', () => fill(body, this.getContent())),
      this.addListener('position_changed', place),
      ...(anchor
        ? [
            anchor.addListener('position_changed', place),
            anchor.addListener('map_changed', () => anchor.getMap() || this.close()),
          ]
        : []),
    ];
    place();
    if (!this.get('disableAutoPan')) {
      // Has to follow the placing, as the rectangles are those of the window where it now stands.
      const [shown, room] = [frame.getBoundingClientRect(), map.getDiv().getBoundingClientRect()];
      // With the window's left at 5 and the map's at 0, 5 - 12 - 0 gives -7, and panning by that
      // brings the window 7 pixels to the right. If both sides stick out, left and top win.
      const over = (from: number, to: number, start: number, end: number) =>
        Math.min(0, from - EDGE - start) || Math.max(0, to + EDGE - end);
      const x = over(shown.left, shown.right, room.left, room.right);
      const y = over(shown.top, shown.bottom, room.top, room.bottom);
      if (x || y) map.panBy(x, y);
    }
    if (given && 'shouldFocus' in given && given.shouldFocus) frame.focus();
    event.trigger(this, 'domready');
  }

  private header(): HTMLElement {
    const header = part('chr');
    const title = part('ch');
    fill(title, this.get('headerContent') as Options['headerContent']);
    const close = Object.assign(document.createElement('button'), { type: 'button', textContent: '×' });
    close.setAttribute('aria-label', 'Close');
    close.onclick = () => {
      this.close();
      event.trigger(this, 'closeclick');
    };
    header.append(title, close);
    return header;
  }

  private remove(): void {
    // The list is emptied as it is read, so a second removal finds nothing to do.
    for (const listener of this.listeners.splice(0)) listener.remove();
    this.element?.remove();
    this.element = undefined;
  }

  close(): void {
    if (!this.element) return;
    this.remove();
    event.trigger(this, 'close');
  }
  focus(): void {
    this.element?.querySelector<HTMLElement>('.gm-style-iw')?.focus();
  }
}
