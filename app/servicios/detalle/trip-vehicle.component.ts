/*
 * Gives the template of one vehicle what it shows. Binding a vehicle stores its view and prepares
 * the arranged actions and the lists of requirements once. Passenger, driver's telephone, payment
 * and permissions are worked out anew at each reading, from that view and from the row and user of
 * the page, so both inputs must be there before a getter is read.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, Input } from '@angular/core';
import { MakeCallButtonComponent } from '@app/voice-ip/shared/make-call-button.component';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { PAGADA, PENDIENTE_PASARELA } from '@core/constants/payments';
import {
  IMPORTE_PRECIO_CERRADO,
  IMPORTE_TARIFA,
  PRESTACION_ANULADA,
  PRESTACION_REALIZADA,
} from '@core/constants/trips';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { fullName } from '@core/util/text';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { VEHICLE_BUTTONS, vehicleButtonColor } from '../acciones/buttons';
import { isForeignVehicle, pasajeroOf, shiftIcon } from '../reglas/display';
import { paysLater } from '../reglas/payments';
import type { VehicleActionName } from '../reglas/vehicle-actions';
import type { VehicleView } from '../reglas/view';
import type { TripPerson } from '../servicio.model';
import { arrangeActions } from './botones';
import { collaborationOf, paymentLook } from './presentacion';
import type { ServicioDetailPage } from './servicio-detail.page';
import { TripAction } from './trip-action.component';

/**
 * Names that have a text variable of their own; toneColor turns other names into Ionic's colour
 * variables.
 */
const TONES = ['success', 'warning', 'danger', 'tertiary'];

/** One vehicle of a trip: who drives, who travels, what it costs, and what can be done. */
@Component({
  selector: 'trip-vehicle',
  host: { '[attr.data-vehicle]': 'vehicle.prestacion.idreg', tabindex: '-1' },
  imports: [
    IonSpinner,
    JsonFieldsViewerComponent,
    LocalizePipe,
    MakeCallButtonComponent,
    NgTemplateOutlet,
    RowIcon,
    TranslatePipe,
    TripAction,
  ],
  templateUrl: './trip-vehicle.component.html',
})
export class TripVehicle {
  @Input({ required: true }) page!: ServicioDetailPage;
  /**
   * Angular calls this when another view object is bound, so a view changed in place would leave
   * actions and needs as they were.
   */
  @Input({ required: true }) set vehicle(vehicle: VehicleView) {
    this.shown = vehicle;
    this.actions = arrangeActions(vehicle.actions, !!vehicle.prestacion.idProveedor);
    const { requisitosPersona, requisitosVehiculo, requisitosConductor } = vehicle.prestacion;
    this.needs = [
      { entidad: ATTR_ENTIDAD.Persona, values: requisitosPersona },
      { entidad: ATTR_ENTIDAD.Vehiculo, values: requisitosVehiculo },
      { entidad: ATTR_ENTIDAD.Conductor, values: requisitosConductor },
    ];
  }
  get vehicle(): VehicleView {
    return this.shown;
  }
  /**
   * Has no value until the first binding, so nothing may read the vehicle in a constructor or
   * field initializer.
   */
  private shown!: VehicleView;
  /** The passenger's details show; live changes leave them as they are. */
  isOpen = false;
  protected actions!: ReturnType<typeof arrangeActions>;
  /** What is asked of passenger, vehicle and driver. */
  protected needs: { entidad: ATTR_ENTIDAD; values: unknown }[] = [];

  protected readonly voiceIp = inject(VoiceIpService);
  /**
   * A template reaches only members of its class, so imported constants and functions are repeated
   * here as fields.
   */
  protected readonly ANULADA = PRESTACION_ANULADA;
  protected readonly PRECIO_CERRADO = IMPORTE_PRECIO_CERRADO;
  protected readonly TARIFA = IMPORTE_TARIFA;
  protected readonly PAGADA = PAGADA;
  protected readonly PENDIENTE = PENDIENTE_PASARELA;
  protected readonly buttons = VEHICLE_BUTTONS;
  protected readonly fullName = fullName;
  protected readonly isForeignVehicle = isForeignVehicle;
  protected readonly shiftIcon = shiftIcon;

