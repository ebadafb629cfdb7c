/*
 * Lists the history of one trip, which comes either from a host component through the servicio
 * input or from the route's idServicio parameter. Both ways end in the same two fields, the trip's
 * number and, where known, the trip itself. The base class supplies the rows, which are narrowed
 * here for clients. The helpers of historial and the methods below turn an entry's data into text
 * or a place on the map.
 */
import { Component, inject, Input } from '@angular/core';
import { MapsService } from '@app/mapas/maps.service';
import type { RouteMapData } from '@app/mapas/maps.model';
import { ALERTA_SERVICIO_EDITADO, ALERTA_SERVICIO_LLEGANDO } from '@core/constants/notifications';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { readJson } from '@core/util/json';
import { fullName } from '@core/util/text';
import { TranslatePipe } from '@ngx-translate/core';
import { type HistoryNotification, notificationsSchema } from '../historial.schema';
import type { Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';
import { auditText, durationText, isForClient, positionOf } from './historial';

const NO_FIELDS = { hideDescripcion: true, hideDireccion: true };

/** All that has happened to a trip, the first first. */
@Component({
  selector: 'app-notificaciones-servicio',
  imports: [...ListParts, LocalizePipe, TranslatePipe],
  templateUrl: './notificaciones-servicio.page.html',
  styleUrl: './notificaciones-servicio.page.css',
})
export class NotificacionesServicioPage extends AbstractListComponent<HistoryNotification> {
  override readonly service = inject(ServiciosService);
  override readonly schema = notificationsSchema;
  private readonly maps = inject(MapsService);
  /** An entry is all there is to read. */
  override canDetail = false;
  idServicio?: number;
  private trip?: Servicio;

  /**
   * A template reaches only members of its component, so constants, helpers and even the global
   * Number are repeated here as fields.
   */
  protected readonly ALERTA_SERVICIO_EDITADO = ALERTA_SERVICIO_EDITADO;
  protected readonly ALERTA_SERVICIO_LLEGANDO = ALERTA_SERVICIO_LLEGANDO;
  protected readonly auditText = auditText;
  protected readonly durationText = durationText;
  protected readonly fullName = fullName;
  protected readonly positionOf = positionOf;
  protected readonly Number = Number;

  @Input() set servicio(servicio: Servicio | undefined) {
    this.trip = servicio;
    // Clearing the input drops the trip but keeps the last number.
    if (servicio) this.idServicio = Number(servicio.idreg);
  }
  get servicio(): Servicio | undefined {
    return this.trip;
  }

  override ngOnInit(): void {
    const { idServicio } = this.route.snapshot.params;
    if (idServicio) {
      this.idServicio = Number(idServicio);
      // The handed-over row may belong to another trip, so it is used only if its number equals
      // the route's. Otherwise the page goes on with the number alone.
      const preloaded = this.takeFrom(this.service, 'preloadedRow') as Servicio | null | undefined;
      if (preloaded?.idreg === this.idServicio) this.servicio = preloaded;
    }
    super.ngOnInit();
  }

  override get menuId(): undefined {
    return undefined;
  }

  override get rows(): HistoryNotification[] {
    // Filtered at each read, so the base's own rows stay complete and later changes to them show
    // through.
    return this.service.user.isCliente ? super.rows.filter(isForClient) : super.rows;
  }

  protected attended({ notified = [] }: HistoryNotification): boolean {
    // An entry without recipients counts as attended, since every() is true for an empty list.
    return notified.every(({ attended }) => !!attended);
  }

  formatEditedValue({ data }: HistoryNotification, value: unknown): string {
    // A missing field becomes the text "undefined", which matches none of the names below and so
    // ends in an empty string.
    const field = String(data?.['field']);
    if (field === 'generic.recogida' || field === 'generic.llegada') {
      return value ? this.localize.longDateHour(String(value)) : '';
    }
    const isAmount = field === 'generic.importe' || field === 'servicios.suplementos';
    // Only undefined is left out: an amount of 0 is still written as currency, unlike the dates
    // above, where any falsy value gives an empty text.
    return isAmount && value !== undefined ? this.localize.currency(Number(value)) : '';
  }

  showLocation({ data, alert }: HistoryNotification): void {
    const position = positionOf(data?.['pos']);
    if (!position) return;
    // With a recorded route, the map shows it with the entry's position as the driver's. Without
    // one, a read-only picker marks just the position.
    const recorrido = readJson(this.servicio?.route?.data) as RouteMapData['recorrido'] | undefined;
    if (recorrido) void this.maps.showRecorrido({ recorrido, conductor: position, title: alert });
    else void this.maps.pick({ title: alert, readOnly: true, marker: position, ...NO_FIELDS });
  }
}
