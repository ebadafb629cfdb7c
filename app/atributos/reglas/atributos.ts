import { ATTR_TIPO } from '@core/constants/attributes';
import type { JsonFieldDefinition, JsonFieldType } from '@core/controls/json-fields/json-field';
import { isRecord } from '@core/util/json';
import type {
  Atributo,
  AtributosMode,
  AtributosRecord,
  AtributoValue,
  BooleanOperator,
  IconoAtributo,
} from '../atributo.model';

const isValues = isRecord<AtributosRecord>;

/** What every row has; all else in it is an attribute, whether it has a definition or not. */
const OF_THE_ROW: readonly string[] = ['idreg', 'created', 'updated', 'deleted'];

/** The keys that hold values. */
const attrNames = (values: AtributosRecord): string[] =>
  Object.keys(values).filter((key) => !OF_THE_ROW.includes(key));

/** A value object from the back-end, which may come as JSON text; what can't be read has no values. */
export function parseAtributos(value: unknown): AtributosRecord {
  if (typeof value !== 'string') return isValues(value) ? value : {};
  try {
    const parsed: unknown = JSON.parse(value);
    return isValues(parsed) ? parsed : {};
  } catch {
    return {};
  }
}

/** Asks for nothing: in a form that nobody has filled in, numbers are 0. */
const BLANK: readonly unknown[] = [false, null, undefined, '', 0];

const isAmount = (value: unknown) => value != null && value !== '' && Number.isFinite(Number(value));

/** Of a number that is asked for, more will do. */
const isEnough = (offered: unknown, wanted: unknown): boolean =>
  typeof wanted === 'number' && typeof offered !== 'boolean'
    ? isAmount(offered) && Number(offered) >= wanted
    : offered === wanted;

/** Whether a candidate offers all that is required. */
export function matchAtributos(required: unknown, candidate: unknown): boolean {
  const wanted = parseAtributos(required);
  const offered = parseAtributos(candidate);
  return attrNames(wanted).every((key) => BLANK.includes(wanted[key]) || isEnough(offered[key], wanted[key]));
}

/** Nothing in it that a record would miss. */
export const isDefaultAtributos = (value: unknown): boolean =>
  !isValues(value) || attrNames(value).every((key) => BLANK.includes(value[key]));

const COMBINE: Record<BooleanOperator, (values: readonly boolean[]) => boolean> = {
  or: (values) => values.includes(true),
  and: (values) => !values.includes(false),
  xor: (values) => values.filter(Boolean).length % 2 === 1,
  nor: (values) => !values.includes(true),
  nand: (values) => values.includes(false),
  xnor: (values) => values.every((value) => value === values[0]),
  first: (values) => values[0],
  last: (values) => values[values.length - 1],
};

const isBlankOrAmount = (value: unknown) => BLANK.includes(value) || isAmount(value);

/** One value object of several: yes/no values combined, of numbers the largest, of all others the first. */
export function mergeAtributos(
  list: readonly unknown[] | null | undefined,
  mode: AtributosMode = 'union',
  { boolean: operator = 'or' }: { boolean?: BooleanOperator } = {},
): AtributosRecord {
  const members = (list ?? []).map((member) => (isValues(member) ? member : {}));
  const keys = new Set(members.flatMap(attrNames));
  const merged: AtributosRecord = {};
  for (const key of keys) {
    const owners = members.filter((member) => Object.hasOwn(member, key));
    if (mode !== 'union' && owners.length < members.length) continue;
    const values = owners.map((member) => member[key]);
    const combine = Object.hasOwn(COMBINE, operator) ? COMBINE[operator] : COMBINE.or;
    if (values.some((value) => typeof value === 'boolean')) merged[key] = combine(values.map(Boolean));
    else if (values.some((value) => typeof value === 'number') && values.every(isBlankOrAmount))
      merged[key] = Math.max(...values.map((value) => Number(value ?? 0)));
    else merged[key] = values[0];
  }
  return merged;
}

const FIELD_TYPES: Partial<Record<ATTR_TIPO, JsonFieldType>> = {
  [ATTR_TIPO.Boolean]: 'boolean',
  [ATTR_TIPO.Number]: 'number',
  [ATTR_TIPO.DateTime]: 'datetime',
};

export const resolveJsonFieldType = (tipo: ATTR_TIPO): JsonFieldType => FIELD_TYPES[tipo] ?? 'string';

export function defaultAtributoValue(type: string): AtributoValue {
  if (type === 'boolean') return false;
  return type === 'number' ? 0 : null;
}

/** A copy of the values with every defined key in it; keys without a definition stay. */
export function hydrateAtributos(
  values: AtributosRecord | null | undefined,
  definitions: readonly JsonFieldDefinition[],
): AtributosRecord {
  const hydrated: AtributosRecord = { ...values, idreg: values?.idreg ?? 'new' };
  for (const { key, type } of definitions) {
    if (!Object.hasOwn(hydrated, key)) hydrated[key] = defaultAtributoValue(type);
    if (type === 'boolean') hydrated[key] = !!hydrated[key];
  }
  return hydrated;
}

/** Where the icon's picture lies: files have a folder of their own, other names belong to the screen kit. */
export function resolveIcon(name: string | null | undefined): string | undefined {
  if (!name) return undefined;
  return name.includes('.') && !name.includes('/') ? `assets/icon/${name}` : name;
}

const SMALL = 30 / 45;

/** The icon as a name with its size. An object is changed in place. */
export function formatIconoAtributo(icono: Atributo['icono'], small = false): IconoAtributo | undefined {
  const icon = readIcon(icono);
  const name = resolveIcon(icon?.name);
  if (!icon || !name) return undefined;
  icon.name = name;
  if (small) icon.size.width = `${parseFloat(icon.size.width) * SMALL}px`;
  return icon;
}

function readIcon(icono: unknown): IconoAtributo | undefined {
  if (!icono) return undefined;
  if (typeof icono === 'object') {
    const { name, size } = icono as Partial<IconoAtributo>;
    return name && size?.width && size.height ? (icono as IconoAtributo) : undefined;
  }
  const text = String(icono).trim();
  if (!text.startsWith('{')) return { name: text, size: { width: '24px', height: '24px' } };
  try {
    return readIcon(JSON.parse(text));
  } catch {
    return undefined;
  }
}

export const fieldDefinition = (atributo: Atributo): JsonFieldDefinition => ({
  id: atributo.idreg,
  key: atributo.attrName,
  label: atributo.labelName,
  code: atributo.codigo,
  type: resolveJsonFieldType(atributo.tipo),
  icon: formatIconoAtributo(atributo.icono),
  color: atributo.color,
  required: !!atributo.requerido,
  order: atributo.prioridad,
});
