/*
 * Lists shifts grouped by driver, with the hours and working days of weekly ones and the two
 * moments of a period. readAddress() takes idProveedor and userName from the address, and the
 * params function of the schema reads fields of these same names from its host, so they must match
 * TurnosHost. formatGroup() puts the driver's name above each group.
 */
import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import { DIAS } from '@core/constants/fleets';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { TranslatePipe } from '@ngx-translate/core';
import { conductorName, isWeekly, type Turno } from '../turno.model';
import { TurnosService } from '../turnos.service';

/** Who works when: the shifts of a fleet, or of one driver. */
@Component({
  selector: 'app-turnos-list',
  imports: [...ListParts, LocalizePipe, TranslatePipe],
  styles: `
    .dias {
      display: flex;
      gap: var(--space-1);
      margin: 0;
      min-width: max-content;
    }
    .dias span {
      border-radius: var(--radius);
      color: var(--muted);
      min-width: 1.8em;
      text-align: center;
    }
    .dias .works {
      background: var(--selected);
      color: var(--accent);
      font-weight: 600;
    }
  `,
  template: `
    <list-frame [list]="this" help="turnos" [showAdd]="canDetail">
      <ng-template [listRow]="this" let-turno>
        <i start rowIcon="assets/icon/turnos.svg"></i>
        <h3 class="row-number" [colorized]="filter">
          {{ isWeekly(turno) ? turno.horaInicio : (turno.inicio | localize: 'DD MMM YYYY HH:mm') }} →
          {{ isWeekly(turno) ? turno.horaFin : (turno.final | localize: 'DD MMM YYYY HH:mm') }}
        </h3>
        @if (isWeekly(turno)) {
          <p class="dias">
            @for (dia of dias; track dia) {
              <span [class.works]="turno[dia]">{{ 'common.' + dia + 'Lite' | translate }}</span>
            }
          </p>
          <p [colorized]="filter">{{ turno.descripcion }}</p>
        }
      </ng-template>
    </list-frame>
  `,
})
export class TurnosListPage extends AbstractListComponent<Turno> {
  override readonly service = inject(TurnosService);
  idProveedor?: number;
  userName?: string;
  /** Everybody else reads them. */
  override canDetail = this.service.user.isAdminOrSuper || this.service.user.isSupervisor;

  /**
   * Exposed for the template, which can't reach imported names by itself.
   */
  readonly dias = DIAS;
  readonly isWeekly = isWeekly;

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    // '12' becomes 12; a missing or unreadable id gives NaN and '0' gives 0, and these end as
    // undefined, meaning no single driver.
    this.idProveedor = Number(params['idProveedor']) || undefined;
    this.userName = params['userName'];
  }

  override formatGroup({ rows }: RowGroup<Turno>): GroupTitle {
    // Rows are grouped by idProveedor, so the first one names the driver for the whole group; an
    // empty group gets an empty title.
    return { value: rows.length ? conductorName(rows[0]) : '' };
  }
}
