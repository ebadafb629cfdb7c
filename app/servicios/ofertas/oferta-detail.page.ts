/*
 * Edits one offered date and time for a trip. A new offer takes its starting moment from the trip,
 * which the list page may hand over through ServiciosService. The form holds the day and the hour
 * apart: mapping splits the stored moment into the two, and saving joins them again, so the two
 * methods have to agree on the format.
 */
import { Component, inject } from '@angular/core';
import { FIVE_MINUTES } from '@core/controls/datetime/offered-dates';
import { comingHour } from '@core/controls/datetime/typed-moment';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { existing, momentOf } from '@core/util/wall-clock';
import { ofertasSchema } from '../ofertas.schema';
import { OfertasService } from '../ofertas.service';
import type { Oferta, Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';

type OfertaForm = Oferta & { hora?: string };

/** Another date and time for a booking. */
@Component({
  selector: 'app-oferta-detail',
  imports: [...RecordParts],
  template: `
    <record-frame [record]="this">
      <app-datetime
        formControlName="fecha"
        icon="calendar-outline"
        label="reservar.fecha"
        looks="ahead"
        presentedAs="popover"
        required
      />
      <app-datetime
        formControlName="hora"
        icon="time-outline"
        label="generic.hora"
        [minuteValues]="minutes"
        parseFormat="HH:mm"
        presentation="time"
        presentedAs="popover"
        required
        (valueChanged)="onHoraChange()"
      />
    </record-frame>
  `,
})
export class OfertaDetailPage extends AbstractDetailComponent<OfertaForm> {
  override readonly service = inject(OfertasService);
  override readonly schema = ofertasSchema;
  private readonly servicios = inject(ServiciosService);
  readonly minutes = FIVE_MINUTES;
  servicio?: Servicio;

  /** A new offer begins at the time that was asked for. */
  override async adding(row: OfertaForm): Promise<OfertaForm> {
    const idServicio = Number(this.route.snapshot.params['idServicio']);
    const preloaded = this.takeFrom(this.servicios, 'preloadedRow') as Servicio | null | undefined;
    // A trip left over from elsewhere is ignored unless its number matches the route's; then it is
    // read from the service, and a failed read rejects the whole method.
    this.servicio =
      preloaded?.idreg === idServicio ? preloaded : await this.servicios.getServicio(idServicio);
    // Null where the user belongs to no proveedor.
    const idProveedor = this.service.user.proveedor?.idreg ?? null;
    return { ...row, idServicio, idProveedor, fecha: this.servicio.recogida };
  }

  /** "0015" shortly before midnight is tomorrow's: the date moves along. */
  protected onHoraChange(): void {
    const { fecha, hora } = this.frm.value as Required<OfertaForm>;
    // Only the first ten characters of fecha are the day; a time part behind them would otherwise
    // end up before the chosen hour.
    const offered = momentOf(`${fecha.slice(0, 10)} ${hora}`);
    const coming = existing(comingHour(offered));
    // The form is patched only if the moment has moved, and then in both controls, as a change of
    // hour may carry the date with it. On the 25th shortly before midnight, 00:15 becomes the 26th
    // at 00:15.
    if (!coming.isSame(offered)) {
      this.frm.patchValue({ fecha: coming.format('YYYY-MM-DD'), hora: coming.format('HH:mm') });
    }
  }

  override mapping(row: OfertaForm): OfertaForm {
    // Accepts a space or a "T" between the parts: "2026-07-25 10:00:00" gives "2026-07-25" and
    // "10:00". A fecha without a time keeps the hour the row already has.
    const [fecha, hora = row.hora] = row.fecha.split(/[ T]/);
    return { ...row, fecha, hora: hora?.slice(0, 5) };
  }

  override saving({ hora, ...row }: OfertaForm): OfertaForm {
    // The reverse of mapping: hora is taken out of the row and goes only into fecha, as in
    // "2026-07-25 10:00".
    return { ...row, fecha: `${row.fecha.slice(0, 10)} ${hora?.slice(0, 5)}` };
  }
}
