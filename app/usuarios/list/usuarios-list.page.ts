/*
 * Lists accounts, and decides what choosing one leads to. Clients, a new account and multiple
 * selection go through the inherited selection; a row of any other role first has its own record
 * looked up through `requestProveedor`, and then is either picked with that record's id or opened
 * under `/conductor`. The attribute definitions are requested as the page starts, and the same
 * blocks serve to match clients against `requisitos`. Grouping, colours and the extra texts of a
 * row are worked out from the row itself.
 */
import { Component, inject } from '@angular/core';
import { NEW } from '@core/entity/entity-schema';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import { goOnWith } from '@core/util/told';
import { firstValueFrom } from 'rxjs';
import type { RequisitosAtributos } from '../../atributos/atributo.model';
import { AtributosService } from '../../atributos/atributos.service';
import { AtributosChipsComponent } from '../../atributos/shared/atributos-chips.component';
import {
  ATRIBUTOS_CLIENTE,
  isCliente,
  roleOrder,
  type Usuario,
  usuarioIcon,
  type UsuarioRow,
} from '../usuario.model';
import { usuariosClauses } from '../search/usuarios-clauses';
import { UsuariosSearchComponent } from '../search/usuarios-search.component';
import { isOver } from '../shared/cuenta-rules';
import { UsuariosService } from '../usuarios.service';

/** Every account, whatever its role. Drivers and staff open the record that they work with. */
@Component({
  selector: 'app-usuarios-list',
  imports: [...ListParts, AtributosChipsComponent, LocalizePipe],
  templateUrl: './usuarios-list.page.html',
})
export class UsuariosListPage extends AbstractListComponent<UsuarioRow> {
  override readonly service = inject(UsuariosService);
  /**
   * Read once while the page is built, and dependent on `service` standing above it, since field
   * initializers run in order.
   */
  override canCreate = this.service.user.isSuper;
  /** What a picker asks of clients. */
  requisitos?: RequisitosAtributos;
  readonly bloques = ATRIBUTOS_CLIENTE;
  readonly isCliente = isCliente;
  readonly icon = usuarioIcon;
  private readonly atributos = inject(AtributosService);
  /** Without the one by which the list is grouped. */
  readonly columns: ListColumns<UsuarioRow> = {
    icon: { width: '2rem' },
    name: {
      title: 'generic.nombreApellidos',
      field: 'nombre_apellidos',
      serverField: 'nombre,apellidos',
      width: 'minmax(0, 22rem)',
    },
    needs: { width: 'minmax(0, 12rem)' },
    role: {
      title: 'generic.role',
      field: 'role?.name',
      cell: ({ role }) => role?.name,
      width: 'minmax(8rem, 14rem)',
      isRepeated: true,
      shown: () => !this.preferences.isGroupedBy('role'),
    },
    since: {
      title: 'generic.alta',
      field: 'created',
      width: '8rem',
      isFigure: true,
      shown: () => !this.preferences.isGroupedBy('mesCreacion'),
    },
  };

  override ngOnInit(): void {
    super.ngOnInit();
    // Not awaited, so the list doesn't wait for the definitions.
    void this.resolveAtributosDefinitions();
    this.atributos.keepChips(this, () => this.resolveAtributosDefinitions());
  }

  resolveAtributosDefinitions(): Promise<void> {
    return this.atributos.requestForChips(this.bloques);
  }

  /**
   * A client has to match in each block, against the requirements of that block's `kind`. Other
   * roles have nothing to match with: a driver passes while `requisitos` is unset and fails as
   * soon as it is set, even to an empty object.
   */
  matchingAtributos(row: Usuario): boolean {
    const { requisitos } = this;
    const matches = AtributosService.matchAtributos;
    return isCliente(row)
      ? this.bloques.every(({ kind, name }) => matches(requisitos?.[kind], row[name as keyof Usuario]))
      : !requisitos;
  }

  protected override readonly advanced = {
    form: () => UsuariosSearchComponent,
    inputs: () => ({ idFlota: this.idFlota }),
    clauses: usuariosClauses,
  };

  override selectRow(row?: UsuarioRow | typeof NEW | null, options?: SelectRowOptions): void {
    // Clearing the selection (no row) and ticking rows in multiple selection need no lookup
    // either, whatever the role.
    const isAccount = !row || row === NEW || isCliente(row) || !!this.checks.multiSelect;
    if (isAccount) super.selectRow(row, options);
    else if (!this.preloading) void this.selectProveedor(row);
  }

  private async selectProveedor(row: UsuarioRow) {
    // Holds the id of the row being looked up and doubles as a lock: until it is false again,
    // `selectRow` ignores further rows that would need a lookup.
    this.preloading = row.idreg!;
    // The service says why there was no answer.
    const found = await firstValueFrom(this.service.requestProveedor(Number(row.idreg))).catch(goOnWith());
    // Released before the early returns below, so that a lookup that fails or finds nothing
    // doesn't leave the other rows blocked.
    this.preloading = false;
    // Undefined stands for a failed request and ends quietly; null, or a record without id, goes
    // on to the toast. Nothing happens either if the page is no longer in front when the answer
    // comes.
    if (found === undefined || !this.isInFront) return;
    if (!found?.idreg) return void this.showToast({ header: 'usuarios.sinProveedor', duration: 6000 });
    const { idreg } = found;
    // A picker still gets the account's row, with the id of the looked-up record beside it in the
    // options.
    if (this.isPickRowMode) super.selectRow(row, { idreg });
    else await this.navigateToDetail(row, ['/conductor', idreg]);
  }

  protected override readsAs({ nombre_apellidos, role }: UsuarioRow): string {
    return `${nombre_apellidos}\n${String(role?.name)}`;
  }

  /** What says why a row of the table was found, or which of several namesakes it is. */
  reasons(row: UsuarioRow): unknown[] {
    const { email, telefono, telefono2, idreg } = row;
    // Two rows that share a name show e-mail and telephone even without a search. The second
    // telephone and the id don't serve to tell them apart and appear only when the filter finds
    // them.
    const isShared = this.hasNamesake(row);
    return [
      ...[email, telefono].filter((value) => value && (isShared || this.filterProperty(value))),
      ...[telefono2, idreg].filter((value) => this.filterProperty(value)),
    ];
  }

  /**
   * Groups by role follow `roleOrder`, not the role's name, and groups by month follow the
   * creation date itself; other groupings keep the inherited order.
   */
  override groupOrderValue(row: UsuarioRow, page: this): unknown {
    if (page.preferences.isGroupedBy('role')) return roleOrder(row);
    return page.preferences.isGroupedBy('mesCreacion') ? row.created : super.groupOrderValue(row, page);
  }

  tone({ banned, deleted }: UsuarioRow): string | null {
    return !isOver(banned) || deleted ? 'var(--danger-text)' : null;
  }
  /** In the table, whether the person behind the account is known. */
  standing({ banned, validated }: UsuarioRow): string | null {
    // A running ban outweighs a missing confirmation. Below, any value of `validated` other than
    // zero or null is enough to go without a warning.
    if (!isOver(banned)) return 'var(--danger-text)';
    return validated ? null : 'var(--warning-text)';
  }
}
