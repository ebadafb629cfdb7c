/*
 * Shows the flat table of texts with their path, key and language. Its rows are texts, but what
 * opens and what gets deleted is the dictionary record that several rows may share, so selection
 * and delete events are translated from one to the other through idLocalize. The advanced search
 * opens whenever the service's subject fires.
 */
import { Component, inject } from '@angular/core';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import { EntityName } from '@core/entity/entity-name';
import { NEW } from '@core/entity/entity-schema';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import type { RowEventKind } from '@core/pages/list/list-core';
import { FlagComponent } from '@core/widgets/flag.component';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { LocalizacionService } from '../localizacion.service';
import { fullKey, type TraduccionRow } from '../traduccion.model';
import { traduccionesSchema, traduccionSchema } from '../traducciones.schema';
import { TraduccionesSearchComponent } from './traducciones-search.component';

/** Every text of the console, one language beside the other. It stays empty until something is searched. */
@Component({
  selector: 'app-traducciones-list',
  imports: [...ListParts, FlagComponent, IonButton, TranslatePipe],
  templateUrl: './traducciones-list.page.html',
})
export class TraduccionesListPage extends AbstractListComponent<TraduccionRow> {
  override readonly service = inject(LocalizacionService);
  override readonly schema = traduccionesSchema;
  readonly fullKey = fullKey;
  /**
   * The field of each column is the name on the backend, with the relation in front where the
   * value comes from one; cell reads the same value from the loaded row.
   */
  readonly columns: ListColumns<TraduccionRow> = {
    path: {
      title: 'traducciones.path',
      field: 'localize.path',
      width: 'minmax(0, 18rem)',
      // The relation is optional on a row, hence the safe access.
      cell: ({ localize }) => localize?.path,
    },
    key: {
      title: 'traducciones.key',
      field: 'localize.key',
      width: 'minmax(0, 18rem)',
      cell: ({ localize }) => localize?.key,
    },
    lang: { title: 'generic.language', icon: '', field: 'lang.isoCode', width: '2rem' },
    text: {
      title: 'common.descripcion',
      field: 'description',
      width: 'minmax(20rem, 40rem)',
      cell: ({ description }) => description,
    },
  };

  protected override readonly advanced = { form: () => TraduccionesSearchComponent };

  override ngOnInit(): void {
    super.ngOnInit();
    // Going through the service lets code outside this page open the search.
    this.follow(this.service.advancedSearchSubject, () => void this.search.showAdvancedSearch());
  }

  /** A text opens the record that it belongs to. */
  override selectRow(row?: TraduccionRow | typeof NEW | null): void {
    // No row, or NEW, asks for a new record, which the base class handles.
    if (!row || row === NEW) return super.selectRow(NEW);
    const { idLocalize } = row;
    const query = this.service.registerQuery(traduccionSchema);
    // The row's own idreg is that of the text, so it is replaced: text 31 of record 8 opens
    // /traduccion/8, with the query of the record's schema.
    super.selectRow(row, { idreg: idLocalize, query, route: ['/traduccion', idLocalize] });
  }

  /** A deleted record takes its texts in every language with it. */
  override async notifyCacheRow(event: EntityRowEvent, kind: RowEventKind): Promise<void> {
    // Everything but the delete of a translation takes the usual way.
    if (kind !== 'delete' || !EntityName.equals(event.entity, this.query))
      return super.notifyCacheRow(event, kind);
    // Here event.row is the record, so its idreg is matched with idLocalize. The matches are
    // collected in a new array first, so that removing rows doesn't upset the loop.
    const texts = this.rows.filter(({ idLocalize }) => idLocalize === event.row.idreg);
    for (const text of texts) this.spliceRow(text);
  }
}
