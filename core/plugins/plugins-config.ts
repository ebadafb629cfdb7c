import { inject, InjectionToken } from '@angular/core';
import { APP_CONFIG, EnvironmentRecord } from '../config/app-config';

export interface PluginsConfig {
  /** Master switch of the wrappers' console output. */
  debugEnabled: boolean;
  /** Switch names of the wrappers that may write to the console. */
  debugPlugins: string[];
  /** `app.package` begins every storage key. */
  app?: Partial<EnvironmentRecord['app']>;
}

export const PLUGINS_CONFIG = new InjectionToken<PluginsConfig>('PluginsConfig', {
  providedIn: 'root',
  factory: () => ({
    debugEnabled: false,
    debugPlugins: [],
    app: inject(APP_CONFIG, { optional: true })?.app,
  }),
});
