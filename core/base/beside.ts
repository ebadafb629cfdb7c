import { isShown } from './page-focus';

/** Pixels between a list and what asked for it, and between it and the edge of its window. */
const GAP = 4;
const EDGE = 8;
/** Wider than this, a row or a card says nothing about where one has pressed it. */
const WIDE = 420;

const ASKS = 'button, ion-button, ion-select, a, [role], [tabindex]';
const SHEET = 'ion-action-sheet';
const CHOICE = 'ion-alert.single-select-alert';
const ROOMY = '(pointer: fine) and (min-width: 768px) and (min-height: 500px)';

type Place = Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>;

const placeOf = (element: Element): Place => element.getBoundingClientRect();

/**
 * With a mouse the kit's lists open where one asks: a choice at its field, an action sheet at the button that was
 * pressed. Telephones keep theirs at the lower edge.
 */
export function openBeside(page: Document): void {
  let asked: { by: Element; place: Place; x?: number } | undefined;
  const remember = ({ target, type, detail, clientX }: MouseEvent) => {
    const by = target instanceof Element ? (target.closest(ASKS) ?? target) : undefined;
    if (!by || by === page.body || by.closest(SHEET)) return;
    asked = { by, place: placeOf(by), x: type === 'click' && detail ? clientX : undefined };
  };
  page.addEventListener('click', remember, { capture: true });
  page.addEventListener('keydown', (event) => remember(event as unknown as MouseEvent), { capture: true });

  page.addEventListener('ionAlertWillPresent', ({ target }) => {
    const field = page.querySelector('ion-select.select-expanded');
    if (!(target as Element).matches(CHOICE) || !field) return;
    const value = field.shadowRoot?.querySelector('[part=container]') ?? field;
    stand(target as HTMLElement, '.alert-wrapper', placeOf(value));
  });
  page.addEventListener('ionActionSheetWillPresent', ({ target }) => {
    if (!asked) return;
    // A question that led here has gone: the hand is still where its button was.
    const { by, x } = asked;
    const place = isShown(by) ? placeOf(by) : asked.place;
    const isWide = place.width > WIDE;
    const left = isWide && x ? x : place.left;
    stand(target as HTMLElement, '.action-sheet-wrapper', { ...pick(place), left, width: 0 });
  });
  page.addEventListener('ionPopoverDidPresent', ({ target }) => keepInside(target as HTMLElement));
  page.addEventListener('keydown', moveInSheet);
}

/** The kit places a popover by what it shows first. What comes later makes it taller: its buttons stay in reach. */
function keepInside(popover: HTMLElement): void {
  const box = popover.shadowRoot?.querySelector<HTMLElement>('[part=content]');
  if (!box) return;
  const sizes = new ResizeObserver(() => {
    box.style.marginTop = '';
    const { top, bottom } = placeOf(box);
    const around = popover.getBoundingClientRect();
    const over = Math.min(bottom + EDGE - around.bottom, top - around.top - EDGE);
    if (over > 0) box.style.marginTop = `${-over}px`;
  });
  sizes.observe(box);
  popover.addEventListener('ionPopoverDidDismiss', () => sizes.disconnect(), { once: true });
}

const pick = ({ top, bottom }: Place) => ({ top, bottom });

function stand(overlay: HTMLElement, content: string, place: Place): void {
  if (!matchMedia(ROOMY).matches) return;
  overlay.classList.add('beside');
  // Others may still put it into the panel where it was asked for.
  queueMicrotask(() => {
    const box = overlay.querySelector<HTMLElement>(content);
    if (!box) return;
    const around = overlay.getBoundingClientRect();
    const set = (name: string, value: number) => overlay.style.setProperty(`--beside-${name}`, `${value}px`);
    set('width', place.width);
    const { offsetHeight: height, offsetWidth: width } = box;
    const below = around.bottom - place.bottom - GAP - EDGE;
    const above = place.top - around.top - GAP - EDGE;
    const isBelow = height <= below || below >= above;
    const room = Math.max(isBelow ? below : above, 0);
    const top = isBelow ? place.bottom + GAP : place.top - GAP - Math.min(height, room);
    set('top', top - around.top);
    set('left', Math.max(EDGE, Math.min(place.left - around.left, around.width - width - EDGE)));
    set('room', room);
  });
}

/** The arrows go from one entry to the next. */
function moveInSheet(event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const sheet = (event.target as Element).closest(SHEET);
  if (!step || !sheet) return;
  event.preventDefault();
  const entries = [...sheet.querySelectorAll<HTMLElement>('button:not(:disabled)')];
  const at = entries.indexOf(document.activeElement as HTMLElement);
  entries.at(at < 0 ? 0 : (at + step) % entries.length)?.focus();
}
