import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { AlertButton, AlertOptions } from '@ionic/angular';
import { ALERTS } from './overlays';
import { SESSION_ENDED, SessionScope } from './session-scope';
import { leaveWithPage } from './show-overlay';

export interface QueuedAlert extends AlertOptions {
  /** Asked when its turn has come: what is settled by then is not said. */
  isWanted?: () => boolean;
  /** Id of the button that has the focus: the answer one came for, or the one that keeps what could be lost. */
  focused?: string;
}

export interface AlertAnswer {
  role?: string;
  data?: unknown;
}

/**
 * One alert at a time, each until it has been answered: an alert that arrives meanwhile waits for its turn.
 * Only what a button of the shown alert asks for comes on top of it at once, since that alert may be waiting
 * for the answer.
 */
@Injectable({ providedIn: 'root' })
export class AlertQueue {
  private readonly alerts = inject(ALERTS);
  private readonly scope = inject(SessionScope);
  private readonly router = inject(Router);
  private last: Promise<unknown> = Promise.resolve();
  private answering = 0;
  private readonly notices = new Map<string, Promise<AlertAnswer>>();

  /** Answers when the alert closes; fails when it cannot be created. */
  show({ isWanted, ...options }: QueuedAlert): Promise<AlertAnswer> {
    const notice = noticeKey(options);
    const shown = notice && this.notices.get(notice);
    if (shown) return shown;
    const answer = this.enqueue(
      { ...options, buttons: options.buttons?.map((b) => this.watch(b)) },
      isWanted,
    );
    if (notice) {
      const forget = () => this.notices.delete(notice);
      this.notices.set(notice, answer);
      answer.then(forget, forget);
    }
    return answer;
  }

  private async enqueue(options: Omit<QueuedAlert, 'isWanted'>, isWanted = () => true): Promise<AlertAnswer> {
    const isOver = this.scope.watch();
    if (this.answering) return (await this.present(options)).answered;
    const presented = this.last.then(() => (isOver() || !isWanted() ? UNSAID : this.present(options)));
    this.last = presented.then(
      ({ gone }) => gone,
      () => undefined,
    );
    return (await presented).answered;
  }

  private async present({ focused, ...options }: Omit<QueuedAlert, 'isWanted'>) {
    const alert = await this.alerts.create(options);
    // Listened to from the start: a quick hand closes an alert that is still coming up.
    const shown = { answered: alert.onWillDismiss(), gone: alert.onDidDismiss() };
    // Answered, it takes no more keys, however long it still stands there.
    void shown.answered.then(() => alert.classList.add('answered'));
    // What is only said is read first.
    if (options.buttons?.some((button) => typeof button === 'object' && button.role === 'cancel'))
      leaveWithPage(this.router, alert);
    await alert.present();
    if (options.inputs?.length) typeInto(alert);
    else if (focused) alert.querySelector<HTMLElement>(`[id="${focused}"]`)?.focus();
    return shown;
  }

  private watch(button: AlertButton | string): AlertButton | string {
    if (typeof button === 'string' || !button.handler) return button;
    const handler = button.handler;
    return {
      ...button,
      handler: (value) => {
        this.answering++;
        const done = () => void this.answering--;
        let result: ReturnType<typeof handler>;
        try {
          result = handler(value);
        } catch (error) {
          done();
          throw error;
        }
        if (result instanceof Promise) result.then(done, done);
        else done();
        return result;
      },
    };
  }
}

/** Whoever is asked for a text begins to type, and ends with Enter. From then on only a button drops the text. */
function typeInto(alert: HTMLIonAlertElement) {
  const input = alert.querySelector('input');
  input?.focus();
  // What one types takes the place of what was suggested.
  input?.select();
  input?.addEventListener('input', () => (alert.backdropDismiss = false));
  input?.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter') alert.querySelector<HTMLElement>('.alert-button:last-child')?.click();
  });
}

/** What nobody needs to hear any more when its turn comes. */
const unanswered = Promise.resolve({ role: SESSION_ENDED });
const UNSAID = { answered: unanswered, gone: unanswered };

/** Two plain notices with the same words are one: ten lists without network say it once. */
function noticeKey({ header, subHeader, message, buttons, inputs }: AlertOptions): string | null {
  const plain =
    !inputs?.length && buttons?.length === 1 && typeof buttons[0] === 'object' && !buttons[0].handler;
  return plain ? JSON.stringify([header, subHeader, message]) : null;
}
