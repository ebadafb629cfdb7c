/*
 * Checks the layout arithmetic: which grid areas a number of panels gets, which slot falls to
 * which kind, and when shares can be kept. One small layout with a hidden panel serves several
 * checks in turn, so the functions must not change it in place.
 */
import { fitFractions, panelAreas, panelSlots, withAlone, withShown } from './panels-layout';

describe('the arrangement of panels', () => {
  // Count, distribution, forced line, expected areas. A string is one grid row, so 'a b' over 'c
  // c' puts c below the other two.
  it.each([
    [1, { two: 'vertical' }, undefined, ['a']],
    [2, { two: 'horizontal' }, undefined, ['a b']],
    [2, { two: 'vertical' }, undefined, ['a', 'b']],
    [3, { two: 'vertical', three: 'bottom' }, undefined, ['a b', 'c c']],
    [3, { two: 'vertical', three: 'top' }, undefined, ['a a', 'b c']],
    [3, { two: 'vertical', three: 'left' }, undefined, ['a b', 'a c']],
    [3, { two: 'vertical', three: 'right' }, undefined, ['a c', 'b c']],
    [3, { two: 'vertical', three: 'left' }, 'row', ['a b c']],
    [2, { two: 'horizontal' }, 'column', ['a', 'b']],
  ] as const)('of %s, %j, in one %s', (count, distribution, line, areas) =>
    expect(panelAreas(count, distribution, line)).toEqual(areas),
  );

  it('gives visible panels their slots in order, and keeps only fractions that fit', () => {
    // Hidden metricas shares order 2 with mapa but takes no slot, so mapa gets b.
    const panels = [
      { kind: 'zonas', visible: true, order: 1 },
      { kind: 'metricas', visible: false, order: 2 },
      { kind: 'mapa', visible: true, order: 2 },
    ];
    expect([...panelSlots({ panels })]).toEqual([
      ['zonas', 'a'],
      ['mapa', 'b'],
    ]);
    const tell = vi.spyOn(console, 'error').mockReturnValue();
    const many = ['a', 'b', 'c', 'd'].map((kind, order) => ({ kind, order, visible: true }));
    expect([panelSlots({ panels: many }).size, tell.mock.lastCall]).toEqual([
      3,
      [expect.stringContaining('d')],
    ]);
    const layout = { panels, distribution: { two: 'vertical' as const }, fractions: { column: [], row: [] } };
    expect(panelSlots(withShown(layout, 'metricas')).get('metricas')).toBe('b');
    expect(withShown(layout, 'mapa')).toBe(layout);
    // A hidden or missing kind cannot stand alone; zonas, the first visible one, does instead.
    const alone = ['mapa', 'metricas', undefined].map((kind) => [...panelSlots(withAlone(layout, kind))]);
    expect(alone).toEqual([[['mapa', 'a']], [['zonas', 'a']], [['zonas', 'a']]]);
    const dragged = { column: [0.75, 0.25], row: [1] };
    expect(fitFractions(dragged, ['a b'])).toEqual(dragged);
    // Two column shares do not fit one column, nor one row share two rows, so both start equal.
    expect(fitFractions(dragged, ['a', 'b'])).toEqual({ column: [1], row: [1, 1] });
    expect(fitFractions(dragged, ['a b'], true)).toEqual({ column: [1, 1], row: [1] });
  });
});
