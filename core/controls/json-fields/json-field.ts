import { iconFile } from '@core/util/icon-file';

export type JsonFieldType = 'boolean' | 'number' | 'datetime' | 'string';
export type JsonValues = Record<string, unknown>;

/** One typed attribute, as the attribute catalogue defines it. */
export interface JsonFieldDefinition {
  id: number;
  key: string;
  /** Translation key, or plain text. */
  label: string;
  /** Short text of a chip without an icon. */
  code?: string;
  type: JsonFieldType;
  icon?: { name: string; size: { width: string; height: string } } | null;
  color?: string;
  required?: boolean;
  order?: number;
}

export interface JsonFieldView extends JsonFieldDefinition {
  value: unknown;
}

/** A change made by the user. */
export interface JsonValueChangeEvent {
  source: 'field-change';
  field: JsonFieldDefinition;
  value: unknown;
  /** A copy of the whole object after the change. */
  values: JsonValues;
  originalEvent: Event;
}

/** By `order`, none counting as 0; equal ones stay as they came. */
export const sortDefinitions = (
  definitions: readonly JsonFieldDefinition[] | null | undefined,
): JsonFieldDefinition[] => [...(definitions ?? [])].sort((a, b) => (a.order ?? 0) - (b.order ?? 0));

/** The definition that a field view was made from. */
export function definitionOf(field: JsonFieldView): JsonFieldDefinition {
  const { value: _value, shown: _shown, ...definition } = field as JsonFieldView & { shown?: string };
  return definition;
}

/** A ticked box, or a value that is not empty: a 0 says as little as an empty field. */
export const isShown = ({ type, value }: JsonFieldView): boolean =>
  type === 'boolean' ? value === true : value !== null && value !== '' && value !== 0;

/** What a chip says beside its icon: nothing, unless another attribute has the same one, as languages do. */
export const besideIcon = ({ id, icon, code }: JsonFieldDefinition, among: readonly JsonFieldDefinition[]) =>
  among.some((other) => other.id !== id && other.icon?.name === icon?.name) ? code : '';

/** The icon's file and size for a style: drawn as a mask, it takes the colour of the text around it. */
export const iconStyle = ({ icon }: JsonFieldDefinition): string =>
  icon?.name
    ? `;--picture:url(${JSON.stringify(iconFile(icon.name))});--icon-width:${icon.size.width};--icon-height:${icon.size.height}`
    : '';
