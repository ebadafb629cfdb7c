import { Injectable } from '@angular/core';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntityRow } from '@core/entity/entity-schema';
import { type Observable, Subject } from 'rxjs';
import type { TraduccionTexto } from './traduccion.model';
import { traduccionesSchema } from './traducciones.schema';

/** Languages, and the texts of the console in each of them. */
@Injectable({ providedIn: 'root' })
export class LocalizacionService extends AppEntityService {
  /** Opens the advanced search of the translations, while they show. */
  readonly advancedSearchSubject = new Subject<void>();

  export(body: unknown): Observable<unknown> {
    return this.api.post('export', body);
  }

  import(body: unknown): Observable<unknown> {
    return this.api.post('import', body);
  }

  /** Brings the table of texts in step with a saved record. */
  announceTexts(created: readonly TraduccionTexto[], modified: readonly TraduccionTexto[]): void {
    const [table] = this.findQueries(traduccionesSchema.queryKey!, { throwError: false });
    if (!table) return;
    const tell = (subject: Subject<EntityRowEvent>, row: EntityRow) => subject.next({ entity: table, row });
    const isPartial = !!table.page && !table.completed;
    // A table that doesn't hold everything begins again, once, for whatever is new.
    if (isPartial && created.length) return tell(this.created, created[0]);
    for (const text of created) tell(this.created, text);
    for (const text of modified) {
      if (!isPartial || table.indexOf(text.idreg) >= 0) tell(this.modified, text);
    }
  }
}
