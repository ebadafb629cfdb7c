/*
 * Edits the daily block of a fleet and its dated periods, once for bookings and once for immediate
 * requests. The shared base class does the work, and each page below gives it a half, a schema and
 * a trip type. Periods are changed on `row` and not in the form, so each change marks the page as
 * dirty by hand, and `saving` puts them into what is sent.
 */
import { Component, Directive, inject } from '@angular/core';
import { BLOQUEO_DIARIO_ABSOLUTO, BLOQUEO_DIARIO_RELATIVO } from '@core/constants/fleets';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { showOverlay } from '@core/base/show-overlay';
import { NEW } from '@core/entity/entity-schema';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { shownRows, withoutRow, withRow } from '@core/pages/detail/own-rows';
import { RecordParts } from '@core/pages/detail/record-parts';
import { serverClock } from '@core/util/server-clock';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { BloqueoDiario, PeriodoBloqueo } from './bloqueo.model';
import { bloqueosDiariosSchema, type Half } from './bloqueos.schema';
import { BloqueosService } from './bloqueos.service';
import { PeriodoBloqueoComponent } from './periodo-bloqueo.component';

const PARTS = [...RecordParts, IonIcon, LocalizePipe, TranslatePipe];

/** One half of a fleet's blocks, with the dated periods of its kind. */
@Directive()
abstract class BloqueoHalf extends AbstractDetailComponent<BloqueoDiario> {
  override readonly service = inject(BloqueosService);
  // The tabs around it have the header.
  override embeded = true;
  abstract readonly half: Half;
  protected abstract readonly tipo: number;

  readonly kinds = [
    {
      value: BLOQUEO_DIARIO_ABSOLUTO,
      display: 'bloqueos.bloqueoDiarioAbsoluto',
      meaning: 'bloqueos.bloqueoDiarioAbsolutoText',
    },
    {
      value: BLOQUEO_DIARIO_RELATIVO,
      display: 'bloqueos.bloqueoDiarioRelativo',
      meaning: 'bloqueos.bloqueoDiarioRelativoText',
    },
  ];

  get periodos(): PeriodoBloqueo[] {
    // The row may hold periods of both types; each page shows its own.
    return shownRows(this.row.periodos).filter(({ tipo }) => tipo === this.tipo);
  }
  get isActive(): boolean {
    // The half is part of the control's name: `reservas` reads `reservasActivo`. A missing control
    // counts as inactive.
    return !!this.frm.get(`${this.half}Activo`)?.value;
  }

  async newPeriodo(): Promise<void> {
    // The day comes from the server's clock, so a device set to another date doesn't shift it.
    // Start and end begin at the same midnight.
    const midnight = `${serverClock.today()} 00:00:00`;
    await this.editPeriodo({ idreg: NEW, idFlota: null, tipo: this.tipo, inicio: midnight, final: midnight });
  }

  async editPeriodo(periodo: PeriodoBloqueo): Promise<void> {
    const edited = await showOverlay<PeriodoBloqueo>(this, 'periodo-bloqueo', () =>
      this.popoverCtrl.create({
        component: PeriodoBloqueoComponent,
        componentProps: { periodo: { ...periodo } },
        cssClass: 'page-popover',
      }),
    );
    if (!edited) return;
    // The original goes along with the edited one, to tell which row is meant.
    this.row.periodos = withRow(this.row.periodos, periodo, edited);
    this.markAsDirty();
  }

  removePeriodo(periodo: PeriodoBloqueo): void {
    this.row.periodos = withoutRow(this.row.periodos, periodo);
    this.markAsDirty();
  }

  /** A back-end that answers only the key leaves new periods without theirs: another save would store them twice. */
  override async saveRow(
    row?: BloqueoDiario | null,
    options?: SaveRowOptions,
  ): Promise<BloqueoDiario | number | undefined> {
    const answer = await super.saveRow(row, options);
    return typeof answer === 'number' ? this.getRow() : answer;
  }

  override saving(row: BloqueoDiario): BloqueoDiario {
    // Reads `this.row`, where the edits were made, and filters by type without `shownRows`, so
    // that rows which aren't displayed are still sent.
    const periodos = (this.row.periodos ?? []).filter(({ tipo }) => tipo === this.tipo);
    return { ...row, idFlota: row.idFlota ?? this.idFlota, periodos };
  }
}

@Component({ selector: 'app-bloqueo-reservas', imports: PARTS, templateUrl: './bloqueo-half.page.html' })
export class BloqueoReservasPage extends BloqueoHalf {
  /**
   * Half, schema and `tipo` have to name the same kind, or the form would show one kind of block
   * beside the periods of the other.
   */
  override readonly half = 'reservas';
  override readonly schema = bloqueosDiariosSchema('reservas');
  protected override readonly tipo = TIPO_SERVICIO_RESERVA;
}

@Component({ selector: 'app-bloqueo-solicitudes', imports: PARTS, templateUrl: './bloqueo-half.page.html' })
export class BloqueoSolicitudesPage extends BloqueoHalf {
  override readonly half = 'solicitudes';
  override readonly schema = bloqueosDiariosSchema('solicitudes');
  protected override readonly tipo = TIPO_SERVICIO_SOLICITUD;
}
