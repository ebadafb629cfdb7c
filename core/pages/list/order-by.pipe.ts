/*
 * Sorts an array in place and returns that same array, choosing the way by its first element.
 * Objects go to `orderRows` with fields or a section; anything else is compared directly by a
 * direction. The pipe is impure, so in a template Angular would sort, and call the section's
 * callback, at every change detection.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { isOrderByDirectionType, normalizeDirection, type OrderDirection } from '@core/entity/order';
import { compare } from '@core/util/compare';
import {
  normalizeOrderField,
  type OrderBySection,
  type OrderField,
  orderFieldReader,
  orderRows,
  orderValueOf,
  rowOrder,
} from './row-order';

export type OrderArgument = OrderBySection | string | OrderDirection | null | undefined;

const NOT_A_DIRECTION =
  'Argumentos inválidos para ordenar una lista de primitivos. Este error suele ocurrir cuando se mapean las filas y olvidamos la instrucción `return row;`, devolviendo incorrectamente un valor primitivo en lugar de una fila como objeto.';

// Lists order by `orderRows` itself, and only when something has changed: nothing uses this pipe at present.

/** Rows, texts or numbers in order, sorted in place. */
@Pipe({ name: 'orderBy', pure: false })
export class OrderByPipe implements PipeTransform {
  transform<T>(rows: T[] | null | undefined, order?: OrderArgument): T[] {
    // Nothing to sort gives a new empty array, and the callback isn't called.
    if (!rows?.length) return [];
    const section = this.isComplex(order) ? order : undefined;
    if (rows[0] !== null && typeof rows[0] === 'object') {
      if (!order) return rows;
      orderRows(rows as object[], section ?? (order as string));
    } else {
      // Plain values have no fields, so the order can only be a direction, ascending by default. A
      // field name such as "nombre" throws here.
      const direction = (section ? section.pipe : order) ?? 'asc';
      if (!isOrderByDirectionType(direction)) throw new Error(NOT_A_DIRECTION);
      rows.sort((a, b) => compare(a, b, { direction: normalizeDirection(direction) }));
    }
    // Only after sorting, so that the host finds the rows in their new order.
    section?.callback?.(section.host as never);
    return rows;
  }

  isComplex(order: unknown): order is OrderBySection {
    if (!order || typeof order !== 'object') return false;
    const { callback } = order as OrderBySection;
    return !callback || typeof callback === 'function';
  }

  normalizeProperty(field: OrderField): OrderField {
    return normalizeOrderField(field);
  }

  resolvePropertyValue(row: unknown, field: OrderField): unknown {
    return orderFieldReader(field)(row);
  }

  compareProperties<Row extends object>(fields: readonly OrderField[], section?: OrderBySection) {
    const { keys, compare } = rowOrder<Row>(fields, orderValueOf(section));
    // The keys of both rows are read again at each comparison.
    return (a: Row, b: Row) => compare(keys(a), keys(b));
  }
}
