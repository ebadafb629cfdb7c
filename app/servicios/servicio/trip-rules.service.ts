import { computed, inject, Injectable, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ApiUserStore } from '@core/api/api-user-store';
import { MinuteClock } from '@core/base/minute-clock';
import { estadosServicio } from '@core/constants/trips';
import { AppEntityService } from '@core/entity/app-entity.service';
import { merge, type Observable, scan } from 'rxjs';
import * as billing from '../reglas/billing';
import type { StateColor, TripContext, TripSettings } from '../reglas/context';
import * as display from '../reglas/display';
import { isUserInvolved, matchRequisitosPrestacion, miPrestacion } from '../reglas/involvement';
import * as payments from '../reglas/payments';
import * as times from '../reglas/times';
import { servicioCanAction } from '../reglas/trip-actions';
import { prestacionCanAction } from '../reglas/vehicle-actions';
import { type TripView, tripView } from '../reglas/view';
import type { Prestacion, Servicio, TripCliente, TripPerson } from '../servicio.model';

const SETTINGS = {
  booking: 'bookingSettings',
  tracking: 'trackingSettings',
  payments: 'paymentsSettings',
  facturacion: 'facturacionSettings',
} as const satisfies Record<keyof TripSettings, string>;

const NO_COLOR = '#666666';

/** Trips in the calendar of a phone. */
export interface TripCalendars {
  /** They have to be there, and the user has not yet chosen one. */
  readonly calendarioRequired: boolean;
  alertCalendarioObligatorio(): unknown;
  createReserva(servicio: Servicio): unknown;
  updateReserva(servicio: Servicio): unknown;
}

/** Invoices for trips that are done. */
export interface TripBilling {
  /** Lets the user choose what to invoice; false when nothing was, or it failed and was told. */
  facturarPrestaciones(): Promise<unknown>;
}

/**
 * The rules of trips, asked on behalf of whoever is signed in, with the platform's settings, now. Whatever a
 * template reads here is drawn again when one of them changes.
 */
@Injectable()
export abstract class TripRulesService extends AppEntityService {
  /** The service of the phone's calendars enters itself here; elsewhere there are none. */
  calendars?: TripCalendars;
  /** So does the service of invoices. */
  facturas?: TripBilling;

  private readonly clock = inject(MinuteClock);
  private readonly settings = signal<TripSettings>({});
  private readonly userChanged = changes(this.store.userUpdated, this.store.userRemoved);
  private readonly textsChanged = changes(this.translate.onLangChange, this.translate.onTranslationChange);

  /** What the rules are given besides a trip. */
  readonly context = computed<TripContext>(() => {
    this.userChanged();
    const { user, isCalendarioRequired: calendarRequired } = this;
    return { user, settings: this.settings(), now: this.clock.now(), calendarRequired };
  });

  constructor() {
    super();
    for (const [name, key] of Object.entries(SETTINGS)) this.follow(name as keyof TripSettings, key);
  }

  private get store() {
    return this.injector.get(ApiUserStore);
  }

  /** An announced value may hold only what one settings screen knows: the rest stays. */
  private follow(name: keyof TripSettings, key: string): void {
    void this.blob.follow<object>(key, (value) => {
      if (value) this.settings.update((held) => ({ ...held, [name]: { ...held[name], ...value } }));
    });
  }

  get bookingSettings() {
    return this.settings().booking;
  }

  /** All that a screen shows of a trip and offers for it. Worked out anew: a screen keeps it in a `computed`. */
  view(servicio: Servicio): TripView {
    return tripView(this.context(), servicio);
  }

  // What may be done

  servicioCanAction(servicio: Servicio, name: string): boolean {
    return servicioCanAction(this.context(), servicio, name);
  }
  prestacionCanAction(servicio: Servicio, prestacion: Prestacion, name: string): boolean {
    return prestacionCanAction(this.context(), servicio, prestacion, name);
  }
  readonly findEmpresaAndFlotaInequivocaPagoPorApp = payments.findEmpresaAndFlotaInequivocaPagoPorApp;
  clienteEsModificable(servicio: Servicio): boolean {
    return billing.tripMayChangeCliente(this.context(), servicio);
  }
  canChangeCliente(servicio: Servicio): boolean {
    return billing.canChangeCliente(this.context(), servicio);
  }
  canProgramarVuelta(servicio: Servicio): boolean {
    return billing.canProgramarVuelta(this.context(), servicio);
  }
  miPrestacion(prestacion: Prestacion): boolean {
    return miPrestacion(this.context().user, prestacion);
  }

