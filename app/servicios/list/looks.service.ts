/*
 * Works out what the list draws for a row: icons, colours, names and hints, as the signed-in user
 * may see them. A list calls `of`, which looks the row up in a `WeakMap` and has `look` build what
 * is missing from the rules in `row-tone` and the services. The map lives in a computed signal, so
 * a change of context, language or attribute names replaces it and all looks are built anew.
 * `loadAtributos` fetches those names and then brings about such a change. A changed row has to
 * come as a new object, since looks are found by identity.
 */
import { computed, inject, Injectable, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { AtributosService } from '@app/atributos/atributos.service';
import { PresupuestosService } from '@app/presupuestos/presupuestos.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { SERVICIO_CANCELADO_ADMIN } from '@core/constants/trips';
import { LocalizeService } from '@core/localization/localize.service';
import type { Highlight, RowTone } from '@core/pages/list/list-view';
import { TranslateService } from '@ngx-translate/core';
import { isOfStaff } from '../reglas/context';
import { aliasLocality, canVerDestinoRow } from '../reglas/display';
import { isAnnulled } from '../reglas/payments';
import type { PrestacionRow, Ubicacion } from '../servicio.model';
import { ServiciosService } from '../servicios.service';
import {
  type Hint,
  hintsOf,
  isCancelledRow,
  isDriverOut,
  type Lateness,
  lateness,
  type Need,
  needsOf,
  priceMark,
  rowTone,
  showsPayment,
  tripNumber,
} from './row-tone';
import { resolveIdFlota } from './rows';
import { tipoName } from './kinds';

export interface Mark {
  /**
   * Either the name of an icon, such as 'lock-closed', or the path of an image, such as
   * 'assets/icon/abonado.svg'; whoever draws it has to cope with both.
   */
  icon: string;
  label: string;
  color?: string;
}

/** All that the list shows of a row, ready to be drawn. */
export interface RowLook {
  type: Mark;
  state: { color: string; title: string };
  /** The vehicle's own, where the trip has several. */
  vehicle?: { color: string; title: string };
  /** "25 jul" */
  day: string;
  /**
   * Cut out of the text of the pickup, not converted: '2026-07-01 23:40' gives '23:40'.
   */
  hour: string;
  lateness?: Lateness;
  from?: string;
  to?: string;
  /** Their whole addresses. */
  fromPlace: string;
  toPlace: string;
  isCancelled: boolean;
  passedOn?: Mark;
  needs: readonly Need[];
  price?: Mark;
  /**
   * Filled for staff alone, and empty as well when the vehicle has no driver or the driver no
   * alias.
   */
  driver?: string | null;
  /** Who has accepted it is out of service. */
  isDriverOut?: boolean;
  payment?: Mark;
  number: string;
  numberColor?: string;
  tone?: RowTone;
  hints: readonly Hint[];
  /** Those that hold the words of the last search. */
  found?: { filter: Highlight; by: readonly Hint[] };
}

/**
 * `dark` is listed with undefined on purpose: it means the ordinary text colour, and `textColor`
 * tests with `in` so that it is not taken for an unknown name. Thus 'danger' gives 'var(--red)',
 * 'dark' or no name gives undefined, and a name not listed, say 'medium', gives
 * 'var(--ion-color-medium)'.
 */
const TEXT_COLORS: Record<string, string | undefined> = {
  dark: undefined,
  success: 'var(--green)',
  warning: 'var(--orange)',
  danger: 'var(--red)',
};

/** The colour of the theme that the rules name, readable as text. */
export const textColor = (name = 'dark'): string | undefined =>
  name in TEXT_COLORS ? TEXT_COLORS[name] : `var(--ion-color-${name})`;

/**
 * The order matters: `needs` pairs these by position with its list of requirements. Whoever
 * changes one has to change the other.
 */
const ENTIDADES = [ATTR_ENTIDAD.Cliente, ATTR_ENTIDAD.Persona, ATTR_ENTIDAD.Vehiculo, ATTR_ENTIDAD.Conductor];

/** What the short name of a town stands for. */
const wholeName = (place: Ubicacion | null | undefined) =>
  place?.direccion || place?.poblacion?.locality || '';

/**
 * How the rows of trips look to whoever is signed in. Each is worked out once, and again when the row, the minute, the
 * user, a setting or the language has changed: a list asks for them at every check.
 */
@Injectable({ providedIn: 'root' })
export class LooksService {
  private readonly servicios = inject(ServiciosService);
  private readonly presupuestos = inject(PresupuestosService);
  private readonly atributos = inject(AtributosService);
  private readonly localize = inject(LocalizeService);
  private readonly translate = inject(TranslateService);
  private readonly language = toSignal(this.translate.onLangChange);
  /**
   * Its number means nothing by itself; raising it tells `looks` that the attribute names have
   * changed.
   */
  private readonly definitions = signal(0);

  /**
   * The three calls are there to be tracked, and their values are not used. `look` runs outside
   * this computed, so a signal that it reads does not renew the map: one that is newly used there
   * has to be read here too. The map is weak, so a row that is dropped takes its look along.
   */
  private readonly looks = computed(() => {
    this.servicios.context();
    this.language();
    this.definitions();
    return new WeakMap<PrestacionRow, RowLook>();
  });

  of(row: PrestacionRow): RowLook {
    const looks = this.looks();
    let look = looks.get(row);
    if (!look) looks.set(row, (look = this.look(row)));
    return look;
  }

  /** Loads what the fleets of these rows call the attributes that the trips ask for. */
  async loadAtributos(rows: readonly PrestacionRow[]): Promise<void> {
    const { user } = this.servicios;
    const flotas = rows.map((row) => resolveIdFlota(row, user));
    const bloques = ENTIDADES.map((entidad) => ({ entidad }));
    await this.atributos.requestForChips(bloques, flotas);
    // Raised after the answer has come. Any sooner, the looks would be rebuilt with the old names
    // and kept. If the request fails, the count and the looks stay as they are.
    this.definitions.update((count) => count + 1);
  }

  private look(row: PrestacionRow): RowLook {
    const { servicios, localize } = this;
    const context = servicios.context();
    const { user } = context;
    const { servicio } = row;
    // Decides about the vehicle's own state, the mark for passed-on trips, the driver's alias and
    // whether the driver is out. The vehicle's state also needs more than one vehicle: with a
    // single one, the state of the trip is enough.
    const isStaff = isOfStaff(user);
    // Whoever drove an annulled vehicle has nothing to do with what becomes of the others.
    const estado = isAnnulled(row) ? SERVICIO_CANCELADO_ADMIN : servicio.estado;
    return {
      type: {
        icon: servicios.servicioIcon(servicio.tipo) ?? '',
        label: `servicio.tipo.${tipoName(servicio.tipo)}`,
      },
      state: {
        color: servicios.estadoColorServicio(estado),
        title: servicios.getTitleEstadoServicio(estado),
      },
      vehicle:
        isStaff && Number(servicio.numVehiculos) > 1
          ? {
              color: servicios.estadoColorPrestacion(row.estado),
              title: servicios.getTitleEstadoPrestacion(row.estado),
            }
          : undefined,
      day: localize.localizedDateTime(servicio.recogida, 'DD MMM'),
      hour: servicio.recogida.slice(11, 16),
      lateness: lateness(context, row),
      from: aliasLocality(user, servicio.recogidaUbicacion),
      fromPlace: wholeName(servicio.recogidaUbicacion),
      toPlace: wholeName(servicio.destinoUbicacion),
      to: canVerDestinoRow(user, row) ? aliasLocality(user, servicio.destinoUbicacion) : undefined,
      isCancelled: isCancelledRow(row),
      passedOn: isStaff ? this.passedOn(row) : undefined,
      needs: this.needs(row),
      price: this.price(row),
      driver: isStaff ? row.proveedor?.alias : undefined,
      isDriverOut: isStaff && isDriverOut(row),
      payment: this.payment(row),
      number: tripNumber(row),
      numberColor: textColor(servicios.importeColor(row, servicio.cliente)),
      tone: rowTone(context, row),
      hints: hintsOf(user, row),
    };
  }

  private passedOn({ liberada, derivada }: PrestacionRow): Mark | undefined {
    // A row can be both; `liberada` is tested first and wins, as there is room for one mark.
    if (liberada) return { icon: 'balloon-outline', label: 'serviciosList.liberada' };
    return derivada ? { icon: 'arrow-redo-outline', label: 'serviciosList.derivada' } : undefined;
  }

  private needs(row: PrestacionRow): Need[] {
    // The same attribute may be called differently from fleet to fleet, so the names are those of
    // the fleet of this row, chosen by the rule that `loadAtributos` uses as well.
    const idFlota = resolveIdFlota(row, this.servicios.user);
    const values = [
      row.servicio.requisitosCliente,
      row.requisitosPersona,
      row.requisitosVehiculo,
      row.requisitosConductor,
    ];
    // `at` ties each kind to its requirements: 0 is the client, 1 the person, 2 the vehicle, 3 the
    // driver. The four lists are joined in that order.
    return ENTIDADES.flatMap((entidad, at) =>
      needsOf(values[at], this.atributos.getAtributosJsonFields(entidad, idFlota)),
    );
  }

  private price(row: PrestacionRow): Mark | undefined {
    // `priceMark` settles on one kind for the row, so at most one mark is shown. Two of the
    // colours depend on the row; that of `abonado` is fixed.
    switch (priceMark(this.servicios.context().user, row)) {
      case 'cerrado':
        return {
          icon: 'lock-closed',
          label: 'reservar.esPrecioCerrado',
          color: this.servicios.precioCerradoColor(row),
        };
      case 'abonado':
        return { icon: 'assets/icon/abonado.svg', label: 'generic.abonado', color: 'var(--accent)' };
      case 'presupuesto':
        return {
          icon: 'assets/icon/presupuesto.svg',
          label: 'presupuesto.detailTitle',
          color: this.presupuestos.estadoColorPresupuesto(row.detallePresupuesto?.presupuesto?.estado),
        };
      default:
        return undefined;
    }
  }

  private payment(row: PrestacionRow): Mark | undefined {
    const { cliente } = row.servicio;
    // Gives false where the payment is not to be shown, so the test below covers both that and a
    // payment without an icon.
    const icon = showsPayment(row) && this.servicios.paymentIcon(row, cliente);
    if (!icon) return undefined;
    return { icon, label: 'serviciosList.pago', color: textColor(this.servicios.paymentColor(row, cliente)) };
  }
}
