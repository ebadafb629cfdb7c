import { TestBed } from '@angular/core/testing';
import { ApiUserStore } from '@core/api/api-user-store';
import type { ApiUser } from '@core/api/api-user';
import { AuthService } from '@core/auth/auth.service';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { provideCore } from '@core/testing/core-testing';
import { pause } from '@core/util/pause';
import type { KeyboardShortcut } from './keyboard-shortcut.model';
import { KeyboardShortcutsService } from './keyboard-shortcuts.service';

describe('KeyboardShortcutsService', () => {
  let commands: string[];

  beforeEach(() => {
    TestBed.configureTestingModule({ providers: [provideCore()] });
    commands = [];
    TestBed.inject(KeyboardShortcutsService).shortcutPressed.subscribe(({ shortcut, validContexts }) =>
      commands.push([shortcut.command, ...validContexts].join(' ')),
    );
  });

  const press = async (key: string, more: KeyboardEventInit = {}) => {
    const event = new KeyboardEvent('keydown', { key, ctrlKey: true, cancelable: true, ...more });
    window.dispatchEvent(event);
    await pause(5);
    return event.defaultPrevented;
  };
  const enter = (selector: string) =>
    (TestBed.inject(ActiveComponentsService).activeRoutedComponent = { selector });

  it('swallows its keys everywhere, and speaks only where they hold', async () => {
    expect(await press('r')).toBe(true);
    expect(commands).toEqual([]);
    enter('app-call-center');
    expect(await press('r')).toBe(true);
    expect(await press('2', { repeat: true })).toBe(false);
    expect(await press('x')).toBe(false);
    expect(commands).toEqual(['callCenterServicios.reservar callCenter']);
  });

  it("follows the signed-in user's own keys", async () => {
    const own: unknown[] = [
      { command: 'callCenterPanels.servicios', keybinding: 'Ctrl+9', context: '' } satisfies KeyboardShortcut,
      { command: 'broken' },
    ];
    const user = { idreg: 1, keyboardShortcuts: own } as ApiUser;
    TestBed.inject(ApiUserStore).user = user;
    TestBed.inject(AuthService).validated.next('login');
    expect(await press('2')).toBe(false);
    await press('9');
    expect(commands).toEqual(['callCenterPanels.servicios']);
  });
});
