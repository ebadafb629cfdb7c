import { splitEntities, splitTableAndFields } from '@core/entity/fields';
import { memoByText } from '@core/util/memo';

/** One step of a searched field: the property, and where to look inside it. */
export interface FieldPath {
  name: string;
  /** Rows may lack the property. */
  optional: boolean;
  /** Paths inside the property's value; without any, all of it counts. */
  inner?: readonly FieldPath[];
}

export type FieldList = string | readonly string[];

const parse = memoByText((fields): readonly FieldPath[] => splitEntities(fields).map(parseField));

/** Reads a schema's field list: "nombre, user?.email, poblacion(locality,alias)". */
export function parseFields(fields: FieldList): readonly FieldPath[] {
  return typeof fields === 'string' ? parse(fields) : fields.flatMap(parse);
}

function parseField(field: string): FieldPath {
  const { table, columns, optional } = splitTableAndFields(field, { sanitizeNames: true });
  return table
    ? { name: table, optional, inner: columns.map(parseField) }
    : { name: columns[0].replace(/^-/, ''), optional };
}
