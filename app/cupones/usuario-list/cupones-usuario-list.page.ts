import { Component, inject, Input } from '@angular/core';
import { MiPerfilService } from '@app/mi-perfil/mi-perfil.service';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle, RowTone } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { deepClone } from '@core/util/deep';
import { serverClock } from '@core/util/server-clock';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type CuponUser, isImporte, type Localized, type Translation } from '../cupon.model';
import { cuponesUsersSchema } from '../cupones.schema';
import { CuponesService } from '../cupones.service';
import { canAdd, isDisponible } from '../stacking';

/**
 * The coupons that the user holds. Over a booking it is where those for the trip are chosen: it answers all of them, each
 * `checked` or not, and nothing when it closes without a choice.
 */
@Component({
  // The screen's own name, spelt like this from the first day.
  selector: 'app-cupones-usuario-lidt',
  imports: [...ListParts, IonButton, IonToolbar, LocalizePipe, TranslatePipe],
  templateUrl: './cupones-usuario-list.page.html',
  styles: `
    .answer {
      align-items: center;
      display: flex;
      justify-content: space-between;
      padding-inline: var(--space-4);
    }
  `,
})
export class CuponesUsuarioListPage extends AbstractListComponent<CuponUser> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = cuponesUsersSchema;
  private readonly cupones = inject(CuponesService);
  override canDetail = false;

  /** The coupons of a trip are being chosen. */
  isMultiselect = false;
  /** The trip that they are for; "new" while it isn't saved. */
  idServicio: number | string | null = null;
  /** Those that the trip has can all be taken off. */
  hadSome = false;

  /** Whoever asks for the coupons of a trip says which trip, and which coupons it has. */
  @Input() set initializeMultiselect(init: {
    selected?: number[] | null;
    idServicio?: number | string | null;
  }) {
    this.isMultiselect = this.isModal = true;
    this.checks.initialCheckedIds = (init.selected ?? []).map((idreg) => ({ idreg }));
    this.hadSome = !!init.selected?.length;
    this.idServicio = init.idServicio ?? null;
  }

  /** A choice has rows of its own: the user's list may be open below. */
  protected override get isPicker(): boolean {
    return this.isMultiselect || super.isPicker;
  }

  override async request(options?: ListRequest): Promise<CuponUser[]> {
    const rows = await super.request(options);
    if (this.isMultiselect) this.onMultiSelectModeActivated({ name: 'usar', active: true });
    return rows;
  }

  /** In the dictionary there may be no word yet of a new coupon: its own translations come along. */
  inWords(row: CuponUser): CuponUser {
    const { title, description } = row.cupon ?? {};
    const word = (text: Localized | null | undefined, translations: Translation[] = []) => {
      const key = text ? `${text.path}.${text.key}` : '';
      const known = key && (this.translate.instant(key) as string);
      const own =
        translations.find(({ idLang }) => idLang === this.service.user.user?.idLang) ?? translations[0];
      return (known === key && own?.description) || known;
    };
    return Object.assign(row, {
      titulo: word(title, title?.title_lang),
      texto: word(description, description?.description_lang),
    });
  }

  // Which of them show

  isDisponible(row: CuponUser): boolean {
    return isDisponible(row, serverClock.at(), this.idServicio);
  }
  canCheck(row: CuponUser): boolean {
    return this.checks.isChecked(row) || canAdd(row, this.checks.checkedRows);
  }
  isEligible(row: CuponUser): boolean {
    return !this.isMultiselect || (this.isDisponible(row) && this.canCheck(row));
  }
  /** Every check decides anew which others go with it. */
  protected override displayState(): unknown {
    return this.checks.checkedIds;
  }

  override get isDivided(): boolean {
    return !this.isMultiselect;
  }
  override formatGroup({ key }: RowGroup<CuponUser>): GroupTitle {
    return { value: this.translate.instant(key ? 'cupones.noDisponible' : 'cupones.disponible') };
  }
  override groups(groups: RowGroup<CuponUser>[]): RowGroup<CuponUser>[] {
    const byTitle = (a: CuponUser, b: CuponUser) => (a.titulo ?? '').localeCompare(b.titulo ?? '');
    return groups.map((group) => ({ ...group, rows: [...group.rows].sort(byTitle) }));
  }
  override rowTone(row: CuponUser): RowTone | undefined {
    return this.isMultiselect || this.isDisponible(row) ? undefined : 'done';
  }

  tipoValor({ cupon }: CuponUser): 'currency' | 'percent' {
    return isImporte(cupon) ? 'currency' : 'percent';
  }

  // New ones, and the answer

  override createNewRow(): void {
    void this.addCupon();
  }

  async addCupon(): Promise<void> {
    const added = await this.cupones.addCupon(this.idServicio);
    if (this.destroyed) return;
    if (added === false) {
      // Without an answer, or refused as had already, it may be the user's all the same.
      this.checks.initialCheckedIds = this.checks.checkedIds;
      return this.retry();
    }
    if (!added) return;
    this.rows.push(this.inWords(added));
    if (this.isMultiselect) {
      this.checks.toggleCheckAll(false);
      this.checks.toggleCheckRow(added);
    }
    this.rowsChanged();
  }

  applyMultiSelectMode(): void {
    void this.close(deepClone(this.rows).map((row) => ({ ...row, checked: this.checks.isChecked(row) })));
  }
}
