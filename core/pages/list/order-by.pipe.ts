import { Pipe, type PipeTransform } from '@angular/core';
import { splitEntities } from '@core/entity/fields';
import { isOrderByDirectionType, normalizeDirection, type OrderDirection } from '@core/entity/order';
import { compare } from '@core/util/compare';
import { normalizeOrderField, type OrderField, orderFieldReader, rowOrder, sortRows } from './row-order';

/** What a page compares in place of a row's own value; asked without a receiver. */
type OrderValueResolver = (order: OrderBySection, row: never, value: unknown, page: never) => unknown;

export interface OrderBySection {
  pipe?: string | readonly OrderField[] | OrderDirection | null;
  /** Called with `host` after every sort. */
  callback?: ((page: never) => void) | null;
  host?: unknown;
}

export type OrderArgument = OrderBySection | string | OrderDirection | null | undefined;

const NOT_PROPERTIES =
  'Invalid arguments for sorting an array of objects. An array of properties was expected.';
const NOT_A_DIRECTION =
  'Argumentos inválidos para ordenar una lista de primitivos. Este error suele ocurrir cuando se mapean las filas y olvidamos la instrucción `return row;`, devolviendo incorrectamente un valor primitivo en lugar de una fila como objeto.';

/** Rows, texts or numbers in order, sorted in place. */
@Pipe({ name: 'orderBy', pure: false })
export class OrderByPipe implements PipeTransform {
  transform<T>(rows: T[] | null | undefined, order?: OrderArgument): T[] {
    if (!rows?.length) return [];
    const section = this.isComplex(order) ? order : undefined;
    const pipe = section ? section.pipe : (order as Exclude<OrderArgument, OrderBySection>);
    if (rows[0] !== null && typeof rows[0] === 'object') {
      if (!order) return rows;
      sortRows(rows as object[], fieldsOf(pipe), valueOf(section));
    } else {
      const direction = pipe ?? 'asc';
      if (!isOrderByDirectionType(direction)) throw new Error(NOT_A_DIRECTION);
      rows.sort((a, b) => compare(a, b, { direction: normalizeDirection(direction) }));
    }
    section?.callback?.(section.host as never);
    return rows;
  }

  isComplex(order: unknown): order is OrderBySection {
    if (!order || typeof order !== 'object') return false;
    const { callback } = order as OrderBySection;
    return !callback || typeof callback === 'function';
  }

  // Nothing uses these at present.

  normalizeProperty(field: OrderField): OrderField {
    return normalizeOrderField(field);
  }

  resolvePropertyValue(row: unknown, field: OrderField): unknown {
    return orderFieldReader(field)(row);
  }

  compareProperties<Row extends object>(fields: readonly OrderField[], section?: OrderBySection) {
    const { keys, compare } = rowOrder<Row>(fields, valueOf(section));
    return (a: Row, b: Row) => compare(keys(a), keys(b));
  }
}

function fieldsOf(pipe: unknown): OrderField[] {
  const fields = typeof pipe === 'string' ? splitEntities(pipe) : pipe;
  if (!Array.isArray(fields) || !fields.length) throw new Error(NOT_PROPERTIES);
  return fields.map(normalizeOrderField);
}

function valueOf(section?: OrderBySection) {
  const host = section?.host as { resolveOrderByValue?: OrderValueResolver } | undefined;
  const resolve = host?.resolveOrderByValue;
  return resolve && ((row: object, value: unknown) => resolve(section!, row as never, value, host as never));
}
