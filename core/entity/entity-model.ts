/*
 * Gives a page or service its own completed copy of a schema, and builds from it the addresses for
 * the back-end and the paths of record pages. The constructor does the copying and completing
 * once; the getters and methods then read that one schema. What a caller passes for an address
 * goes before what the list declares. Routes take their values from the row and from the current
 * route of the host. The statics offer the underlying helpers without a model.
 */
import type { TranslateService } from '@ngx-translate/core';
import { defer, type Observable } from 'rxjs';
import { deepClone } from '../util/deep';
import { ApiEntity } from './api-entity';
import type {
  EntityNames,
  EntityRow,
  EntitySchema,
  ListOrder,
  ListSearch,
  ResolvedSchema,
} from './entity-schema';
import { resolveQuery, resolveUrl } from './entity-url';
import { resolveSchema } from './resolve-schema';
import {
  resolveAsyncValue,
  resolveFunction,
  resolveParam,
  resolveRowHook,
  routeOf,
  type HostOption,
} from './schema-values';

/**
 * An option that is undefined or null falls back to the list of the schema, whereas an empty text
 * or list replaces it.
 */
export interface ModelUrlOptions {
  id?: string | number | null;
  /** In place of the back-end's name of the entity. */
  entityName?: string;
  search?: ListSearch;
  orderBy?: ListOrder['pipe'] | ListOrder;
  /** In place of the list's own parameters. */
  extraParams?: string | readonly string[] | null;
  host: object;
}

/** A schema with its defaults and texts, as one page or service uses it: a copy, so the declaration never changes. */
export class EntityModel<Row extends object = EntityRow> {
  static resolveUrl = resolveUrl;
  static resolveParam = resolveParam;
  static resolveAsyncValue = resolveAsyncValue;
  static resolveRowHook = resolveRowHook;

  readonly schema: ResolvedSchema<Row>;

  constructor(schema: EntitySchema<Row> | string, translate?: TranslateService) {
    // Completing works on the copy, so one declaration can serve many models without taking on
    // their defaults or form values.
    this.schema = resolveSchema(deepClone(schema), translate);
  }

  get name(): EntityNames {
    return this.schema.name;
  }
  get backend(): EntityNames {
    return this.schema.backend;
  }
  get friendly(): EntityNames {
    return this.schema.friendly;
  }
  get primaryKey(): string {
    return this.schema.primaryKey;
  }
  get showLoader(): boolean {
    return this.schema.showLoader;
  }
  get preload(): boolean {
    return this.schema.preload;
  }
  get detail(): ResolvedSchema<Row>['detail'] {
    return this.schema.detail;
  }
  get list(): ResolvedSchema<Row>['list'] {
    return this.schema.list;
  }

  /** The address of the list, or with an `id` of one row as the list sees it. */
  resolveUrl({ id, entityName, search, orderBy, extraParams, host }: ModelUrlOptions): Promise<string> {
    const { list, backend } = this;
    // `fields`, `relations` and `searchOR` come from the schema alone. An `id` switches to the
    // singular name, unless `entityName` is given.
    return resolveUrl({
      id,
      entityName: entityName ?? (id ? backend.singular : backend.plural),
      fields: list.fields,
      relations: list.relations,
      searchOR: list.searchOR,
      search: search ?? list.search,
      orderBy: orderBy ?? list.orderBy,
      params: extraParams ?? list.params,
      host,
    });
  }

  /** The path of the record page for a row, ready for the router. */
  resolveRoute(
    route: ResolvedSchema<Row>['detail']['route'],
    { host }: HostOption,
    row: Partial<Row>,
  ): Observable<string[]> {
    // Nothing runs before the subscription, and each subscription resolves anew. The async
    // function also turns what `fillRoute` throws into an error of the stream.
    return defer(async () => {
      // A function may answer one text or a list of them; `flat` makes a list of both. Its answer
      // is used as it is, so this way needs no primary key.
      if (typeof route === 'function') return [await resolveFunction(route, { host }, row, host)].flat();
      return [this.fillRoute(route, host, row)];
    });
  }

  private fillRoute(route: string, host: object, row: Record<string, unknown> | null | undefined): string {
    if (!row) throw new Error('No se ha suministrado la fila de datos para resolver la ruta');
    // After the test for a missing row, because `in` throws on null. It asks whether the key is
    // there, not what it holds.
    if (!(this.primaryKey in row)) {
      throw new Error(
        'No se ha encontrado la clave primaria en la fila de datos suministrada para resolver la ruta',
      );
    }
    // Required even if `:id` is the path's sole parameter.
    const from = routeOf(host);
    if (!from) {
      throw new Error(
        "No se ha encontrado una instancia de 'ActivatedRoute' en el host para poder resolver los parámetros de la ruta.",
      );
    }
    // `/servicio/:idServicio/oferta/:id` with 3 in the route and `idreg` 12 becomes
    // `/servicio/3/oferta/12`; the empty text before the first slash keeps that slash when joined.
    return route
      .replace('_', '-')
      .split('/')
      .map((segment) => {
        // Tested before the other parameters, or `:id` would be filled with the id of the page now
        // open instead of the row's.
        if (segment === ':id') return String(row[this.primaryKey]);
        return segment.startsWith(':') ? resolveParam(from.snapshot, segment.slice(1)) : segment;
      })
      .join('/');
  }

  // Nothing uses these at present.

  static resolveQuery = resolveQuery;
  static resolveFunction = resolveFunction;
  static resolveSchema = resolveSchema;
  static getRowValue = ApiEntity.getRowValue;
}
