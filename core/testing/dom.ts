import { vi } from 'vitest';

/** What the tests' document lacks of a browser's: a narrow window that prefers light colours. */
window.matchMedia ??= (media: string) =>
  Object.assign(new EventTarget(), {
    media,
    matches: false,
    onchange: null,
    addListener: () => {},
    removeListener: () => {},
  }) as MediaQueryList;

/** Nothing has a size there. */
window.ResizeObserver ??= class {
  observe(): void {}
  unobserve(): void {}
  disconnect(): void {}
};

window.IntersectionObserver ??= window.ResizeObserver as never;
Element.prototype.checkVisibility ??= () => true;

/** A test that waits for nothing may still wait long for its turn, on a machine that is busy with other things. */
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });
