import {
  FACTURAR_AL_FINALIZAR_SERVICIO,
  TIPO_FACTURA_APP_CLIENTE,
  TIPO_FACTURA_PROVEEDOR_CLIENTE,
} from '@core/constants/invoices';
import { NO_PAGADA } from '@core/constants/payments';
import { PASAJERO_ANONIMO, SERVICIO_REALIZADO } from '@core/constants/trips';
import { momentOf } from '@core/util/wall-clock';
import type { Servicio, TripFactura } from '../servicio.model';
import { type FacturacionSettings, isStaff, type TripContext, type TripUser } from './context';
import { hasWholeTrip, isOrdered, isUserInvolved } from './involvement';
import { hasAmount, paysLater } from './payments';

/** The first day whose trips can still be billed, "YYYY-MM-DD". */
export function fechaLimiteFacturacion(settings: FacturacionSettings | undefined, now: Date): string {
  const months = Number(settings?.mesesFacturables) || 5;
  return momentOf(now).subtract(months, 'month').format('YYYY-MM-01');
}

export function isFacturable({ settings, now }: TripContext, servicio: Servicio | undefined): boolean {
  if (!servicio?.prestaciones?.length || !servicio.cliente?.idEmpresa) return false;
  if (servicio.estado < SERVICIO_REALIZADO) return false;
  if (servicio.recogida < fechaLimiteFacturacion(settings.facturacion, now)) return false;
  const charged = servicio.prestaciones.filter((one) => !one.cargoPasajero && hasAmount(one));
  return (
    charged.some(({ idDetalleFactura }) => !idDetalleFactura) &&
    charged.every(({ pagada }) => !!pagada || paysLater(servicio.cliente))
  );
}

// Two ways to be paid after which the invoice follows by itself

/** A driver was paid: what can be billed is, where the company wants it with each ride and doesn't pay later. */
export function isBilledOnceDriverIsPaid(context: TripContext, servicio: Servicio | undefined): boolean {
  const empresa = servicio?.cliente?.empresa;
  return (
    isFacturable(context, servicio) &&
    !!empresa?.facturarAutomaticamente &&
    !empresa.pagoDemorado &&
    empresa.periodoFacturacion === FACTURAR_AL_FINALIZAR_SERVICIO
  );
}

/** A client has paid by app: the back-end knows whether it can be billed. */
export function isBilledOncePaidByApp(servicio: Servicio | undefined): boolean {
  const { facturarAutomaticamente, periodoFacturacion } = servicio?.cliente?.empresa ?? {};
  return !!facturarAutomaticamente && !periodoFacturacion;
}

// Two moments at which somebody else may become the client

/** While it is booked or changed: unless money has moved, or an invoice names it. */
export const bookingMayChangeCliente = ({ prestaciones }: Pick<Servicio, 'prestaciones'>): boolean =>
  !prestaciones?.some(
    ({ detallesFactura, pagada }) => detallesFactura?.length || (pagada ?? NO_PAGADA) !== NO_PAGADA,
  );

/** On its own page: an order, of which nothing was paid or billed, whose passengers the user may leave unnamed. */
export function tripMayChangeCliente({ user }: TripContext, servicio: Servicio): boolean {
  const { prestaciones = [] } = servicio;
  const mayBeAnonymous = user.hasPermission('servicios.permitirPasajeroAnonimo');
  return (
    isOrdered(servicio) &&
    prestaciones.every(
      ({ pagada, idDetalleFactura, tipoPasajero }) =>
        (pagada ?? NO_PAGADA) === NO_PAGADA &&
        !idDetalleFactura &&
        (mayBeAnonymous || tipoPasajero !== PASAJERO_ANONIMO),
    )
  );
}

/** The same, and it is the user's to give to somebody else. */
export const canChangeCliente = (context: TripContext, servicio: Servicio): boolean =>
  isStaff(context.user) &&
  isUserInvolved(context.user, servicio).isEditable &&
  hasWholeTrip(context.user, servicio) &&
  tripMayChangeCliente(context, servicio);

export const canProgramarVuelta = ({ user }: TripContext, servicio: Servicio | null | undefined): boolean =>
  !!servicio && !servicio.idServicioSiguiente && !user.isColaborador && !!servicio.destinoIdUbicacion;

/** The trip's invoices that the user may see, each once. */
export function extractFacturas(user: TripUser, { prestaciones = [] }: Servicio): TripFactura[] {
  const all = new Map<number, TripFactura>();
  for (const { factura } of prestaciones.flatMap((one) => one.detallesFactura ?? [])) {
    if (factura) all.set(factura.idreg, factura);
  }
  return [...all.values()].filter((factura) => seesFactura(user, factura));
}

function seesFactura(user: TripUser, { tipo, idEmpresaEmisora, idEmpresaReceptora }: TripFactura): boolean {
  if (user.isSuper) return true;
  if (user.isCliente) return tipo === TIPO_FACTURA_APP_CLIENTE || tipo === TIPO_FACTURA_PROVEEDOR_CLIENTE;
  const own = user.proveedor?.empresa?.idreg;
  const isOwn = !!own && (idEmpresaEmisora === own || idEmpresaReceptora === own);
  if (user.isConductor || user.isColaborador) return isOwn;
  return user.isAdmin && (tipo !== TIPO_FACTURA_APP_CLIENTE || isOwn);
}
