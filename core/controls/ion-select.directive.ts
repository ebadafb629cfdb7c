import { booleanAttribute, Directive, HostListener, Input, OnDestroy } from '@angular/core';
import { fold } from '@core/util/text';
import { fromEvent, Subscription, take } from 'rxjs';

export interface SelectKeyboardOptions {
  behavior: ScrollBehavior;
  autoSelect: boolean;
  pattern: string;
}

const DEFAULT_PATTERN = '[a-zA-Z0-9-_ ]';
/** The list takes a moment to open. */
const LOOK_EVERY_MS = 75;
const LOOKS = 50;
const SEARCH_AFTER_MS = 300;
const GROUP = 'ion-alert .alert-radio-group';
const ADJACENT_KEYS = ['ArrowUp', 'ArrowDown', 'Home', 'End'];

/** An alert that isn't presented yet could not be closed either. */
const openGroup = () =>
  Array.from(document.querySelectorAll<HTMLElement>(GROUP)).find(
    (group) => group.closest<HTMLIonAlertElement & { presented: boolean }>('ion-alert')?.presented,
  );
const optionsOf = (group: Element) =>
  Array.from(group.querySelectorAll<HTMLButtonElement>('.alert-radio:not([disabled])'));
const textOf = (option: Element | null | undefined) => option?.textContent?.trim() ?? '';
const isCharacter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey;

/** One list, from the click that opens it until it closes. */
interface Opening {
  options: SelectKeyboardOptions;
  /** The option that was checked when the list opened; unset until there is a list. */
  checked?: Element | null;
  /** The option clicked last, by hand or by key: the list marks it a frame later, and the next key may not wait. */
  chosen?: HTMLButtonElement | null;
  /** Keys that were quicker than the list. */
  early: string[];
  typed: string;
  search?: ReturnType<typeof setTimeout>;
  look?: ReturnType<typeof setTimeout>;
  listeners: Subscription;
}

/**
 * Makes the opened list of a select field as quick as it can be: a press on an option confirms it, and the keyboard
 * has arrows, Home, End, type-ahead and Enter.
 */
@Directive({ selector: 'ion-select' })
export class IonSelectDirective implements OnDestroy {
  /** How type-ahead scrolls when nothing better is known. */
  @Input() behavior: ScrollBehavior = 'auto';
  /** Keys choose options and Enter confirms; otherwise type-ahead only scrolls. */
  @Input({ transform: booleanAttribute }) autoSelect = true;
  /** What a typed character must match to join the type-ahead text. */
  @Input() pattern = DEFAULT_PATTERN;

  private opening?: Opening;

  @HostListener('click') onClick(): void {
    // Enter pressed twice is still the same list on its way.
    if (this.opening && !this.opening.checked && !openGroup()) return;
    this.onSelectClicked({
      behavior: this.behavior || 'auto',
      autoSelect: this.autoSelect,
      pattern: this.pattern || DEFAULT_PATTERN,
    });
  }

  ngOnDestroy(): void {
    this.end();
  }

  /** Listens at once, so that no key is lost while the list opens, and brings the focus to it when it is there. */
  onSelectClicked(options: SelectKeyboardOptions, look = 1): void {
    if (look === 1) this.begin(options);
    const { opening } = this;
    if (!opening) return;
    opening.look = setTimeout(() => {
      const group = openGroup();
      if (group) this.enter(group, opening);
      else if (look < LOOKS) this.onSelectClicked(options, look + 1);
      else this.end();
    }, LOOK_EVERY_MS);
  }

  private checkedOf(group: Element): HTMLButtonElement | undefined {
    return (
      this.opening?.chosen ??
      optionsOf(group).find((option) => option.getAttribute('aria-checked') === 'true')
    );
  }

  private begin(options: SelectKeyboardOptions): void {
    this.end();
    const listeners = new Subscription();
    const opening: Opening = { options, early: [], typed: '', listeners };
    this.opening = opening;
    listeners.add(
      fromEvent<KeyboardEvent>(document, 'keydown', { capture: true }).subscribe((event) =>
        this.keydown(event, opening),
      ),
    );
    listeners.add(
      fromEvent(document, 'click', { capture: true }).subscribe(({ target }) => {
        opening.chosen = (target as Element).closest<HTMLButtonElement>('.alert-radio') ?? opening.chosen;
      }),
    );
    // After the alert itself has marked the option.
    listeners.add(
      fromEvent<MouseEvent>(document, 'click').subscribe(({ target, detail }) => {
        const option = (target as Element).closest('.alert-radio');
        if (option && detail > 0 && opening.options.autoSelect) this.accept(option);
      }),
    );
    listeners.add(fromEvent(document, 'ionAlertDidDismiss').subscribe(() => this.end()));
  }

