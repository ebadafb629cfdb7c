import type { ComponentRef } from '@angular/core';
import type { NavigationExtras, Router } from '@angular/router';

/** Fields set on a page before it starts. */
export type PageInputs = Record<string, unknown>;
export type PageExtras = NavigationExtras & { inputs?: PageInputs };

/** The router takes them along for the page that it will make. */
export const withInputs = ({ inputs, ...extras }: PageExtras): NavigationExtras =>
  inputs ? { ...extras, info: { inputs } } : extras;

/** The router's page has been made, and has not begun. */
export function takeInputs(router: Router, page: ComponentRef<unknown>): void {
  const info = router.currentNavigation()?.extras.info as { inputs?: PageInputs } | undefined;
  setInputs(page, info?.inputs);
}

export function setInputs(page: ComponentRef<unknown>, inputs: PageInputs = {}): void {
  for (const [name, value] of Object.entries(inputs)) page.setInput(name, value);
}
