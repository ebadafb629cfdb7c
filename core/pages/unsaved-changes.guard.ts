import { inject, Injectable } from '@angular/core';
import { type CanDeactivateFn, Router } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';
import { OtherWindows } from '@core/auth/other-windows';
import { AbstractBaseClass, type AlertOptions } from '@core/base/abstract-base-class';
import { COMES_BACK, LEFT_BEHIND } from '@core/base/show-overlay';
import { FIELDS } from '@core/base/typing';
import { pause } from '@core/util/pause';
import { type MaybeAsync, toAsync } from '@core/util/streams';
import { fromEvent, Subscription } from 'rxjs';

/** What the guard asks of a page that can hold unsaved changes. */
export interface EditingPage {
  readonly elementRef?: { readonly nativeElement: HTMLElement };
  /** The window in which the page is shown over another one. */
  readonly modal?: HTMLIonModalElement;
  /** The same, where only a click beside it or Escape needs a question: its buttons say what they do. */
  readonly popover?: HTMLIonPopoverElement | null;
  /** The last save, which may still be on its way. */
  readonly saveInProgress?: Promise<unknown>;
  hasUnsavedChanges(): boolean;
  /** Without it nothing is stored from here: whoever leaves is asked whether to drop what they typed. */
  canSaveChanges?(): boolean;
  /** What whoever leaves it is asked in its own words: "yes" drops what it holds, and nothing is stored by a question. */
  readonly dropQuestion?: Pick<AlertOptions, 'header' | 'message'>;
  /** Fails, or answers nothing and keeps its changes, when they could not be stored. */
  saveChanges?(): MaybeAsync<unknown>;
}

interface UnderWay {
  isOn(): boolean;
  /** Whether to end it, as a translation key. */
  question: string;
}

const QUESTION = 'unsaved-changes';
const DISCARD = { header: 'common.descartarCambios' };
const isSaved = ({ dropQuestion }: EditingPage) => !dropQuestion;
/** Milliseconds that whoever leaves waits for a save before being asked. */
const SAVED_WITHIN_MS = 10_000;
/** A window that has been asked is gone after this time. */
const GONE_WITHIN_MS = 1_000;

declare global {
  /** The desktop window asks before it closes, reloads or takes an update. */
  var mayLeave: (() => Promise<boolean>) | undefined;
}

/**
 * One question on every way out while something unsaved is open: another page, signing out, quitting, an update, the
 * window's own cross. "Cancelar" keeps everything as it is.
 */
@Injectable({ providedIn: 'root' })
export class UnsavedChangesGuard extends AbstractBaseClass {
  private readonly auth = inject(AuthService);
  /** Every page that could hold changes, also those under the one in front. */
  private readonly editing = new Set<EditingPage>();
  /** A second attempt to leave waits for the answer to the first. */
  private readonly asking = new Map<EditingPage, Promise<boolean>>();
  /** What ends with the window and isn't on any page, such as a call. */
  private readonly underWay = new Set<UnderWay>();
  /** The question has been answered, and its way out is being taken. */
  private isFree = false;
  /** Where the user was typing last: a click on a menu takes the focus from there. A page that has gone isn't kept by it. */
  private field?: WeakRef<HTMLElement>;

  private readonly windows = inject(OtherWindows);

  constructor() {
    super();
    this.windows.losses = () => [
      ...[...this.underWay].filter(({ isOn }) => isOn()).map(({ question }) => question),
      ...(this.isEdited ? [DISCARD.header] : []),
    ];
    this.zone.runOutsideAngular(() =>
      document.addEventListener('focusin', ({ target }) => {
        if ((target as HTMLElement).matches(FIELDS)) this.field = new WeakRef(target as HTMLElement);
      }),
    );
    // Only the browser itself can ask whoever closes a tab; the desktop window asks here.
    fromEvent(window, 'beforeunload').subscribe((event) => {
      const isUsed = this.isEdited || [...this.underWay].some(({ isOn }) => isOn());
      if (!this.isFree && isUsed) event.preventDefault();
    });
    globalThis.mayLeave = async () => {
      if (!(await this.mayEnd())) return false;
      if (!(await this.ask([...this.editing]))) return false;
      this.isFree = true;
      setTimeout(() => (this.isFree = false), GONE_WITHIN_MS);
      return true;
    };
  }

  private get isEdited(): boolean {
    return [...this.editing].some((page) => page.hasUnsavedChanges());
  }

  /** From now on nothing closes or restarts the window over it without a question. */
  protect(what: UnderWay): Subscription {
    this.underWay.add(what);
    return new Subscription(() => this.underWay.delete(what));
  }

  private async mayEnd(): Promise<boolean> {
    for (const { isOn, question } of this.underWay) {
      if (isOn() && !(await this.showAlert({ header: question, YesNo: true }))) return false;
    }
    return true;
  }

  /** From now on every way out asks about this page, for as long as it lives. */
  watch(page: EditingPage): Subscription {
    this.editing.add(page);
    const { modal, popover } = page;
    if (modal) modal.canDismiss = async (_, role) => role === LEFT_BEHIND || this.canDeactivate(page);
    if (popover) {
      const dismiss = popover.dismiss.bind(popover);
      popover.dismiss = async (answer, role, ...rest) =>
        (role !== 'backdrop' || (await this.canDeactivate(page))) && dismiss(answer, role, ...rest);
    }
    return new Subscription(() => this.editing.delete(page));
  }

