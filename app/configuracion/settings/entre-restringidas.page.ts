/*
 * Edits a list of town pairs that lives in the row, while the form has no controls. TownRules
 * shows the pairs and emits add and remove; the page asks for two towns in turn, refuses a pair
 * that is already listed, and puts a new array in the row. As no control changes, each edit has to
 * call markAsDirty itself.
 */
import { Component, inject } from '@angular/core';
import { FormGroup } from '@angular/forms';
import type { EntityRow } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { settingsSchema } from './settings-schema';
import {
  type BookingSettings,
  isSamePair,
  type PoblacionEntry,
  type RestriccionPoblaciones,
} from './settings.model';
import { BookingSettingsService } from './settings.service';
import { TownRules } from './town-rules.component';

type Settings = EntityRow & BookingSettings;

/** Pairs of towns between which no booking is taken. */
@Component({
  selector: 'app-booking-entre-restringidas',
  imports: [TownRules],
  template: `
    <town-rules
      title="bookingSetting.entre_poblaciones_restringidas"
      text="booking.listadoPoblaciones_entre_poblaciones_restringidas_text"
      [record]="this"
      [entries]="restringidas"
      [names]="names"
      [inOrder]="true"
      (add)="addPoblacion()"
      (remove)="deleteResrticcion($event)"
    />
  `,
})
export class BookingEntreRestringidasPage extends AbstractDetailComponent<Settings> {
  override readonly service = inject(BookingSettingsService);
  override readonly schema = settingsSchema('bookingSettings', new FormGroup({}));
  readonly names = (pair: RestriccionPoblaciones) => pair.map(({ poblacion }) => poblacion);
  /** The first town of a pair while the second one is being chosen. */
  primeraPoblacion?: PoblacionEntry;

  /**
   * A row without the list counts as an empty one, so the methods below can spread and filter it.
   */
  get restringidas(): RestriccionPoblaciones[] {
    return this.row.entre_poblaciones_restringidas ?? [];
  }

  /**
   * If either picker gives no town, the list stays as it was.
   */
  async addPoblacion(): Promise<void> {
    try {
      this.primeraPoblacion = await this.pickTown();
      const first = this.primeraPoblacion;
      // The second picker leaves out the first town, so a pair can't be the same town twice.
      const second = first && (await this.pickTown(['idreg', '<>', first.id]));
      if (first && second) await this.addPair([first, second]);
    } finally {
      // Runs also when a picker gives nothing or throws, so no half-made pair stays behind.
      this.primeraPoblacion = undefined;
    }
  }

  private async pickTown(filter?: unknown): Promise<PoblacionEntry | undefined> {
    const town = await this.service.pickRow<{ idreg: number; locality: string }>({
      route: 'poblaciones',
      title: 'common.poblacionesList',
      filter,
      requestOnInit: true,
    });
    return town && { id: town.idreg, poblacion: town.locality };
  }

  private async addPair(pair: RestriccionPoblaciones) {
    if (this.isDuplicated(pair)) {
      await this.showAlert({
        header: 'bookingSetting.restriccionDuplicada',
        message: 'bookingSetting.entrePoblacionesRestringidasDuplicada',
      });
      return;
    }
    // A new array and not a push: the getter may have returned its own [], which isn't part of the
    // row, and the pair would be lost.
    this.row.entre_poblaciones_restringidas = [...this.restringidas, pair];
    this.markAsDirty();
  }

  /**
   * With the pair 3 and 8 listed, 8 and 3 is a duplicate too.
   */
  isDuplicated(pair: RestriccionPoblaciones): boolean {
    return this.restringidas.some((other) => isSamePair(other, pair));
  }

  /**
   * Compares by identity, so it needs the very object from the list; a copy with the same ids
   * would remove nothing.
   */
  deleteResrticcion(pair: RestriccionPoblaciones): void {
    this.row.entre_poblaciones_restringidas = this.restringidas.filter((other) => other !== pair);
    this.markAsDirty();
  }

  /**
   * Taken from the row, as the form has nothing to give. An emptied list is sent as [].
   */
  override saving(): Settings {
    return { entre_poblaciones_restringidas: this.restringidas };
  }
}
