/*
 * Keeps a registry of live components, grouped by selector, and tells subscribers when one is
 * added, removed or brought to the front. Adding and removing first settle on a selector, then
 * change the shared stack, and only then emit, so a subscriber sees the new state. Lookups read
 * the same stack. Apart from that, the service notes the last two addresses from the router's
 * finished navigations.
 */
import { inject, Injectable } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter, Subject } from 'rxjs';

/** What the registry reads of a screen. */
export interface ActiveComponent {
  selector?: string;
  row?: unknown;
  elementRef?: { readonly nativeElement: HTMLElement };
  hasUnsavedChanges?(): boolean;
  /** Puts the focus on it, unless somebody's hands are there. */
  takeHands?(): void;
}

export interface ActiveComponentEvent {
  component: ActiveComponent;
  selector?: string;
}

export interface MenuVisibilityChange {
  menuId: string;
  visible: boolean;
}

/** Which screens and widgets are alive, and which page the user entered last. */
@Injectable({ providedIn: 'root' })
export class ActiveComponentsService {
  /** Live components by selector, in order of registration; a selector without any is absent. */
  readonly stack: Record<string, ActiveComponent[]> = {};
  previousRouteUrl?: string;
  currentRouteUrl?: string;

  readonly componentAdded = new Subject<ActiveComponentEvent>();
  readonly componentRemoved = new Subject<ActiveComponentEvent>();
  readonly componentNavigated = new Subject<ActiveComponentEvent>();
  readonly menuVisibilityChange = new Subject<MenuVisibilityChange>();

  private routed?: ActiveComponent;

  /**
   * Listening begins when the service is first injected; navigations that ended before that leave
   * both addresses undefined.
   */
  constructor() {
    inject(Router)
      .events.pipe(filter((event) => event instanceof NavigationEnd))
      .subscribe((event) => this.onRouterNavigate(event));
  }

  get activeRoutedComponent(): ActiveComponent | undefined {
    return this.routed;
  }

  set activeRoutedComponent(component: ActiveComponent | undefined) {
    if (component === this.routed) return;
    // Stored before the event goes out, so a subscriber that reads the getter finds the new page.
    // Setting undefined clears the page without an event, after which the same page counts as
    // entered again.
    this.routed = component;
    if (component) this.componentNavigated.next({ component, selector: component.selector });
  }

  onRouterNavigate(event: NavigationEnd): void {
    // The order matters: the old address must be moved before it is overwritten. After '/?a=1' and
    // then '/?a=2', previous is '/?a=1' and current is '/?a=2'.
    this.previousRouteUrl = this.currentRouteUrl;
    this.currentRouteUrl = event.urlAfterRedirects;
  }

  add(component: ActiveComponent, selector?: string): void {
    const key = this.resolveSelector(component, selector);
    if (!key) return;
    // The list is created on first use. Nothing checks for duplicates: a component added twice
    // stands in it twice, and one remove takes out only the first entry.
    (this.stack[key] ??= []).push(component);
    this.componentAdded.next({ component, selector: key });
  }

  remove(component: ActiveComponent, selector?: string): void {
    const key = this.resolveSelector(component, selector);
    if (!key) return;
    const components = this.stack[key];
    if (!components) {
      console.warn(
        `No s'ha trobat el contenedor de componentes amb el selector '${key}' a l'stack de components actius.`,
      );
      return;
    }
    const index = components.indexOf(component);
    if (index >= 0) components.splice(index, 1);
    else console.warn(`No s'ha trobat el component amb el selector '${key}' a l'stack de components actius.`);
    if (!components.length) delete this.stack[key];
    this.componentRemoved.next({ component, selector: key });
  }

  /** The live components with the selector; with a key, those that show the row with exactly that key. */
  filter<C extends ActiveComponent = ActiveComponent>(selector: string, key?: unknown): C[] {
    const components = (this.stack[selector] ?? []) as C[];
    // Either way the caller gets a new array, so it can remove components while looping over the
    // result. Only undefined means "no key": null is compared like any other value, and a
    // component without a row then doesn't match.
    return key === undefined
      ? [...components]
      : components.filter(({ row }) => (row as { idreg?: unknown } | undefined)?.idreg === key);
  }

  find<C extends ActiveComponent = ActiveComponent>(selector: string, key?: unknown): C | undefined {
    return this.filter<C>(selector, key)[0];
  }

  /**
   * The component's own selector steps in only when the argument is undefined; an empty string
   * passed in is refused with an error.
   */
  private resolveSelector(component: ActiveComponent, selector = component.selector): string | undefined {
    if (typeof selector === 'string' && selector) return selector;
    console.error("No s'ha pogut obtenir el selector del component =>", component);
    return undefined;
  }
}
