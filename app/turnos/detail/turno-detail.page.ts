/*
 * Shows and edits one shift, weekly or of one period, with horario deciding which controls the
 * template offers. The base class drives the record and this class supplies the hooks: adding()
 * puts the driver of the address on a new shift, mapping() fills the times of both kinds so that
 * switching horario finds values, and saving() clears those of the other kind. Both kinds
 * therefore stay in the form while it is open, and an invalid period that is hidden has to be
 * reported through hidesMismatch.
 */
import { Component, inject } from '@angular/core';
import { DIAS, FRANJA_HORARIA, TODO_EL_DIA } from '@core/constants/fleets';
import { FIVE_MINUTES } from '@core/controls/datetime/offered-dates';
import type { SelectForeignSelectedEvent } from '@core/controls/select-foreign.component';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { numberInAddress } from '@core/pages/page-owner';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import { TranslatePipe } from '@ngx-translate/core';
import { conductorName, isWeekly, type Turno, turnoToSave, withTimes } from '../turno.model';
import { TurnosService } from '../turnos.service';

@Component({
  selector: 'app-turno-detail',
  imports: [...RecordParts, ErrorMessageComponent, TranslatePipe],
  template: `
    <record-frame
      help="ficha-turno"
      [missing]="!hasDias && 'turno.dias'"
      [record]="this"
      [wrongElsewhere]="hidesMismatch && 'horario.TodoElDia'"
    >
      <app-select-foreign
        formControlName="idProveedor"
        icon="assets/icon/conductor.svg"
        label="conductor.conductor"
        required
        [onDeleteSetNull]="isNew"
        (selected)="selectProveedor($event)"
      >
        {{ conductor || ('proveedor.select' | translate) }}
      </app-select-foreign>
      <app-segment formControlName="horario" label="horario.Horario" [options]="horarios" />
      @if (isWeekly(row)) {
        @for (hora of horas; track hora.name) {
          <app-datetime
            displayDateFormat="HH:mm"
            parseFormat="HH:mm"
            presentation="time"
            presentedAs="popover"
            [formControlName]="hora.name"
            [label]="hora.label"
            [minuteValues]="minutes"
          />
        }
      } @else {
        <ng-container formGroupName="range">
          @for (end of ends; track end.name) {
            <app-datetime
              displayDateFormat="ll"
              looks="ahead"
              parseFormat="YYYY-MM-DD HH:mm"
              presentation="date-time"
              [formControlName]="end.name"
              [label]="end.label"
              [minuteValues]="minutes"
            />
          }
        </ng-container>
        <error-message text="generic.range_mismatch" [expanded]="isMismatch" />
      }
      <app-input formControlName="descripcion" icon="bookmark" label="common.descripcion" />

      @if (isWeekly(row)) {
        <record-section class="ticks" does title="turno.dias">
          @for (dia of dias; track dia) {
            <app-checkbox [formControlName]="dia" [label]="'common.' + dia" />
          }
        </record-section>
      }
    </record-frame>
  `,
})
export class TurnoDetailPage extends AbstractDetailComponent<Turno> {
  override readonly service = inject(TurnosService);

  readonly dias = DIAS;
  readonly minutes = FIVE_MINUTES;
  readonly isWeekly = isWeekly;
  readonly horarios = [
    { value: FRANJA_HORARIA, display: 'horario.FranjaHoraria' },
    { value: TODO_EL_DIA, display: 'horario.TodoElDia' },
  ];
  /**
   * Each name must be that of a form control, as the template binds by it; the same holds for ends
   * within the range group.
   */
  readonly horas = [
    { name: 'horaInicio', label: 'festivos.hora_inicio' },
    { name: 'horaFin', label: 'festivos.hora_fin' },
  ];
  readonly ends = [
    { name: 'inicio', label: 'common.desde' },
    { name: 'final', label: 'common.hasta' },
  ];

  get idProveedor(): number | undefined {
    return numberInAddress(this, 'idProveedor');
  }
  get userName(): string | undefined {
    return this.route.snapshot.queryParams['userName'];
  }

  override get headerName(): string {
    return this.conductor;
  }
  /** A new shift knows its driver by the address alone. */
  get conductor(): string {
    const { row, userName } = this;
    if (!row.idProveedor) return '';
    // Opened with idProveedor 12 and a userName, a new shift shows that name while the row says
    // 12; once 15 is picked, only the row's own driver can name it, and without one the title is
    // empty.
    return conductorName(row) || (row.idProveedor === this.idProveedor && userName) || '';
  }
  /** A period has none of its own. */
  get hasDias(): boolean {
    // False for a weekly shift without a ticked day, which makes the frame report turno.dias as
    // missing.
    return !isWeekly(this.row) || DIAS.some((dia) => this.row[dia]);
  }
  get isMismatch(): boolean {
    const { range } = this.frm.controls;
    // The range can be wrong from the start, but the message waits until somebody has touched or
    // changed it.
    return range.hasError('mismatch') && (range.touched || range.dirty);
  }

  /** The period is wrong, and a weekly shift doesn't show it. */
  get hidesMismatch(): boolean {
    return isWeekly(this.row) && this.frm.controls.range.invalid;
  }

  override adding(turno: Turno): Turno {
    // Without a driver in the address this gives null, which the required control refuses until
    // one is picked.
    return { ...turno, idProveedor: this.idProveedor ?? null };
  }
  override mapping(turno: Turno): Turno {
    return withTimes(turno);
  }
  override saving(turno: Turno): Turno {
    return turnoToSave(turno);
  }

  selectProveedor({ pickFrom }: SelectForeignSelectedEvent): void {
    const { idFlota } = this;
    // The picker is asked for validated, undeleted drivers; with idFlota 3 they must also belong
    // to fleet 3, and without a fleet that condition is left out.
    void pickFrom({
      route: 'conductores',
      filter: {
        AND: [
          ['esConductor', '=', 1],
          ['validated', '=', 1],
          ['user.validated', '>=', 1],
          ['user.deleted', 'is', null],
          ['deleted', 'is', null],
          ...(idFlota ? [['empresa.idFlota', '=', idFlota]] : []),
        ],
      },
      initialize: { requisitos: {} },
    });
  }
}
