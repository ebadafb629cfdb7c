/*
 * Builds the address of a request from its settings. `resolveUrl` lets `resolveQuery` turn every
 * part into text, with an empty text for what is absent, and joins the parts that have one.
 * Parameters and order may be functions of the host, so both are awaited first. The clauses of a
 * search never enter the address: only their presence shows, as a prefix.
 */
import { firstValueFrom } from 'rxjs';
import { ApiEntity, type FieldList } from './api-entity';
import type { ExtraParams, ListOrder, ListSearch } from './entity-schema';
import { isOrderByDirectionType } from './order';
import { stringifyRelations, type Relations } from './relations';
import { resolveAsyncValue, resolveFunction } from './schema-values';

export interface EntityUrlOptions {
  /** The back-end's name of the entity, or an action. */
  entityName: string;
  id?: string | number | null;
  fields?: FieldList;
  relations?: Relations;
  orderBy?: ListOrder['pipe'] | ListOrder;
  search?: ListSearch;
  searchOR?: boolean;
  params?: ExtraParams;
  host: object;
}

interface EntityQueryParts {
  main: string;
  id: string;
  related: string;
  fields: string;
  orderBy: string;
  params: string;
}

/** The parts of a request's address, in the words of the back-end. */
export async function resolveQuery(options: EntityUrlOptions): Promise<EntityQueryParts> {
  const { entityName, id, fields, relations, host } = options;
  const params = await firstValueFrom(resolveAsyncValue(options.params, { host }, host));
  // A key of 0 becomes "0", which is truthy as text, so the address still gets `id=0`. Parameters
  // may be one text or a list: ["idFlota=7", "x=1"] gives "idFlota=7&x=1".
  return {
    main: entityName,
    id: String(id ?? ''),
    related: stringifyRelations(relations),
    fields: String(fields ?? ''),
    orderBy: await stringifyOrder(entityName, options.orderBy, host),
    params: [params ?? []].flat().join('&'),
  };
}

/** The address of a request. Values stand in it as they are: the back-end reads its query language unencoded. */
export async function resolveUrl(options: EntityUrlOptions): Promise<string> {
  const { main, id, related, fields, orderBy, params } = await resolveQuery(options);
  // Goes by whether a search is given, not by what it resolves to: a function counts before it is
  // called. A key rules the prefix out, and the order below too.
  const prefix = id || !options.search ? '' : options.searchOR ? 'search(OR)/' : 'search/';
  const query = [
    id && `id=${id}`,
    related && `rel=${related}`,
    fields && `fields=${fields}`,
    !id && orderBy && `orderBy=${orderBy}`,
    params,
  ].filter(Boolean);
  return prefix + main + (query.length ? `?${query.join('&')}` : '');
}

async function stringifyOrder(
  entity: string,
  given: EntityUrlOptions['orderBy'],
  host: object,
): Promise<string> {
  const order = given && typeof given === 'object' && 'pipe' in given ? given.pipe : given;
  const fields = typeof order === 'function' ? await resolveFunction(order, { host }, host) : order;
  // A bare direction names no field, so the address gets no `orderBy`.
  if (isOrderByDirectionType(fields)) return '';
  return ApiEntity.parseAndStringifyOrderByFields(entity, fields as FieldList | undefined).join(',');
}
