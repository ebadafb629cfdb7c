/*
 * Two pages that edit one list of towns each, on a common base class and a common template. A
 * subclass names its list and its texts; the base reads that list from the row, replaces it on
 * each edit and marks the page dirty by hand, because the form has no controls. TownRules draws
 * the entries and emits the add and remove that the base handles.
 */
import { Component, Directive, inject } from '@angular/core';
import { FormGroup } from '@angular/forms';
import type { EntityRow } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { settingsSchema } from './settings-schema';
import type { BookingSettings, PoblacionEntry } from './settings.model';
import { BookingSettingsService } from './settings.service';
import { TownRules } from './town-rules.component';

type Settings = EntityRow & BookingSettings;

/**
 * Reads title and hint, which the base class doesn't declare, so a further subclass has to define
 * them along with list.
 */
const template = `
  <town-rules
    [record]="this"
    [title]="title"
    [text]="hint"
    [entries]="permitidas"
    [names]="names"
    (add)="addPoblacion()"
    (remove)="deletePoblacion($event)"
  />
`;

/** The towns where trips of a kind may begin; none means that they may begin nowhere else than the back-end says. */
@Directive()
abstract class PoblacionesPermitidas extends AbstractDetailComponent<Settings> {
  override readonly service = inject(BookingSettingsService);
  override readonly schema = settingsSchema('bookingSettings', new FormGroup({}));
  /**
   * The getter, both edits and the save all use this key, so each page changes its own list alone.
   */
  protected abstract readonly list: 'reservas_permitidas' | 'solicitudes_permitidas';
  readonly names = ({ poblacion }: PoblacionEntry) => [poblacion];

  get permitidas(): PoblacionEntry[] {
    return this.row[this.list] ?? [];
  }

  async addPoblacion(): Promise<void> {
    // One condition for each town already listed, so that none is offered again: ids 3 and 8 give
    // idreg <> 3 and idreg <> 8.
    const listed = this.permitidas.map(({ id }) => ['idreg', '<>', id]);
    const town = await this.service.pickRow<{ idreg: number; locality: string }>({
      route: 'poblaciones',
      title: 'common.poblacionesList',
      filter: { AND: listed },
      requestOnInit: true,
    });
    if (!town) return;
    const entries = [...this.permitidas, { id: town.idreg, poblacion: town.locality }];
    // Sorts the new array, not the one in the row. This comparison goes by character code; on
    // screen TownRules sorts again by Spanish rules.
    this.row[this.list] = entries.sort((a, b) => (a.poblacion < b.poblacion ? -1 : 1));
    this.markAsDirty();
  }

  deletePoblacion(entry: PoblacionEntry): void {
    // By identity, so entry has to be the object that the list holds.
    this.row[this.list] = this.permitidas.filter((other) => other !== entry);
    this.markAsDirty();
  }

  /** This list alone: the back-end keeps what a save leaves out. */
  override saving(): Settings {
    return { [this.list]: this.permitidas };
  }
}

@Component({ selector: 'app-booking-reservas-permitidas', imports: [TownRules], template })
export class BookingReservasPermitidasPage extends PoblacionesPermitidas {
  protected readonly list = 'reservas_permitidas';
  readonly title = 'bookingSetting.reservas_permitidas';
  readonly hint = 'booking.listadoPoblaciones_reservas_text';
}

@Component({ selector: 'app-booking-solicitudes-permitidas', imports: [TownRules], template })
export class BookingSolicitudesPermitidasPage extends PoblacionesPermitidas {
  protected readonly list = 'solicitudes_permitidas';
  readonly title = 'bookingSetting.solicitudes_permitidas';
  readonly hint = 'booking.listadoPoblaciones_solicitudes_text';
}
