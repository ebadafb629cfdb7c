import type { Choice } from '@core/controls/choice';

/** What a value must be like that is there. */
export type Check = 'positive' | 'notNegative' | 'phone' | 'email' | 'account';

/** What a field is to whoever looks at the record now. Unless it says otherwise it shows, is free and may stay empty. */
export interface FieldRule<Of> {
  shown?: (of: Of) => unknown;
  /** It can only be read. */
  fixed?: (of: Of) => unknown;
  required?: true | ((of: Of) => unknown);
  right?: Check | ((of: Of) => Check | false);
  /** What can be chosen. */
  offers?: (of: Of) => readonly Choice[];
}

export interface FieldState {
  shown: boolean;
  fixed: boolean;
  required: boolean;
  right?: Check;
  offers?: readonly Choice[];
}

/** What a record's table of rules says now. Nothing is asked of a field that can't be filled in. */
export function fieldStates<Name extends string, Of>(
  rules: Readonly<Record<Name, FieldRule<Of>>>,
  of: Of,
  isLocked = false,
): Record<Name, FieldState> {
  const answer = <Value>(rule: Value | ((of: Of) => Value) | undefined) =>
    typeof rule === 'function' ? (rule as (of: Of) => Value)(of) : rule;
  const states = Object.entries<FieldRule<Of>>(rules).map(([name, rule]) => {
    const shown = !rule.shown || !!rule.shown(of);
    const fixed = isLocked || !!answer(rule.fixed);
    const isAsked = shown && !fixed;
    const required = isAsked && !!answer<unknown>(rule.required);
    const right = (isAsked && answer<Check | false | undefined>(rule.right)) || undefined;
    return [name, { shown, fixed, required, right, offers: rule.offers?.(of) }];
  });
  return Object.fromEntries(states) as Record<Name, FieldState>;
}
