import dayjs from 'dayjs';
import { concatMap, defer, filter, finalize, firstValueFrom, map, merge, Subject } from 'rxjs';
import type { AbstractBaseClass } from '../base/abstract-base-class';
import { openPage } from '../base/open-page';
import { COMES_BACK } from '../base/show-overlay';
import type {
  MultiSelectInit,
  MultiSelectNotification,
  MultiSelectOptions,
  PickerOptions,
  PickRowInit,
  PickRowNotification,
  PickRowOptions,
} from '../pages/picker/picker-options';
import type { EntityModel } from './entity-model';
import { NEW } from './entity-schema';

/**
 * Any screen asks any list for its rows, and neither knows the other: the answer comes over one stream for the
 * whole application and finds its asker by the request's timestamp.
 */
export const pickRowNotify = new Subject<PickRowNotification>();
export const multiSelectNotify = new Subject<MultiSelectNotification>();

type Base = Pick<AbstractBaseClass, 'injector' | 'navigate' | 'modalCtrl' | 'popoverCtrl'>;

/** The service that asks. */
interface PickerHost extends Base {
  /** Requests of several rows on their way to a routed list, by timestamp. */
  readonly multiSelectInit: Record<string, MultiSelectInit>;
  readonly theme: { checkStatusBar(): unknown };
}

/** The chosen row; nothing when the picker closed without a choice. A new row is created and saved on the way. */
export function pickRow<Row>(host: PickerHost, options: PickRowOptions): Promise<Row | undefined> {
  const { selected = null, canCreate = false, requestOnInit = false, queryParamsForDetail } = options;
  const { filter: clauses, title, initialize = {}, timestamp = uniqueTimestamp() } = options;
  const answers = pickRowNotify.pipe(
    filter((answer) => answer.timestamp === timestamp),
    concatMap(async ({ model, row }) => {
      if (!isNew(row, model)) return { row };
      const query = { pickRowNotify: true, pickRowTimestamp: timestamp, ...queryParamsForDetail };
      // The record page answers under the same timestamp, once the row is saved.
      return (await openDetail(host, model as EntityModel, row!, query)) ? undefined : {};
    }),
    filter((answer) => !!answer),
    map(({ row }) => (row ?? undefined) as Row | undefined),
  );
  const shared = { timestamp, selected, filter: clauses, requestOnInit, canCreate, queryParamsForDetail };
  const refused = openPicker(
    host,
    options,
    { pickRowNotify: true, pickRowTimestamp: timestamp, selected, canCreate, filter: asText(clauses) },
    { initializePickRow: { ...shared, ...shownAs(options, title), initialize } satisfies PickRowInit },
  ).pipe(map(() => undefined));
  return firstValueFrom(merge(answers, refused));
}

/** The chosen rows; none when the picker closed without a choice. */
export function multiSelectRows<Row>(host: PickerHost, options: MultiSelectOptions): Promise<Row[]> {
  const { name, filter: clauses, title, checkedRows = [], initialize = {} } = options;
  const { timestamp = uniqueTimestamp() } = options;
  const answers = multiSelectNotify.pipe(
    filter((answer) => answer.timestamp === timestamp),
    map(({ rows }) => rows as Row[]),
  );
  const init: MultiSelectInit = { name, timestamp, filter: clauses, checkedRows, initialize };
  if (options.mode === 'navigation') host.multiSelectInit[timestamp] = { ...init, multiSelectNotify: true };
  const refused = openPicker(
    host,
    options,
    { multiSelectNotify: true, multiSelectTimestamp: timestamp },
    { initializeMultiSelect: { ...init, ...shownAs(options, title) } satisfies MultiSelectInit },
  ).pipe(map((): Row[] => []));
  return firstValueFrom(merge(answers, refused).pipe(finalize(() => delete host.multiSelectInit[timestamp])));
}

const shownAs = ({ mode }: PickerOptions, title?: string) =>
  mode === 'popover' ? { isPopover: true } : { title, isModal: true };

/** Says something only when the picker can't be opened: an answer will never come then. */
function openPicker(
  host: PickerHost,
  { mode = 'modal', component, route, cssClass }: PickerOptions,
  queryParams: Record<string, unknown>,
  inputs: Record<string, unknown>,
) {
  const open = async () => {
    if (mode === 'navigation') return host.navigate([route].flat(), { queryParams, info: COMES_BACK });
    if (component) {
      const overlays = mode === 'modal' ? host.modalCtrl : host.popoverCtrl;
      const overlay = await overlays.create({ component, cssClass, componentProps: inputs });
      await overlay.present();
      await overlay.onDidDismiss();
    } else {
      await openPage(host, route!, { present: mode, cssClass, inputs });
    }
    host.theme.checkStatusBar();
    return true;
  };
  return defer(open).pipe(filter((opened) => !opened));
}

async function openDetail(
  host: PickerHost,
  model: EntityModel,
  row: object,
  queryParams: Record<string, unknown>,
): Promise<boolean> {
  const route = await firstValueFrom(model.resolveRoute(model.detail.route, { host }, row));
  return host.navigate(route, { queryParams, info: COMES_BACK });
}

function isNew(row: unknown, model: unknown): boolean {
  const { primaryKey = 'idreg' } = (model ?? {}) as Partial<EntityModel>;
  return !!row && (row as Record<string, unknown>)[primaryKey] === NEW;
}

/** Clauses in an address are JSON. */
const asText = (clauses: unknown) => (clauses ? JSON.stringify(clauses) : undefined);

let last = 0;

/** Local time in milliseconds, and never the same twice: it is all that tells two requests apart. */
function uniqueTimestamp(): string {
  last = Math.max(Date.now(), last + 1);
  return dayjs(last).format('YYYY-MM-DD HH:mm:ss.SSS');
}
