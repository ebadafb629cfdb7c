/*
 * Compares the store's answer with the wanted one on each change detection, so a change of user or
 * rights shows without a subscription.
 */
import { Directive, DoCheck, ElementRef, inject, Input } from '@angular/core';
import { ApiUserStore } from '../api/api-user-store';

/** `hasPermission="servicios.get"` hides its element from users without it; "!" in front turns that round. */
@Directive({ selector: '[hasPermission]' })
export class HasPermissionDirective implements DoCheck {
  private readonly store = inject(ApiUserStore);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private name = '';
  private negated = false;
  /**
   * Undefined until the first comparison, so that the first result reaches the element whichever
   * it is.
   */
  private hidden?: boolean;

  @Input() set hasPermission(value: string | null | undefined) {
    this.negated = !!value?.startsWith('!');
    this.name = (this.negated ? value?.slice(1) : value) ?? '';
    this.ngDoCheck();
  }

  ngDoCheck() {
    if (!this.name) return;
    // For "!a" and a user who has "a", true === true hides the element.
    const hidden = this.store.hasPermission(this.name) === this.negated;
    if (hidden === this.hidden) return;
    this.hidden = hidden;
    this.element.classList.toggle('hidden', hidden);
  }
}
