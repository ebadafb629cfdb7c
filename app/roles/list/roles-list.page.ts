/*
 * Lists roles with their abstract role and the names in between, and highlights the filter text in
 * them. A chosen row either leads to its permissions or, while picking, goes to the base class.
 * The two row buttons call the base class directly, to edit a role or to begin one below it. Which
 * rows are offered is decided by `mayBePicked`, which the schema's `preFilter` calls on this page.
 */
import { Component, inject } from '@angular/core';
import { NEW } from '@core/entity/entity-schema';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { RowGroup } from '@core/pages/list/row-groups';
import { normalizeOrderField, sortRows } from '@core/pages/list/row-order';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Role, RoleRow } from '../role.model';
import { RolesService } from '../roles.service';

/** The server knows nothing of the abstract role that the list finds for each row. */
const ORDER = ['abstractRole.idreg', 'idParent', 'idreg'].map(normalizeOrderField);

/** The roles that people can have: opens their permissions, or lets one be picked. */
@Component({
  selector: 'app-roles-list',
  imports: [...ListParts, IonButton, TranslatePipe],
  template: `
    <list-frame [list]="this" [showAdd]="false">
      <ng-template [listRow]="this" let-role>
        <i start rowIcon="person-circle-outline"></i>
        <h3 [colorized]="filter">{{ role.name }}</h3>
        <p>
          <b [colorized]="filter">{{ role.abstractRole.name }}</b>
          @if (role.parents) {
            → <span [colorized]="filter">{{ role.parents }}</span>
          }
        </p>
      </ng-template>
      <ng-template listSlot="options" let-role>
        <ion-button fill="clear" color="success" (click)="createBelow(role)">
          <ion-icon slot="icon-only" name="person-add" [attr.aria-label]="'role.addBelow' | translate" />
        </ion-button>
        <ion-button fill="clear" color="dark" (click)="edit(role)">
          <ion-icon slot="icon-only" name="create-outline" [attr.aria-label]="'role.edit' | translate" />
        </ion-button>
      </ng-template>
    </list-frame>
  `,
})
export class RolesListPage extends AbstractListComponent<RoleRow> {
  override readonly service = inject(RolesService);
  /** A picker offers only what stands below the user's own place. */
  userRestricted = false;

  /**
   * Compares id numbers: when the user's role has idParent 3, roles from 4 upwards pass and 3
   * itself doesn't. A missing idParent counts as 0, and a user without a role is offered nothing.
   */
  mayBePicked({ idreg }: Role): boolean {
    if (!this.userRestricted) return true;
    const role = this.service.user.user?.['role'] as Role | null | undefined;
    return !!role && Number(idreg) > (role.idParent ?? 0);
  }

  /**
   * The result of `sortRows` isn't used, so the rows are ordered in place within the groups that
   * are handed back.
   */
  override groups(groups: RowGroup<RoleRow>[]): RowGroup<RoleRow>[] {
    for (const { rows } of groups) sortRows(rows, ORDER);
    return groups;
  }

  /**
   * Clearing the selection and NEW stay with the base class in either mode. A row chosen while
   * preloading opens nothing.
   */
  override selectRow(role?: RoleRow | typeof NEW | null, options?: SelectRowOptions): void {
    if (this.isPickRowMode || !role || role === NEW) super.selectRow(role, options);
    else if (!this.preloading)
      void this.navigateToDetail(role, '/permissions', { queryParams: { idRole: role.idreg } });
  }

  /**
   * Must go through `super`: this class's own `selectRow` would open the permissions instead of
   * the form.
   */
  edit(role: RoleRow): void {
    super.selectRow(role);
  }

  /**
   * `RoleDetailPage.adding` reads this `idParent` when it fills in the new role.
   */
  createBelow(role: RoleRow): void {
    super.selectRow(NEW, { extras: { queryParams: { idParent: role.idreg } } });
  }
}
