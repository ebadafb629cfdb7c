import type { Params } from '@angular/router';
import type { RowId } from '../util/rows';
import type { AppEntityService } from './app-entity.service';
import type { EntitySchema } from './entity-schema';

interface RecordPage<Row extends object> {
  schema: EntitySchema<Row>;
  id: RowId;
  path: string;
  /** Of the component that shows the record. */
  selector: string;
  showLoader?: boolean;
  queryParams?: Params;
}

/**
 * Reads a row and opens its page. A page that already shows it is left alone: then the answer is its row, or false
 * when it lies under other pages. False as well when the page must not open, or somebody has gone elsewhere meanwhile.
 */
export async function openRecord<Row extends object>(
  service: AppEntityService,
  { schema, id, path, selector, showLoader, queryParams }: RecordPage<Row>,
): Promise<Row | false> {
  const page = service.activeComponents.find(selector, id);
  if (page) return service.router.url.split(/[?#]/)[0] === path && (service.clone(page.row) as Row);
  const here = service.router.url;
  const row = await service.preloadRow(service.registerQuery(schema), id, { showLoader });
  if (service.router.url !== here) return false;
  const letter = { preloadedRow: row };
  return (await service.openWith(service, letter, () => service.navigate([path], { queryParams }))) && row;
}
