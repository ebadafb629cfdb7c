import { inject, Injectable } from '@angular/core';
import type { CanDeactivateFn } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { type MaybeAsync, toAsync } from '@core/util/streams';
import { fromEvent, type Subscription } from 'rxjs';

/** What the guard asks of a page that can hold unsaved changes. */
export interface EditingPage {
  /** The last save, which may still be on its way. */
  readonly saveInProgress?: Promise<unknown>;
  hasUnsavedChanges(): boolean;
  canSaveChanges(): boolean;
  /** Fails, or answers nothing and keeps its changes, when they could not be stored. */
  saveChanges(): MaybeAsync<unknown>;
}

const HORIZONTAL = 'alert-horitzontal-buttons';
const QUESTION = 'unsaved-changes';
/** Milliseconds that whoever leaves waits for a save before being asked. */
const PATIENCE = 10_000;

/** Nobody leaves a record with unsaved changes without being asked, or before a wanted save has succeeded. */
@Injectable({ providedIn: 'root' })
export class UnsavedChangesGuard extends AbstractBaseClass {
  private readonly auth = inject(AuthService);
  /** A second attempt to leave waits for the answer to the first. */
  private readonly asking = new Map<EditingPage, Promise<boolean>>();

  async canDeactivate(page: EditingPage): Promise<boolean> {
    if (!this.auth.isAuthenticated) return true;
    const asked = this.asking.get(page) ?? this.ask(page);
    this.asking.set(page, asked);
    return asked.finally(() => this.asking.delete(page));
  }

  private async ask(page: EditingPage): Promise<boolean> {
    if (!this.mayLose(page)) return true;
    // Whoever saves and leaves has said what they want.
    const saved = page.saveInProgress?.catch(() => undefined);
    if (saved) await Promise.race([saved, new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
    if (!this.mayLose(page)) return true;
    return page.canSaveChanges() ? this.askToSave(page) : this.askToDiscard();
  }

  private mayLose(page: EditingPage): boolean {
    return this.auth.isAuthenticated && page.hasUnsavedChanges();
  }

  private async askToSave(page: EditingPage): Promise<boolean> {
    let choice: 'save' | 'leave' | 'stay' = 'stay';
    const choose = (button: typeof choice) => () => void (choice = button);
    await this.showAlert({
      id: QUESTION,
      cssClass: HORIZONTAL,
      header: 'common.guardarCambios',
      buttons: [
        { text: 'buttons.yes', handler: choose('save') },
        { text: 'buttons.no', handler: choose('leave') },
        { text: 'buttons.cancel', role: 'cancel' },
      ],
    });
    return (choice as string) === 'save' ? this.save(page) : (choice as string) === 'leave';
  }

  private async save(page: EditingPage): Promise<boolean> {
    try {
      return !!(await toAsync(page.saveChanges())) || !page.hasUnsavedChanges();
    } catch (error) {
      // The page has told the user; here it only matters that nobody leaves.
      console.warn('UnsavedChangesGuard: not saved =>', error);
      return false;
    }
  }

  private askToDiscard(): Promise<boolean> {
    return this.showAlert({
      id: QUESTION,
      cssClass: HORIZONTAL,
      header: 'common.descartarCambios',
      YesNo: true,
    });
  }
}

/** The leave guard of the editing routes. */
export const canDeactivateUnsavedChanges: CanDeactivateFn<EditingPage> = (page) =>
  inject(UnsavedChangesGuard).canDeactivate(page);

/** Whoever closes or reloads the window over unsaved changes gets the browser's own question. */
export function askBeforeUnload(page: Pick<EditingPage, 'hasUnsavedChanges'>): Subscription {
  return fromEvent(window, 'beforeunload').subscribe((event) => {
    if (page.hasUnsavedChanges()) event.preventDefault();
  });
}