  private end(): void {
    if (!this.opening) return;
    const { listeners, look, search } = this.opening;
    listeners.unsubscribe();
    clearTimeout(look);
    clearTimeout(search);
    this.opening = undefined;
  }

  private enter(group: HTMLElement, opening: Opening): void {
    this.catchUp(group, opening);
    const focus = () => (this.checkedOf(group) ?? optionsOf(group)[0])?.focus({ preventScroll: true });
    this.checkedOf(group)?.scrollIntoView({ block: 'end', behavior: 'instant' });
    focus();
    // The alert takes the focus for itself once it has finished opening.
    const wrapper = group.closest('.alert-wrapper');
    if (wrapper) opening.listeners.add(fromEvent(wrapper, 'focus').pipe(take(1)).subscribe(focus));
  }

  private keydown(event: KeyboardEvent, opening: Opening): void {
    const { key } = event;
    const group = openGroup();
    const types = isCharacter(event);
    const moves = ADJACENT_KEYS.includes(key) && opening.options.autoSelect;
    if (!types && !moves && key !== 'Enter') return;
    if (group && (event.target as Element).closest('.alert-button-group')) return;
    if (!group || !types) {
      event.preventDefault();
      // The alert moves by arrows too, and would take a second step.
      event.stopPropagation();
    }
    // Held down since it opened the list.
    if (event.repeat && key === 'Enter') return;
    if (group) this.press(key, group, opening);
    else opening.early.push(key);
  }

  /** What was pressed while the list was still on its way comes first. */
  private press(key: string, group: HTMLElement, opening: Opening): void {
    this.catchUp(group, opening);
    this.work(key, group, opening);
  }

  private catchUp(group: HTMLElement, opening: Opening): void {
    opening.checked ??= this.checkedOf(group) ?? null;
    for (const key of opening.early.splice(0)) this.work(key, group, opening);
  }

  private work(key: string, group: HTMLElement, opening: Opening): void {
    const { options } = opening;
    clearTimeout(opening.search);
    if (key === 'Enter') {
      this.search(group, opening);
      if (options.autoSelect && this.checkedOf(group)) this.accept(group);
    } else if (ADJACENT_KEYS.includes(key)) {
      opening.typed = '';
      this.selectAdjacent(key, group, options);
    } else if (new RegExp(`^${options.pattern}$`).test(key)) {
      opening.typed += key;
      opening.search = setTimeout(() => this.search(group, opening), SEARCH_AFTER_MS);
    }
  }

  private search(group: HTMLElement, opening: Opening): void {
    const { options, typed, checked = null } = opening;
    if (!typed) return;
    const { element, behavior } = this.searchElement(group, typed, checked, options);
    opening.typed = '';
    element?.scrollIntoView({ block: 'end', behavior });
    if (element && options.autoSelect) choose(element);
  }

  selectAdjacent(key: string, group: Element, _options?: SelectKeyboardOptions): void {
    const all = optionsOf(group);
    const checked = this.checkedOf(group);
    const current = checked ? all.indexOf(checked) : -1;
    const next: Record<string, number> = {
      ArrowUp: current < 0 ? 0 : current - 1,
      ArrowDown: current + 1,
      Home: 0,
      End: all.length - 1,
    };
    const element = all[next[key]];
    if (!element) return;
    choose(element);
    const atOnce = current >= 0 && (key === 'Home' || key === 'End');
    setTimeout(() => element.scrollIntoView({ block: 'end', behavior: atOnce ? 'instant' : 'smooth' }), 1);
  }

  /** The next option after the one checked at opening that begins with the text; from the top after the last. */
  searchElement(
    group: Element,
    typed: string,
    opening: Element | null,
    options: SelectKeyboardOptions,
  ): { element?: HTMLButtonElement; behavior: ScrollBehavior } {
    const start = typed.toLowerCase();
    const matches = optionsOf(group).filter((option) => fold(textOf(option)).startsWith(start));
    const at = opening ? matches.findIndex((option) => textOf(option) === textOf(opening)) : -1;
    return { element: matches[at + 1] ?? matches[0], behavior: at < 0 ? options.behavior : 'smooth' };
  }

  /** Presses the alert's confirming button, which stands after the cancelling one. */
  accept(group: Element): void {
    group.closest('ion-alert')?.querySelectorAll<HTMLButtonElement>('.alert-button-group button')[1]?.click();
  }
}

function choose(option: HTMLButtonElement): void {
  option.click();
  option.focus({ preventScroll: true });
}