  /** Asks about the page that is left and about those that stand inside it, or over it when it goes for good. */
  async canDeactivate(page: Partial<EditingPage>, withWindows = false): Promise<boolean> {
    const screen = page?.elementRef?.nativeElement;
    const left = [...this.editing].filter(
      (other) =>
        other === page ||
        (other.elementRef && screen?.contains(other.elementRef.nativeElement)) ||
        (withWindows && (other.modal ?? other.popover)),
    );
    return this.isFree || !left.length || this.ask(left);
  }

  /** Takes a way that leaves all open pages, once nothing on them is left to lose; false when the user stays. */
  async leave(go: () => Promise<unknown>): Promise<boolean> {
    if (!(await this.ask([...this.editing]))) return false;
    this.isFree = true;
    try {
      return (await go()) !== false;
    } finally {
      this.isFree = false;
    }
  }

  /** The same for a way that also ends what is under way, such as signing out, and with it the other windows. */
  async leaveForGood(go: () => Promise<unknown>): Promise<boolean> {
    if (!(await this.mayEnd())) return false;
    return (await this.auth.mayEndElsewhere()) && this.leave(go);
  }

  /** An answer counts for the pages that it was asked about: the others have a question of their own after it. */
  private async ask(pages: readonly EditingPage[]): Promise<boolean> {
    const named = pages.filter((page) => this.asking.has(page));
    if (named.length) {
      const answers = await Promise.all(named.flatMap((page) => this.asking.get(page) ?? []));
      return !answers.includes(false) && this.ask(pages.filter((page) => !named.includes(page)));
    }
    const asked = this.question(pages);
    for (const page of pages) this.asking.set(page, asked);
    return asked.finally(() => pages.forEach((page) => this.asking.delete(page)));
  }

  /** Answers how whoever stays goes on typing where they are now, once the question has gone. */
  private placeOfTyping(): () => void {
    const field = this.field?.deref() as HTMLInputElement | undefined;
    const { selectionStart, selectionEnd } = field ?? {};
    const goOn = () => {
      if (document.getElementById(QUESTION)) return void requestAnimationFrame(goOn);
      if (!field?.isConnected || field.closest('.ion-page-hidden, [aria-hidden=true]')) return;
      field.focus();
      // Entering a field selects its text, and the next key would replace it.
      if (selectionStart != null) field.setSelectionRange(selectionStart, selectionEnd ?? null);
    };
    return goOn;
  }

  private async question(pages: readonly EditingPage[]): Promise<boolean> {
    const unsaved = () => (this.auth.isAuthenticated ? pages.filter((page) => page.hasUnsavedChanges()) : []);
    // Whoever saves and leaves has said what they want.
    const saves = unsaved().flatMap(({ saveInProgress }) => saveInProgress ?? []);
    if (saves.length) {
      await Promise.race([Promise.allSettled(saves), pause(SAVED_WITHIN_MS)]);
    }
    const left = unsaved();
    if (!left.length) return true;
    const goOn = this.placeOfTyping();
    const leaves = (await this.askToDrop(left)) && (await this.askAbout(left.filter(isSaved)));
    if (!leaves) goOn();
    return leaves;
  }

  private async askToDrop(pages: readonly EditingPage[]): Promise<boolean> {
    for (const { dropQuestion } of pages)
      if (dropQuestion && !(await this.askToDiscard(dropQuestion))) return false;
    return true;
  }

  private async askAbout(pages: readonly EditingPage[]): Promise<boolean> {
    if (!pages.length) return true;
    return pages.every((page) => page.canSaveChanges?.()) ? this.askToSave(pages) : this.askToDiscard();
  }

  private async askToSave(pages: readonly EditingPage[]): Promise<boolean> {
    let choice: 'save' | 'leave' | 'stay' = 'stay';
    const choose = (button: typeof choice) => () => void (choice = button);
    await this.showAlert({
      id: QUESTION,
      header: 'common.guardarCambios',
      buttons: [
        { text: 'buttons.yes', cssClass: 'main', handler: choose('save') },
        { text: 'buttons.no', handler: choose('leave') },
        { text: 'buttons.cancel', role: 'cancel' },
      ],
    });
    if ((choice as string) !== 'save') return (choice as string) === 'leave';
    for (const page of pages) if (!(await this.save(page))) return false;
    return true;
  }

  private async save(page: EditingPage): Promise<boolean> {
    try {
      return !!(await toAsync(page.saveChanges?.())) || !page.hasUnsavedChanges();
    } catch (error) {
      // The page has told the user; here it only matters that nobody leaves.
      console.warn('UnsavedChangesGuard: not saved =>', error);
      return false;
    }
  }

  private askToDiscard(question: EditingPage['dropQuestion'] = DISCARD): Promise<boolean> {
    return this.showAlert({
      ...question,
      id: QUESTION,
      YesNo: true,
      isRisky: true,
    });
  }
}

/** The leave guard of every page. */
export const canDeactivateUnsavedChanges: CanDeactivateFn<Partial<EditingPage>> = (
  page,
  _route,
  { url: here },
  { url: next },
) =>
  inject(Router).currentNavigation()?.extras.info === COMES_BACK ||
  inject(UnsavedChangesGuard).canDeactivate(page, here.split('?')[0] !== next.split('?')[0]);
