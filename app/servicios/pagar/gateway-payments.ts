import { PENDIENTE_PASARELA } from '@core/constants/payments';
import type { Servicio } from '../servicio.model';

/**
 * How far a payment that was begun in this window has come: its page is open, the gateway has said there that it is
 * paid, or it ended without that.
 */
export type GatewayStage = 'open' | 'paid' | 'over';

/**
 * Payments of trips at a gateway. Its word to the back-end comes later than its page says so: until then the trip is
 * held, and whoever paid must not be asked again.
 */
export class GatewayPayments {
  private readonly stages = new Map<unknown, GatewayStage>();

  reached(idServicio: unknown, stage: GatewayStage): void {
    this.stages.set(Number(idServicio), stage);
  }

  /**
   * What is known of a payment that holds the trip: "paid" waits for the back-end, "over" was left half-way and is none,
   * and "open" may still be paid, or have been, in a window that says nothing. Without one nothing holds it.
   */
  holding({ idreg, prestaciones = [] }: Servicio): GatewayStage | undefined {
    const isHeld = prestaciones.some(({ pagada }) => pagada === PENDIENTE_PASARELA);
    return isHeld ? (this.stages.get(Number(idreg)) ?? 'open') : undefined;
  }

  clear(): void {
    this.stages.clear();
  }
}
