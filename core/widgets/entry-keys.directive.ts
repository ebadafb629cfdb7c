import { Directive, ElementRef, inject, Input } from '@angular/core';
import { Router } from '@angular/router';
import { focusOn } from '@core/base/page-focus';
import { fold } from '@core/util/text';

/** Milliseconds within which letters count as one word. */
const ONE_WORD_WITHIN_MS = 800;

/**
 * The keyboard of a screen full of ways onward: one stop for Tab, arrows lead from entry to entry, letters to the one that
 * begins with them. The entry that was left has the focus again when the screen comes back.
 */
@Directive({
  selector: '[entryKeys]',
  exportAs: 'entryKeys',
  host: { '(focusin)': 'settle($event.target)', '(keydown)': 'press($event)' },
})
export class EntryKeys {
  /** Where the next entry stands: beside the last one, or below it. */
  @Input() entryKeys: 'beside' | 'below' = 'below';
  /** The entry that the focus begins on; the first one without it. */
  @Input() firstEntry = 'button';
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly router = inject(Router);
  private current?: string;
  private word = '';
  private typedAt = 0;

  private get entries(): HTMLButtonElement[] {
    return [...this.host.querySelectorAll<HTMLButtonElement>('button:enabled')];
  }

  /** To the entry that was left, or the one to begin with; false when there is none. */
  focus(): boolean {
    const left = this.entries.find(({ id }) => id === this.current);
    return focusOn(left ?? this.host.querySelector<HTMLElement>(`${this.firstEntry}:enabled`));
  }

  /** An entry looks pressed until the page that it opens shows, or nothing has come of it. */
  async hold({ currentTarget }: Event, opened: Promise<unknown>): Promise<void> {
    const here = this.router.url;
    this.release();
    (currentTarget as HTMLElement).classList.add('pressed');
    try {
      await opened;
    } finally {
      if (this.router.url === here) this.release();
    }
  }

  /** For a screen that comes back. */
  release(): void {
    for (const entry of this.host.querySelectorAll('.pressed')) entry.classList.remove('pressed');
  }

  settle(target: EventTarget | null): void {
    const entry = (target as Element | null)?.closest('button');
    if (!entry) return;
    this.current = entry.id;
    for (const other of this.entries) other.tabIndex = other === entry ? 0 : -1;
  }

  press(event: KeyboardEvent): void {
    const { entries } = this;
    const at = entries.indexOf(document.activeElement as HTMLButtonElement);
    if (at < 0 || event.ctrlKey || event.altKey || event.metaKey) return;
    const along = this.entryKeys === 'beside' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    const step = along.indexOf(event.key);
    const next =
      step >= 0
        ? entries[at + (step ? 1 : -1)]
        : event.key.startsWith('Arrow')
          ? nearest(entries, entries[at], event.key)
          : event.key.length === 1 && event.key !== ' '
            ? this.beginning(event.key, at)
            : undefined;
    if (!next) return;
    event.preventDefault();
    next.focus();
  }

  /** As in lists of choices: the same letter again goes on to the next one. */
  private beginning(letter: string, at: number): HTMLButtonElement | undefined {
    const now = Date.now();
    const word = now - this.typedAt < ONE_WORD_WITHIN_MS ? this.word + plain(letter) : plain(letter);
    this.typedAt = now;
    this.word = word;
    const isOneLetter = [...word].every((each) => each === word[0]);
    const wanted = isOneLetter ? word[0] : word;
    const { entries } = this;
    const from = isOneLetter ? at + 1 : at;
    return [...entries.slice(from), ...entries.slice(0, from)].find(({ textContent }) =>
      plain(textContent).trim().startsWith(wanted),
    );
  }
}

const plain = (text: string) => fold(text).replace(/[¡¿]/g, '');

/** The entry that lies next in the direction of an arrow, at about the same height or place. */
function nearest(entries: HTMLButtonElement[], from: HTMLElement, arrow: string) {
  const box = from.getBoundingClientRect();
  const isAcross = arrow === 'ArrowLeft' || arrow === 'ArrowRight';
  const sign = arrow === 'ArrowRight' || arrow === 'ArrowDown' ? 1 : -1;
  let found: HTMLButtonElement | undefined;
  let shortest = Infinity;
  for (const entry of entries) {
    const other = entry.getBoundingClientRect();
    const [x, y] = [other.x - box.x, other.y - box.y];
    const ahead = sign * (isAcross ? x : y);
    if (ahead < 4) continue;
    // Nothing beside the way is nearer than what lies on it.
    const distance = ahead + 2 * Math.abs(isAcross ? y : x);
    if (distance < shortest) [found, shortest] = [entry, distance];
  }
  return found;
}
