import { answered, isUncertain, NoAnswerError, NOT_SENT } from '../api/api-error';
import { SessionScope } from '../base/session-scope';
import type { RowId } from '../util/rows';
import type { AppEntityService } from './app-entity.service';
import { EntityModel } from './entity-model';
import type { EntityQuery } from './entity-query';
import { NEW } from './entity-schema';
import { resolveUrl } from './entity-url';
import { nextMoment } from './row-store';

export interface ActOptions {
  /** Whose relations the answer carries; without it the service's own entity's, where there is a row. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- a service serves entities of any row
  query?: EntityQuery<any> | EntityModel<any>;
  /** Further parameters of the address: "forzarPago=1". */
  params?: string | readonly string[];
  /** The back-end takes the row's key alone, and answers no row. */
  isPlain?: boolean;
  /** What is sent; without it the row. */
  body?: unknown;
  /** On which the schema's functions are evaluated. */
  host?: object;
  showLoader?: boolean;
  loaderText?: string;
  /** False leaves it to the caller to tell a failure. */
  alertError?: boolean;
}

interface Running {
  action: string;
  /** Tells a second click from another wish. */
  content: string;
  answer: Promise<unknown>;
}

/** The rows on which actions of the back-end are running: their buttons wait. */
export class BusyRows {
  private readonly running = new Map<string, Running[]>();

  has(key: RowId | null | undefined): boolean {
    return this.running.has(String(key));
  }
  /** Name of the action that runs, for the button that shows it. */
  get(key: RowId | null | undefined): string | undefined {
    return this.running.get(String(key))?.[0].action;
  }

  /** A second click joins the first; another action of the same row follows those before it. */
  run<T>(key: RowId | undefined, action: string, content: string, work: () => Promise<T>): Promise<T> {
    const place = key === undefined ? '' : String(key);
    const others = this.running.get(place) ?? [];
    const same = others.find((other) => other.action === action && other.content === content);
    if (same) return same.answer as Promise<T>;
    const before = key === undefined ? undefined : others.at(-1)?.answer;
    const own: Running = {
      action,
      content,
      answer: (before ? before.then(work, work) : work()).finally(() => {
        const left = this.running.get(place)!.filter((one) => one !== own);
        if (left.length) this.running.set(place, left);
        else this.running.delete(place);
      }),
    };
    this.running.set(place, [...others, own]);
    return own.answer as Promise<T>;
  }
}

/** The way of every action on a row of the back-end; `AppEntityService.act` says what it does. */
export async function act<Row extends object>(
  service: AppEntityService,
  action: string,
  row: Partial<Row> | null,
  options: ActOptions,
): Promise<Row> {
  const { body = row ?? {}, params, host = service, showLoader, loaderText, alertError = true } = options;
  const model = modelOf(service, options.query);
  const primaryKey = model?.primaryKey ?? 'idreg';
  const given = (row as Record<string, unknown> | null)?.[primaryKey] as RowId | null | undefined;
  const key = given === NEW || given === null ? undefined : given;
  const isOver = service.injector.get(SessionScope).watch();

  const send = async () => {
    // Whoever sits here by now has asked for nothing.
    if (isOver()) throw new NoAnswerError(NOT_SENT);
    // Without a row the answer is none either, or one of another kind.
    const answersRow = !options.isPlain && (key !== undefined || !!options.query);
    const { relations, fields } = (answersRow ? model?.detail : undefined) ?? {};
    const url = await resolveUrl({ entityName: action, id: key, relations, fields, params, host });
    const method = key === undefined ? 'POST' : 'PUT';
    const request = service.api.request<Row>(method, url, { body, showLoader, loaderText });
    const at = nextMoment();
    const announce = (answer: unknown) => key !== undefined && model && tell(service, model, row!, answer);
    try {
      const answer = await answered(request);
      if (answer && typeof answer === 'object') service.askedAt.set(answer, at);
      announce(options.isPlain ? null : answer);
      return answer;
    } catch (error) {
      // It may have been done all the same: whoever shows the row looks at what it is now.
      if (isUncertain(error)) announce(null);
      throw error;
    }
  };
  try {
    return await service.busy.run(key, action, JSON.stringify([params, body]), send);
  } catch (error) {
    if (alertError) await service.tellFailure(error);
    throw error;
  }
}

const modelOf = (service: AppEntityService, query: ActOptions['query']): EntityModel | undefined => {
  if (query) return 'model' in query ? query.model : query;
  return service.schema && new EntityModel(service.schema, service.translate);
};

/** Some actions answer the row as record pages read it; after the others those read it again. */
function tell(service: AppEntityService, model: EntityModel, row: object, answer: unknown) {
  const keyOf = (value: unknown) => (value as Record<string, unknown> | null)?.[model.primaryKey];
  const isWhole = !!answer && keyOf(answer) === keyOf(row);
  service.modified.next({ entity: model, row: isWhole ? answer : row, isWhole });
}
