/*
 * Edits a referral code together with the fleets linked to it. What a user may see, change or
 * delete is worked out from one `situation`, made of the row, the user's roles, the lock and the
 * number of fleets. Loading a row sets the lock and the fleet count; each later change compares
 * its count with that one, may adjust `exclusivo` and applies the rules again.
 */
import { Component, inject } from '@angular/core';
import {
  DERIVAR_AUTO,
  DERIVAR_MANUAL,
  DERIVAR_SIEMPRE,
  LIBERAR_AUTO,
  LIBERAR_MANUAL,
  LIBERAR_SIEMPRE,
} from '@core/constants/fleets';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import type { LoadRowOptions } from '@core/pages/detail/detail-row';
import { shownRows } from '@core/pages/detail/own-rows';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { IonRadio, IonRadioGroup } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Referido } from '../referido.model';
import { referidoLinks, referidosSchema } from '../referidos.schema';
import { ReferidosService } from '../referidos.service';
import {
  canDelete,
  canLink,
  exclusivoAfter,
  REFERIDO,
  type ReferidoSituation,
  showsFleets,
} from './referido-rules';

/**
 * With `isExplained` false there is no description, so no text has to exist under the key ending
 * in `Text`.
 */
const mode = (value: number, name: string, isExplained = true) => ({
  value,
  text: `derivacionServicios.${name}`,
  description: isExplained ? `derivacionServicios.${name}Text` : undefined,
});

/** A referral code: what its fleet gets of the trips that others drive, and which fleets it leads to. */
@Component({
  selector: 'app-referido-detail',
  imports: [...RecordParts, IonRadio, IonRadioGroup, TranslatePipe],
  templateUrl: './referido-detail.page.html',
  styleUrl: './referido-detail.page.css',
})
export class ReferidoDetailPage extends AbstractDetailComponent<Referido> {
  override readonly service = inject(ReferidosService);
  override readonly schema = referidosSchema;
  override readonly links = referidoLinks;
  override readonly rules = new RecordRules(this, {
    fields: REFERIDO,
    // A function, so the rules see the lock and the fleets as they are when asked, not as they
    // were when the page was built.
    of: (row: Referido) => this.situation(row),
  });

  readonly modes = [
    {
      name: 'autoDerivar',
      caption: 'derivacionServicios.derivarText',
      options: [
        mode(DERIVAR_MANUAL, 'derivarManual'),
        mode(DERIVAR_AUTO, 'derivarAuto'),
        mode(DERIVAR_SIEMPRE, 'derivarSiempre', false),
      ],
    },
    {
      name: 'autoLiberar',
      caption: 'derivacionServicios.liberarText',
      options: [
        mode(LIBERAR_MANUAL, 'liberarManual'),
        mode(LIBERAR_AUTO, 'liberarAuto'),
        mode(LIBERAR_SIEMPRE, 'liberarSiempre', false),
      ],
    },
  ] as const;

  isLocked = !!this.route.snapshot.queryParams['isLocked'];
  /**
   * The count at the last load or change, which `markAsDirty` needs to tell what has changed.
   */
  private fleets = 0;

  private situation(row: Referido): ReferidoSituation {
    const { isSuper, isSupervisor } = this.service.user;
    return { row, isSuper, isSupervisor, isLocked: this.isLocked, fleets: this.shownFleets(row) };
  }
  /**
   * Links that are being taken off don't count, though they stay in the row until it is saved.
   */
  private shownFleets({ referidosFlotas }: Referido): number {
    return shownRows(referidosFlotas).length;
  }

  /**
   * Worked out at each read from the current row, so it follows fleets being linked without any
   * update.
   */
  get may() {
    const of = this.situation(this.row);
    return { link: canLink(of), seeFleets: showsFleets(of), delete: canDelete(of) };
  }
  /** A code leads somewhere. */
  get hasFleets(): boolean {
    return this.shownFleets(this.row) > 0;
  }

  /** A fleet's own people make codes for it. */
  override adding(row: Referido): Referido {
    const { isAdmin, flota } = this.service.user;
    // Others, and admins without a fleet, start with an empty list and can't save until they link
    // one.
    if (!isAdmin || !flota) return { ...row, referidosFlotas: [] };
    const { idreg, nombre } = flota;
    // Neither the link nor the code has been saved yet, so both ids are `NEW`; the fleet's name
    // comes along to be shown.
    const link = { idreg: NEW, idReferido: NEW, idFlota: idreg, flota: { idreg, nombre } } as const;
    return { ...row, referidosFlotas: [link] };
  }

  override async getRow(options?: LoadRowOptions): Promise<Referido> {
    const row = await super.getRow(options);
    this.fleets = this.shownFleets(row);
    // A code that isn't exclusive is locked for all but super users. `||=` never unlocks: a lock
    // from the address or an earlier load stays, for super users too.
    this.isLocked ||= !row.exclusivo && !this.service.user.isSuper;
    // Comes after the lock and is needed again at each load, as the rules depend on both the row
    // and the lock.
    this.rules.apply();
    return row;
  }

  /** Fleets were linked or taken off. */
  override markAsDirty(): void {
    const fleets = this.shownFleets(this.row);
    const exclusivo = exclusivoAfter(this.fleets, fleets);
    // Stored only after the comparison, so the next change is measured from here: going from 1 to
    // 2 and then to 3 compares 1 with 2, then 2 with 3.
    this.fleets = fleets;
    // Undefined means that the choice stays as it is, whereas false is written to the form.
    if (exclusivo !== undefined) this.frm.patchValue({ exclusivo });
    this.rules.apply();
    super.markAsDirty();
  }

  /**
   * Taking off the last fleet blocks saving, even when the form itself is valid.
   */
  override canSaveChanges(): boolean {
    return this.hasFleets && super.canSaveChanges();
  }
}
