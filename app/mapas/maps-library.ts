import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { LocalizeService } from '@core/localization/localize.service';
import { Subject } from 'rxjs';

const DEFAULT_LANGUAGE = 'ca';
/** Its script fetches the rest of it. */
const BEGINS_WITHIN_MS = 30_000;

declare global {
  /** What the library's script calls when it stands. */
  var quendraMapsReady: (() => void) | undefined;
  /** What the library calls when it refuses the key, which it finds out with the first map. */
  var gm_authFailure: (() => void) | undefined;
}

/** Brings the maps library, whichever one the configuration names. */
@Injectable({ providedIn: 'root' })
export class MapsLibrary {
  private readonly localize = inject(LocalizeService);
  private loading?: Promise<boolean>;
  /** It draws no more maps, also where one is open. */
  readonly refused = new Subject<void>();

  /** Whether the library is there; a request that failed is made again by the next who asks. */
  load(): Promise<boolean> {
    this.loading ??= this.request().then((loaded) => {
      if (!loaded) this.loading = undefined;
      return loaded;
    });
    return this.loading;
  }

  /** In the language of the first map; the library can't be loaded twice. */
  get address(): string {
    const { url, key } = AppConfig.google.maps;
    const address = new URL(url, document.baseURI);
    address.searchParams.set('language', this.localize.language?.isoCode ?? DEFAULT_LANGUAGE);
    address.searchParams.set('key', key);
    address.searchParams.set('libraries', 'geometry');
    address.searchParams.set('callback', 'quendraMapsReady');
    return address.href;
  }

  private request(): Promise<boolean> {
    return new Promise((resolve) => {
      const script = document.createElement('script');
      let timer: ReturnType<typeof setTimeout>;
      const settle = (loaded: boolean) => {
        clearTimeout(timer);
        script.remove();
        globalThis.quendraMapsReady = undefined;
        resolve(loaded);
      };
      globalThis.quendraMapsReady = () => settle(true);
      globalThis.gm_authFailure = () => {
        // The library can't be loaded twice: another key takes another start.
        this.loading = Promise.resolve(false);
        this.refused.next();
      };
      script.addEventListener('error', () => settle(false));
      script.addEventListener('load', () => {
        // What has arrived may be something else, such as a page of the server.
        if (globalThis.google?.maps) timer = setTimeout(settle, BEGINS_WITHIN_MS, false);
        else settle(false);
      });
      script.src = this.address;
      document.head.append(script);
    });
  }
}
