import { inject, Injectable } from '@angular/core';
import type { MapsSettings } from '@app/mapas/maps.model';
import { AppEntityService } from '@core/entity/app-entity.service';
import { AppLauncherPlugin } from '@core/plugins/app-launcher.plugin';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { launchAddress, type NavigationApp, navigationAppsCatalog, type Recorrido } from './navigation-apps';

const STORAGE_KEY = 'navigationApp';

/** Hands a place or a route to the navigation application that the user prefers. */
@Injectable({ providedIn: 'root' })
export class LaunchNavigatorService extends AppEntityService {
  private readonly device = inject(DevicePlugin);
  private readonly storage = inject(StoragePlugin);
  private readonly launcher = inject(AppLauncherPlugin);

  /** Key of the application that is always taken. */
  currentApp?: string;
  private settings?: MapsSettings;
  private readonly ready: Promise<unknown>;

  constructor() {
    super();
    this.ready = Promise.all([
      this.storage.get<string>(STORAGE_KEY).then((id) => (this.currentApp = id)),
      this.blob.follow<MapsSettings>('mapsSettings', (value) => (this.settings = value)),
    ]).catch((error: unknown) => console.warn('LaunchNavigatorService =>', error));
  }

  async openMapsApp(places: Recorrido): Promise<void> {
    const app = await this.getCurrentApp();
    if (!app) return;
    if (app.id === 'waze' && places.recogida?.direccion && places.destino?.direccion) {
      await this.showAlert({
        header: 'common.Atencion',
        message: 'launchNavigator.estaAppNoAcceptaRecorridos',
      });
      return;
    }
    const url = launchAddress(app, places, await this.platform());
    if (!url) return;
    await this.launcher
      .openUrl({ url })
      .catch((error: unknown) => console.warn('LaunchNavigatorService.openMapsApp() =>', error));
  }

  private async platform() {
    if (!(await this.device.isRealPhone)) return 'web';
    return (await this.device.isAndroid) ? 'android' : 'ios';
  }

  /** The default one, or the one that the user chooses now; nothing when it isn't on this device. */
  async getCurrentApp(ask = true): Promise<NavigationApp | undefined> {
    await this.ready;
    const app = this.currentApp ? find(this.currentApp) : ask ? await this.selectApp() : undefined;
    return app && (await this.isAppAvailable(app.id)) ? app : undefined;
  }

  async selectApp(): Promise<NavigationApp | undefined> {
    const available = await this.getAvailableMapsApps();
    const app = await this.showActionSheet<NavigationApp | undefined>(
      available.map((id) => ({ text: this.getAppDisplayName(id), handler: () => find(id) })),
      { header: 'launchNavigator.selecione_app', cancelHandler: () => undefined },
    );
    // Whether to keep it is asked while it opens.
    if (app) void this.alertEstablecerApp(app.id);
    return app;
  }

  async getAvailableMapsApps(): Promise<string[]> {
    await this.ready;
    const ids = this.settings?.navigationApps?.available ?? [];
    const available = await Promise.all(ids.map((id) => this.isAppAvailable(id)));
    return ids.filter((_, index) => available[index]);
  }

  async isAppAvailable(id: string): Promise<boolean> {
    const app = find(id);
    const platform = await this.platform();
    if (!app || platform === 'web') return !!app;
    const url = app.urls[platform];
    return !!url && !!(await this.launcher.canOpenUrl({ url }))?.value;
  }

  /** Chosen once more, the default is none any longer. */
  async setCurrentApp(id: string): Promise<void> {
    this.currentApp = this.currentApp === id ? undefined : id;
    await this.storage.set(STORAGE_KEY, this.currentApp);
  }

  async alertEstablecerApp(id: string): Promise<void> {
    const keeps = await this.showAlert({
      header: 'launchNavigator.quiere_usar_app_navegacion',
      message: 'launchNavigator.quiere_usar_app_navegacion_message',
      YesNo: true,
    });
    if (keeps && this.currentApp !== id) await this.setCurrentApp(id);
  }

  getAppDisplayName(id: string): string {
    return find(id)?.display ?? '';
  }
  isSelected(id: string): boolean {
    return !!this.currentApp && this.currentApp === id;
  }

  // Nothing uses this at present.

  async clearAppDefault(): Promise<void> {
    await this.storage.remove(STORAGE_KEY);
  }
}

const find = (id: string) => navigationAppsCatalog.find((app) => app.id === id);
