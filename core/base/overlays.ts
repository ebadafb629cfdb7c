import { inject, InjectionToken, Injector, type Type } from '@angular/core';

interface Controller {
  create(options: never): Promise<HTMLElement>;
}
export type Overlays<C extends Controller> = Pick<C, 'create'>;

/** One of the kit's controllers whose code comes when it is first needed: no screen has to wait for it. */
function onDemand<C extends Controller>(load: () => Promise<Type<C>>) {
  return new InjectionToken<Overlays<C>>('overlays', {
    providedIn: 'root',
    factory: () => {
      const injector = inject(Injector);
      const create: Controller['create'] = async (options) => injector.get(await load()).create(options);
      return { create } as Overlays<C>;
    },
  });
}

const load = {
  alert: () => import('@ionic/angular/alert-controller').then((file) => file.AlertController),
  toast: () => import('@ionic/angular/toast-controller').then((file) => file.ToastController),
  sheet: () => import('@ionic/angular/action-sheet-controller').then((file) => file.ActionSheetController),
  loader: () => import('@ionic/angular/loading-controller').then((file) => file.LoadingController),
};

export const ALERTS = onDemand(load.alert);
export const TOASTS = onDemand(load.toast);
export const ACTION_SHEETS = onDemand(load.sheet);
export const LOADERS = onDemand(load.loader);

/** Brings their code before it is needed: the first alert may be the one that says that the network is gone. */
export async function prepareOverlays(): Promise<void> {
  await Promise.all(Object.values(load).map((bring) => bring()));
}
