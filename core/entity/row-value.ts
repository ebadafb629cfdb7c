import { memoByText } from '../util/memo';
import { splitTableAndFields } from './fields';
import { sanitizePropertyName } from './names';

type Read = (row: Record<string, unknown>) => unknown;

/**
 * The value at a path of the row: "nombre", "cliente?.user.nombre" ("?" forgives a missing relation), or
 * several joined by a blank, "nombre,apellidos".
 */
export function getRowValue(row: object, path: string | null | undefined): unknown {
  return path ? reader(path)(row as Record<string, unknown>) : undefined;
}

/** Lists read the same few paths out of thousands of rows. */
const reader = memoByText(buildReader);

function buildReader(path: string): Read {
  if (path.includes(',')) {
    const parts = path.split(',').map((part) => part.trim());
    const readers = parts.filter(Boolean).map(buildReader);
    return (row) =>
      readers
        .map((read) => read(row))
        .join(' ')
        .trim();
  }
  if (!path.includes('.')) {
    const name = sanitizePropertyName(path);
    return (row) => row[name];
  }
  const { table, columns, optional } = splitTableAndFields(path, { sanitizeNames: true });
  const rest = buildReader(columns[0]);
  return (row) => {
    const related = row[table];
    if (related) return rest(related as Record<string, unknown>);
    if (!optional && !(table in row)) {
      throw new Error(`No se ha encontrado la propiedad '${table}' en la fila filtrada.`);
    }
    return undefined;
  };
}
