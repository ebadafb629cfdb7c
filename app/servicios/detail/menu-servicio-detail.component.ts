/*
 * Builds the menu of one trip as a list of entries, each joining a label and an icon with a test
 * for showing it and a callback. Both read the current `row` when they are called, so the list is
 * built once and still follows the trip that is loaded. Some callbacks call a service or navigate,
 * others hand a name to `executeAction`. Entries made through `request` are hidden where the page
 * is a call centre, and the user's role decides many of the others.
 */
import { Component, inject } from '@angular/core';
import { PresupuestosService } from '@app/presupuestos/presupuestos.service';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import type { AbstractComponent } from '@core/base/abstract-component';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import { PRESUPUESTO_PENDIENTE } from '@core/constants/quotes';
import { TIPO_SERVICIO_RESERVA } from '@core/constants/trips';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import { isStaff } from '../reglas/context';
import { isReferredClient } from '../reglas/involvement';
import { isCancelled } from '../reglas/times';
import type { Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';

/**
 * The result is only tested for truth, so a condition may simply return an id or a location.
 */
type Condition = (trip: Servicio) => unknown;

/** What can be done with a whole trip, beside its buttons. Entries that lead to another feature are there when it is. */
@Component({
  selector: 'app-menu-servicio-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="ficha-servicio" />`,
})
export class MenuServicioDetailComponent extends AbstractMenuComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  private readonly voiceIp = inject(VoiceIpService);

  /**
   * These initializers run before any row is needed: `item` and `request` only wrap the callbacks,
   * which look at the trip and the user later.
   */
  override actions: MenuActionItem[] = [
    this.item(
      'menuServicio.historial',
      'notifications-outline',
      () => true,
      () => this.openHistory(),
    ),
    this.item('maps.ver_recorrido', 'navigate-outline', hasDestination, (trip) =>
      this.service.showRecorrido(trip),
    ),
    this.item(
      'maps.ver_recorrido_app_navegacion',
      'navigate-outline',
      (trip) => hasDestination(trip) && trip.recogidaUbicacion,
      (trip) => this.service.recorridoNavegarApp(trip),
    ),
    this.item(
      'maps.ir_recogida',
      'assets/icon/recogida.svg',
      (trip) => trip.recogidaUbicacion,
      (trip) => this.service.navegarApp(trip.recogidaUbicacion!),
    ),
    this.item('maps.ir_destino', 'assets/icon/destino.svg', hasDestination, (trip) =>
      this.service.navegarApp(trip.destinoUbicacion!),
    ),
    this.item(
      'servicios.duplicar_servicio',
      'copy-outline',
      ({ tipo }) => tipo === TIPO_SERVICIO_RESERVA && !this.user.isColaborador,
      (trip) => this.leaveFor(() => this.service.duplicar(trip)),
    ),
    this.item(
      'servicios.programarVuelta',
      'repeat-sharp',
      (trip) => this.service.canProgramarVuelta(trip),
      (trip) => this.leaveFor(() => this.service.programarVuelta(trip)),
    ),
    this.request('reservar.cancelarReserva', 'trash-outline', 'cancelarServicio', (trip) =>
      this.service.servicioCanAction(trip, 'servicios.cancelar'),
    ),
    this.request('servicio.cambiarTipoServicio', 'sync', 'cambiarTipoServicio', (trip) =>
      this.service.servicioCanAction(trip, 'servicios.cambiarTipo'),
    ),
    // The only one of them that a console has too.
    this.item(
      'servicios.cambiarEstadoServicio',
      'swap-vertical-outline',
      (trip) => this.user.isSuper && isCancelled(trip),
      () => this.executeAction('cambiarEstadoServicio'),
    ),
    this.item(
      'usuario.detailTitle',
      'assets/icon/avatar.svg',
      (trip) => !this.isInConsole && trip.cliente?.idUser && this.knowsClient(trip),
      ({ cliente }) => this.navigate(['/usuario', cliente!.idUser]),
    ),
    {
      ...this.item(
        'empresaCliente.detailTitle',
        'assets/icon/entidad-juridica.svg',
        (trip) => !this.isInConsole && trip.cliente?.idEmpresa && this.knowsClient(trip),
        ({ cliente }) => this.navigate(['/cliente', cliente!.idEmpresa]),
      ),
      // Worked out from the row on each call, because the kind of company is known only with the
      // trip. Without a row or a company it falls back to the `juridica` icon.
      setIcon: () => {
        const isPerson = this.row?.cliente?.empresa?.['entidad'] === ENTIDAD_FISICA;
        return `assets/icon/entidad-${isPerson ? 'fisica' : 'juridica'}.svg`;
      },
    },
    this.request(
      'menuServicio.historialCliente',
      'assets/icon/reserva.svg',
      'navigateServiciosCliente',
      ({ idCliente }) => idCliente && isStaff(this.user),
    ),
    this.request('common.cambiarCliente', 'shuffle', 'cambiarCliente', (trip) =>
      this.service.canChangeCliente(trip),
    ),
    this.item(
      'presupuestos.verPresupuesto',
      'document-text-outline',
      (trip) => this.quoteOf(trip),
      (trip) => this.injector.get(PresupuestosService).navegarPresupuesto(this.quoteOf(trip)!),
    ),
    this.item(
      'common.llamadaAdministrador',
      'call',
      () => this.voiceIp.canCallAdmins,
      () => this.voiceIp.makeCallAdmins(),
    ),
  ];

  private item(
    label: string,
    icon: string,
    when: Condition,
    does: (trip: Servicio) => unknown,
  ): MenuActionItem {
    // A trip without an `idreg`, such as one not stored yet, shows no entry, whatever its own
    // condition says. The double negation turns ids and objects into a plain boolean.
    const setVisible = () => !!this.row?.idreg && !!when(this.row);
    // The row is asserted here, not checked: `do` relies on being called only while `setVisible`
    // holds.
    return { label, icon, setVisible, do: () => does(this.row!) };
  }
  /** What the trip's own screen does; in a console its panel has buttons enough. */
  private request(label: string, icon: string, name: string, when: Condition): MenuActionItem {
    // The console test comes first, so `when` isn't evaluated there at all. The name is passed on
    // as it stands, so it has to match what `executeAction` looks up.
    return this.item(
      label,
      icon,
      (trip) => !this.isInConsole && when(trip),
      () => this.executeAction(name),
    );
  }

  private get isInConsole(): boolean {
    // `page` may be missing or of another kind, hence the partial type; either way the answer is
    // false and the entries stay available.
    return !!(this.page as Partial<AbstractComponent> | undefined)?.callCenter;
  }

  /** The new booking takes the trip's place. */
  private async leaveFor(open: () => Promise<unknown>): Promise<void> {
    // Closing is awaited before the new booking opens, and if it rejects, nothing is opened. A
    // page without `close` skips this step.
    await (this.page as Partial<AbstractComponent> | undefined)?.close?.();
    await open();
  }

  private openHistory(): void {
    // The callback's path has to agree with the `servicio/:idServicio/notificaciones` route.
    void this.openWith(this.service, { preloadedRow: this.service.clone(this.row) }, () =>
      this.navigate(['/servicio', this.row!.idreg, 'notificaciones']),
    );
  }

  /** Staff look after the clients that came with their codes. */
  private knowsClient({ cliente }: Servicio): boolean {
    // A super user passes without a look at the client; other staff must also have the client
    // referred to them, and everybody else is refused.
    return this.user.isSuper || (isStaff(this.user) && isReferredClient(this.user, { cliente }));
  }

  /** The first quote that the user may read: clients learn of it once it is sent. */
  private quoteOf({ idCliente, prestaciones = [] }: Servicio): number | undefined {
    // A missing `estado` counts as pending, so a line whose quote isn't loaded stays hidden from a
    // client, while staff may read it in any state.
    const mayRead = (estado = PRESUPUESTO_PENDIENTE) =>
      isStaff(this.user) || (this.user.isCliente && estado > PRESUPUESTO_PENDIENTE);
    // Vehicles are tried in order and unreadable quotes are passed over: if the first vehicle's
    // quote is pending and the second's is sent, a client gets the second and staff get the first.
    const found = prestaciones.find(
      ({ detallePresupuesto: line }) => line?.idPresupuesto && mayRead(line.presupuesto?.estado),
    );
    // A trip without a client has no quote to show. The same result decides whether the entry is
    // visible and where it leads, which is why the callback can assert it.
    return idCliente ? found?.detallePresupuesto?.idPresupuesto : undefined;
  }
}

/**
 * Declared after the class, which works because the entries refer to it only when an instance is
 * created, once the module has been evaluated. Both the id and the loaded location are required,
 * since callbacks use the location itself.
 */
const hasDestination: Condition = ({ destinoIdUbicacion, destinoUbicacion }) =>
  !!destinoIdUbicacion && !!destinoUbicacion;
