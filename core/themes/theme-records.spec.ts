/*
 * Pins the size of each theme's three style maps and a sample of derived colours, so that a
 * variable lost, added or miscalculated in the records shows up as a changed number.
 */
import { defaultDarkTheme, defaultLightTheme, oceanTheme, silverTheme } from './theme-records';

describe('theme records', () => {
  it('hold the stated groups of variables', () => {
    const sizes = [defaultLightTheme, defaultDarkTheme, oceanTheme, silverTheme].map(({ style }) =>
      [style.root, style.ios, style.md].map((map) => Object.keys(map).length),
    );
    // Default light adds up as 12 sets of 6, 19 steps, 3 pairs with rgb twins, 11 plain surfaces
    // and 2 of its own: 110.
    expect(sizes).toEqual([
      [110, 0, 0],
      [108, 26, 28],
      [108, 0, 0],
      [108, 26, 28],
    ]);
  });

  it('derive shades, tints, contrasts and steps from their base colours', () => {
    const { root } = defaultLightTheme.style;
    expect(root['--color-primary-shade']).toBe('#e0b500');
    expect(root['--color-primary-tint']).toBe('#ffd31a');
    expect(root['--color-primary-contrast']).toBe('#000000');
    expect(root['--color-danger-rgb']).toBe('245, 61, 61');
    expect(root['--color-step-900']).toBe('#191919');
    expect(defaultDarkTheme.style.root).not.toHaveProperty('--color-step-700');
    expect(defaultDarkTheme.style.ios['--color-step-700']).toBe('#b3b3b3');
    expect([silverTheme.style.md['--color-step-50'], silverTheme.style.md['--color-step-950']]).toEqual([
      '#1e1e1e',
      '#f3f3f3',
    ]);
  });
});
