import type { AlertOptions } from '@core/base/abstract-base-class';
import { ALERTA_SERVICIO_EDITADO, ALERTA_SERVICIO_LLEGANDO } from '@core/constants/notifications';
import type { NotificationsService } from '@core/realtime/notifications.service';
import {
  type CachedNotification,
  dataOf,
  type ToastNotificationOptions,
  typeOf,
} from '@core/realtime/notification-data';
import type { ServiciosService } from '../servicios.service';

/** Notifications that the trip's own screen tells in a toast. Of others it says nothing. */
const TOLD = [4, 5, 7, 8, 9, 10, 11, 12, 13, 14, 17, 19, 20, 21, 22, 37, 38, 39, 40, 41, 55, 56];

type TripPage = 'ofertas' | 'tracking' | 'pagar';
type Reaction = (notification: CachedNotification, enteredAgain: boolean) => unknown;

/** What the trip's screen does for them. */
interface Screen {
  toast(notification: CachedNotification, options?: ToastNotificationOptions): Promise<unknown>;
  showAlert(options: AlertOptions): unknown;
  open(page: TripPage): void;
  scrollToBottom(): void;
}

/** What a notification does on the screen of its trip. What has changed comes on the channel; here it is only told. */
export class TripNews {
  constructor(
    private readonly servicios: ServiciosService,
    private readonly push: NotificationsService,
    private readonly idServicio: () => number,
    private readonly screen: Screen,
  ) {}

  async executeNotification(notification: CachedNotification, enteredAgain: boolean): Promise<void> {
    const type = typeOf(notification);
    if (type in this.reactions) await this.reactions[type](notification, enteredAgain);
    else if (TOLD.includes(type)) await this.screen.toast(notification);
  }

  /** Under another page, such as its history, it only tells; pages that mind the same trip tell by themselves. */
  async tellBelow(notification: CachedNotification): Promise<void> {
    const type = typeOf(notification);
    const isMinded = (['ofertas', 'tracking', 'pagar'] as const).some((page) => this.isOpen(page));
    if (!isMinded && (TOLD.includes(type) || type in this.reactions)) await this.screen.toast(notification);
  }

  private readonly reactions: Readonly<Record<number, Reaction>> = {
    6: this.opens('ofertas'),
    [ALERTA_SERVICIO_LLEGANDO]: this.opens('tracking'),
    16: this.opens('tracking'),
    23: this.opens('pagar'),
    24: this.unlessPaying((one) => this.screen.showAlert(paidToDriver(one))),
    25: this.unlessPaying((one) =>
      this.screen.showAlert({
        header: 'pagarServicio.errorPago',
        message: String(dataOf(one)['errorFound'] ?? ''),
      }),
    ),
    26: this.unlessPaying(() => this.servicios.showToast({ header: 'pagarServicio.servicioPagado' })),
    27: (one) => {
      this.screen.scrollToBottom();
      return this.screen.toast(one);
    },
    29: this.unlessPaying((one) => this.screen.showAlert(paidToDriver(one))),
    [ALERTA_SERVICIO_EDITADO]: (one) => {
      const { translate } = this.servicios;
      const field = translate.instant(String(dataOf(one)['field']));
      return this.screen.toast(one, {
        message: translate.instant('notification.editMessageField', { field }),
      });
    },
  };

  private isOpen(page: TripPage): boolean {
    const { servicios } = this;
    const id = this.idServicio();
    const found = {
      ofertas: () => servicios.activeOfertasListPage(id),
      tracking: () => servicios.activeTrackingServicioPage(id),
      pagar: () => servicios.activePagarServicioPage(id),
    };
    return !!found[page]();
  }

  /** Once: whoever comes back from there has seen it. */
  private opens(page: TripPage): Reaction {
    return async (notification, enteredAgain) => {
      if (enteredAgain || this.isOpen(page)) return;
      const { push } = this;
      if (push.isEditing) {
        // Once the form is saved or dropped, the queue comes back with it.
        push.executeQueue();
        if (!(await push.toastNotification(notification))) return;
      }
      if (notification.notified.mandatory && !push.mandatoryPending) push.executeMandatory(notification);
      this.screen.open(page);
    };
  }

  /** The payment's page tells its own outcome. */
  private unlessPaying(tell: (notification: CachedNotification) => unknown): Reaction {
    return async (notification) => {
      if (this.isOpen('pagar')) return;
      void tell(notification);
      await this.push.markAsAttended(notification);
    };
  }
}

/** The client needn't pay any more, or not all of it. */
export function paidToDriver(notification: CachedNotification): AlertOptions {
  const { pendiente, vehiculo } = dataOf(notification);
  const message = `pagarServicio.prestacionPagadaConductor${pendiente ? 'RevisePendientes' : ''}`;
  return { header: 'common.Atencion', message, interpolateMessage: { vehiculo } };
}
