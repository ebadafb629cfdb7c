import type { PanelLayout, TrackFractions } from '@core/util/split-panels';

/** One panel of a screen that is divided. */
export interface LayoutPanel {
  kind: string;
  visible: boolean;
  /** Its place among the visible ones; a hidden panel keeps the one it had. */
  order: number;
}

/** How two or three visible panels share the screen. */
export interface PanelDistribution {
  two: 'horizontal' | 'vertical';
  three?: 'bottom' | 'top' | 'left' | 'right';
}

export type PanelsLayout = PanelLayout<LayoutPanel, PanelDistribution>;
export type PanelSlot = 'a' | 'b' | 'c';
/** All panels in one line, whatever was chosen: windows can be too narrow or wide enough for it. */
export type PanelLine = 'row' | 'column';

const SLOTS: readonly PanelSlot[] = ['a', 'b', 'c'];

const THREE = {
  bottom: ['a b', 'c c'],
  top: ['a a', 'b c'],
  left: ['a b', 'a c'],
  right: ['a c', 'b c'],
} as const;

/** The slot of each visible panel, by its kind. */
export function panelSlots({ panels }: Pick<PanelsLayout, 'panels'>): Map<string, PanelSlot> {
  const visible = panels.filter((panel) => panel.visible).slice(0, SLOTS.length);
  return new Map(visible.map(({ kind }, at) => [kind, SLOTS[at]]));
}

/** The lines of the grid, as its style names them. */
export function panelAreas(count: number, distribution: PanelDistribution, line?: PanelLine): string[] {
  const slots = SLOTS.slice(0, Math.max(count, 1));
  if (count < 2) return ['a'];
  if (line) return line === 'row' ? [slots.join(' ')] : [...slots];
  if (count === 2) return distribution.two === 'vertical' ? ['a', 'b'] : ['a b'];
  return [...THREE[distribution.three ?? 'bottom']];
}

/** Fractions that fit the grid; where their number is another one, or on request, all tracks are equal. */
export function fitFractions(
  { column, row }: TrackFractions,
  areas: readonly string[],
  reset = false,
): TrackFractions {
  const fit = (fractions: number[], count: number) =>
    reset || fractions.length !== count ? Array.from({ length: count }, () => 1) : fractions;
  return { column: fit(column, areas[0].split(' ').length), row: fit(row, areas.length) };
}
