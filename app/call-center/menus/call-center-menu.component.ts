/*
 * Shows the console's menu and turns shortcuts into panels that appear or vanish. Both directions
 * rest on one command name, a prefix followed by the panel's kind: keysOf goes from a panel to its
 * keys, onShortcutPressed from a command back to a panel. Pinning, resizing and contrast belong to
 * the parent, which is told the wanted value and has to bind it again.
 */
import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import type { ShortcutPressedEvent } from '@app/keyboard-shortcuts/keyboard-shortcut.model';
import { KeyboardShortcutsService } from '@app/keyboard-shortcuts/keyboard-shortcuts.service';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { LayoutPanel } from '@core/pages/panels/panels-layout';
import { PanelsMenu } from '@core/pages/panels/panels-menu';
import { PanelsMenuFrame } from '@core/pages/panels/panels-menu-frame.component';
import { CallCenterService } from '../call-center.service';

/**
 * The final dot belongs to the prefix: what follows it has to equal a panel's kind exactly, as in
 * "callCenterPanels.servicios".
 */
const PANELS = 'callCenterPanels.';

/** The console's own menu; its keys work while it is closed, too. */
@Component({
  selector: 'app-call-center-menu',
  imports: [IonToggle, PanelsMenuFrame, RowIcon, TranslatePipe],
  host: { style: 'display: contents' },
  template: `
    <panels-menu-frame [closes]="menuFixed" [isFixed]="isLine" [menu]="this">
      @if (menuFixedAllowed && !menuFixed) {
        <button
          menuButton
          type="button"
          class="tool"
          [attr.aria-label]="'callCenter.fixMenu' | translate"
          [title]="'callCenter.fixMenu' | translate"
          (click)="fixMenu()"
        >
          <i rowIcon="pin-outline"></i>
        </button>
      }
      <ion-toggle
        class="switch"
        [checked]="resizeActive"
        (ionChange)="resizeActiveChange.emit(!resizeActive)"
      >
        Activar redimensió dels panells
      </ion-toggle>
      <ion-toggle
        class="switch"
        [checked]="contrastarTitulos"
        (ionChange)="contrastarTitulosChange.emit(!contrastarTitulos)"
      >
        Contrastar títols dels panells
      </ion-toggle>
    </panels-menu-frame>
  `,
})
export class CallCenterMenuComponent extends PanelsMenu {
  protected override readonly service = inject(CallCenterService);
  @Input() menuFixed = false;
  /** There is room for it beside the panels. */
  @Input() menuFixedAllowed = false;
  /** All panels stand in one line, whatever is chosen. */
  @Input() isLine = false;
  @Input() resizeActive = true;
  @Output() readonly menuFixedChange = new EventEmitter<boolean>();
  @Output() readonly resizeActiveChange = new EventEmitter<boolean>();
  @Output() readonly contrastarTitulosChange = new EventEmitter<boolean>();

  private readonly keys = inject(KeyboardShortcutsService);

  constructor() {
    super();
    // Has to come after super(), since field initializers such as that of keys run when super()
    // returns.
    this.follow(this.keys.shortcutPressed, (event) => this.onShortcutPressed(event));
  }

  /**
   * Undefined when no shortcut carries the command of this panel.
   */
  override keysOf({ kind }: LayoutPanel): string | undefined {
    return this.keys.shortcuts.find(({ command }) => command === PANELS + kind)?.keybinding;
  }

  onShortcutPressed({ shortcut: { command }, validContexts }: ShortcutPressedEvent): void {
    // Shortcuts reach this handler from the whole application; those pressed outside the console
    // or meant for something else end here.
    if (!validContexts.includes('callCenter') || !command.startsWith(PANELS)) return;
    // "callCenterPanels.servicios" leaves "servicios"; a kind that the layout lacks finds no
    // panel, and the key does nothing.
    const panel = this.layout.panels.find(({ kind }) => kind === command.slice(PANELS.length));
    if (panel) this.setPanelVisibility(panel, !panel.visible);
  }

  /**
   * Checks the room again, as the template's condition guards the button alone and not other
   * callers.
   */
  fixMenu(): void {
    if (this.menuFixedAllowed) this.menuFixedChange.emit(true);
  }

  /**
   * Unpins once the base class has closed the menu; if closing rejects, the parent isn't told.
   * False is emitted even when the menu wasn't pinned.
   */
  override async closeMenu(): Promise<void> {
    await super.closeMenu();
    this.menuFixedChange.emit(false);
  }
}
