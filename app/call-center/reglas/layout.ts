/*
 * Defines how the console's arrangement is stored, what it is at first, and how a stored record is
 * laid over it. There is one layout for the console and one each for the panels 'interactions' and
 * 'situacionFlota', which are divided further. Stored data counts as unknown: it is checked here
 * for the flags and handed to mergeLayout for the layouts.
 */
import { type LayoutPanel, mergeLayout, type PanelsLayout } from '@core/pages/panels/panels-layout';
import { isRecord } from '@core/util/json';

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

/**
 * Orders start at 1 in the sequence given: 'operadores' gets 1 and 'llamadas' 2.
 */
const shown = (...kinds: string[]): LayoutPanel[] =>
  kinds.map((kind, index) => ({ kind, visible: true, order: index + 1 }));

/**
 * Builds new objects and arrays at each call, so that changing one result can't alter the defaults
 * of another.
 */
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

/** Stored preferences over those in force, field by field. */
export function mergePreferences(
  current: CallCenterLayoutPreferences,
  stored: unknown,
): CallCenterLayoutPreferences {
  // Null and undefined become an empty record, which the next check turns away for want of a
  // layout.
  const record = (stored ?? {}) as Partial<Record<keyof CallCenterLayoutPreferences, unknown>>;
  // Without a usable layout the whole record is dropped, flags included, and the very same current
  // object is returned.
  if (!isRecord(record) || !isRecord(record.layout)) return current;
  // Tests the type and not the truth, so a stored false is kept while "false" or 1 gives way to
  // the current value.
  const flag = (name: 'isResizeActive' | 'isMenuFixed' | 'isContrastarTitulos') =>
    typeof record[name] === 'boolean' ? record[name] : current[name];
  // Names its fields one by one: a new preference has to be added here too, or its stored value is
  // lost.
  return {
    layout: mergeLayout(current.layout, record.layout),
    interactionsLayout: mergeLayout(current.interactionsLayout, record.interactionsLayout),
    situacionFlotaLayout: mergeLayout(current.situacionFlotaLayout, record.situacionFlotaLayout),
    isResizeActive: flag('isResizeActive'),
    isMenuFixed: flag('isMenuFixed'),
    isContrastarTitulos: flag('isContrastarTitulos'),
  };
}
