/*
 * Lets a client order a taxi with few steps and keeps the list of open requests current. An order
 * first asks for the extras, then goes to ServiciosService, and only one such action runs at a
 * time. The list is loaded on opening and again when the server returns; in between, messages
 * about trips pass through the feed and are merged into the rows. Loaded, merged and cancelled
 * rows all end in one method that sets the rows and the cancellable requests together, so the two
 * agree.
 */
import { Component, inject } from '@angular/core';
import { PUNTO_LLEGADA } from '@app/infraestructuras/infraestructura.model';
import { pickPoint, SITES } from '@app/infraestructuras/shared/points';
import type { Direccion } from '@app/mapas/direccion.model';
import { type MiDireccion, savedAddress } from '@app/mi-perfil/direcciones/direccion.model';
import { prestacionesSchema } from '@app/servicios/prestaciones.schema';
import type { Prestacion, PrestacionRow, Servicio, TripCliente } from '@app/servicios/servicio.model';
import { TripFeed } from '@app/servicios/reglas/trip-feed';
import { ServiciosService } from '@app/servicios/servicios.service';
import { cancelTrip } from '@app/servicios/shared/cancel-trip';
import { tripDialogs } from '@app/servicios/shared/trip-dialogs';
import { ServiciosListPage, parseServicioDetailToPrestacionesList } from '@app/servicios/shared/trips-list';
import { NoAnswerError } from '@core/api/api-error';
import { ServerPresence } from '@core/api/server-presence';
import { AbstractComponent } from '@core/base/abstract-component';
import { UBICACION_MI_DIRECCION } from '@core/constants/places';
import { SERVICIO_EN_CURSO, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { LocalizeService } from '@core/localization/localize.service';
import { PageHeader } from '@core/pages/header/page-header.component';
import { RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { untilAnswered } from '@core/api/until-answered';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { aboutRequest, cancellable, mergeTrips } from './solicitudes';

/** A taxi with one or two touches, for clients who know from where; and what has become of those asked for. */
@Component({
  selector: 'app-solicitudes-rapidas',
  imports: [IonContent, IonSpinner, PageHeader, RowIcon, ServiciosListPage, TranslatePipe],
  templateUrl: './solicitudes-rapidas.page.html',
  styleUrl: './solicitudes-rapidas.page.css',
})
export class SolicitudesRapidasPage extends AbstractComponent {
  readonly service = inject(ServiciosService);
  private readonly ws = inject(RowActionChannel);
  private readonly dialogs = tripDialogs(this);
  readonly query = this.service.registerQuery(prestacionesSchema, 'solicitudes');
  readonly infraestructuras = SITES;

  /**
   * Covers the loading of the list, while preloading covers an action of the user. The two are
   * independent of each other.
   */
  loading = false;
  /** The action under way; the buttons wait for it. */
  preloading: false | 'solicitarSinDestino' | 'solicitarConDestino' | 'cancelar' = false;
  /**
   * One row for each vehicle, so a trip with two vehicles takes two rows with the same
   * servicio.idreg.
   */
  rows: PrestacionRow[] = [];
  /** Those that can still be called off. */
  solicitudes: PrestacionRow[] = [];

  /**
   * Orders are made for the user's first client. It is undefined for a user who has none, so the
   * callers provide for that.
   */
  private get cliente(): TripCliente | undefined {
    return this.service.user.clientes[0];
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // The data may be one trip or a list of them; wrapping and flattening gives a list in both
    // cases.
    this.follow(rowActionsOf(this.ws, 'servicios'), ({ data }) =>
      this.feed.hear([data].flat() as unknown as Servicio[]),
    );
    // What was asked meanwhile got no answer.
    this.follow(this.injector.get(ServerPresence).returned, () => void this.request());
    // Not awaited: request() deals with its own failures, so no rejection is left open.
    void this.request();
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    void this.theme.checkStatusBar(this);
  }

  /** Its buttons wait for what was asked for before. */
  override focusToDo(): boolean {
    return !this.loading && super.focusToDo();
  }

  // Asking for a taxi

  async solicitarSinDestino(): Promise<void> {
    // The extras are asked for before the action begins, so the buttons are not held while the
    // dialog is open. Without an answer nothing is ordered.
    const chosen = await this.editSuplementos();
    if (chosen) await this.during('solicitarSinDestino', () => this.solicitar(chosen));
  }

  /** The destination is chosen on the booking page. */
  solicitarConDestino(): Promise<void> {
    // A missing client makes Number() give NaN, which becomes null like a zero does, so NaN is
    // never passed on.
    return this.during('solicitarConDestino', () =>
      this.service.reservar(TIPO_SERVICIO_SOLICITUD, {
        idCliente: Number(this.cliente?.idreg) || null,
        recogidaEnDireccionUsuario: true,
        forcePasajeroAnonimo: true,
        forceCargoPasajero: true,
      }),
    );
  }

  async mostrarMisDirecciones(): Promise<void> {
    // Passed both to the list and to the detail page, so that the two work with the same client
    // and address.
    const whose = { idCliente: this.cliente?.idreg, idDireccionUser: this.service.user.user?.idDireccion };
    const picked = await this.service.pickRow<MiDireccion>({
      route: 'mi-perfil/mis-direcciones',
      canCreate: false,
      initialize: whose,
      queryParamsForDetail: whose,
    });
    if (picked) await this.solicitarA(savedAddress(picked), UBICACION_MI_DIRECCION);
  }

  async mostrarInfraestructuras(code: number): Promise<void> {
    // The code names the kind of place. It picks the list to choose from and goes along with the
    // order as destinoSeleccion.
    const picked = await pickPoint(this.service, code, PUNTO_LLEGADA);
    if (picked) await this.solicitarA(picked, code);
  }

  private async solicitarA(destino: Direccion, destinoSeleccion: number): Promise<void> {
    const chosen = await this.editSuplementos();
    // Built before chosen is checked. That does no harm: spreading false adds nothing, and the
    // object is used only if the extras were confirmed.
    const request = { ...chosen, destino, destinoSeleccion };
    if (chosen) await this.during('solicitarConDestino', () => this.solicitar(request));
  }

  private solicitar(options: object): Promise<void> {
    // The two flags come after the options and so cannot be overridden by them. A user without a
    // client orders with an empty object.
    return this.service.solicitar(this.cliente ?? {}, {
      ...options,
      forcePasajeroAnonimo: true,
      forceCargoPasajero: true,
    });
  }

  /** What else is asked of the vehicle; false when the user thinks better of it. */
  async editSuplementos() {
    const { user } = this.service;
    const nothing = { recogidaObservaciones: '' } as unknown as Prestacion;
    // slice() gives an empty list when there is no client, where [0] would put undefined into it.
    // If no fleet is found, idFlota is null.
    const idFlota = Number(user.resolveFlotaReferida(user.clientes.slice(0, 1))?.idreg) || null;
    // A dialog closed without an answer becomes false, so that callers can simply test the result.
    return (await this.dialogs.suplementos(nothing, { idFlota, enableObservaciones: true })) ?? false;
  }

  /** Calls off the newest request, and no other. */
  async cancelar(): Promise<void> {
    // The list is sorted by ascending trip number, so the last one is the newest. It is held here
    // because a message may replace the list while the user is still being asked.
    const last = this.solicitudes.at(-1);
    if (!last) return;
    const { servicio } = last;
    await this.during('cancelar', async () => {
      const hour = this.injector.get(LocalizeService).localizedDateTime(servicio.recogida, 'HH:mm');
      const about = aboutRequest(last, hour);
      const cancelled = await cancelTrip(this, this.service, servicio, about).catch((error: unknown) =>
        this.tellFailure(error),
      );
      // Takes out all rows of the trip, not just the one that was shown. It filters the rows as
      // they are now, so changes that arrived during the question are kept.
      if (cancelled) this.show(this.rows.filter((row) => row.servicio.idreg !== servicio.idreg));
    });
  }

  /**
   * A second action that comes while one is running is dropped, not queued. The finally frees the
   * buttons after a failure too; the error itself still reaches the caller.
   */
  private async during(action: Exclude<typeof this.preloading, false>, work: () => Promise<void>) {
    if (this.preloading) return;
    this.preloading = action;
    try {
      await work();
    } finally {
      this.preloading = false;
    }
  }

  // What was asked for

  async request(): Promise<void> {
    this.query.clear();
    this.loading = true;
    try {
      // Only requests whose trip has not begun. mergeTrips() uses the same bound on the state, so
      // a trip that a message removes would not come back with the next load.
      const rows = this.service.getRows(this.query, {
        host: this,
        search: {
          AND: [
            ['servicio.tipo', '=', TIPO_SERVICIO_SOLICITUD],
            ['servicio.estado', '<', SERVICIO_EN_CURSO],
          ],
        },
        orderBy: 'servicio.idreg',
        paginate: false,
        showLoader: false,
      });
      // Takes the first answer only and then unsubscribes; later changes come through the feed.
      this.show(await firstValueFrom(rows));
    } catch (error) {
      // That the server is away says the banner.
      if (!(error instanceof NoAnswerError)) void this.showError({ error });
    } finally {
      // Also after a failure, as focusToDo() would otherwise hold back for good.
      this.loading = false;
    }
  }

  private readonly feed = new TripFeed({
    known: (id) => {
      // Puts a trip together again from its rows: the shared servicio with all of its vehicles.
      // Undefined says that the trip is not in the list.
      const prestaciones = this.rows.filter(({ servicio }) => servicio.idreg === id);
      return prestaciones.length ? { ...prestaciones[0].servicio, prestaciones } : undefined;
    },
    read: (id) => untilAnswered(this, () => this.service.getServicio(id)),
    take: (trips) => this.refreshTrips(trips),
  });

  private refreshTrips(trips: readonly Servicio[]): void {
    const { user } = this.service;
    // Messages bring whole trips, while the list holds vehicles. The same parser as in the general
    // trip list splits them, so that both show alike rows.
    this.show(mergeTrips(this.rows, trips, (trip) => parseServicioDetailToPrestacionesList(trip, user)));
    for (const trip of trips) this.service.checkLlegandoRemainingTime(trip);
  }

  /**
   * Rows must change through here only, or solicitudes would go on offering requests that are
   * gone. cancellable() sorts a filtered copy, so the order of the rows themselves stays.
   */
  private show(rows: PrestacionRow[]): void {
    this.rows = rows;
    this.solicitudes = cancellable(rows);
  }
}
