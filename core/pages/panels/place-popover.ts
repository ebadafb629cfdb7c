const EDGE = 8;

/** The kit places a popover by the window: over a panel it is moved by the panel's place, and kept inside. */
export function placePopover(popover: HTMLIonPopoverElement, panel: HTMLElement): void {
  const { left, top, width, height } = panel.getBoundingClientRect();
  const isAtClick = !!popover.event;
  const offset = {
    x: isAtClick ? -left : (width - innerWidth) / 2,
    y: isAtClick ? -top : (height - innerHeight) / 2,
  };
  const move = () => {
    popover.style.setProperty('--offset-x', `${offset.x}px`);
    popover.style.setProperty('--offset-y', `${offset.y}px`);
  };
  move();
  popover.addEventListener('ionPopoverDidPresent', () => {
    const content = popover.shadowRoot?.querySelector('.popover-content')?.getBoundingClientRect();
    if (!content) return;
    const room = panel.getBoundingClientRect();
    offset.x += within(content.left, content.width, room.left, room.right);
    offset.y += within(content.top, content.height, room.top, room.bottom);
    move();
  });
}

/** How far it has to go to stand between the edges. */
function within(start: number, size: number, from: number, to: number): number {
  if (start + size > to - EDGE) return Math.max(to - EDGE - size, from + EDGE) - start;
  return Math.max(from + EDGE - start, 0);
}
