/*
 * Shows a few options as native radio buttons and checks the one whose value equals the control's.
 * A change of a radio goes through choose, which wraps the value in an ionChange event for the
 * handler inherited from AbstractControl. Focus is followed for the group as a whole, and toView
 * sets the radios again from the model's value.
 */
import { Component, Input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { AbstractControl, HIDE_BINDING, valueAccessor } from './abstract-control';
import type { Choice } from './choice';
import { controlEvent } from './control-event';
import { ControlRowComponent } from './control-row.component';

/**
 * Shared by all instances, so that each takes the next number: segment-1, segment-2 and so on.
 */
let segments = 0;

/** A choice among a few that all are in sight; the arrow keys go from one to the next. */
@Component({
  selector: 'app-segment',
  imports: [ControlRowComponent, IonIcon],
  providers: [valueAccessor(() => SegmentComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      @if (label) {
        <span class="control-label">{{ labelText }}</span>
      }
      <div
        class="segment"
        role="radiogroup"
        [attr.aria-label]="labelText || placeholderText || null"
        [attr.aria-required]="required"
        (focusin)="onFocusIn($event)"
        (focusout)="onFocusOut($event)"
      >
        @for (choice of options; track choice.value) {
          <label [class.segment-chosen]="choice.value === value" [title]="textOf(choice.hint)">
            <input
              type="radio"
              [attr.aria-label]="textOf(choice.hint) || null"
              [checked]="choice.value === value"
              [disabled]="isLocked || !!choice.disabled"
              [name]="group"
              (change)="choose(choice.value)"
            />
            @if (choice.icon) {
              <ion-icon aria-hidden="true" [icon]="resolveIcon(choice.icon)" />
            }
            {{ textOf(choice.display) }}
          </label>
        }
      </div>
    </control-row>
  `,
})
export class SegmentComponent extends AbstractControl {
  /**
   * Values are compared with === and also track the drawn rows, so each should occur once.
   */
  @Input({ required: true }) options: readonly Choice[] = [];

  /**
   * Radios of one name exclude each other; two segments with the same name would uncheck each
   * other's choice.
   */
  protected readonly group = `segment-${++segments}`;

  /**
   * The hint stands in for a choice without a display text, such as one shown by its icon alone. A
   * value that no option has gives undefined.
   */
  override textFor(value: unknown): string | undefined {
    const choice = this.options.find((one) => one.value === value);
    return choice && this.textOf(choice.display ?? choice.hint);
  }

  /** The page may have taken a choice back before it was drawn: the browser has marked it already. */
  override toView(): void {
    // The binding writes only when its own result changes. If the user marks B and the page goes
    // back to A at once, the binding sees A both times and would leave B marked, so the property
    // is set here directly.
    const buttons = this.elementRef.nativeElement.querySelectorAll('input');
    this.options.forEach(({ value }, at) => {
      // Radios and options are matched by position; an option that has no radio yet is passed
      // over.
      if (buttons[at]) buttons[at].checked = value === this.value;
    });
  }

  protected choose(value: unknown): void {
    this.onIonChange(controlEvent('ionChange', { value }, { value }));
  }

  /**
   * The event bubbles up from each radio, so a move within the group arrives here too and must not
   * count as a new entry.
   */
  protected onFocusIn(event: FocusEvent): void {
    if (!this.isFocused) this.onIonFocus(event);
  }

  protected onFocusOut(event: FocusEvent): void {
    const group = event.currentTarget as Element;
    // The related target is what receives the focus. Another radio of the group means that the
    // user is still inside; null, when nothing on the page receives it, counts as leaving.
    if (!group.contains(event.relatedTarget as Node | null)) this.onIonBlur(event);
  }
}
