import { NgComponentOutlet } from '@angular/common';
import {
  type AfterViewInit,
  Component,
  type DoCheck,
  ElementRef,
  inject,
  Input,
  NgZone,
  type OnDestroy,
  signal,
  type Type,
} from '@angular/core';
import { Router } from '@angular/router';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { focusOn } from '@core/base/page-focus';
import type { Presence } from '@core/base/presence';
import { breakpointQuery } from '@core/util/breakpoint';
import { goOnWith } from '@core/util/told';
import { TranslatePipe } from '@ngx-translate/core';
import { fromEvent, type Subscription } from 'rxjs';
import { findEndMenu } from './end-menu';

/** What the menu needs of its page. */
interface MenuPage {
  readonly presence: Presence;
  readonly menuBesideFrom: number;
  readonly isNew?: boolean;
  readonly elementRef: ElementRef<HTMLElement>;
}

/** How far a finger goes to open or close the menu, and how near to the edge it begins. */
const SWIPE = 60;
const EDGE = 30;

/**
 * The place of a page's side menu, last in the page's frame: it stands beside the page where the window has room and
 * else slides in over it. What stands in it is declared with `endMenu` and loaded when the page has drawn itself, or put
 * into it.
 */
@Component({
  selector: 'side-menu',
  host: { '(keydown.escape)': 'close()' },
  imports: [NgComponentOutlet, TranslatePipe],
  styleUrl: './side-menu.component.css',
  template: `
    @if (page.presence.menuId) {
      @if (isOpen()) {
        <button type="button" class="veil" aria-hidden="true" tabindex="-1" (click)="close()"></button>
      }
      <aside
        [attr.aria-label]="'common.opciones' | translate"
        [class.beside]="isBeside"
        [class.open]="isOpen()"
        [inert]="!isBeside && !isOpen()"
        (transitionend)="$event.target === $event.currentTarget && moved()"
      >
        <ng-content />
        <ng-container *ngComponentOutlet="content()" />
      </aside>
    }
  `,
})
export class SideMenu implements AfterViewInit, DoCheck, OnDestroy {
  @Input({ required: true }) page!: MenuPage;
  readonly isOpen = signal(false);
  readonly content = signal<Type<unknown> | null>(null);

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly router = inject(Router);
  private readonly active = inject(ActiveComponentsService);
  private readonly zone = inject(NgZone);
  private readonly listening: Subscription[] = [];
  private besideFrom?: number;
  private wasNew?: boolean;
  private width?: Subscription;
  private opener: Element | null = null;
  private whenMoved?: () => void;

  get isBeside(): boolean {
    return this.page.presence.isMenuBeside;
  }

  ngAfterViewInit(): void {
    this.page.presence.sideMenu = this;
    this.zone.runOutsideAngular(() => this.listenToFingers());
    // Its code is there before the network can go; if it is not, it comes when the menu opens.
    setTimeout(() => void this.load().catch(goOnWith()));
  }

  /** A page may change its mind about the width from which there is room, and a new record is stored one day. */
  ngDoCheck(): void {
    const { isNew, menuBesideFrom } = this.page;
    if (this.besideFrom === menuBesideFrom && this.wasNew === isNew) return;
    this.wasNew = isNew;
    this.besideFrom = menuBesideFrom;
    this.width?.unsubscribe();
    const width = fromEvent(breakpointQuery(`${menuBesideFrom}px`), 'change');
    this.width = width.subscribe(() => this.widthChanged());
    this.widthChanged();
  }

  ngOnDestroy(): void {
    this.width?.unsubscribe();
    for (const subscription of this.listening) subscription.unsubscribe();
    this.whenMoved?.();
  }

  private get around(): HTMLElement {
    return this.page.elementRef.nativeElement;
  }

  private widthChanged() {
    const { isBeside } = this;
    this.around.classList.toggle('menu-beside', isBeside);
    if (!isBeside) return;
    void this.close();
    // The page is drawn first.
    setTimeout(() => void this.fill().catch(goOnWith()));
  }

  private async load(): Promise<Type<unknown> | null> {
    const { menuId } = this.page.presence;
    return (menuId && (await findEndMenu(this.router.config, menuId)?.load())) || null;
  }

  private async fill(): Promise<void> {
    if (!this.content()) this.content.set(await this.load());
  }

  toggle(): Promise<void> {
    return this.isOpen() ? this.close() : this.open();
  }

  async open(): Promise<void> {
    if (this.isOpen() || this.isBeside) return;
    await this.fill();
    this.opener = document.activeElement;
    this.show(true);
    // What has been inert can take the focus only once that is drawn.
    setTimeout(() => {
      const entries = [...this.host.querySelectorAll<HTMLElement>('aside :is(ion-item, button, input)')];
      const isEntry = (one: HTMLElement) => !one.closest('.menu-title');
      entries.filter(isEntry).some(focusOn);
    });
  }

  /** Settles once nothing lies over the page any more. */
  async close(): Promise<void> {
    if (!this.isOpen()) return;
    const closed = new Promise<void>((resolve) => {
      this.whenMoved = resolve;
      // A menu that had not yet begun to move ends without a transition.
      setTimeout(resolve, 300);
    });
    this.show(false);
    focusOn(this.opener as HTMLElement | null);
    await closed;
  }

  moved(): void {
    if (!this.isOpen()) this.whenMoved?.();
  }

  private show(isOpen: boolean) {
    this.isOpen.set(isOpen);
    for (const part of this.host.parentElement?.children ?? []) {
      if (part !== this.host) part.toggleAttribute('inert', isOpen);
    }
    const menuId = this.page.presence.menuId ?? '';
    this.active.menuVisibilityChange.next({ menuId, visible: isOpen });
  }

  private listenToFingers() {
    const { around } = this;
    let start: Touch | undefined;
    const begin = ({ touches }: TouchEvent) => {
      const [touch] = touches;
      const isAtEdge = touch.clientX > around.getBoundingClientRect().right - EDGE;
      start = touches.length === 1 && (this.isOpen() || isAtEdge) ? touch : undefined;
    };
    const end = ({ changedTouches: [last] }: TouchEvent) => {
      if (!start) return;
      const [x, y] = [last.clientX - start.clientX, Math.abs(last.clientY - start.clientY)];
      if (Math.abs(x) < SWIPE || y > Math.abs(x)) return;
      this.zone.run(() => void (x < 0 ? this.open() : this.close()));
    };
    this.listening.push(
      fromEvent<TouchEvent>(around, 'touchstart', { passive: true }).subscribe(begin),
      fromEvent<TouchEvent>(around, 'touchend', { passive: true }).subscribe(end),
    );
  }
}
