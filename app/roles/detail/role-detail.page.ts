/*
 * Shows the form for one role, where only the name has an input and the delete option is hidden
 * for abstract roles. A role begun below another starts with that one as its parent.
 */
import { Component, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { InputComponent } from '@core/controls/input.component';
import { EntityModel } from '@core/entity/entity-model';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import type { Role } from '../role.model';
import { RolesService } from '../roles.service';

@Component({
  selector: 'app-role-detail',
  imports: [InputComponent, ReactiveFormsModule, RecordFrame],
  template: `
    <record-frame [record]="this" [showDelete]="!row.abstract">
      <app-input formControlName="name" label="role.name" required />
    </record-frame>
  `,
})
export class RoleDetailPage extends AbstractDetailComponent<Role> {
  override readonly service = inject(RolesService);

  /** A new role hangs below the one from which it was begun. */
  override adding(role: Role): Role {
    // A parameter of "12" gives the number 12; a missing, non-numeric or zero one ends as null, so
    // NaN never reaches the form.
    const idParent = EntityModel.resolveParam(this.route.snapshot, 'idParent', { throwError: false });
    return { ...role, idParent: Number(idParent) || null, abstract: 0 };
  }
}
