/*
 * Builds the set of windows through which the trip actions ask for input. Calling one of them
 * loads its component by dynamic import, opens it as a popover through the host and hands on the
 * promise of the answer. The windows about one vehicle share a helper that passes a clone of it,
 * while the cancelling window gets only a total.
 */
import type { Type } from '@angular/core';
import type { AbstractBaseClass } from '@core/base/abstract-base-class';
import { showOverlay } from '@core/base/show-overlay';
import type { TripDialogs } from '../actions/steps';
import type { Prestacion } from '../servicio.model';

type Host = Pick<AbstractBaseClass, 'clone' | 'injector' | 'popoverCtrl'>;

/** The windows of the actions on a trip. Each comes when it is first needed, and writes into a copy. */
export function tripDialogs(host: Host): TripDialogs {
  const show = <Answer>(name: string, load: () => Promise<Type<unknown>>, componentProps: object) =>
    showOverlay<Answer>(host, name, async () =>
      host.popoverCtrl.create({
        component: await load(),
        componentProps: { ...componentProps },
        cssClass: 'page-popover',
        translucent: false,
      }),
    );
  // The clone is spread in last, so a prestacion among the options can't displace it. Edits in the
  // window stay out of the caller's row, which has to apply the returned partial itself.
  const ofVehicle =
    <Options extends object = object>(name: string, load: () => Promise<Type<unknown>>) =>
    (prestacion: Prestacion, options?: Options) =>
      show<Partial<Prestacion>>(name, load, { ...options, prestacion: host.clone(prestacion) });
  return {
    importe: ofVehicle('importe', async () => {
      return (await import('../detail/popovers/importe-prestacion.component')).ImportePrestacionComponent;
    }),
    formaPago: ofVehicle('forma-pago', async () => {
      return (await import('../detail/popovers/forma-pago-prestacion.component'))
        .FormaPagoPrestacionComponent;
    }),
    suplementos: ofVehicle('suplementos', async () => {
      return (await import('../detail/popovers/suplementos.component')).SuplementosComponent;
    }),
    valorar: ofVehicle('valorar', async () => {
      return (await import('../detail/popovers/valorar-prestacion.component')).ValorarPrestacionComponent;
    }),
    anular: ofVehicle('anular', async () => {
      return (await import('../detail/popovers/anular-prestacion.component')).AnularPrestacionComponent;
    }),
    // Answers with a number rather than with fields of a vehicle, hence no clone and no use of the
    // shared helper.
    cancelar: (total) =>
      show<number>(
        'cancelar',
        async () =>
          (await import('../detail/popovers/cancelar-servicio.component')).CancelarServicioComponent,
        { total },
      ),
  };
}
