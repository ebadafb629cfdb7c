import type { Condition } from '@core/util/condition';

/** Keys that give a command, as defaults and users write them. */
export interface KeyboardShortcut {
  /** Dotted, such as "callCenterPanels.servicios"; a user's shortcut takes the place of the default one. */
  command: string;
  /** Joined by "+", such as "Ctrl+2". */
  keybinding: string;
  /** Where it holds: a condition over context names. Empty means everywhere. */
  context?: string;
}

export interface ShortcutPressedEvent {
  shortcut: KeyboardShortcut;
  /** The names in its context that were true, in the order of their first appearance. */
  validContexts: string[];
}

export const callCenterKeybindings: readonly KeyboardShortcut[] = [
  { command: 'callCenterPanels.interactions', keybinding: 'Ctrl+1', context: 'callCenter' },
  { command: 'callCenterPanels.servicios', keybinding: 'Ctrl+2', context: 'callCenter' },
  { command: 'callCenterPanels.situacionFlota', keybinding: 'Ctrl+3', context: 'callCenter' },
  { command: 'callCenterOperadores.pausar', keybinding: 'Ctrl+P', context: 'callCenter' },
  { command: 'callCenterServicios.reservar', keybinding: 'Ctrl+R', context: 'callCenter' },
];

type PressedKeys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'shiftKey' | 'altKey' | 'metaKey'>;

const MODIFIERS: Record<string, keyof PressedKeys> = {
  Ctrl: 'ctrlKey',
  Shift: 'shiftKey',
  Alt: 'altKey',
  Meta: 'metaKey',
};

/** Whether the keys of a binding are down; others may be down too. */
export const isPressed = (keybinding: string, keys: PressedKeys): boolean =>
  keybinding.split('+').every((part) => {
    if (Object.hasOwn(MODIFIERS, part)) return !!keys[MODIFIERS[part]];
    return !!part && part.toLowerCase() === keys.key?.toLowerCase();
  });

/** The user's own shortcuts first, then the defaults whose command the user gave no other keys. */
export const withDefaults = (own: readonly KeyboardShortcut[] = []): KeyboardShortcut[] => [
  ...own,
  ...callCenterKeybindings.filter(({ command }) => !own.some((shortcut) => shortcut.command === command)),
];

export interface ContextAnswer {
  isValid: boolean;
  validContexts: string[];
}

/** Judges a condition by the values of its names; one that is broken or names something unknown never holds. */
export function judgeContext(
  condition: Condition | undefined,
  values: Readonly<Record<string, boolean | undefined>>,
): ContextAnswer {
  const isKnown = condition?.names.every((name) => values[name] !== undefined);
  if (!condition || !isKnown) return { isValid: false, validContexts: [] };
  return {
    isValid: condition.holds(values as Record<string, boolean>),
    validContexts: condition.names.filter((name) => values[name]),
  };
}
