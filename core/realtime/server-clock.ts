import { Injectable } from '@angular/core';
import dayjs from 'dayjs';

/** Date and time as the back-end writes them. */
export const TIMESTAMP = 'YYYY-MM-DD HH:mm:ss';

/** The server's clock, as its answers tell it; until the first of them, this device's own. */
@Injectable({ providedIn: 'root' })
export class ServerClock {
  private ahead = 0;

  told(time: string | null | undefined): void {
    const told = dayjs(time || null);
    if (told.isValid()) this.ahead = told.valueOf() - Date.now();
  }

  /** What the server's clock showed at a moment of this device's clock. */
  at(moment = Date.now()): string {
    return dayjs(moment + this.ahead).format(TIMESTAMP);
  }
}
