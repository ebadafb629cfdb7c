import type { FormGroup, FormGroupDirective } from '@angular/forms';
import { fromEvent, type Subscription, take } from 'rxjs';
import { differs } from './pristine';

/** Milliseconds that what others have changed is marked at least, and that the mark takes to fade. */
const SEEN_AFTER_MS = 10_000;
const FADING_MS = 400;

type Field = FormGroupDirective['directives'][number];
type Control = { elementRef?: { nativeElement: HTMLElement } };

/** A value as it was stored, and who has changed it since. */
interface Known {
  value: unknown;
  isMine: boolean;
}

/** Marks the fields of a record that its user has changed, and those that others have changed meanwhile. */
export class ChangeMarks {
  private readonly known = new Map<string, Known>();
  private readonly subscriptions: Subscription[] = [];
  private readonly timers = new Set<ReturnType<typeof setTimeout>>();
  private last?: object;
  private isStored = false;

  constructor(private readonly form: Pick<FormGroupDirective, 'directives'>) {}

  follow(form: FormGroup): void {
    this.subscriptions.push(form.valueChanges.subscribe(() => this.isStored && this.markMine()));
  }

  /** To be asked at every check: another pristine copy means that the record was read or saved. */
  stored(pristine: object | undefined): void {
    if (this.isStored && pristine === this.last) return;
    const isFirst = !this.isStored;
    this.last = pristine;
    this.isStored = true;
    for (const field of this.form.directives) {
      const before = this.known.get(name(field));
      // What is still being changed keeps its value, and what it is measured against.
      if (before && field.control.dirty) continue;
      const { value } = field.control;
      const isTheirs = !isFirst && !!before && !before.isMine && differs(before.value, value);
      this.known.set(name(field), { value, isMine: false });
      if (isTheirs) this.mark(field, 'theirs');
      else if (before?.isMine) this.mark(field, null);
    }
  }

  end(): void {
    for (const subscription of this.subscriptions) subscription.unsubscribe();
    for (const timer of this.timers) clearTimeout(timer);
  }

  private markMine() {
    for (const field of this.form.directives) {
      const known = this.known.get(name(field));
      const isMine = !!known && field.control.dirty && differs(known.value, field.control.value);
      if (!known || isMine === known.isMine) continue;
      known.isMine = isMine;
      this.mark(field, isMine ? 'mine' : null);
    }
  }

  private mark(field: Field, mark: 'mine' | 'theirs' | null) {
    const row = (field.valueAccessor as Control | null)?.elementRef?.nativeElement;
    if (!row) return;
    if (mark) row.dataset['changed'] = mark;
    else delete row.dataset['changed'];
    if (mark === 'theirs') this.fadeOnceSeen(row);
  }

  private fadeOnceSeen(row: HTMLElement) {
    this.later(SEEN_AFTER_MS, () => {
      for (const sign of ['keydown', 'pointerdown'] as const) {
        this.subscriptions.push(
          fromEvent(document, sign)
            .pipe(take(1))
            .subscribe(() => this.fade(row)),
        );
      }
    });
  }

  private fade(row: HTMLElement) {
    if (row.dataset['changed'] !== 'theirs') return;
    row.dataset['changed'] = 'seen';
    this.later(FADING_MS, () => row.dataset['changed'] === 'seen' && delete row.dataset['changed']);
  }

  private later(milliseconds: number, work: () => void) {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      work();
    }, milliseconds);
    this.timers.add(timer);
  }
}

const name = ({ path }: Field) => path.join('.');
