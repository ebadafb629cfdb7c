/** How near to the edge of the list a dragged row makes it scroll, and how far at once. In pixels. */
const EDGE = 48;
const STEP = 12;

export interface Drag {
  handle: Element;
  /** The rows of the group, as they stand. */
  rows: readonly HTMLElement[];
  /** The place of the dragged one. */
  from: number;
  scroller?: Element;
}

/**
 * Lets a row follow the pointer until it is let go, and the others make room for it. Answers its new place; nothing
 * when the drag is given up, with Escape too.
 */
export function dragRow(
  start: PointerEvent,
  { handle, rows, from, scroller }: Drag,
): Promise<number | undefined> {
  const row = rows[from];
  const { height } = row.getBoundingClientRect();
  const scrolled = scroller?.scrollTop ?? 0;
  const middles = rows.map((one) => {
    const box = one.getBoundingClientRect();
    return box.top + box.height / 2;
  });
  let to = from;
  let pointer = start.clientY;
  let frame = 0;
  handle.setPointerCapture(start.pointerId);
  row.classList.add('dragged');

  const draw = () => {
    const by = pointer - start.clientY + (scroller?.scrollTop ?? 0) - scrolled;
    const middle = middles[from] + by;
    const others = middles.filter((_middle, place) => place !== from);
    to = others.filter((other) => other < middle).length;
    rows.forEach((one, place) => {
      const makesRoom = place > from && place <= to ? -height : place < from && place >= to ? height : 0;
      const shift = place === from ? by : makesRoom;
      one.style.transform = shift ? `translateY(${shift}px)` : '';
    });
  };
  const scroll = () => {
    const box = scroller?.getBoundingClientRect();
    const way = !box ? 0 : pointer < box.top + EDGE ? -STEP : pointer > box.bottom - EDGE ? STEP : 0;
    if (way) scroller!.scrollTop += way;
    if (way) draw();
    frame = requestAnimationFrame(scroll);
  };
  frame = requestAnimationFrame(scroll);

  return new Promise((resolve) => {
    const listening = new Map<string, [EventTarget, (event: Event) => void]>();
    const end = (place?: number) => {
      cancelAnimationFrame(frame);
      for (const one of rows) one.style.transform = '';
      row.classList.remove('dragged');
      for (const [type, [target, listener]] of listening) target.removeEventListener(type, listener);
      resolve(place);
    };
    listening
      .set('pointermove', [
        handle,
        (event) => {
          pointer = (event as PointerEvent).clientY;
          draw();
        },
      ])
      .set('pointerup', [handle, () => end(to)])
      .set('pointercancel', [handle, () => end()])
      // The row has gone with its page, as when the session ends: only the document hears of it.
      .set('lostpointercapture', [document, () => end()])
      .set('keydown', [document, (event) => (event as KeyboardEvent).key === 'Escape' && end()]);
    for (const [type, [target, listener]] of listening) target.addEventListener(type, listener);
  });
}
