/*
 * Mounts a small concrete menu over stubbed settings, authentication and side menu, then drives it
 * through the subjects of its entity service. Rows and the end of loading go in through `detail`,
 * `modified` and `loadingChanged`; actions and multi-select modes come out through `executeAction`
 * and `multiSelectModeActivated`. The setup builds a new component for each test, while the
 * settings subjects and the `close` mock are created once for the whole suite.
 */
import { Component, inject, Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { UserSettingsService } from '@core/api/user-settings.service';
import { AuthService } from '@core/auth/auth.service';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { BehaviorSubject, Subject } from 'rxjs';
import { AbstractMenuComponent, type MenuActionItem } from './abstract-menu.component';
import { SideMenu } from './side-menu.component';
import { MenuFrame } from './menu-frame.component';

interface Zona {
  idreg: number | 'new';
  nombre?: string;
}

@Injectable({ providedIn: 'root' })
class ZonasService extends AppEntityService {
  override readonly schema = { name: 'zonas' };
}

@Component({ imports: [MenuFrame], template: `<menu-frame [menu]="this" />` })
class ZonaMenu extends AbstractMenuComponent<Zona> {
  readonly service = inject(ZonasService);
  override readonly settingsKey = 'zonasListSettings';
  override actions: MenuActionItem[] = [
    {
      label: 'paint',
      icon: 'help-circle-outline',
      do: () => this.executeAction('paint'),
      // A function, so `isNew` is read at each check and the entry can appear once a new row has
      // been stored.
      setVisible: () => !this.isNew,
    },
  ];
}

describe('AbstractMenuComponent', () => {
  const close = vi.fn<() => Promise<void>>();
  // The sharing test compares `menu.settings` with this inner value by identity, so a copy with
  // equal contents would fail it.
  const live = new BehaviorSubject({ key: 'zonasListSettings', value: { view: { current: 'list-items' } } });
  const updated = new Subject<unknown>();
  let service: ZonasService;
  let menu: ZonaMenu;
  let item: HTMLElement;
  let draw: () => void;

  beforeEach(async () => {
    // The reset drops counted calls and the pending promise one test installs; without it, the
    // count of one close in the multi-select test would include earlier calls.
    close.mockReset().mockResolvedValue();
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: SideMenu, useValue: { close } },
        { provide: AuthService, useValue: { validated: new Subject() } },
        { provide: UserSettingsService, useValue: { get: () => Promise.resolve(live), updated } },
      ],
    });
    const fixture = TestBed.createComponent(ZonaMenu);
    menu = fixture.componentInstance;
    service = menu.service;
    draw = () => fixture.detectChanges();
    // The first draw has to come before the query below, as the item doesn't exist until the
    // template is rendered. `settle` then lets the promised settings arrive.
    draw();
    item = fixture.nativeElement.querySelector('ion-item');
    await settle();
  });

  const show = (row: Zona, entity = 'zonas') => service.detail.next({ entity, row });
  const modify = (row: Zona, entity = 'zonas') => service.modified.next({ entity, row });

  // Row 5 survives both a row of another entity and a change to row 8; a change to row 5 itself
  // replaces it.
  it('follows the row of its entity, and no other', () => {
    show({ idreg: 5 });
    show({ idreg: 6 }, 'flotas');
    modify({ idreg: 8 });
    expect(menu.row).toEqual({ idreg: 5 });
    modify({ idreg: 5, nombre: 'Norte' });
    expect(menu.row?.nombre).toBe('Norte');
  });

  // No `detail` event is sent here, so the second menu can get row 4 only from the active page,
  // which must be set before the menu is created.
  it('knows the row of a page that was there before it', () => {
    const page = { selector: 'app-zona', entity: 'zonas', loaded: true, row: { idreg: 4 } };
    TestBed.inject(ActiveComponentsService).activeRoutedComponent = page;
    const late = TestBed.createComponent(ZonaMenu);
    late.detectChanges();
    expect(late.componentInstance.row).toEqual({ idreg: 4 });
  });

  it('offers what suits the row, also once a new one is stored', () => {
    // Draws first, because the class follows the row only after change detection.
    const hidden = () => (draw(), item.classList.contains('hidden'));
    show({ idreg: 'new' });
    expect(hidden()).toBe(true);
    // The id changes from 'new' to 9 and the row is still taken over, unlike a change to row 8
    // while row 5 is shown.
    modify({ idreg: 9 });
    expect([hidden(), menu.row?.idreg]).toEqual([false, 9]);
  });

  it('asks the page for the action after the menu has closed, and is busy until the page is done', async () => {
    const asked: unknown[] = [];
    service.executeAction.subscribe((event) => asked.push(event));
    let finish!: () => void;
    // The promise stays open until `finish` is called, which lets the test see that nothing is
    // asked while the menu is still closing. The executor runs at once, so `finish` is set before
    // the click.
    close.mockReturnValue(new Promise((resolve) => (finish = resolve)));
    show({ idreg: 5 });
    item.click();
    expect(asked).toEqual([]);
    finish();
    await settle();
    // While busy, `loading` holds the name of the action, not true; `loadingChanged` with false
    // ends it.
    expect([asked, menu.loading]).toEqual([[{ name: 'paint', data: { idreg: 5 } }], 'paint']);
    service.loadingChanged.next(false);
    expect(menu.loading).toBe(false);
  });

  it('shares the list settings with the list page and announces every edit', () => {
    const announced: unknown[] = [];
    updated.subscribe((setting) => announced.push(setting));
    expect(menu.settings).toBe(live.value.value);
    menu.listSettingsChanged();
    expect(announced).toEqual([live.value]);
  });

  it('starts a multi-select mode once it has closed', async () => {
    const modes: unknown[] = [];
    service.multiSelectModeActivated.subscribe((mode) => modes.push(mode));
    await menu.setMultiSelectMode('pick');
    expect([close.mock.calls.length, modes]).toEqual([1, [{ name: 'pick', active: true }]]);
  });
});
