/** An event of a control's own making, whose target carries what a field's event would. */
export function controlEvent(type: string, target: object, detail?: unknown): CustomEvent {
  return Object.defineProperty(new CustomEvent(type, { detail }), 'target', { value: target });
}
