/*
 * Checks how stored preferences are laid over the defaults when they are incomplete, outdated or
 * malformed. Unusable input has to leave a layout that still works, with at least one panel
 * visible and orders that run from 1.
 */
import { mergeLayout } from '@core/pages/panels/panels-layout';
import { createPreferences, mergePreferences } from './layout';

/**
 * The order is 1 for all, so the position in the list has to decide between panels.
 */
const hidden = (kind: string) => ({ kind, visible: false, order: 1 });
const shown = (kind: string) => ({ kind, visible: true, order: 1 });

describe('the layout of the console', () => {
  it.each([
    ['nothing', undefined],
    ['text', 'two columns'],
    ['a record of another version', { isMenuFixed: true, panels: [] }],
    ['a layout that is none', { layout: 7, isResizeActive: false }],
  ])('stays as it is when %s was stored', (_, stored) => {
    // In the last case isResizeActive is valid, yet it is dropped along with the broken layout.
    expect(mergePreferences(createPreferences(), stored)).toEqual(createPreferences());
  });

  it.each([
    [
      'an order and what is hidden',
      [shown('servicios'), hidden('interactions'), shown('situacionFlota')],
      'servicios situacionFlota',
    ],
    [
      'panels that are gone, and none of the others',
      [shown('agenda')],
      'interactions servicios situacionFlota',
    ],
    [
      'a panel twice, and nothing',
      [shown('servicios'), null, shown('servicios')],
      'servicios interactions situacionFlota',
    ],
    [
      'all panels hidden',
      ['interactions', 'servicios', 'situacionFlota'].map(hidden),
      'interactions servicios situacionFlota',
    ],
  ])('takes %s', (_, panels, expected) => {
    const { layout } = mergePreferences(createPreferences(), { layout: { panels } });
    const visible = layout.panels.filter((panel) => panel.visible);
    expect(visible.map(({ kind }) => kind).join(' ')).toBe(expected);
    // The equal orders that were stored come out as 1, 2, 3 without gaps, counted over the visible
    // panels.
    expect(visible.map(({ order }) => order)).toEqual(visible.map((_panel, index) => index + 1));
  });

  it('keeps what a record lacks, and shares that are none become equal ones', () => {
    const { interactionsLayout } = createPreferences();
    const stored = {
      mostrarMetricas: 'no',
      mostrarTitulos: true,
      fractions: { row: [0.7, 0.3], column: [0] },
    };
    // 'no' is no boolean, so the metrics stay on; a share of 0 is unusable and empties the column,
    // while the row is kept.
    expect(mergeLayout(interactionsLayout, stored)).toEqual({
      ...interactionsLayout,
      mostrarTitulos: true,
      fractions: { row: [0.7, 0.3], column: [] },
    });
    // With reset, even the valid row of 0.7 and 0.3 is given up.
    expect(mergeLayout(interactionsLayout, stored, { reset: true }).fractions).toEqual({
      row: [],
      column: [],
    });
  });
});