  /**
   * False as well while the row has no list of vehicles.
   */
  protected get isOnly(): boolean {
    return this.page.row.prestaciones?.length === 1;
  }
  protected toneOf(name: VehicleActionName) {
    return vehicleButtonColor(name, this.vehicle.isMine);
  }
  /** Colours that are written with have a readable form. */
  protected toneColor(name: string | undefined): string | null {
    // Null means no colour of its own. 'warning' gives var(--warning-text), while 'primary' gives
    // var(--ion-color-primary).
    if (!name || name === 'dark') return null;
    return TONES.includes(name) ? `var(--${name}-text)` : `var(--ion-color-${name})`;
  }
  protected get collaboration() {
    return collaborationOf(this.vehicle.prestacion);
  }

  // Who travels

  private get traveller() {
    // Three outcomes steer the getters below: 'anonymous', a person, or nothing when the client
    // travels.
    return pasajeroOf(this.vehicle.prestacion, this.page.row);
  }
  protected get isAnonymous(): boolean {
    return this.traveller === 'anonymous';
  }
  protected get passenger(): TripPerson {
    const { traveller } = this;
    if (traveller === 'anonymous') {
      // Somebody unknown is reached through the client's telephone. It stands last in the object,
      // so it replaces whatever number the anonymous passenger brings, even when the client has
      // none.
      const { telefono } = this.page.row.cliente?.user ?? {};
      return { ...this.page.service.pasajeroAnonimo(), telefono };
    }
    // The empty object at the end lets a trip without client or user be read without null checks.
    return traveller ?? this.page.row.cliente?.user ?? {};
  }
  protected get mayCall(): boolean {
    const { userAdministrador, user } = this.page;
    return userAdministrador || user.hasPermission('servicios.conductorPuedeLlamarAlPasajero');
  }
  /** The passenger is who has asked for the taxi, and has the console's telephone too. */
  protected get isClientTravelling(): boolean {
    return !this.traveller;
  }
  /** Who asked for a taxi for somebody unknown. */
  protected get clientBehind(): string | false {
    // The name comes out only for an unknown passenger and a user who looks after other people's
    // trips; otherwise the chain stops at false.
    return this.isAnonymous && this.page.userAdministrador && fullName(this.page.row.cliente?.user);
  }

  // Who drives

  protected get mayCallDriver(): boolean {
    // The permission counts for clients alone: with it, a driver still gets false here.
    const { user } = this.page;
    return user.isCliente && user.hasPermission('servicios.clientePuedeLlamarAlConductor');
  }
  protected get driverPhone(): string | null | undefined {
    const { proveedor } = this.vehicle.prestacion;
    // Clients without the permission get no number, and nobody gets one for a vehicle of their
    // own.
    if ((this.page.user.isCliente && !this.mayCallDriver) || this.vehicle.isMine) return undefined;
    // An empty personal number counts as none, so the company's is taken instead.
    return proveedor?.user?.telefono || (proveedor?.empresa?.['telefono'] as string | undefined);
  }

  // What it costs

  protected get payment() {
    const { row, user } = this.page;
    const { pagada, estado } = this.vehicle.prestacion;
    // A payment still pending at the gateway stays hidden unless the vehicle's service is done or
    // the client pays later. Any other payment state counts as known at once.
    const isKnown =
      pagada !== PENDIENTE_PASARELA || estado === PRESTACION_REALIZADA || paysLater(row.cliente);
    // A look without an icon is dropped too, so whoever reads this gets either something to draw
    // or undefined.
    const look = paymentLook(row, this.vehicle, user.hasPermission('servicios.allowPresupuestos'));
    return isKnown && look.icon ? look : undefined;
  }
}
