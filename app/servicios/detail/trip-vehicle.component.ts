/*
 * Works out what the card of one vehicle may show to the current user: the people, their
 * telephones, the payment and its colours. The getters derive everything from the trip and vehicle
 * inputs whenever they are read, so a replaced input needs no further update here. Changes to the
 * trip are left to the TripActions, TripEdits and DriverRemarks that the parent hands in. The
 * host's data-vehicle is how TripHands finds the card, and its tabindex lets the card take the
 * focus.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, Input } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import { MakeCallButtonComponent } from '@app/voice-ip/shared/make-call-button.component';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { PAGADA, PENDIENTE_PASARELA } from '@core/constants/payments';
import {
  IMPORTE_PRECIO_CERRADO,
  IMPORTE_TARIFA,
  PASAJERO_CLIENTE,
  PRESTACION_ANULADA,
  PRESTACION_REALIZADA,
} from '@core/constants/trips';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { fullName } from '@core/util/text';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { isStaff } from '../reglas/context';
import { vehiculoOtraEmpresa, pasajeroOf, estadoConductorIcon } from '../reglas/display';
import { paysLater } from '../reglas/payments';
import type { VehicleView } from '../reglas/view';
import type { Servicio, TripPerson } from '../servicio.model';
import { ServiciosService } from '../servicios.service';
import { arrangeActions } from './arranged-actions';
import { collaborationOf, paymentLook } from './presentation';
import type { DriverRemarks } from './driver-remarks';
import type { TripActions } from './trip-acting';
import { TripAction } from './trip-action.component';
import type { TripEdits } from './trip-edits';

/** What is asked of passenger, vehicle and driver. */
const NEEDS = [
  { entidad: ATTR_ENTIDAD.Persona, field: 'requisitosPersona' },
  { entidad: ATTR_ENTIDAD.Vehiculo, field: 'requisitosVehiculo' },
  { entidad: ATTR_ENTIDAD.Conductor, field: 'requisitosConductor' },
] as const;
/**
 * The names that have a text variant of their own, such as --danger-text; toneColor takes other
 * names from Ionic's colours.
 */
const TONES = ['success', 'warning', 'danger', 'tertiary'];

/** One vehicle of a trip: who drives, who travels, what it costs, and what can be done. */
@Component({
  selector: 'trip-vehicle',
  host: {
    '[attr.data-vehicle]': 'vehicle.prestacion.idreg',
    '[class.cancelada]': 'vehicle.prestacion.estado === ANULADA',
    '[class.mine]': 'vehicle.isMine',
    tabindex: '-1',
  },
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
  @Input({ required: true }) trip!: Servicio;
  @Input({ required: true }) actions!: TripActions;
  @Input({ required: true }) edits!: TripEdits;
  @Input({ required: true }) remarks!: DriverRemarks;
  @Input({ required: true }) vehicle!: VehicleView;
  /** The passenger's details show; live changes leave them as they are. */
  isOpen = false;
  protected readonly atributos = inject(AtributosService);
  protected readonly service = inject(ServiciosService);
  protected readonly voiceIp = inject(VoiceIpService);
  /**
   * Worked out once, when the card is created; the getters below rely on it for what staff may
   * see.
   */
  protected readonly userAdministrador = isStaff(this.service.user);
  /**
   * A template reaches only members of its class, so the constants and helper functions are
   * repeated as fields.
   */
  protected readonly ANULADA = PRESTACION_ANULADA;
  protected readonly PRECIO_CERRADO = IMPORTE_PRECIO_CERRADO;
  protected readonly TARIFA = IMPORTE_TARIFA;
  protected readonly PAGADA = PAGADA;
  protected readonly PENDIENTE = PENDIENTE_PASARELA;
  protected readonly NEEDS = NEEDS;
  protected readonly arrangeActions = arrangeActions;
  protected readonly collaborationOf = collaborationOf;
  protected readonly fullName = fullName;
  protected readonly vehiculoOtraEmpresa = vehiculoOtraEmpresa;
  protected readonly estadoConductorIcon = estadoConductorIcon;

  /** Colours that are written with have a readable form. */
  protected toneColor(name: string | undefined): string | null {
    // No name, or dark, gives null, which sets no colour. Otherwise warning becomes
    // var(--warning-text), and a name outside TONES, such as primary, becomes
    // var(--ion-color-primary).
    if (!name || name === 'dark') return null;
    if (name === 'muted') return 'var(--muted)';
    return TONES.includes(name) ? `var(--${name}-text)` : `var(--ion-color-${name})`;
  }
  // Who travels

  private get traveller() {
    // Either the word 'anonymous', a person, or nothing; the getters below have to tell these
    // three apart.
    return pasajeroOf(this.vehicle.prestacion, this.trip);
  }
  protected get isAnonymous(): boolean {
    return this.traveller === 'anonymous';
  }
  protected get passenger(): TripPerson {
    const { traveller } = this;
    if (traveller === 'anonymous') {
      // An unknown passenger is reached through the client, so the client's telephone is spread
      // last and replaces that of the anonymous person.
      const { telefono } = this.trip.cliente?.user ?? {};
      return { ...this.service.pasajeroAnonimo(), telefono };
    }
    // Without a known traveller the client's user stands in, and without that an empty object, so
    // readers needn't check for null.
    return traveller ?? this.trip.cliente?.user ?? {};
  }
  protected get mayCall(): boolean {
    return (
      this.userAdministrador || this.service.user.hasPermission('servicios.conductorPuedeLlamarAlPasajero')
    );
  }
  /** The passenger is who has asked for the taxi, and has the console's telephone too. */
  protected get isClientTravelling(): boolean {
    return this.vehicle.prestacion.tipoPasajero === PASAJERO_CLIENTE;
  }
  /** Who asked for a taxi for somebody unknown. */
  protected get clientBehind(): string | false {
    // False unless the passenger is anonymous and the user is staff; others aren't told who
    // ordered.
    return this.isAnonymous && this.userAdministrador && fullName(this.trip.cliente?.user);
  }

  // Who drives

  protected get mayCallDriver(): boolean {
    // About clients alone: for staff and drivers this is false, yet driverPhone still gives them a
    // number.
    const { user } = this.service;
    return user.isCliente && user.hasPermission('servicios.clientePuedeLlamarAlConductor');
  }
  protected get driverPhone(): string | null | undefined {
    const { proveedor } = this.vehicle.prestacion;
    // No number for a client without the permission, nor for the user's own vehicle.
    if ((this.service.user.isCliente && !this.mayCallDriver) || this.vehicle.isMine) return undefined;
    // With || an empty telephone also falls back to the company's, not just a missing one.
    return proveedor?.user?.telefono || (proveedor?.empresa?.['telefono'] as string | undefined);
  }

  // What it costs

  protected get payment() {
    const { service, trip } = this;
    const { pagada, estado } = this.vehicle.prestacion;
    // A payment still pending at the gateway says nothing certain, so it is held back until the
    // ride is done, unless the client pays later. Any other value of pagada counts as known at
    // once.
    const isKnown =
      pagada !== PENDIENTE_PASARELA || estado === PRESTACION_REALIZADA || paysLater(trip.cliente);
    const look = paymentLook(trip, this.vehicle, service.user.hasPermission('servicios.allowPresupuestos'));
    // A look without an icon is dropped too, so whoever gets a value can rely on its icon.
    return isKnown && look.icon ? look : undefined;
  }
}
