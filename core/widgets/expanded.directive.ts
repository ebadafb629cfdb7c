/*
 * Turns a condition, an optional breakpoint and an optional height into the classes `expanded`,
 * `collapsed` and `expanded-<height>`. Changed inputs are stored first and then applied together;
 * a followed breakpoint applies them again whenever the window crosses its width. Subclasses can
 * hook into `apply`, through which both paths go.
 */
import { Directive, ElementRef, inject, Input, OnChanges, OnDestroy, SimpleChanges } from '@angular/core';
import { Breakpoint, followBreakpoint } from './breakpoint-follower';

/** True opens, false (also nothing, 0 and the empty text) closes, null leaves the element alone. */
type ExpandedCondition = unknown;

const CONDITIONS = {
  expanded: undefined,
  expandedSm: 'sm',
  expandedMd: 'md',
  expandedLg: 'lg',
  expandedXl: 'xl',
} as const;

/**
 * Opens and closes an element by its style classes. The breakpoint variants only act below their width:
 * from there up the element is always shown in full.
 */
@Directive({
  selector: `
    [expanded]:not(chevron-up-down):not(chevron-forward-down):not(expand-button):not(error-message),
    [expandedSm]:not(expand-button):not(error-message),
    [expandedMd]:not(expand-button):not(error-message),
    [expandedLg]:not(expand-button):not(error-message),
    [expandedXl]:not(expand-button):not(error-message),
    [expandedHeight]:not(expand-button):not(error-message)`,
})
export class ExpandedDirective implements OnChanges, OnDestroy {
  @Input() expanded: ExpandedCondition;
  @Input() expandedSm: ExpandedCondition;
  @Input() expandedMd: ExpandedCondition;
  @Input() expandedLg: ExpandedCondition;
  @Input() expandedXl: ExpandedCondition;
  /** Tallest height in pixels, taken up to the next hundred; "unset" for any height. */
  @Input() expandedHeight?: number | string | null;

  protected readonly element: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly classes = this.element.classList;
  private condition: ExpandedCondition;
  private height = '';
  private wide = false;
  private breakpoint?: Breakpoint;
  private stopFollowing?: () => void;

  ngOnChanges(changes: SimpleChanges): void {
    // When several conditions change at once, the last one in the order of CONDITIONS wins, as
    // they share one field.
    for (const [input, breakpoint] of Object.entries(CONDITIONS)) {
      const change = changes[input];
      if (!change) continue;
      this.condition = change.currentValue;
      if (breakpoint) this.follow(breakpoint);
    }
    if (changes['expandedHeight']) {
      // `apply` toggles the class of the present height only, so the former one has to go here, or
      // 200 and 300 would both stay.
      if (this.height) this.classes.remove(`expanded-${this.height}`);
      this.height = heightStep(this.expandedHeight);
    }
    this.apply();
  }

  ngOnDestroy(): void {
    this.stopFollowing?.();
  }

  private follow(breakpoint: Breakpoint): void {
    // A new value for the same breakpoint keeps the listener; `ngOnChanges` applies the value
    // afterwards.
    if (breakpoint === this.breakpoint) return;
    this.stopFollowing?.();
    this.breakpoint = breakpoint;
    // The listener is also called at once, so `wide` is right before `ngOnChanges` goes on.
    this.stopFollowing = followBreakpoint(breakpoint, (wide) => {
      this.wide = wide;
      this.apply();
    });
  }

  protected apply(): void {
    // Neutral means neither class: with `expandedMd` false, a wide window drops `collapsed`, and a
    // narrow one puts it back.
    const neutral = this.wide || this.condition === null;
    const open = !neutral && !!this.condition;
    this.classes.toggle('collapsed', !neutral && !open);
    this.classes.toggle('expanded', open);
    if (this.height) this.classes.toggle(`expanded-${this.height}`, open);
  }
}

function heightStep(height: number | string | null | undefined): string {
  if (height === 'unset' || height === null || height === undefined || height === '') return 'unset';
  // 250 becomes "300" and 1200 is capped at "1000"; zero, a negative number or unreadable text
  // gives "", which sets no height class.
  const pixels = Number(height);
  return pixels > 0 ? String(Math.min(Math.ceil(pixels / 100) * 100, 1000)) : '';
}
