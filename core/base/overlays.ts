/*
 * Offers the overlay controllers as root tokens whose code is imported at the first create or
 * dismiss. A create goes through the session's scope, and if it began in a panel, that panel
 * adapts the options and takes the finished overlay. Loading ahead brings the code alone and makes
 * no controller.
 */
import { EnvironmentInjector, inject, InjectionToken, runInInjectionContext, type Type } from '@angular/core';
import { panelOf } from './panel-window';
import { SessionScope } from './session-scope';

export interface Controller {
  /**
   * With `never` as the parameter, controllers whose create takes quite different options all fit
   * this type.
   */
  create(options: never): Promise<HTMLElement>;
  dismiss(data?: unknown, role?: string, id?: string): Promise<boolean>;
}
export type Overlays<C extends Controller> = Pick<C, 'create' | 'dismiss'>;

/** One of the kit's controllers whose code comes when it is first needed: no screen has to wait for it. */
function onDemand<C extends Controller>(load: () => Promise<Type<C>>) {
  return new InjectionToken<Overlays<C>>('overlays', {
    providedIn: 'root',
    factory: () => {
      const injector = inject(EnvironmentInjector);
      const scope = inject(SessionScope);
      let made: C | undefined;
      const controller = async () => {
        const Kit = await load();
        // After the await the injection context is gone, so it is set up again for what the
        // controller injects. Two first calls at once still share one controller, because the
        // check and the assignment run without a pause between them.
        return (made ??= runInInjectionContext(injector, () => new Kit()));
      };
      const overlays: Controller = {
        create: (options) => {
          // Read at the call, before anything is awaited, and the same panel serves for the
          // options and for the overlay.
          const panel = panelOf();
          return scope.open(async () => {
            const overlay = await (
              await controller()
            ).create((panel?.ownOptions(options) ?? options) as never);
            // Comes before the overlay is returned, so the panel has it before the caller can
            // present it.
            panel?.take(overlay);
            return overlay;
          });
        },
        dismiss: async (data, role, id) => (await controller()).dismiss(data, role, id),
      };
      return overlays;
    },
  });
}

const load = {
  alert: () => import('@ionic/angular/alert-controller').then((file) => file.AlertController),
  loader: () => import('@ionic/angular/loading-controller').then((file) => file.LoadingController),
  modal: () => import('@ionic/angular/modal-controller').then((file) => file.ModalController),
  popover: () => import('@ionic/angular/popover-controller').then((file) => file.PopoverController),
  sheet: () => import('@ionic/angular/action-sheet-controller').then((file) => file.ActionSheetController),
  toast: () => import('@ionic/angular/toast-controller').then((file) => file.ToastController),
};

export const ACTION_SHEETS = onDemand(load.sheet);
export const ALERTS = onDemand(load.alert);
export const LOADERS = onDemand(load.loader);
export const MODALS = onDemand(load.modal);
export const POPOVERS = onDemand(load.popover);
export const TOASTS = onDemand(load.toast);

/** Brings their code before it is needed: the first alert may be the one that says that the network is gone. */
export async function prepareOverlays(): Promise<void> {
  // Imported modules are kept, so a later create finds them loaded. One failed import rejects the
  // whole.
  await Promise.all(Object.values(load).map((bring) => bring()));
}
