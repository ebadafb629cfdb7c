/** What tells that somebody wants to scroll himself. */
const OWN_WAY = ['wheel', 'pointerdown', 'keydown'] as const;

/**
 * Scrolls by the rest of the way, at once or slowly at both ends. The way is measured anew in every frame, and whoever
 * scrolls meanwhile is left alone.
 */
export function glide(area: Element, rest: () => number, duration: number): void {
  if (!duration || matchMedia('(prefers-reduced-motion: reduce)').matches) {
    area.scrollTop += rest();
    return;
  }
  const start = performance.now();
  let done = 0;
  let isStopped = false;
  const stop = () => (isStopped = true);
  for (const type of OWN_WAY) document.addEventListener(type, stop, { once: true, passive: true });
  const step = (now: number) => {
    const time = Math.min(Math.max(now - start, 0) / duration, 1);
    const eased = time < 0.5 ? 2 * time ** 2 : 1 - 2 * (1 - time) ** 2;
    if (!isStopped) area.scrollTop += rest() * (done < 1 ? (eased - done) / (1 - done) : 1);
    done = eased;
    if (time < 1 && !isStopped) requestAnimationFrame(step);
    else for (const type of OWN_WAY) document.removeEventListener(type, stop);
  };
  requestAnimationFrame(step);
}
