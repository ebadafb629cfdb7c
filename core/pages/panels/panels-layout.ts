import { mergePanelLayout, type PanelLayout, type PanelFractions } from '@core/util/split-panels';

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
export function panelSlots(layout: Pick<PanelsLayout, 'panels'>): Map<string, PanelSlot> {
  const visible = shownKinds(layout);
  const left = visible.splice(SLOTS.length);
  if (left.length) console.error(`There is room for ${SLOTS.length} panels; nobody sees ${left.join(', ')}.`);
  return new Map(visible.map((kind, at) => [kind, SLOTS[at]]));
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
  { column, row }: PanelFractions,
  areas: readonly string[],
  reset = false,
): PanelFractions {
  const fit = (fractions: number[], count: number) =>
    reset || fractions.length !== count ? Array.from({ length: count }, () => 1) : fractions;
  return { column: fit(column, areas[0].split(' ').length), row: fit(row, areas.length) };
}

/** A layout with what another record has of it; what that one lacks stays. With `reset` all shares are equal again. */
export function mergeLayout<Layout extends PanelsLayout>(
  current: Layout,
  given: unknown,
  { reset = false } = {},
): Layout {
  const record = (given ?? {}) as Record<string, unknown>;
  const merged = { ...current, ...mergePanelLayout(current, given) };
  merged.panels = soundPanels(merged.panels, current.panels);
  merged.fractions = reset ? { column: [], row: [] } : soundFractions(merged.fractions);
  const flags = merged as unknown as Record<string, unknown>;
  for (const [name, value] of Object.entries(current)) {
    if (typeof value === 'boolean' && typeof record[name] === 'boolean') flags[name] = record[name];
  }
  return merged;
}

/** What was stored long ago, or by another version, never leaves a console without panels. */
function soundPanels(panels: readonly LayoutPanel[], own: readonly LayoutPanel[]): LayoutPanel[] {
  const known = panels.filter(
    (panel, index) =>
      own.some(({ kind }) => kind === panel?.kind) &&
      panels.findIndex((other) => other?.kind === panel.kind) === index,
  );
  const all = [...known, ...own.filter(({ kind }) => !known.some((panel) => panel.kind === kind))];
  const isBlank = !all.some(({ visible }) => visible);
  return numbered(all.map((panel) => ({ ...panel, visible: isBlank || !!panel.visible })));
}

/** The layout with a panel that may have been put away; the same one where it is seen already. */
export function withShown<Layout extends PanelsLayout>(layout: Layout, kind: string): Layout {
  const { panels } = layout;
  if (!panels.some((panel) => panel.kind === kind && !panel.visible)) return layout;
  const shown = panels.map((panel) => (panel.kind === kind ? { ...panel, visible: true } : panel));
  return { ...layout, panels: numbered(shown) };
}

export const shownKinds = ({ panels }: Pick<PanelsLayout, 'panels'>): string[] =>
  panels.filter(({ visible }) => visible).map(({ kind }) => kind);

/** The layout with one panel alone: the first visible one where that kind was put away, or none is named. */
export function withAlone(layout: PanelsLayout, kind = ''): PanelsLayout {
  const kinds = shownKinds(layout);
  const alone = kinds.includes(kind) ? kind : kinds[0];
  const panels = layout.panels.map((panel) => ({ ...panel, visible: panel.kind === alone }));
  return { ...layout, panels, fractions: { column: [], row: [] } };
}

function soundFractions({ column, row }: PanelsLayout['fractions']): PanelsLayout['fractions'] {
  const sound = (shares: number[]) => (shares.every((share) => Number(share) > 0) ? shares : []);
  return { column: sound(column), row: sound(row) };
}

/** Visible panels are counted; a hidden one keeps the number it had. */
export function numbered(panels: readonly LayoutPanel[]): LayoutPanel[] {
  let order = 0;
  return panels.map((panel) => (panel.visible ? { ...panel, order: ++order } : panel));
}
