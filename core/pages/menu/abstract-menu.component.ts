import { Directive, inject } from '@angular/core';
import { UserSettingsService } from '@core/api/user-settings.service';
import { AuthService } from '@core/auth/auth.service';
import type { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import type { AppEntityService } from '@core/entity/app-entity.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityName, type EntityNameSource } from '@core/entity/entity-name';
import { type EntityRow, type EntitySchema, NEW } from '@core/entity/entity-schema';
import type { ListSettings, ListSettingsChange } from '../settings/list-settings';
import { closeSideMenu } from './side-menu';
import { SideMenu } from './side-menu.component';

/** One entry of a side menu. */
export interface MenuActionItem {
  /** Translation key. */
  label: string;
  /** An icon's name, or the path of a picture. */
  icon: string;
  do: (item: MenuActionItem) => unknown;
  /** What the entry says and shows, and whether it is offered, for the row and the user of the moment. */
  setLabel?: () => string;
  setIcon?: () => string;
  setVisible?: () => boolean;
  visible?: boolean;
}

/** A record page, as its menu finds it. */
interface RowPage<Row> {
  entity: EntityNameSource;
  row: Row;
  loaded: boolean;
  settingsArgs: Record<string, unknown>;
}

/**
 * The base of the side menus. A menu never calls its page: it learns from the entity service which row is
 * shown, and sends its actions there.
 */
@Directive({ host: { style: 'display: contents' } })
export abstract class AbstractMenuComponent<Row extends EntityRow = EntityRow> extends AbstractComponent {
  abstract readonly service: AppEntityService;
  readonly schema?: EntitySchema<Row>;
  /** Key of the list settings that the menu edits, such as "usuariosListSettings". */
  readonly settingsKey?: string;
  actions: MenuActionItem[] = [];
  row?: Row;
  settings?: ListSettings;
  /** The name of the action that runs, or the busy state of the service. */
  loading: boolean | string = false;
  /** The entry that was chosen last. */
  chosen?: MenuActionItem;

  private builtModel?: EntityModel<Row>;

  get model(): EntityModel<Row> {
    return (this.builtModel ??= new EntityModel<Row>(this.schema ?? this.service.schema!, this.translate));
  }
  get user(): UserService {
    return this.service.user;
  }
  get isNew(): boolean {
    return this.row?.idreg === NEW;
  }
  /** A deleted row offers no actions. */
  get isLocked(): boolean {
    return !!(this.row as { deleted?: unknown } | undefined)?.deleted;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.service.detail, (event) => this.onRowLoaded(event));
    this.follow(this.service.modified, (event) => this.onRowModified(event));
    this.follow(this.service.loadingChanged, (loading) => this.setLoading(loading));
    this.follow(this.injector.get(AuthService).validated, () => this.refreshMenuActions());
    void this.followSettings();
    this.refreshMenuActions();
    this.catchUp();
  }

  /** The page that the menu belongs to; none for a menu that stands by itself. */
  readonly page = inject(SideMenu, { optional: true })?.page as Partial<RowPage<Row>> | undefined;

  /** The page may have its row before its menu is there to hear of it. */
  private catchUp() {
    const page =
      this.page ?? (this.activeComponents.activeRoutedComponent as Partial<RowPage<Row>> | undefined);
    // A row has its key before the page calls itself loaded, and nothing more is told in between.
    const isThere = page?.loaded || page?.row?.idreg;
    if (isThere && page?.row && page.entity && this.isSameEntity(page.entity)) this.setRow(page.row);
  }

  private async followSettings() {
    if (!this.settingsKey) return;
    const live = await this.injector.get(UserSettingsService).get<ListSettings>(this.settingsKey);
    if (!this.destroyed) this.follow(live, (setting) => (this.settings = setting?.value));
  }

  onRowLoaded({ entity, row }: EntityRowEvent): void {
    if (this.isSameEntity(entity) && this.isOfPage(row)) this.setRow(row as Row);
  }

  /** Records of one entity lie above each other, each with a menu of its own. */
  private isOfPage(row: unknown): boolean {
    return !this.page?.row || row === this.page.row;
  }

  onRowModified({ entity, row, isWhole }: EntityRowEvent): void {
    if (!this.isSameEntity(entity)) return;
    const changed = (isWhole ? row : { ...this.row, ...row }) as Row;
    const nowStored = this.isNew && changed.idreg !== NEW;
    if (!this.row || this.row.idreg === changed.idreg || nowStored) this.setRow(changed);
  }

  setRow(row: Row | undefined): void {
    this.row = row;
    this.refreshMenuActions();
  }

  refreshMenuActions(): void {
    for (const item of this.actions) {
      if (item.setIcon) item.icon = item.setIcon();
      if (item.setLabel) item.label = item.setLabel();
      if (item.setVisible) item.visible = item.setVisible();
    }
  }

  /** Asks the page of the entity to run an action; the page says when it is done. */
  executeAction(name: string, data: unknown = this.row): void {
    this.loading = name;
    this.service.executeAction.next({ name, data, ...(this.page && { page: this.page }) });
  }

  async goTo(item: MenuActionItem): Promise<void> {
    this.chosen = item;
    await this.closeMenu();
    item.do(item);
  }

  setLoading(loading: boolean | string): void {
    this.loading = loading;
  }

  /** The panel has changed the settings in place; the list page applies them again. */
  listSettingsChanged(_change?: ListSettingsChange): void {
    if (!this.settingsKey) return;
    this.injector.get(UserSettingsService).updated.next({ key: this.settingsKey, value: this.settings });
  }

  closeMenu(): Promise<void> {
    return closeSideMenu(this.injector);
  }

  isSameEntity(other: EntityNameSource): boolean {
    return EntityName.equals(other, this.model);
  }

  // Nothing uses this at present.

  async setMultiSelectMode(name: string): Promise<void> {
    await this.closeMenu();
    this.service.multiSelectModeActivated.next({ name, active: true });
  }
}
