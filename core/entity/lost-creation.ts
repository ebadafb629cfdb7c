import { firstValueFrom, throwIfEmpty } from 'rxjs';
import { NoAnswerError } from '../api/api-error';
import type { ApiService } from '../api/api.service';
import { type ApiSearchClause, combineClauses } from './clauses';
import type { EntityModel } from './entity-model';
import { resolveUrl } from './entity-url';
import { splitEntities } from './fields';
import { isSameContent } from './same-content';

const MOST = 10;

/**
 * Looks for a row whose creation got no answer, by the fields that its list is searched by. Answers the row, or
 * nothing when it was not stored; fails when that can't be told.
 */
export async function findCreated<Row extends object>(
  api: ApiService,
  model: EntityModel<Row>,
  sent: Row,
  host: object,
): Promise<Row | undefined> {
  const { backend, detail, list, primaryKey } = model;
  const search = splitEntities([list.filter?.pipe ?? []].flat().join(','))
    .filter((field) => /^\w+$/.test(field))
    .map((field) => [field, '=', (sent as Record<string, unknown>)[field]] as const)
    .filter(([, , value]) => ['string', 'number'].includes(typeof value) && value !== '')
    .reduce<ApiSearchClause | undefined>(
      (clauses, term) => combineClauses(clauses, term as unknown as ApiSearchClause),
      undefined,
    );
  if (!search) throw new Error(`Nothing to find a ${model.name.singular} by`);
  const url = await resolveUrl({
    entityName: backend.plural,
    relations: detail.relations,
    fields: detail.fields,
    orderBy: `-${primaryKey}`,
    search,
    host,
  });
  const answer = api.post<Row[]>(`${url}&limit=${MOST}`, search);
  const found = await firstValueFrom(answer.pipe(throwIfEmpty(() => new NoAnswerError())));
  const same = found.find((row) => isSameContent(sent, row));
  if (!same && found.length) throw new Error(`There are ${found.length} like the lost one`);
  return same;
}
