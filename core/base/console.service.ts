/*
 * Passes messages on to the browser console, turning the values into JSON text when a global flag
 * asks for it or the device is a real Android phone.
 */
import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { writeOnce } from '@core/util/json';
import { DevicePlugin } from '../plugins/device.plugin';

/** Writes to the console; callers ask `debug` first. Where nobody can open objects, they are written as text. */
@Injectable({ providedIn: 'root' })
export class ConsoleService {
  private readonly device = inject(DevicePlugin);
  /**
   * Stays false until both device answers are in, and also if either fails; values logged before
   * that depend on the flag alone.
   */
  private androidPhone = false;

  constructor() {
    Promise.all([this.device.isRealPhone, this.device.isAndroid]).then(
      (answers) => (this.androidPhone = answers.every(Boolean)),
      () => undefined,
    );
  }

  log(message: string, ...values: unknown[]): void {
    console.log(message, ...this.render(values));
  }

  error(message: string, ...values: unknown[]): void {
    console.error(message, ...this.render(values));
  }

  private render(values: unknown[]): unknown[] {
    if (!AppConfig.stringifyEnabled && !this.androidPhone) return values;
    // One replacer serves all values of a call, so an object already written for an earlier value
    // isn't repeated: row and [row, 2] give '{"a":1}' and '[null,2]'.
    const once = writeOnce();
    return values.map((value) => JSON.stringify(value, once));
  }
}
