import { inject, Type } from '@angular/core';
import { DevicePlugin, PlatformClass } from './device.plugin';
import { nativePlugin } from './native-host';
import { platformTable, PlatformTable, Row } from './platform-table';
import { PLUGINS_CONFIG } from './plugins-config';

/** Base of every device service: knows the platform, and writes to the console only when asked to. */
export abstract class PlatformWrapper {
  protected readonly device = inject(DevicePlugin);
  private readonly config = inject(PLUGINS_CONFIG);

  protected readonly className: string = '';
  /** The name under which `debugPlugins` turns on the output, where it isn't the class's own. */
  protected readonly switchName?: string;

  protected debug(operation: string, ...values: unknown[]) {
    if (this.config.debugEnabled && this.config.debugPlugins.includes(this.switchName ?? this.className)) {
      console.log(`${this.className}.${operation}()`, ...values);
    }
  }
}

/** Runs the column of a row that holds on this platform; where nobody acts, its neutral answer. */
async function runRow<A extends unknown[], R>(row: Row<A, R>, platform: PlatformClass, args: A): Promise<R> {
  const side = row[platform];
  const answer = await (typeof side === 'string' ? callNative<A, R>(side, args) : side?.(...args));
  return answer ?? (row.neutral as R);
}

function callNative<A extends unknown[], R>(path: string, args: A): R | undefined {
  const [plugin, operation] = path.split('.');
  return nativePlugin<Record<string, (...args: A) => R>>(plugin)?.[operation]?.(...args);
}

type Operations<T> = {
  [K in keyof T]: T[K] extends Row<infer A, infer R> ? (...args: A) => Promise<R> : never;
};

/** A wrapper class with one operation for each row that the platform table gives under its name. */
export function wrapperOf<K extends keyof PlatformTable>(
  name: K,
): abstract new () => PlatformWrapper & Operations<PlatformTable[K]> {
  abstract class Wrapper extends PlatformWrapper {
    protected override readonly className = name;
  }
  for (const [operation, row] of Object.entries(platformTable[name]) as [string, Row<unknown[], unknown>][]) {
    Object.defineProperty(Wrapper.prototype, operation, {
      configurable: true,
      writable: true,
      async value(this: Wrapper, ...args: unknown[]) {
        this.debug(operation, ...(row.secret ? [] : args));
        return runRow(row, await this.device.platformClass(), args);
      },
    });
  }
  return Wrapper as unknown as Type<PlatformWrapper & Operations<PlatformTable[K]>>;
}