  // Until when

  get isCalendarioRequired(): boolean {
    return !!this.calendars?.calendarioRequired;
  }

  // How it looks

  readonly paymentIcon = payments.paymentIcon;
  readonly paymentColor = payments.paymentColor;
  readonly importeColor: (prestacion: Prestacion, cliente: TripCliente | null | undefined) => string =
    payments.importeColor;
  readonly servicioIcon = display.servicioIcon;
  precioCerradoColor(prestacion: Prestacion | null | undefined): string {
    return this.theme.getPropertyValue(payments.precioCerradoColor(prestacion));
  }

  private readonly colors = computed(() => {
    const { servicio, prestacion } = this.settings().booking?.estados ?? {};
    return { servicio: colorsByState(servicio), prestacion: colorsByState(prestacion) };
  });
  private readonly titles = computed(() => {
    this.textsChanged();
    return new Map(estadosServicio.map(({ value, display: key }) => [value, this.say(key)]));
  });
  /** Stands for a passenger whose name nobody gave. */
  readonly pasajeroAnonimo = computed<TripPerson>(() => {
    this.textsChanged();
    return { nombre: this.say('servicios.pasajero_anonimo'), apellidos: '' };
  });

  estadoColorServicio(estado: number): string {
    return this.colors().servicio.get(this.reduce(estado)) ?? NO_COLOR;
  }
  estadoColorPrestacion(estado: number): string {
    return this.colors().prestacion.get(this.reduce(estado)) ?? NO_COLOR;
  }
  getTitleEstadoServicio(estado: number): string {
    return this.titles().get(this.reduce(estado)) ?? '';
  }
  getTitleEstadoPrestacion(estado: number): string {
    return this.titles().get(this.reduce(estado)) ?? '';
  }

  private reduce(estado: number): number {
    this.userChanged();
    return this.user.reduceEstadoConfirmado(estado);
  }

  private say(key: string): string {
    return this.translate.instant(key) as string;
  }

  // Nothing uses these at present.

  static readonly isUserInvolved = isUserInvolved;
  static readonly matchRequisitosPrestacion = matchRequisitosPrestacion;

  get trackingSettings() {
    return this.settings().tracking;
  }

  get paymentsSettings() {
    return this.settings().payments;
  }

  canAnularPago(servicio: Servicio, prestacion: Prestacion): boolean {
    return payments.canAnularPago(this.context(), servicio, prestacion);
  }

  readonly canPagarPorApp = payments.canPagarPorApp;
  readonly isFacturado = payments.isFacturado;

  isFacturable(servicio: Servicio): boolean {
    return billing.isFacturable(this.context(), servicio);
  }

  get umbralCancelacion(): number {
    return times.umbralCancelacion(this.settings());
  }

  get horasUmbralAnularPago(): number {
    return times.horasUmbralAnularPago(this.settings());
  }

  validUmbralCancelacion(servicio: Servicio): boolean {
    return times.validUmbralCancelacion(this.context(), servicio);
  }

  validUmbraEnCamino(servicio: Servicio, prestacion: Prestacion): boolean {
    return times.validUmbraEnCamino(this.context(), servicio, prestacion);
  }

  validUmbralLlegando(servicio: Servicio): boolean {
    return times.validUmbralLlegando(this.context(), servicio);
  }
}

/** Counts, so that what is worked out from something without a signal is worked out anew. */
const changes = (...streams: readonly Observable<unknown>[]) =>
  toSignal(merge(...streams).pipe(scan((count) => count + 1, 0)), { initialValue: 0 });

const colorsByState = (colors: readonly StateColor[] = []) =>
  new Map(colors.map(({ value, color }) => [Number(value), color]));
