import { pause } from '@core/util/pause';
import { goOnWith } from '@core/util/told';
import { answered, NoAnswerError, UNKNOWN_OUTCOME } from '../api/api-error';
import type { ApiService } from '../api/api.service';
import { ServerPresence } from '../api/server-presence';
import { SessionScope } from '../base/session-scope';
import type { AppEntityService } from './app-entity.service';
import { type ApiSearchClause, combineClauses } from './clauses';
import type { EntityModel } from './entity-model';
import { resolveUrl } from './entity-url';
import { splitEntities } from './fields';
import { isSameContent } from './same-content';

const MOST = 10;
/** What was cut off may still be on its way into the records. */
const LOOK_AGAIN_AFTER_MS = 1_000;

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
  const found = await answered(api.post<Row[]>(`${url}&limit=${MOST}`, search));
  const same = found.find((row) => isSameContent(sent, row));
  if (!same && found.length) throw new Error(`There are ${found.length} like the lost one`);
  return same;
}

/** What `find` brings of a row whose creation got no answer; fails by saying what was found instead. */
export async function lookForCreated<Row>(find: () => Promise<Row | undefined>): Promise<Row> {
  const again = () => pause(LOOK_AGAIN_AFTER_MS).then(find);
  let found: Row | undefined;
  try {
    found = (await find()) ?? (await again());
  } catch {
    throw new NoAnswerError(UNKNOWN_OUTCOME);
  }
  if (!found) throw new NoAnswerError('api.notThere');
  return found;
}

/**
 * Whether to create a row after an earlier one had no answer: not if that one is there after all, which it answers, nor
 * if nobody can tell and the user had rather look first.
 */
export async function mayCreateAgain<Row extends object>(
  service: AppEntityService,
  model: EntityModel<Row>,
  sent: Row,
): Promise<Row | boolean> {
  try {
    return (await service.findCreated(model, sent)) ?? true;
  } catch (error) {
    if (error instanceof NoAnswerError) throw error;
    return service.showAlert({ header: 'common.Atencion', message: 'common.quizasGuardado', YesNo: true });
  }
}

/** Somebody has given up a row that may be there all the same: as soon as the server can say so, he is told. */
export async function tellIfCreated<Row extends object>(
  service: AppEntityService,
  model: EntityModel<Row>,
  sent: Row,
): Promise<void> {
  const isOver = service.injector.get(SessionScope).watch();
  await service.injector.get(ServerPresence).doubt();
  const found = isOver() ? undefined : await service.findCreated(model, sent).catch(goOnWith());
  if (!found || isOver()) return;
  const registro = `${model.detail.headerTitle} ${String((found as Record<string, unknown>)[model.primaryKey])}`;
  const message = service.translate.instant('common.guardadoSinRespuesta', { registro }) as string;
  await service.showAlert({ header: 'common.Atencion', message });
}
