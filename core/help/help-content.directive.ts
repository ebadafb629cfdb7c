import { AfterViewInit, Directive, ElementRef, inject } from '@angular/core';
import { ApiUserStore } from '@core/api/api-user-store';

/**
 * Shows and hides the parts of a help text that are meant for users with a permission (`hasPermission="name"`)
 * or without it (`hasPermission="!name"`).
 */
@Directive({ selector: '[helpContent]' })
export class HelpContentDirective implements AfterViewInit {
  private readonly element: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly store = inject(ApiUserStore);

  ngAfterViewInit(): void {
    this.parseInnerHtml();
  }

  parseInnerHtml(): void {
    const permissions = new Set(this.store.user?.permissions);
    for (const part of this.element.querySelectorAll('[hasPermission]')) {
      const mark = part.getAttribute('hasPermission')?.trim() ?? '';
      const without = mark.startsWith('!');
      part.classList.toggle('hidden', permissions.has(without ? mark.slice(1) : mark) === without);
    }
  }
}
