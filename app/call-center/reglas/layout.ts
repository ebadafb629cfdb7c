import type { LayoutPanel, PanelsLayout } from '@core/pages/panels/panels-layout';
import { mergePanelLayout } from '@core/util/split-panels';

/** Operators above calls and chats. */
export interface InteractionsPanelsLayout extends PanelsLayout {
  mostrarTitulos: boolean;
  mostrarMetricas: boolean;
  mostrarOperadoresAusentes: boolean;
}

/** The drivers beside the map. */
export interface SituacionFlotaPanelsLayout extends PanelsLayout {
  mostrarTitulos: boolean;
}

/** How somebody has arranged the console on this device. */
export interface CallCenterLayoutPreferences {
  layout: PanelsLayout;
  interactionsLayout: InteractionsPanelsLayout;
  situacionFlotaLayout: SituacionFlotaPanelsLayout;
  /** The console's boundaries can be dragged. */
  isResizeActive: boolean;
  /** The menu stands beside the panels. */
  isMenuFixed: boolean;
  /** The panels' title bars stand out. */
  isContrastarTitulos: boolean;
}

const shown = (...kinds: string[]): LayoutPanel[] =>
  kinds.map((kind, index) => ({ kind, visible: true, order: index + 1 }));

export const createPreferences = (): CallCenterLayoutPreferences => ({
  layout: {
    panels: shown('interactions', 'servicios', 'situacionFlota'),
    distribution: { two: 'horizontal', three: 'bottom' },
    fractions: { column: [1, 1], row: [1, 1] },
  },
  interactionsLayout: {
    panels: shown('operadores', 'llamadas'),
    distribution: { two: 'vertical' },
    fractions: { column: [1], row: [1] },
    mostrarTitulos: false,
    mostrarMetricas: true,
    mostrarOperadoresAusentes: false,
  },
  situacionFlotaLayout: {
    panels: shown('conductores', 'mapa'),
    distribution: { two: 'horizontal' },
    fractions: { column: [1], row: [1] },
    mostrarTitulos: false,
  },
  isResizeActive: true,
  isMenuFixed: false,
  isContrastarTitulos: false,
});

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

function soundFractions({ column, row }: PanelsLayout['fractions']): PanelsLayout['fractions'] {
  const sound = (shares: number[]) => (shares.every((share) => Number(share) > 0) ? shares : []);
  return { column: sound(column), row: sound(row) };
}

/** Visible panels are counted; a hidden one keeps the number it had. */
export function numbered(panels: readonly LayoutPanel[]): LayoutPanel[] {
  let order = 0;
  return panels.map((panel) => (panel.visible ? { ...panel, order: ++order } : panel));
}

/** Stored preferences over those in force, field by field. */
export function mergePreferences(
  current: CallCenterLayoutPreferences,
  stored: unknown,
): CallCenterLayoutPreferences {
  const record = (stored ?? {}) as Partial<Record<keyof CallCenterLayoutPreferences, unknown>>;
  if (!isRecord(record) || !isRecord(record.layout)) return current;
  const flag = (name: 'isResizeActive' | 'isMenuFixed' | 'isContrastarTitulos') =>
    typeof record[name] === 'boolean' ? record[name] : current[name];
  return {
    layout: mergeLayout(current.layout, record.layout),
    interactionsLayout: mergeLayout(current.interactionsLayout, record.interactionsLayout),
    situacionFlotaLayout: mergeLayout(current.situacionFlotaLayout, record.situacionFlotaLayout),
    isResizeActive: flag('isResizeActive'),
    isMenuFixed: flag('isMenuFixed'),
    isContrastarTitulos: flag('isContrastarTitulos'),
  };
}

const isRecord = (value: unknown): value is object =>
  !!value && typeof value === 'object' && !Array.isArray(value);
