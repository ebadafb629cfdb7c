import { Component, inject } from '@angular/core';
import { ROLE_ADMIN, ROLE_CONDUCTOR } from '@core/constants/roles';
import { type ListOrder, NEW } from '@core/entity/entity-schema';
import { getRowValue } from '@core/entity/row-value';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { Colorized } from '@core/pages/list/colorized.directive';
import { ListColumn } from '@core/pages/list/list-column.directive';
import { ListFrame } from '@core/pages/list/list-frame.component';
import { ListCells, ListRow, ListSlot } from '@core/pages/list/list-slots';
import type { RowGroup } from '@core/pages/list/row-groups';
import { capitalize } from '@core/util/text';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { firstValueFrom } from 'rxjs';
import { hasPage } from '../../shell/entry.model';
import { isCliente, roleOrder, type UsuarioRow } from '../usuario.model';
import { UsuariosService } from '../usuarios.service';

/** Every account, whatever its role. Drivers and staff open the record that they work with. */
@Component({
  selector: 'app-usuarios-list',
  imports: [
    Colorized,
    IonIcon,
    ListCells,
    ListColumn,
    ListFrame,
    ListRow,
    ListSlot,
    LocalizePipe,
    TranslatePipe,
  ],
  styles: `
    .out {
      color: var(--danger-text);
    }
    .unconfirmed {
      color: color-mix(in srgb, var(--ion-color-warning) 60%, var(--ion-text-color));
    }
  `,
  templateUrl: './usuarios-list.page.html',
})
export class UsuariosListPage extends AbstractListComponent<UsuarioRow> {
  override readonly service = inject(UsuariosService);
  override canCreate = this.service.user.isSuper;
  /** Narrows the list to the accounts that a fleet knows. */
  idFlota?: number;
  readonly isCliente = isCliente;

  override ngOnInit(): void {
    this.follow(this.route.queryParams, ({ idFlota }) => (this.idFlota = Number(idFlota) || undefined));
    super.ngOnInit();
  }

  // Opening a row

  override selectRow(row?: UsuarioRow | typeof NEW | null, options?: SelectRowOptions): void {
    const isAccount = !row || row === NEW || isCliente(row) || !!this.multiSelect;
    if (isAccount || !(this.isPickRowMode || this.hasProveedorPage)) super.selectRow(row, options);
    else if (!this.preloading) void this.selectProveedor(row);
  }

  private get hasProveedorPage(): boolean {
    return hasPage(this.router.config, 'conductor/1');
  }

  private async selectProveedor(row: UsuarioRow) {
    const here = this.router.url;
    this.preloading = row.idreg!;
    try {
      const proveedor = await firstValueFrom(this.service.requestProveedor(Number(row.idreg)));
      if (!proveedor || this.destroyed || this.router.url !== here) return;
      if (this.isPickRowMode) super.selectRow(row, { idreg: proveedor.idreg });
      else await this.navigateToDetail(row, ['/conductor', proveedor.idreg]);
    } catch {
      // The service has said why.
    } finally {
      this.preloading = false;
    }
  }

  // Groups and order

  override get isDivided(): boolean {
    return this.isGrouped;
  }

  /** Asked without a receiver. */
  override groupOrderValue(row: UsuarioRow, page: this): unknown {
    const group = page.currentSettings('group');
    if (group?.name === 'role') return roleOrder(row);
    if (group?.name === 'mesCreacion') return row.created && dayjs(row.created).format('YYYYMM');
    return (group?.orderBy && getRowValue(row, group.orderBy)) || '';
  }

  override formatGroup(group: RowGroup<UsuarioRow>): { value: string } {
    const { value } = super.formatGroup(group);
    return { value: this.isGroupedBy('mesCreacion') ? capitalize(value) : value };
  }

  /** Months are ordered by the moment, not by their names. */
  override resolveOrderByValue({ pipe }: ListOrder, row: UsuarioRow, value: unknown): unknown {
    return pipe === 'mesCreacion' || pipe === '-mesCreacion' ? row.created : value;
  }

  // Look

  icon({ idAbstractRole }: UsuarioRow): string {
    if (isCliente({ idAbstractRole })) return 'assets/icon/avatar.svg';
    const drives = idAbstractRole === ROLE_CONDUCTOR || idAbstractRole === ROLE_ADMIN;
    return drives ? 'assets/icon/conductor.svg' : 'assets/icon/entidad-fisica.svg';
  }
  isOut({ banned, deleted }: UsuarioRow): boolean {
    return !!(banned || deleted);
  }
  standing({ banned, validated }: UsuarioRow): string {
    return banned ? 'out' : validated ? '' : 'unconfirmed';
  }
  /** What else the search found the account by. */
  matching({ email, telefono, telefono2, idreg }: UsuarioRow): unknown[] {
    return [email, telefono, telefono2, idreg].filter((value) => this.filterProperty(value));
  }
}
