import { focusOn } from '@core/base/page-focus';
import { liesUnder } from '@core/base/panel-window';
import type { VehicleActionName } from '../reglas/vehicle-actions';
import type { VehicleView } from '../reglas/view';
import type { Prestacion } from '../servicio.model';
import { arrangeActions } from './arranged-actions';

const WINDOWS = 'ion-modal, ion-alert, ion-popover, ion-action-sheet';
const VEHICLE = '[data-vehicle]';
/** Steps of those who dispatch; all others are the driver's. */
const GIVE = 'servicios.asignar';
const OFFICE_STEPS: readonly VehicleActionName[] = ['servicios.confirmar', GIVE];
/** Whether the windows of an action have gone. */
const LOOK_EVERY_MS = 50;

interface Page {
  element: HTMLElement;
  later(milliseconds: number, work: () => void): unknown;
  takeHands(): void;
}

/** Where the hands are on a trip's screen: on the vehicle that somebody is about, and on its next step. */
export class TripHands {
  /** The vehicle whose row was opened, then that of the last action. */
  own?: Prestacion['idreg'];

  constructor(
    private readonly page: Page,
    private readonly vehicles: () => readonly VehicleView[],
  ) {}

  /**
   * The hands begin on the next step of a trip: the user's own, or to give it to somebody. Whoever is about one of its
   * vehicles goes on there, or with the driver that another one waits for. A button that acts for somebody else is never
   * under a key that was meant for something before.
   */
  focusToDo(): boolean {
    const vehicles = this.vehicles();
    const own = vehicles.find(({ prestacion }) => prestacion.idreg === this.own);
    const next =
      (own && this.nextStep(own)) ??
      vehicles.map((one) => this.nextStep(one, own ? [GIVE] : OFFICE_STEPS)).find((button) => !!button);
    // It waits for an answer.
    if (next?.disabled) return false;
    const isThere = focusOn(next) || focusOn(this.cardOf((own ?? vehicles[0])?.prestacion));
    // A trip is read from its state on: it scrolls to a step, or to one vehicle among several.
    if (isThere && (next || (own && vehicles.length > 1)))
      document.activeElement?.scrollIntoView({ block: 'nearest' });
    return isThere;
  }

  /** The yellow button, where it is the user's own to press. */
  private nextStep(vehicle: VehicleView, steps = OFFICE_STEPS) {
    const { isMine, prestacion } = vehicle;
    const { toDo } = arrangeActions(vehicle);
    const isOwn = toDo && (isMine || steps.includes(toDo));
    return isOwn ? this.cardOf(prestacion)?.querySelector<HTMLButtonElement>('.to-do') : undefined;
  }

  private cardOf(prestacion?: Prestacion): HTMLElement | null {
    return this.page.element.querySelector(`[data-vehicle="${prestacion?.idreg}"]`);
  }

  /** The button under the hands may go with what somebody else has done: they stay on its vehicle. */
  keep(): void {
    const { activeElement: active } = document;
    const held = this.page.element.contains(active) && active!.closest<HTMLElement>(VEHICLE);
    if (held) this.page.later(0, () => document.activeElement === document.body && focusOn(held));
  }

  /** After an action the hands are on the card that it has changed; one given up leaves them where they were. */
  async during<Answer>(act: () => Promise<Answer>, prestacion?: Prestacion): Promise<Answer> {
    const from = document.activeElement?.id;
    if (prestacion) this.own = prestacion.idreg;
    const answer = await act();
    if (prestacion) this.returnTo(prestacion, answer ? undefined : from);
    else this.page.takeHands();
    return answer;
  }

  private returnTo(prestacion: Prestacion, from: string | undefined): void {
    const look = () => {
      const { activeElement: active } = document;
      if (liesUnder(this.page.element, WINDOWS)) return void this.page.later(LOOK_EVERY_MS, look);
      const card = this.cardOf(prestacion);
      if (active && active !== document.body && !card?.contains(active)) return;
      const same = from ? card?.querySelector<HTMLElement>(`[id="${from}"]`) : undefined;
      if (!focusOn(same)) this.focusToDo();
    };
    this.page.later(LOOK_EVERY_MS, look);
  }
}
