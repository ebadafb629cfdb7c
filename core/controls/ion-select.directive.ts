import { booleanAttribute, Directive, HostListener, Input, OnDestroy } from '@angular/core';
import { normalizeText } from '@core/util/text';

export interface SelectKeyboardOptions {
  behavior: ScrollBehavior;
  autoSelect: boolean;
  pattern: string;
}

const DEFAULT_PATTERN = '[a-zA-Z0-9-_ ]';
/** The list takes a moment to open. We look often, so that the first key pressed counts. */
const LOOK_EVERY = 75;
const LOOKS = 50;
const TYPE_AHEAD_DELAY = 300;
const GROUP = 'ion-alert .alert-radio-group';
const ADJACENT_KEYS = ['ArrowUp', 'ArrowDown', 'Home', 'End'];

const isChecked = (option: Element) => option.getAttribute('aria-checked') === 'true';
const textOf = (option: Element | null | undefined) => option?.textContent?.trim() ?? '';
const optionsOf = (group: Element) =>
  Array.from(group.querySelectorAll<HTMLButtonElement>('.alert-radio:not([disabled])'));
const checkedOf = (group: Element) => optionsOf(group).find(isChecked);

/** Makes the opened list of a select field usable from the keyboard: arrows, Home, End, type-ahead, Enter. */
@Directive({ selector: 'ion-select' })
export class IonSelectDirective implements OnDestroy {
  /** How type-ahead scrolls when nothing better is known. */
  @Input() behavior: ScrollBehavior = 'auto';
  /** Keys choose options and Enter confirms; otherwise type-ahead only scrolls. */
  @Input({ transform: booleanAttribute }) autoSelect = true;
  /** What a typed character must match to join the type-ahead text. */
  @Input() pattern = DEFAULT_PATTERN;

  private look?: ReturnType<typeof setTimeout>;

  @HostListener('click') onClick(): void {
    this.onSelectClicked({
      behavior: this.behavior || 'auto',
      autoSelect: this.autoSelect,
      pattern: this.pattern || DEFAULT_PATTERN,
    });
  }

  ngOnDestroy(): void {
    clearTimeout(this.look);
  }

  onSelectClicked(options: SelectKeyboardOptions, look = 1): void {
    clearTimeout(this.look);
    this.look = setTimeout(() => {
      const group = document.querySelector<HTMLElement>(GROUP);
      if (group) this.attend(group, options);
      else if (look < LOOKS) this.onSelectClicked(options, look + 1);
    }, LOOK_EVERY);
  }

  private attend(group: HTMLElement, options: SelectKeyboardOptions): void {
    const opening = checkedOf(group) ?? null;
    opening?.scrollIntoView({ block: 'end', behavior: 'instant' });
    const focus = () => (checkedOf(group) ?? optionsOf(group)[0])?.focus({ preventScroll: true });
    focus();
    // The alert takes the focus for itself once it has finished opening.
    group.closest('.alert-wrapper')?.addEventListener('focus', focus, { once: true });

    const pattern = new RegExp(`^${options.pattern}$`);
    let typed = '';
    let search: ReturnType<typeof setTimeout>;

    group.addEventListener('keydown', (event) => {
      if (event.key === 'Enter') {
        event.preventDefault();
        if (options.autoSelect && !typed && checkedOf(group)) this.accept(group);
      } else if (ADJACENT_KEYS.includes(event.key)) {
        typed = '';
        if (options.autoSelect) {
          event.preventDefault();
          // The alert moves by arrows too, and would take a second step.
          event.stopPropagation();
          this.selectAdjacent(event.key, group, options);
        }
      } else if (isCharacter(event) && pattern.test(event.key)) {
        typed += event.key;
      }
      clearTimeout(search);
      if (!typed) return;
      search = setTimeout(() => {
        const { element, behavior } = this.searchElement(group, typed, opening, options);
        typed = '';
        element?.scrollIntoView({ block: 'end', behavior });
        if (!options.autoSelect) return;
        if (element) choose(element);
        if (event.key === 'Enter') this.accept(group);
      }, TYPE_AHEAD_DELAY);
    });
  }

  selectAdjacent(key: string, group: Element, _options?: SelectKeyboardOptions): void {
    const all = optionsOf(group);
    const current = all.findIndex(isChecked);
    const next = {
      ArrowUp: current < 0 ? 0 : current - 1,
      ArrowDown: current < 0 ? 0 : current + 1,
      Home: 0,
      End: all.length - 1,
    }[key];
    const element = all[next ?? 0];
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
    const matches = optionsOf(group).filter((option) =>
      normalizeText(textOf(option)).toLowerCase().startsWith(start),
    );
    const at = opening ? matches.findIndex((option) => textOf(option) === textOf(opening)) : -1;
    return { element: matches[at + 1] ?? matches[0], behavior: at < 0 ? options.behavior : 'smooth' };
  }

  /** Presses the alert's confirming button, which stands after the cancelling one. */
  accept(group: Element): void {
    group.closest('ion-alert')?.querySelectorAll<HTMLButtonElement>('.alert-button-group button')[1]?.click();
  }
}

const isCharacter = (event: KeyboardEvent) =>
  event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;

function choose(option: HTMLButtonElement): void {
  option.click();
  option.focus({ preventScroll: true });
}
