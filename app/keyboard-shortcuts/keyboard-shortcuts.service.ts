import { inject, Injectable, NgZone, type OnDestroy } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { SessionScope } from '@core/base/session-scope';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { parseCondition } from '@core/util/condition';
import { Subject } from 'rxjs';
import {
  callCenterKeybindings,
  type ContextAnswer,
  isPressed,
  judgeContext,
  type KeyboardShortcut,
  type ShortcutPressedEvent,
  withDefaults,
} from './keyboard-shortcut.model';

const INPUTS = 'input, textarea, select, ion-input, ion-textarea, ion-select, [contenteditable="true"]';
const CALL_CENTER = 'app-call-center';

/** Turns key presses anywhere in the window into commands; the screens that own a command act on it. */
@Injectable({ providedIn: 'root' })
export class KeyboardShortcutsService implements OnDestroy {
  private readonly user = inject(UserService);
  private readonly device = inject(DevicePlugin);
  private readonly activeComponents = inject(ActiveComponentsService);
  private readonly zone = inject(NgZone);

  readonly shortcutPressed = new Subject<ShortcutPressedEvent>();
  private userShortcuts?: KeyboardShortcut[];

  constructor() {
    inject(AuthService).validated.subscribe(() => this.generateUserShortcuts());
    inject(SessionScope).ended.subscribe(() => (this.userShortcuts = undefined));
    // People type all day: a key that is no shortcut costs no redraw.
    this.zone.runOutsideAngular(() => window.addEventListener('keydown', this.onKeyDown));
  }

  ngOnDestroy(): void {
    window.removeEventListener('keydown', this.onKeyDown);
    this.shortcutPressed.complete();
  }

  get shortcuts(): readonly KeyboardShortcut[] {
    return this.userShortcuts ?? callCenterKeybindings;
  }

  generateUserShortcuts(): KeyboardShortcut[] {
    const own = this.user.instant?.['keyboardShortcuts'];
    const readable = Array.isArray(own) ? (own as KeyboardShortcut[]).filter(isReadable) : [];
    return (this.userShortcuts = withDefaults(readable));
  }

  async validateContext(context: string | undefined, element: EventTarget | null): Promise<ContextAnswer> {
    if (!context?.trim()) return { isValid: true, validContexts: [] };
    const condition = parseCondition(context);
    const names = condition?.names ?? [];
    const values = await Promise.all(names.map((name) => this.resolveContext(name, element)));
    return judgeContext(condition, Object.fromEntries(names.map((name, index) => [name, values[index]])));
  }

  /** Nothing for a name that is no context. */
  async resolveContext(name: string, element: EventTarget | null): Promise<boolean | undefined> {
    switch (name) {
      case 'inputFocus':
        return element instanceof Element && !!element.closest(INPUTS);
      case 'isMac':
        return this.device.isMac;
      case 'isWindows':
        return this.device.isWindows;
      case 'callCenter':
        return this.activeComponents.activeRoutedComponent?.selector === CALL_CENTER;
      default:
        return undefined;
    }
  }

  private readonly onKeyDown = (event: KeyboardEvent): void => {
    if (event.repeat) return;
    const shortcut = this.shortcuts.find(({ keybinding }) => isPressed(keybinding, event));
    if (!shortcut) return;
    // Now or never: the window's own shortcut would run before the context is known.
    event.preventDefault();
    event.stopPropagation();
    void this.announce(shortcut, event.target);
  };

  private async announce(shortcut: KeyboardShortcut, element: EventTarget | null): Promise<void> {
    const { isValid, validContexts } = await this.validateContext(shortcut.context, element);
    if (isValid) this.zone.run(() => this.shortcutPressed.next({ shortcut, validContexts }));
  }
}

const isReadable = (shortcut?: Partial<KeyboardShortcut> | null): boolean =>
  typeof shortcut?.command === 'string' && typeof shortcut.keybinding === 'string';
