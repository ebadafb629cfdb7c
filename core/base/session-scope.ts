import { Injectable } from '@angular/core';
import { pause } from '@core/util/pause';
import { Observable, Subject } from 'rxjs';
import { SessionEndedError } from '../auth/session';

type Overlay = HTMLElement & {
  present(): Promise<void>;
  dismiss(data?: unknown, role?: string): Promise<boolean>;
};

const LAST_WORDS_WITHIN_MS = 2_000;

const OVERLAYS = 'ion-action-sheet, ion-alert, ion-loading, ion-modal, ion-popover, ion-toast';

/** The role with which a window closes whose session is over. */
export const SESSION_ENDED = 'session-ended';

/**
 * What belongs to a session and ends with it: every alert, sheet, list, picker and toast, whoever opened it, and every
 * request under way. A service that holds something else of the user lets go of it on `ended`; nobody else needs a
 * guard.
 */
@Injectable({ providedIn: 'root' })
export class SessionScope {
  /** The session is over. Who signs in next finds nothing of it. */
  readonly ended = new Subject<void>();
  /** The user is about to sign out. Who still has something of theirs to store adds it here: it is waited for. */
  readonly ending = new Subject<Promise<unknown>[]>();
  private number = 0;
  private unwinding?: ReturnType<typeof setTimeout>;
  /** Somebody is let in. */
  private isOn = false;

  /** Stores the last things while there is still a user to store them for; a slow server holds nobody back. */
  finish(): Promise<void> | undefined {
    const last: Promise<unknown>[] = [];
    this.ending.next(last);
    if (!last.length) return undefined;
    const late = pause(LAST_WORDS_WITHIN_MS);
    return Promise.race([Promise.allSettled(last).then(() => undefined), late]);
  }

  /** Somebody is let in: from now on, what begins is theirs. */
  begin(): void {
    this.isOn = true;
    clearTimeout(this.unwinding);
    this.unwinding = undefined;
  }

  /** Closes everything at once. What the ended session's code still wants to say while it unwinds appears no more. */
  end(): void {
    this.number++;
    this.isOn = false;
    this.unwind();
    this.ended.next();
    for (const overlay of document.querySelectorAll<Overlay>(OVERLAYS)) this.close(overlay);
  }

  /**
   * What is begun right now is begun by code of the ended session, which has just been told that it is over. Once
   * somebody else is let in, that can't be known any more.
   */
  unwind(): void {
    if (this.isOn || !this.number) return;
    clearTimeout(this.unwinding);
    this.unwinding = setTimeout(() => (this.unwinding = undefined));
  }

  /** Tells, whenever it is asked, whether the session of now has ended. What begins while one ends belongs to it. */
  watch(): () => boolean {
    const number = this.unwinding ? this.number - 1 : this.number;
    return () => number !== this.number;
  }

  /**
   * The same for a screen, which belongs to the session in which it was made. One that was made before anybody was
   * let in, such as the login screen, belongs to none and is never over.
   */
  watchScreen(): () => boolean {
    return this.isOn ? this.watch() : () => false;
  }

  /** The answer to a request is nobody's once the session has ended: whoever asked has left. */
  during<T>(answer: Observable<T>): Observable<T> {
    return new Observable((caller) => {
      const ended = this.ended.subscribe(() => caller.error(new SessionEndedError()));
      return answer.subscribe(caller).add(ended);
    });
  }

  /**
   * What the device or another library is asked takes its time: once the session has ended, nobody hears the answer,
   * and what was to follow from it isn't done by whoever sits here by then.
   */
  hear<T>(answer: Promise<T>): Promise<T> {
    const isOver = this.watch();
    return new Promise((resolve, reject) => {
      answer.then(
        (value) => isOver() || resolve(value),
        (error: unknown) => isOver() || reject(error),
      );
    });
  }

  /** An overlay that takes its time to come belongs to the session in which it was asked for, or to another one. */
  async open<O extends HTMLElement>(create: () => Promise<O>, isOver = this.watch()): Promise<O> {
    const overlay = await create();
    if (isOver()) this.close(overlay as unknown as Overlay);
    return overlay;
  }

  private close(overlay: Overlay): void {
    // Nothing in it can be pressed from now on, however long the kit takes to remove it.
    overlay.inert = true;
    overlay.style.visibility = 'hidden';
    const tell = () => {
      this.unwind();
      answer(overlay);
    };
    tell();
    overlay.present = async () => void setTimeout(tell);
    Object.assign(overlay, { animated: false, canDismiss: true });
    void overlay
      .dismiss(undefined, SESSION_ENDED)
      .catch(() => false)
      .then(() => overlay.remove());
    // Code that closes it once more while it unwinds goes on at once, and is done before anybody else sits here.
    overlay.dismiss = async () => true;
  }
}

/** Whoever waits for the user's answer hears at once that there will be none. */
function answer(overlay: Overlay): void {
  const kind = overlay.localName.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
  for (const moment of ['WillDismiss', 'DidDismiss']) {
    const event = { bubbles: true, composed: true, detail: { role: SESSION_ENDED } };
    overlay.dispatchEvent(new CustomEvent(kind + moment, event));
  }
}
