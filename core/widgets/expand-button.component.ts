import { booleanAttribute, Component, ElementRef, inject, Input, OnDestroy } from '@angular/core';
import { Breakpoint, followBreakpoint } from './breakpoint-follower';

/**
 * The chevron at the end of something that opens and closes. The element around it takes click and focus.
 * With a breakpoint it is gone where the section of the same breakpoint is always open.
 */
@Component({
  selector: 'expand-button',
  template: '',
  host: {
    class: 'chevron chevron-up',
    'aria-hidden': 'true',
    '[class.chevron-turned]': '!expanded',
    '[class.chevron-small]': "size === 'small'",
    '[class.chevron-large]': "size === 'large'",
    '[style.color]': 'color ? "var(--ion-color-" + color + ")" : null',
  },
})
export class ExpandButtonComponent implements OnDestroy {
  @Input() color?: string;
  @Input({ transform: booleanAttribute }) expanded = false;
  @Input() size: 'small' | 'normal' | 'large' = 'small';

  @Input() set expandedSm(expanded: unknown) {
    this.showBelow('sm', expanded);
  }
  @Input() set expandedMd(expanded: unknown) {
    this.showBelow('md', expanded);
  }
  @Input() set expandedLg(expanded: unknown) {
    this.showBelow('lg', expanded);
  }
  @Input() set expandedXl(expanded: unknown) {
    this.showBelow('xl', expanded);
  }

  private readonly element: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private breakpoint?: Breakpoint;
  private stopFollowing?: () => void;

  ngOnDestroy(): void {
    this.stopFollowing?.();
  }

  private showBelow(breakpoint: Breakpoint, expanded: unknown): void {
    this.expanded = !!expanded;
    if (breakpoint === this.breakpoint) return;
    this.stopFollowing?.();
    this.breakpoint = breakpoint;
    this.stopFollowing = followBreakpoint(breakpoint, (wide) => {
      this.element.classList.toggle(`ion-hide-${breakpoint}-up`, wide);
    });
  }
}
