import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { LocalizeService } from '@core/localization/localize.service';

const DEFAULT_LANGUAGE = 'ca';

declare global {
  /** What the library's script calls when it stands. */
  var quendraMapsReady: (() => void) | undefined;
}

/** Brings the maps library, whichever one the configuration names. */
@Injectable({ providedIn: 'root' })
export class MapsLibrary {
  private readonly localize = inject(LocalizeService);
  private loading?: Promise<boolean>;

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
      const settle = (loaded: boolean) => {
        script.remove();
        globalThis.quendraMapsReady = undefined;
        resolve(loaded);
      };
      globalThis.quendraMapsReady = () => settle(true);
      script.addEventListener('error', () => settle(false));
      script.src = this.address;
      document.head.append(script);
    });
  }
}
